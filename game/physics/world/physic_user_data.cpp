// The references between user data and game objects, and how they are saved.
#include "engine/game_import.h"
#include "engine/model.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/joints/physic_joint.h"
#include "game/physics/objects/base/physic.h"

// Numbers of user data in saves. From 0 on stand the entities, then the rooms, then the entities
// whose place in the table another one holds, as a dead creature does for its ragdoll.
enum UserDataId : i32 { UDI_NONE = -1, UDI_WORLD_OWNER = -2, UDI_LEAD_SHOTS = -3, UDI_FIRST_ROOM = 4096, UDI_FIRST_SHIFTED = 4225 };

CEntity* PhysicUserDataGetEntity(const CPhysicBase* base) {
	if (!base || !base->m_pOwner) {
		return nullptr;
	}
	switch (base->m_nKind) {
	case POK_NONE:
	case POK_ROOM: return nullptr;
	case POK_PHYSIC: return static_cast<CPhysic*>(base->m_pOwner);
	case POK_JOINT: return static_cast<CPhysicJoint*>(base->m_pOwner);
	default: return static_cast<CEntity*>(base->m_pOwner);
	}
}

bool PhysicUserDataIsRemoved(const CPhysicBase* base) {
	const CEntity* entity = PhysicUserDataGetEntity(base);
	return entity && (entity->m_dwState & ESB_DELETED);
}

i32 PhysicUserDataToId(const CPhysicBase* base) {
	if (!base) {
		return UDI_NONE;
	}
	if (base == &g_PhysicWorldOwner) {
		return UDI_WORLD_OWNER;
	}
	if (base == &g_PhysicLeadShots) {
		return UDI_LEAD_SHOTS;
	}
	if (base->m_nKind == POK_ROOM && base->m_pOwner) {
		return UDI_FIRST_ROOM + i32(static_cast<CRoom*>(base->m_pOwner) - g_pEM->m_Rooms);
	}
	CEntity* entity = PhysicUserDataGetEntity(base);
	const CEntity* listed = entity ? g_pEM->GetEntityAt(entity->dwNumber) : nullptr;
	if (!listed) {
		return UDI_NONE;
	}
	return listed == entity ? entity->dwNumber : entity->GetTableEntity()->dwNumber + UDI_FIRST_SHIFTED;
}

static CPhysicBase* FindShifted(i32 index, bool quiet) {
	CEntity* entity = g_pEM->GetEntityAt(index);
	if (!entity) {
		if (!quiet) {
			gm->Error(2, "Can't convert shifted physic user data id %d to entity ptr", index);
		}
		return nullptr;
	}
	CEntity* body = entity->GetPhysicEntity();
	return body ? body->GetPhysicObject() : nullptr;
}

static CPhysicBase* FindRoom(i32 id, bool quiet) {
	const i32 room = id - UDI_FIRST_ROOM;
	if (room >= g_pEM->m_nRooms) {
		if (!quiet) {
			gm->Error(2, "Can't convert physic user data id %d to room", room);
		}
		return nullptr;
	}
	return &g_pEM->m_Rooms[room];
}

static CPhysicBase* FindEntity(i32 id, bool quiet) {
	CEntity* entity = g_pEM->GetEntityAt(id);
	if (!entity) {
		if (!quiet) {
			gm->Error(2, "Can't convert physic user data id %d to entity ptr", id);
		}
		return nullptr;
	}
	CPhysicBase* base = entity->GetPhysicObject();
	if (!base && !quiet) {
		gm->Error(2, "Can't convert physic user data entity %d[%d]:%s:'%s' to CPhysicBase", i32(entity->m_nUID), entity->dwNumber,
		          entity->GetPrintName(), entity->m_pModel ? entity->m_pModel->GetName() : "<unknown model>");
	}
	return base;
}

CPhysicBase* PhysicIdToUserData(i32 id, bool quiet) {
	switch (id) {
	case UDI_NONE: return nullptr;
	case UDI_WORLD_OWNER: return &g_PhysicWorldOwner;
	case UDI_LEAD_SHOTS: return &g_PhysicLeadShots;
	}
	if (id < 0) {
		if (!quiet) {
			gm->Error(2, "Can't convert physic user data id %d failed - bad id", id);
		}
		return nullptr;
	}
	if (id >= UDI_FIRST_SHIFTED) {
		return FindShifted(id - UDI_FIRST_SHIFTED, quiet);
	}
	return id >= UDI_FIRST_ROOM ? FindRoom(id, quiet) : FindEntity(id, quiet);
}
