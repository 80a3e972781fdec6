#include "game/physics/forces/telekinetic_storm.h"

#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/forces/storm_settings.h"

CStormSettings g_StormSettings;

CTelekineticStorm::CTelekineticStorm(const CEntity* owner) : m_Owner(owner->GetRef()) {}

CTelekineticStorm::~CTelekineticStorm() {}

void CTelekineticStorm::ReadSettings() {}
void CTelekineticStorm::Update() {}
void CTelekineticStorm::Archive(CMedia& media) {}
void CTelekineticStorm::ReleaseAll() {}
void CTelekineticStorm::TravelTo(const QVec3& point) {}
void CTelekineticStorm::Chase(const QVec3& direction, const QVec3& position, i32 room) {}

CEntity* CTelekineticStorm::GetTarget() const {
	return g_pEM->GetEntityOfType(m_Owner.index, m_Owner.uid, ET_MONSTER);
}

f32 CTelekineticStorm::GetLiftFactor() const {
	return m_bFastSpin ? g_StormSettings.rotatevelocity1 : g_StormSettings.rotatevelocity2;
}
