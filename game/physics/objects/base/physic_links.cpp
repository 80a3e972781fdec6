// The connections of physics objects: to the collision space of their room, to other objects by joints, to the navigation
// nodes that they block, and to the storm that carries them.
#include "engine/game_import.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/world/physic_cvars.h"

using namespace physics;

// --- The room's collision space

static CRoom* GetRoom(i32 room) {
	return room >= 0 && room < MAX_ROOMS ? &g_pEM->m_Rooms[room] : nullptr;
}

dxSpace* CPhysic::GetRoomSpace() {
	const CRoom* own = GetRoom(room);
	return own ? own->m_pSpace : nullptr;
}

dxSpace* CPhysic::LinkToRoom() {
	CRoom* own = GetRoom(room);
	if (s_bNoRoomSpaces || !own) {
		return nullptr;
	}
	own->AddRef(true);
	m_dwPhysicFlags |= EPHF_ROOMUSER;
	return own->m_pSpace;
}

void CPhysic::UnlinkFromRoom() {
	CRoom* own = GetRoom(room);
	if (!s_bNoRoomSpaces && own) {
		own->Release();
		m_dwPhysicFlags &= ~EPHF_ROOMUSER;
	}
}

void CPhysic::PutIntoRoomSpace(dxGeom* geom) {
	dxSpace *from = dGeomGetSpace(geom), *to = GetRoomSpace();
	if (from == to) {
		return;
	}
	if (from) {
		dSpaceRemove(from, geom);
	}
	if (to) {
		dSpaceAdd(to, geom);
	}
}

void CPhysic::UpdateRoomSpace() {
	dxGeom* geom = GetGeom();
	CRoom* own = GetRoom(room);
	if (!geom || !own) {
		return;
	}
	dxSpace* from = dGeomGetSpace(geom);
	if (from && from == own->m_pSpace) {
		return;
	}
	const CPhysicBase* owner = from ? static_cast<CPhysicBase*>(dGeomGetData(from)) : nullptr;
	if (owner && owner->m_nKind == POK_ROOM) {
		static_cast<CRoom*>(owner->m_pOwner)->Release();
	}
	own->AddRef(true);
	PutIntoRoomSpace(geom);
}

// --- Joint entities

void CPhysic::AddJointHandler(CPhysicJoint* joint, bool isLocking) {
	PhysicJointHandler* handler = MakeObject<PhysicJointHandler>(TAG_LEVEL, PhysicJointHandler{joint->GetRef(), m_pJointHandlers});
	if (handler) {
		m_pJointHandlers = handler;
		if (isLocking) {
			m_pLockingJoint = handler;
		}
	}
}

static CPhysicJoint* GetJoint(const PhysicJointHandler* handler) {
	return handler ? static_cast<CPhysicJoint*>(g_pEM->GetEntityOfType(handler->joint, ET_PHYSICJOINT)) : nullptr;
}

CPhysicJoint* CPhysic::GetLockerEntity() {
	return GetJoint(m_pLockingJoint);
}

void CPhysic::DeleteJointHandlers() {
	m_pLockingJoint = nullptr;
	while (PhysicJointHandler* handler = m_pJointHandlers) {
		m_pJointHandlers = handler->next;
		if (CPhysicJoint* joint = GetJoint(handler)) {
			joint->Delete();
		}
		DeleteObject(handler);
	}
}

void CPhysic::ReleaseJointHandlers() {
	g_pEM->UnlinkFromRoomLists(this);
	DeleteJointHandlers();
}

// --- Navigation nodes

void CPhysic::PostInitialize() {
	static constexpr u32 BLOCKS_ALWAYS = EPHF_FACTOCCUPYNODE | EPHF_OCCUPYNODEFREE | EPHF_OCCUPYNODEINCONSTRUCTION;
	CEntity::PostInitialize();
	const f32 limit = game_physic_node_lock_mass_limit.Float();
	const bool full =
		m_dwPhysicFlags & EPHF_FULLLOCKSET ? bool(m_dwPhysicFlags & EPHF_FULLLOCK) : m_fMass > game_physic_node_fulllock_mass_limit.Float();
	if (m_fMass > limit) {
		if (g_developer) {
			gm->DPrintf("Set physic flag EPHF_FACTOCCUPYNODE for hevy physic object '%s' mass %f greater %f", GetModelNameOr("<no name>"),
			            m_fMass, limit);
		}
		m_dwPhysicFlags |= BLOCKS_ALWAYS;
	}
	if (full) {
		if (g_developer) {
			gm->DPrintf("Set physic flag EPHF_FACTOCCUPYNODE for full lock physic object '%s'", GetModelNameOr("<no name>"));
		}
		m_dwPhysicFlags |= BLOCKS_ALWAYS;
	}
	if ((m_dwPhysicFlags & BLOCKS_ALWAYS) && !m_pNodeLocker) {
		m_pNodeLocker = MakeObject<CLinkLocker>(TAG_LEVEL);
	}
	if (m_pNodeLocker) {
		m_pNodeLocker->Update(full);
	}
	ApplyVelocityLimit();
}

// --- The telekinetic storm

u32 CPhysic::BeginCarry(CTelekineticStorm* storm) {
	if (!m_pBody || !dBodyGetWorld(m_pBody)) {
		return 0;
	}
	EnablePhysic();
	m_pStorm = storm;
	m_dwCarryTime = GetGameTime() + 1000;
	dwRenderFlags |= ERF_CARRIED;
	return dBodySetCollideMask(m_pBody, 1, 0, ECLB_GEOM_PLAYER | ECLB_GEOM_STATIC);
}

void CPhysic::EndCarry(CTelekineticStorm* storm, u32 collideBits) {
	if (!m_pBody || !dBodyGetWorld(m_pBody)) {
		return;
	}
	dBodySetCollideMask(m_pBody, 0, 0, collideBits);
	dwRenderFlags &= ~ERF_CARRIED;
	m_pStorm = nullptr;
}
