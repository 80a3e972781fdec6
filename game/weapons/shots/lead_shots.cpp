#include "game/weapons/weapon.h"

void TLeadShot::Init(CEntity* owner, const QVec3& start, const QVec3& direction, const TShotValues& values,
                     const TCameraKickInfo* kick) {}

void CWeapon::AddLeadShot(const TLeadShot& shot) {}
void CWeapon::UpdateLeadShots() {}
void CWeapon::ClearFireLead() {}
void CWeapon::GlobalArchive(CMedia& media) {}

bool CWeapon::TraceLeadShot(const TLeadShot& shot) {
	return false;
}
