#include "game/physics/world/physic_base.h"

#include <cmath>

CPhysicBase g_PhysicWorldOwner(PBF_STATIC);
CPhysicBase g_PhysicLeadShots;

// Objects hit since the frame pass was gathered last, linked through m_pNextHit.
static CPhysicBase* s_pPendingHits = nullptr;

CPhysicBase::~CPhysicBase() {
	if (!m_bHitQueued)
		return;
	for (CPhysicBase** link = &s_pPendingHits; *link; link = &(*link)->m_pNextHit)
		if (*link == this) {
			*link = m_pNextHit;
			return;
		}
}

bool CPhysicBase::ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4],
                           i32 surface1, i32 surface2, physics::dxBody* otherBody) {
	if (frame > m_nHitFrame) {
		if (!m_bHitQueued) {
			m_bHitQueued = true;
			m_pNextHit = s_pPendingHits;
			s_pPendingHits = this;
		}
	} else if (depth <= m_fHitStrength) {
		return false;
	}
	m_nHitFrame = frame;
	m_fHitStrength = std::fabs(depth);
	m_pHitOther = other;
	for (i32 i = 0; i < 4; i++)
		m_vHitPoint[i] = position[i];
	return false;
}

void PhysicClearPendingHits() {
	while (CPhysicBase* base = s_pPendingHits) {
		s_pPendingHits = base->m_pNextHit;
		base->m_pNextHit = nullptr;
		base->m_bHitQueued = false;
	}
}
