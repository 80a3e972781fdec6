#include "game/ai/actor/actor.h"

#include "game/creatures/hit_zones.h"
#include "game/entities/trace_request.h"

CActor::CActor() {
	m_dwType = ET_ACTOR;
}

bool CActor::IsHitZoneBoxLow() {
	return false;
}

// The crouching animations hold one gun that isn't a launcher.
bool CActor::AIR_CanDuck() const {
	return (m_dwActorSettings & AIAP_ALLOWDUCK) && m_nCurrentWeapon != EWI_PANZERSHREK && !HasSecondGun() &&
	       m_nMoveType != EMT_MOVE_ALTERNATIVE && m_nWishedMoveType != EMT_MOVE_ALTERNATIVE;
}

void CActor::TraceAgainst(TraceRequest& request) {
	if (m_pHitZones && !(request.kind == TRK_LOW_CREATURES && IsHitZoneBoxLow())) {
		m_pHitZones->TraceAgainst(request, false);
	}
}

void CActor::SetPreferredWeaponID(i32 weapon) {
	if (!(m_dwActorSettings & AIAP_NOPREFERREDWEAPON)) {
		m_nPreferredWeapon = weapon;
	}
}
