#include "game/physics/world/physic_base.h"

#include <cmath>

#include "engine/stream/media.h"
#include "game/core/linked_list.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "game/physics/world/stepper.h"

CPhysicBase g_PhysicWorldOwner(PBF_STATIC);
CPhysicBase g_PhysicLeadShots;

// In an entity's surface word, the material is above the collision bits.
static constexpr i32 SURFACE_SHIFT = 8;

// Objects hit since the frame pass was gathered last, linked through m_pNextHit.
static CPhysicBase* s_pPendingHits = nullptr;

CPhysicBase::~CPhysicBase() {
	LeavePendingHits();
}

void CPhysicBase::LeavePendingHits() {
	if (!m_bHitQueued) {
		return;
	}
	RemoveFromChain(s_pPendingHits, *this, &CPhysicBase::m_pNextHit);
	m_bHitQueued = false;
}

bool CPhysicBase::ApplyHit(i32 flags, i32 frame, f32 depth, CPhysicBase* other, const f32 position[4], const f32 normal[4], i32 surface1,
                           i32 surface2, physics::dxBody* otherBody) {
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
	for (i32 i = 0; i < 4; i++) {
		m_vHitPoint[i] = position[i];
	}
	return false;
}

void CPhysicBase::SetSurfaceFromEntity(const CEntity* entity) {
	m_nSurface = entity->m_nSurface >> SURFACE_SHIFT;
}

void CPhysicBase::SetCreatureOwner(CEntity* creature, const char* surface) {
	if (g_pEM && g_pEM->m_bStartScene) {
		return;
	}
	m_pOwner = creature;
	m_nKind = POK_CREATURE;
	CPhysicSurfaces* surfaces = g_pPhysicThread ? g_pPhysicThread->m_pSurfaces : nullptr;
	creature->SetPhysicSurface((surfaces ? surfaces->FindSurface(surface) : 0) << SURFACE_SHIFT);
	SetSurfaceFromEntity(creature);
}

void CPhysicBase::SetMonsterOwner(CEntity* creature) {
	SetCreatureOwner(creature, "monster");
}

void CPhysicBase::SetPlayerOwner(CEntity* player) {
	SetCreatureOwner(player, "player");
}

// Kind and owner come from the owner's constructor.
void CPhysicBase::Archive(CMedia& media) {
	media.Mark("CPhysicBase");
	u32 surface = u32(m_nSurface);
	media.Archive(surface);
	m_nSurface = i32(surface);
	media.Forget([this] {
		LeavePendingHits();
		m_nHitFrame = 0;
		m_pHitOther = nullptr;
		m_fHitStrength = 0;
		for (f32& value : m_vHitPoint) {
			value = 0;
		}
	});
	media.Archive(m_nFlags);
}

void PhysicProcessPendingHits() {
	while (CPhysicBase* base = s_pPendingHits) {
		base->LeavePendingHits();
		if (CEntity* entity = PhysicUserDataGetEntity(base)) {
			g_pEM->AddToFramePass(entity);
		}
	}
}

void PhysicClearPendingHits() {
	while (s_pPendingHits) {
		s_pPendingHits->LeavePendingHits();
	}
}
