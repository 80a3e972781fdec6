#include "game/ai/actor/actor.h"

CActor::CActor() {
	m_dwType = ET_ACTOR;
}

bool CActor::IsHitZoneBoxLow() {
	return false;
}
