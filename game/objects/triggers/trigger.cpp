#include "game/objects/triggers/trigger.h"

#include "engine/game_import.h"
#include "game/effects/effects_manager.h"

CTrigger::CTrigger() {
	m_dwType = ET_TRIGGER;
}

// The level object is the model.
void CTrigger::ReadPropertiesFromScript(CScript* settings, IModel* object) {
	m_pModel = object;
	CEntity::ReadPropertiesFromScript(settings, object);
}

void CTrigger::SetEffect(const char* name) {
	m_nEffectId = g_pEffMgr ? g_pEffMgr->GetEffectId(name) : -1;
	if (m_nEffectId == -1) {
		gm->Error(0, "CTrigger::SetEffect( \"%s\" )\nUnrecognized effect id passed to fuction\nEntityName \"%s\"", name, GetPrintName());
	}
}
