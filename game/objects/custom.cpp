#include "game/objects/custom.h"

CCustom::CCustom() {
	m_dwType = ET_CUSTOM;
}

// The level object is the model.
void CCustom::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}

void CCustom::OnPhysicTouch() {}
