#include "game/physics/forces/physic_puller.h"

#include "engine/game_import.h"
#include "engine/trace_records.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/physic_ids.h"

CPhysic* CPhysicPuller::GetHeld() const {
	CPhysic* held = CPhysic::From(m_Held.Get());
	return held && !(held->m_dwState & ESB_DELETED) ? held : nullptr;
}

bool CPhysicPuller::CatchPhysic(const CEntity* ignored, const QVec3& start, const QVec3& end) {
	if (GetHeld() && g_pEM->m_nFrameCounter - m_nLastFrame <= 1) {
		return Pull(end);
	}
	m_Held = {};
	m_nBody = 0;
	TraceResult hit;
	g_pEM->TraceEx(&hit, ignored, start, end, {}, 0, 0, false);
	CPhysic* physic = hit.startSolid || hit.fraction >= 1 ? nullptr : CPhysic::From(g_pEM->GetEntityAt(hit.entity));
	if (!physic) {
		return false;
	}
	gm->Printf("CPhysicPuller::CatchPhysic %d[%d]", i32(physic->m_nUID), physic->dwNumber);
	physics::dxBody* body = physic->GetBodyById(hit.part);
	CPhysic* owner = CPhysic::GetOwner(body);
	if (!owner) {
		return false;
	}
	m_Held = owner->GetRef();
	m_nBody = PhysicBodyToId(body);
	return Pull(end);
}

bool CPhysicPuller::Pull(const QVec3& target) {
	CPhysic* held = GetHeld();
	if (!held) {
		return false;
	}
	m_nLastFrame = g_pEM->m_nFrameCounter;
	if (CPhysic::GetOwner(PhysicFindBody(held->GetGeom(), m_nBody)) != held) {
		m_Held = {};
		return false;
	}
	held->Post(MakeEvent(ET_PullPhysics, target, m_nBody));
	return true;
}
