// Decides which entities are sent to a client: those in the rooms that its camera sees or has just seen, and a few that
// matter everywhere.
#include <algorithm>
#include <bit>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/world.h"
#include "game/core/game_cvars.h"
#include "game/creatures/player/player.h"
#include "game/editors/navigation/node_editor.h"
#include "game/effects/flame.h"
#include "game/entities/manager/entity_manager.h"

static constexpr u32 NEVER_SENT = EF_HIDDEN | EF_NO_CLIENT;
// As long as there are few entities, small physics objects in the camera's own room are sent at any distance.
static constexpr i32 FEW_ENTITIES = 100;

// The indices of the entities to send. An index may occur several times, and those that don't fit are left out.
struct TSentIndices {
	i32 items[MAX_ENTITIES];
	i32 count = 0;

	void Add(const CEntity* entity) {
		if (count < MAX_ENTITIES) {
			items[count++] = entity->dwNumber;
		}
	}
	// In ascending order, each only once.
	void SortOnce() {
		u64 known[MAX_ENTITIES / 64 + 1] = {};
		for (i32 i = 0; i < count; i++) {
			known[items[i] / 64] |= u64(1) << (items[i] % 64);
		}
		count = 0;
		for (i32 word = 0; word < i32(std::size(known)); word++) {
			for (u64 left = known[word]; left; left &= left - 1) {
				items[count++] = word * 64 + std::countr_zero(left);
			}
		}
	}
};

// The entities lie all over the memory, so the next ones are fetched while one is looked at.
static constexpr i32 AHEAD = 6;
static constexpr size_t CACHE_LINE = 64;

static void FetchState(const CEntityState* state) {
	for (size_t i = 0; i < sizeof *state; i += CACHE_LINE) {
		__builtin_prefetch(reinterpret_cast<const char*>(state) + i);
	}
}

// The compiler's own copy of so large a record starts slowly.
static void CopyState(CEntityState& to, const CEntityState& from) {
	char* out = reinterpret_cast<char*>(&to);
	const char* in = reinterpret_cast<const char*>(&from);
	size_t at = 0;
	for (; at + CACHE_LINE <= sizeof to; at += CACHE_LINE) {
		std::memcpy(out + at, in + at, CACHE_LINE);
	}
	std::memcpy(out + at, in + at, sizeof to % CACHE_LINE);
}

static void FetchTested(const CEntity* entity) {
	__builtin_prefetch(&entity->dwFlags);
	__builtin_prefetch(&entity->m_dwType);
	__builtin_prefetch(&entity->m_OwnStamps);
}

static bool IsSendable(const CEntity* entity) {
	return entity->m_pClientStamps && !(entity->dwFlags & NEVER_SENT);
}

// --- One room

static bool IsWorthSending(const CEntity* entity, bool ownRoom, const CEntity* camera) {
	return !(entity->m_dwType & (ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC)) || ownRoom ||
	       Distance(entity->localBox.min, entity->localBox.max) >= game_ef_limit_size.Float() ||
	       Distance(entity->origin, camera->origin) <= game_ef_limit_distance.Float();
}

void CEntityManager::FilterRoomForClient(CRoom& room, TSentIndices& sent, bool ownRoom, const CEntity* camera, i32 client) {
	const i32 frame = i32(m_nFrameCounter);
	const auto take = [&](CEntity* entity) {
		room.m_nFilteredCounter++;
		entity->SetClientStamp(client, frame);
		const u32 flags = entity->m_dwState & ESB_FILTER ? entity->dwFlags | EF_FILTERED : entity->dwFlags & ~EF_FILTERED;
		if (flags != entity->dwFlags) { // what is written has to go back to the memory
			entity->dwFlags = flags;
		}
		sent.Add(entity);
	};
	const auto test = [&](CEntity* entity, bool isAnySent) {
		if (IsSendable(entity) && entity->m_dwDeleteTime == NEVER && IsWorthSending(entity, isAnySent, camera)) {
			take(entity);
		}
	};
	if (ownRoom) {
		for (CEntity* entity = room.m_pFirstEntity; entity; entity = entity->m_pRoomNext) {
			test(entity, sent.count <= FEW_ENTITIES);
		}
	} else {
		// In any order, so that those can be fetched whose turn comes soon.
		m_Boxes.Walk(i32(&room - m_Rooms), [&](const TBoxBlock& block) {
			for (i32 i = 0; i < block.count; i++) {
				if (i + AHEAD < block.count) {
					FetchTested(block.entities[i + AHEAD]);
				}
				test(block.entities[i], false);
			}
		});
	}
	if (game_debug_ef_curr_room_only.Int() > 1) {
		return;
	}
	for (const CRoom::ViewList& list : room.m_ViewLists) {
		for (CRoom::ViewNode* node = list.head; node; node = node->next) {
			CEntity* entity = node->entity;
			if (IsSendable(entity) && entity->m_dwDeleteTime == NEVER && entity->GetClientStamp(client) != frame) {
				take(entity);
			}
		}
	}
}

// --- The whole set

// The rooms that the camera sees now replace those of the call before last.
static void CollectSeenRooms(TRoomFilterBuffers& seen, CEntity* camera) {
	seen.currentList = seen.toggle ? 0 : 1;
	seen.toggle = !seen.toggle;
	const i32 room = camera->GetRoomNumber();
	BBox view;
	seen.count = room < 0 ? 0 : gm->pWorld->CollectRooms(room, &camera->GetViewBox(view), seen.lists[seen.currentList]);
	if (game_debug_ef_curr_room_only) {
		seen.count = std::min(seen.count, 1);
	}
}

static void MarkRooms(const TRoomFilterBuffers& seen, bool (&marks)[MAX_ROOMS]) {
	for (i32 i = 0; i < seen.count; i++) {
		marks[seen.lists[seen.currentList][i]] = true;
	}
}

