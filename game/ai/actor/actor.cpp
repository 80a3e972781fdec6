#include "game/ai/actor/actor.h"

#include "game/creatures/hit_zones.h"
#include "game/entities/trace_request.h"

CActor::CActor() {
	m_dwType = ET_ACTOR;
}

bool CActor::IsHitZoneBoxLow() {
	return false;
}

void CActor::TraceAgainst(TraceRequest& request) {
	if (m_pHitZones && !(request.kind == TRK_LOW_CREATURES && IsHitZoneBoxLow())) {
		m_pHitZones->TraceAgainst(request, false);
	}
}
