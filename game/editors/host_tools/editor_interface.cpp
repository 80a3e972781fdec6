// Finds, makes and changes entities for the host's tools.
#include "game/editors/host_tools/editor_interface.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/text.h"
#include "game/core/events/event.h"
#include "game/editors/host_tools/optional_values.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

CEntityEditorInterface g_EntityEditorInterface;

static CEntity* FindPlayerInRoom() {
	CEntity* player = g_pEM ? g_pEM->GetLocalPlayer() : nullptr;
	return player && player->room != -1 ? player : nullptr;
}

static bool IsNameTaken(const char* name, const CEntity* except) {
	for (const CEntity* entity : g_pEM->m_Entities) {
		if (entity != except && !std::strcmp(entity->GetPrintName(), name)) {
			return true;
		}
	}
	return false;
}

// --- Finding

CEntity* CEntityEditorInterface::FindEntity(const char* name, const char* room) {
	if (!g_pEM || !name) {
		return nullptr;
	}
	if (!room || !*room) {
		return g_pEM->GetEntityAt(g_pEM->FindEntityIndexByName(name));
	}
	const i32 number = g_pEM->FindRoomByName(room);
	if (number == -1) {
		gm->Warning(0, "Can't find room %s!", room);
		return nullptr;
	}
	CEntity* entity = g_pEM->m_Rooms[number].m_pFirstEntity;
	while (entity && std::strcmp(entity->GetPrintName(), name) != 0) {
		entity = entity->m_pRoomNext;
	}
	return entity;
}

CEntity* CEntityEditorInterface::GetEntityByIndex(i32 index) {
	CEntity* entity = g_pEM ? g_pEM->GetEntityAt(index) : nullptr;
	return entity && entity->room != -1 ? entity : nullptr;
}

CEntity* CEntityEditorInterface::GetEntityByUID(i32 uid) {
	return g_pEM ? g_pEM->FindEntityByUID(EntityUid(uid)) : nullptr;
}

bool CEntityEditorInterface::NextEntity(i32* iterator, CEntity** out) {
	if (g_pEM && *iterator == 0) {
		*iterator = g_pEM->GetFirstEntity();
	}
	if (!g_pEM || *iterator == -1) {
		return false;
	}
	*out = g_pEM->GetEntityAt(*iterator);
	*iterator = g_pEM->GetNextEntity(*iterator);
	return true;
}

// The tools keep pointers across frames, so each one is checked before it is used.
bool CEntityEditorInterface::IsValidEntity(CEntity* entity) {
	return g_pEM && g_pEM->IsValidEntityPointer(entity);
}

CEntity* CEntityEditorInterface::PickEntity(const QVec3* start, const QVec3* end, i32 mask) {
	if (!g_pEM) {
		return nullptr;
	}
	static constexpr BBox RAY = {};
	TraceResult hit{};
	g_pEM->Trace(&hit, g_pEM->GetLocalPlayer(), 0xFFFFFFFF, start, end, &RAY, mask);
	return hit.fraction < 1 ? g_pEM->GetEntityAt(hit.entity) : nullptr;
}

// --- What an entity is

const char* CEntityEditorInterface::GetEntityName(CEntity* entity) {
	return IsValidEntity(entity) ? entity->GetPrintName() : "";
}

u32 CEntityEditorInterface::GetEntityType(CEntity* entity) {
	return IsValidEntity(entity) ? entity->m_dwType : 0;
}

const char* CEntityEditorInterface::GetEntityClassName(CEntity* entity) {
	return IsValidEntity(entity) ? GetClassName(entity->m_dwType) : "";
}

i32 CEntityEditorInterface::GetEntityIndex(CEntity* entity) {
	return IsValidEntity(entity) ? entity->dwNumber : NO_ENTITY;
}

void CEntityEditorInterface::DrawEntity(CEntity* entity) {
	if (IsValidEntity(entity)) {
		entity->DebugDraw();
	}
}

bool CEntityEditorInterface::IsPlacedByEditor(CEntity* entity) {
	return IsValidEntity(entity) && MarksEntities() && (entity->m_dwState & ESB_FROM_SCRIPT);
}

// --- Making, naming, deleting

CEntity* CEntityEditorInterface::CreateEntity(const char* keyword) {
	const u32 type = g_pEM && keyword ? g_pEM->GetTypeMaskByName(keyword) : u32(ET_INVALID_TYPE);
	CEntity* entity = type != ET_INVALID_TYPE ? g_pEM->Create(type) : nullptr;
	const CEntity* player = FindPlayerInRoom();
	if (!entity || !player) {
		return nullptr;
	}
	static constexpr QVec3 HALF_SIZE = {250, 250, 250};
	entity->SetPosition(player->origin, player->angles, player->room);
	const BBox box = {player->origin - HALF_SIZE, player->origin + HALF_SIZE};
	SetEntityWorldBox(entity, &box);
	if (MarksEntities()) {
		entity->m_dwState |= ESB_FROM_SCRIPT;
	}
	TShortString name;
	MakeUniqueName(entity, &name);
	entity->SetName(name.text, false);
	return entity;
}