// Adds objects that physics moves in the camera's room, flames, and entities that have asked to be sent always.
void CEntityManager::CollectExtraEntities(TSentIndices& sent, i32 cameraRoom, i32 client) {
	const i32 frame = i32(m_nFrameCounter);
	if (cameraRoom >= 0 && cameraRoom < m_nRooms) {
		CRoom& room = m_Rooms[cameraRoom];
		for (CEntity* entity = room.m_pListHead[RL_SHOOTABLE]; entity; entity = entity->m_pListNext[RL_SHOOTABLE]) {
			if (entity->GetClientStamp(client) == frame) {
				entity->dwFlags |= EF_FILTERED;
			} else if (IsSendable(entity) && entity->m_dwDeleteTime == NEVER) {
				room.m_nFilteredCounter++;
				entity->dwFlags |= EF_FILTERED;
				sent.Add(entity);
			}
		}
	}
	for (CFlame* flame = CFlame::GetNext(nullptr); flame; flame = CFlame::GetNext(flame)) {
		if (IsSendable(flame) && flame->GetClientStamp(client) < frame) {
			sent.Add(flame);
		}
	}
	for (u32 i = m_nAlwaysSentStart; i != m_nAlwaysSentEnd; i++) {
		const CEntity* entity = m_AlwaysSent[i % std::size(m_AlwaysSent)].Get();
		if (entity && IsSendable(entity) && entity->GetClientStamp(client) < frame) {
			sent.Add(entity);
		}
	}
}

namespace {

// What the client's copies of the entities depend on.
struct ClientView {
	i32 ownIndices[3];           // the camera and, where they exist, the spectated entity and the single player
	i32 scannedItem = NO_ENTITY; // which he can take
	i32 team = 0;                // above 0 in team games

	ClientView(CEntity* player, const CEntity* camera, i32 localPlayer) : ownIndices{camera->dwNumber, NO_ENTITY, localPlayer} {
		if (player->m_dwType == ET_PLAYER) {
			ownIndices[1] = static_cast<CPlayer*>(player)->m_nSpectatorTarget.GetIndex();
			scannedItem = static_cast<CPlayer*>(player)->m_ScanItem.GetIndex();
		}
		CMonster* creature = player->GetMonster();
		team = g_gamemode && creature ? creature->m_nTeam : 0;
	}

	u32 GetFlags(CEntity* entity) const {
		u32 flags = 0;
		if (std::ranges::count(ownIndices, entity->dwNumber)) {
			flags |= EF_OWN_VIEW;
		}
		if (team > 0 && entity->m_dwType == ET_PLAYER && static_cast<CPlayer*>(entity)->m_nTeam == team) {
			flags |= EF_TEAMMATE;
		}
		return flags;
	}
};

} // namespace

i32 CEntityManager::GetClientEntityStates(i32 client, CEntityState* out, i32 max) {
	if (g_pNodeEditor && gm->IsToolMode()) {
		return 0;
	}
	TClientRecord* record = m_pClients->Find(client);
	if (!record || !record->entity) {
		return 0;
	}
	record->roomsVisited = record->entitiesSent = 0;
	CEntity* camera = GetEntityAt(record->entity->GetCameraEntity());
	const CEntity* local = g_gamemode ? nullptr : GetLocalPlayer();
	const i32 localPlayer = local ? local->dwNumber : NO_ENTITY;
	if (!camera) {
		return 0;
	}

	// Rooms that have just gone out of sight are included once more.
	bool marks[MAX_ROOMS] = {};
	MarkRooms(record->seenRooms, marks);
	CollectSeenRooms(record->seenRooms, camera);
	MarkRooms(record->seenRooms, marks);
	record->roomsVisited = record->seenRooms.count;

	TSentIndices sent;
	const i32 cameraRoom = camera->GetRoomNumber();
	for (i32 room = 0; room < m_nRooms; room++) {
		m_Rooms[room].m_nFilteredCounter = 0;
		if (marks[room]) {
			FilterRoomForClient(m_Rooms[room], sent, room == cameraRoom, camera, client);
		}
	}
	if (game_debug_ef_curr_room_only.Int() < 2) {
		CollectExtraEntities(sent, cameraRoom, client);
	}

	// What doesn't fit are the highest indices; an entity found twice takes its place twice.
	if (sent.count <= max) {
		sent.SortOnce();
	} else {
		std::sort(sent.items, sent.items + sent.count);
	}
	const ClientView view(record->entity, camera, localPlayer);
	const i32 count = std::min(sent.count, max);
	i32 written = 0;
	for (i32 i = 0; i < count; i++) {
		if (i + AHEAD < count) {
			FetchState(m_Entities[sent.items[i + AHEAD]]);
		}
		if (i > 0 && sent.items[i] == sent.items[i - 1]) {
			continue;
		}
		CEntity* entity = m_Entities[sent.items[i]];
		CopyState(out[written], *entity);
		out[written].dwFlags |= view.GetFlags(entity);
		if (entity->dwNumber == view.scannedItem) {
			out[written].dwRenderFlags |= ERF_ALWAYS_BLINKING;
		}
		written++;
	}
	record->entitiesSent = written;
	ReportSentStates(client, *record, out);
	return written;
}

void CEntityManager::AddAlwaysSentEntity(CEntity* entity) {
	if (m_nAlwaysSentEnd - m_nAlwaysSentStart >= std::size(m_AlwaysSent)) {
		gm->Printf("Max count for 'always sent entities' reached");
		return;
	}
	m_AlwaysSent[m_nAlwaysSentEnd++ % std::size(m_AlwaysSent)] = entity->GetRef();
}
