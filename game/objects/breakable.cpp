#include "game/objects/breakable.h"

CBreakable::CBreakable() {
	m_dwType = ET_BREAKABLE;
}

// The level object is the model.
void CBreakable::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}

void CBreakable::ApplyPhysicHit() {}