void CEntityEditorInterface::DeleteEntity(CEntity* entity) {
	if (IsValidEntity(entity)) {
		entity->Delete();
	}
}

bool CEntityEditorInterface::RenameEntity(CEntity* entity, const char* name) {
	if (!IsValidEntity(entity)) {
		return false;
	}
	if (!name) {
		name = "UNNAMED";
	}
	if (!std::strcmp(entity->GetPrintName(), name)) {
		return true;
	}
	if (IsNameTaken(name, entity)) {
		gm->Printf("Entity with name '%s' already exist", name);
		return false;
	}
	entity->SetName(name, false);
	return true;
}

bool CEntityEditorInterface::MakeUniqueName(CEntity* entity, TShortString* out) {
	if (!IsValidEntity(entity) || !out) {
		return false;
	}
	const char* keyword = GetTypeKeyword(entity->m_dwType);
	i32 number = 0;
	do {
		out->length = FormatText(out->text, sizeof out->text, "%s_%d", keyword ? keyword : "invalid", number++);
	} while (IsNameTaken(out->text, nullptr));
	return true;
}

// --- Places and boxes

i32 CEntityEditorInterface::GetEntityPlacement(CEntity* entity, QVec3* origin, QEuler* angles, i32* room) {
	if (IsValidEntity(entity)) {
		Give(origin, entity->origin);
		Give(angles, entity->angles);
		Give(room, entity->room);
	}
	return 0;
}

void CEntityEditorInterface::SetEntityPosition(CEntity* entity, const QVec3* origin, const QEuler* angles, i32 room) {
	if (IsValidEntity(entity)) {
		const QVec3 position = origin ? *origin : entity->origin;
		const QEuler euler = angles ? *angles : entity->angles;
		entity->SetPosition(position, euler, room);
	}
}

i32 CEntityEditorInterface::SetEntityOriginAngles(CEntity* entity, const QVec3* origin, const QEuler* angles) {
	if (IsValidEntity(entity)) {
		Take(entity->origin, origin);
		Take(entity->angles, angles);
		entity->m_dwState &= ~ESB_MODEL_AXES_VALID;
	}
	return 0;
}

void CEntityEditorInterface::MovePlayerToEntity(CEntity* entity) {
	CEntity* player = IsValidEntity(entity) && entity->room != -1 ? g_pEM->GetLocalPlayer() : nullptr;
	if (player) {
		const QEuler angles = player->angles;
		player->SetPosition(BBoxCenter(*entity->GetWorldBoxCached()), angles, entity->room);
	}
}

bool CEntityEditorInterface::GetEntityWorldBox(CEntity* entity, BBox* out) {
	if (!IsValidEntity(entity)) {
		return false;
	}
	Give(out, *entity->GetWorldBoxCached());
	return true;
}

bool CEntityEditorInterface::SetEntityWorldBox(CEntity* entity, const BBox* box) {
	if (!IsValidEntity(entity) || !box || (entity->m_dwType & (ET_ACTOR | ET_RAGDOLL))) {
		return false;
	}
	entity->SetLocalBox(BBoxMoved(*box, -entity->origin));
	return true;
}

bool CEntityEditorInterface::GetEntityLocalBox(CEntity* entity, BBox* out) {
	if (!IsValidEntity(entity)) {
		return false;
	}
	Give(out, *entity->GetLocalBox());
	return true;
}

bool CEntityEditorInterface::SetEntityLocalBox(CEntity* entity, const BBox* box) {
	if (!IsValidEntity(entity) || !box) {
		return false;
	}
	entity->SetLocalBox(*box);
	return true;
}

// --- Activity, health, state machine

bool CEntityEditorInterface::IsEntityActive(CEntity* entity) {
	return IsValidEntity(entity) && (entity->m_dwState & ESB_ACTIVE);
}

bool CEntityEditorInterface::SetEntityActive(CEntity* entity, i32 active) {
	if (!IsValidEntity(entity)) {
		return false;
	}
	const u32 wanted = u32(active) & ESB_ACTIVE;
	if ((entity->m_dwState & ESB_ACTIVE) == wanted) {
		return true;
	}
	entity->m_dwState ^= ESB_ACTIVE;
	entity->Post(MakeEvent(ET_Active, i32(wanted)));
	return true;
}

f32 CEntityEditorInterface::GetEntityHealth(CEntity* entity) {
	return IsValidEntity(entity) ? entity->GetHealth() : 0;
}

void CEntityEditorInterface::SetEntityHealth(CEntity* entity, f32 health) {
	if (IsValidEntity(entity)) {
		entity->m_fHealth = health;
	}
}

const char* CEntityEditorInterface::GetStateMachineName(CEntity* entity) {
	return IsValidEntity(entity) ? entity->GetStateMachineName() : nullptr;
}

// Thread 0 is valid. An empty name only ends the machine, which can't fail.
bool CEntityEditorInterface::SetStateMachine(CEntity* entity, const char* name) {
	return IsValidEntity(entity) && (entity->SetStateMachine(name) != -1 || !name || !*name);
}
