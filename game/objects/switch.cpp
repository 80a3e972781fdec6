#include "game/objects/switch.h"

CSwitch::CSwitch() {
	m_dwType = ET_SWITCH;
}

// The level object is the model.
void CSwitch::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}
