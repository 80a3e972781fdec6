// A ragdoll's frame. The entity follows its bodies and leaves blood when it comes to rest. It is removed when the room is
// crowded, or when it blocks a door and nobody is looking.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/render.h"
#include "game/core/game_clock.h"
#include "game/core/units.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/entities/entity_list.h"
#include "game/entities/manager/entity_manager.h"
#include "game/objects/doors/door_ex.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/fast_items.h"
#include "game/physics/objects/physic_build.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/physics/world/physic_cvars.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

i32 CRagdollPhysic::Update() {
	const f32 now = f32(GetGameMoment());
	const bool wasAwake = m_dwPhysicFlags & EPHF_ENABLED;
	if (m_nLimbs > 0) {
		if (m_dwPhysicFlags & EPHF_FIRSTUPDATE) {
			m_fSendAllUntil = now + 1;
		}
		m_dwSendMask = m_fSendAllUntil > now ? RSM_BONES | RSM_ANGLES : wasAwake ? u32(RSM_ANGLES) : 0;
	}
	m_dwPhysicFlags &= ~EPHF_FIRSTUPDATE;
	if (m_pMonster && !(m_dwRagdollFlags & RDF_LINKED)) {
		m_pMonster->ClearAllQueues();
	} else if (m_pMonster && (m_pMonster->m_dwState & ESB_DELETED)) {
		m_pMonster = nullptr;
	}
	dwFlags &= ~EF_TELEPORTED;

	const bool rests = !(m_dwPhysicFlags & (EPHF_ENABLED | EPHF_MOVED));
	m_bSkipsPose = rests && m_bPosedAtRest;
	const i32 result = CPhysic::Update();
	m_bSkipsPose = false;
	m_bPosedAtRest = rests;
	const bool isAwake = m_dwPhysicFlags & EPHF_ENABLED;
	if (!(m_dwRagdollFlags & RDF_BLOOD_POOL) && wasAwake && !isAwake) {
		m_dwRagdollFlags |= RDF_BLOOD_POOL;
		dxBody* chest = GetLimbBone(m_nSpineLimb);
		if (chest && room >= 0 && room < MAX_ROOMS && !(g_pEM->m_Rooms[room].m_dwFlags & RF_NO_BLOOD)) {
			SpawnBloodPool(ToGame(VectorToGame(dBodyGetPosition(chest))), true);
		}
	}
	UpdateDoorAreas();
	if (m_dwRagdollFlags & RDF_LINKED) {
		g_pEM->WakeEntity(this, 500);
		g_pEM->AddAlwaysSentEntity(this);
	}
	return result;
}

// --- Doors

// Whether it is in the area of a door that bodies hold open. Who was only knocked down goes away by himself.
bool CRagdollPhysic::LiesInDoorway() {
	if (m_dwRagdollFlags & RDF_LINKED) {
		return false;
	}
	TEntityList doors;
	g_pEM->GetListEntitiesInBox(this, *GetWorldBoxCached(), ET_DOOREX, EF_HIDDEN, &doors);
	return std::any_of(doors.entities, doors.entities + doors.count,
	                   [](CEntity* door) { return static_cast<CDoorEx*>(door)->m_dwActivatorTypes & ET_RAGDOLL; });
}

void CRagdollPhysic::UpdateDoorAreas() {
	if (LiesInDoorway()) {
		g_pEM->WakeEntity(this, 500);
		UpdateDoorRemoval();
		UpdateDoorFreeing();
	} else {
		m_dwDoorRemoveTime = m_dwDoorFreeTime = NEVER;
	}
}

static f32 GetViewCosine(CEntity& viewer, const CEntity& entity) {
	QVec3 forward;
	viewer.GetForward(forward);
	return CosineBetween(forward, entity.origin - viewer.origin);
}

// Whether any player is near or looks in its direction.
bool CRagdollPhysic::MayBeSeen() {
	static constexpr f32 NEAR = 2000;
	GetWorldBoxCached();
	return std::ranges::any_of(g_pEM->m_pClients->GetPlayers(), [this](CEntity* player) {
		return Distance(player->origin, origin) <= NEAR + m_fWorldRadius || GetViewCosine(*player, *this) >= 0;
	});
}

void CRagdollPhysic::UpdateDoorRemoval() {
	if (MayBeSeen()) {
		m_dwDoorRemoveTime = NEVER;
	} else if (m_dwDoorRemoveTime == NEVER) {
		m_dwDoorRemoveTime = GetGameTime() + game_physic_ragdoll_delete_time_in_door.Int();
	} else if (m_dwDoorRemoveTime < GetGameTime()) {
		RequestRemoval();
	}
}

void CRagdollPhysic::UpdateDoorFreeing() {
	if (m_dwState2 & ESB2_DOOR_FREED) {
		return;
	}
	if (m_dwDoorFreeTime == NEVER) {
		m_dwDoorFreeTime = GetGameTime() + game_physic_ragdoll_deactivate_door.Int();
	} else if (m_dwDoorFreeTime < GetGameTime()) {
		if (EventPtr event = MakeEvent(ET_FreeDoor, dwNumber)) {
			g_pEM->BroadcastEvent(std::move(event), ET_DOOREX | ET_TRIGGER);
			m_dwState2 |= ESB2_DOOR_FREED;
		}
	}
}

// --- Crowded rooms

