#include "game/world/breakable.h"

CBreakable::CBreakable() {
	m_dwType = ET_BREAKABLE;
}

void CBreakable::ApplyPhysicHit() {}
