#include "game/world/trigger.h"

CTrigger::CTrigger() {
	m_dwType = ET_TRIGGER;
}

// The level object is the model.
void CTrigger::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}
