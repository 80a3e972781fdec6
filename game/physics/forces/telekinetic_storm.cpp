#include "game/physics/forces/telekinetic_storm.h"

#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/storm_settings.h"

CStormSettings g_StormSettings;

CTelekineticStorm::CTelekineticStorm(const CEntity* owner) : m_Owner(owner->GetRef()) {}

void CTelekineticStorm::ReadSettings() {}

CEntity* CTelekineticStorm::GetTarget() const {
	return g_pEM->GetEntityOfType(m_Owner.index, m_Owner.uid, ET_MONSTER);
}

f32 CTelekineticStorm::GetLiftFactor() const {
	return m_bFastSpin ? g_StormSettings.rotatevelocity1 : g_StormSettings.rotatevelocity2;
}