f32 CRagdollPhysic::GetRemovalScore(CEntity* viewer, bool overcrowded) {
	static constexpr f32 NOT_AT_ALL = -1, NOT_NOW = 0, NEAR_IN_CROWD = 1000, BEHIND_IN_CROWD = 100000;
	if (!(m_dwRagdollFlags & RDF_CANDIDATE) || m_pMonster || (m_dwPhysicFlags & EPHF_ENABLED)) {
		return NOT_AT_ALL;
	}
	const f32 distance = Distance(viewer->origin, origin);
	if (distance < (overcrowded ? NEAR_IN_CROWD : game_physic_ragdoll_min_distance.Float())) {
		return NOT_NOW;
	}
	const bool isSeen = GetViewCosine(*viewer, *this) >= 0;
	if (isSeen && !overcrowded) {
		m_dwRemoveTime = NEVER;
		return NOT_NOW;
	}
	if (m_dwRemoveTime == NEVER) {
		m_dwRemoveTime = GetGameTime() + game_physic_ragdoll_wait_for_delete_time.Int();
	}
	if (GetGameTime() <= m_dwRemoveTime) {
		return NOT_NOW;
	}
	return overcrowded && !isSeen ? distance + BEHIND_IN_CROWD : distance;
}

// When no event is free it stays for now, and is asked again later.
void CRagdollPhysic::RequestRemoval() {
	if (!(m_dwRagdollFlags & RDF_REMOVED) && PostToSelf(ET_Delete)) {
		m_dwRagdollFlags = (m_dwRagdollFlags & ~RDF_CANDIDATE) | RDF_REMOVED;
		g_pEM->WakeEntity(this, 500);
	}
}

// --- Movement

// Hands and feet are so thin that a strong blow would drive them through a floor within a step.
void CRagdollPhysic::OnBodyStep(dxBody* body, f32 step) {
	CPhysic::OnBodyStep(body, step);
	WatchFastLimb(body, step);
}

bool CRagdollPhysic::Move() {
	if (m_nLimbs == 0 || IsRemoved() || !CPhysic::Move()) {
		return false;
	}
	const bool moved = SyncFromBodies();
	if (m_pBody && !dBodyIsEnabled(m_pBody)) {
		DisablePhysic();
	}
	return moved;
}

static QMatrix3 GetShapeAxes(const dxGeom* transform) {
	const dxGeom* shape = transform->type == dGeomTransformClass ? dGeomTransformGetGeom(const_cast<dxGeom*>(transform)) : nullptr;
	const QMatrix3 axes = RotationToGame(dGeomGetRotation(const_cast<dxGeom*>(transform)));
	return shape ? Matrix3Multiply(RotationToGame(shape->R), axes) : axes;
}

bool CRagdollPhysic::SyncFromBodies() {
	QVec3 place = origin;
	QEuler turn = angles;
	for (i32 i = 0; i < m_nLimbs; i++) {
		RagdollLimb& limb = m_pLimbs[i];
		if (!limb.pBody) {
			if (limb.nGeoms > 0 && limb.pGeoms->geom) {
				limb.vAngles = Matrix3ToAngles(GetShapeAxes(limb.pGeoms->geom));
			}
			continue;
		}
		const QMatrix3 axes = RotationToGame(dBodyGetRotation(limb.pBody));
		limb.vAngles = Matrix3ToAngles(axes);
		if (limb.pBody == m_pBody) {
			turn = limb.vAngles;
			place = ToGame(VectorToGame(dBodyGetPosition(limb.pBody))) - RotateVector(limb.vOffset, axes);
		}
	}
	PutAt(place, turn, m_pSpace ? PhysicGetLocalBox(place, dGeomGetAABBPtr(m_pSpace)) : localBox);
	if (!(m_dwRagdollFlags & RDF_REUSED) && DestroyIfOutsideRoom()) {
		return false;
	}
	if (m_pMonster && !(m_dwRagdollFlags & RDF_LINKED)) {
		m_pMonster->SetOrigin(origin);
	}
	return true;
}

// --- Debug drawing

void CRagdollPhysic::DebugDraw() {
	static constexpr u32 RED = 0xFFFF0000, WHITE = 0xFFFFFFFF;
	if (!PhysicIsDrawn(*this)) {
		return;
	}
	CPhysic::DebugDraw();
	if (!game_physic_draw_skip_geoms && m_nBonesFrame != i32(g_pEM->m_nFrameCounter)) {
		UpdateBones();
	}
	for (i32 i = 0; i < m_nLimbs; i++) {
		const RagdollLimb& limb = m_pLimbs[i];
		for (i32 k = 0; !game_physic_draw_skip_geoms && k < limb.nGeoms; k++) {
			const PhysicGeomRecord& shape = limb.pGeoms[k];
			const QMatrix3 axes = {{shape.rotation[0], shape.rotation[1], shape.rotation[2]}};
			const u32 colour = shape.geom && dGeomIsTempDisabled(shape.geom) ? RED : GetDebugColor();
			PhysicDrawShape(shape.kind == PSH_CAPSULE_FROM_BOX ? u32(PSH_CAPSULE) : shape.kind, shape.localBox,
			                {shape.position, Matrix3ToAngles(axes)}, colour);
		}
		if (limb.pBody) {
			const QVec3 centre = ToGame(VectorToGame(dBodyGetPosition(limb.pBody)));
			const QVec3 pivot = centre - RotateVector(limb.vOffset, RotationToGame(dBodyGetRotation(limb.pBody)));
			gm->pRender->DrawLine(&centre, &pivot, WHITE);
		}
	}
	if (m_pHitZones) {
		m_pHitZones->DebugDraw();
	}
}
