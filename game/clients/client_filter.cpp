// Decides which entities are sent to a client: those in the rooms that its camera sees or has just seen, and a few that
// matter everywhere.
#include <algorithm>
#include <bit>
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/world.h"
#include "game/core/bits.h"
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
	// In ascending order, each only once. Those that don't fit are the highest; an index that occurs twice then takes two places.
	void SortOnce(i32 max) {
		if (count > max) {
			std::sort(items, items + count);
			count = max;
		}
		u64 known[MAX_ENTITIES / 64 + 1] = {};
		for (i32 i = 0; i < count; i++) {
			const u32 index = u32(items[i]);
			known[index / 64] |= u64(1) << (index % 64);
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
#pragma GCC unroll 8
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

void CEntityManager::FilterRoomForClient(CRoom& room, TSentIndices& sent, bool ownRoom, const CEntity* camera, i32 client) {
	const i32 frame = i32(m_nFrameCounter);
	const f32 largeSize = game_ef_limit_size.Float(), nearDistance = game_ef_limit_distance.Float();
	const auto isWorthSending = [&](const CEntity* entity) {
		return !(entity->m_dwType & (ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC)) ||
		       Distance(entity->localBox.min, entity->localBox.max) >= largeSize ||
		       Distance(entity->origin, camera->origin) <= nearDistance;
	};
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
		if (IsSendable(entity) && entity->m_dwDeleteTime == NEVER && (isAnySent || isWorthSending(entity))) {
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

// Marks what the client sees from, his team, and the item that he can take. The states are in the order of their numbers.
static void MarkOwnEntities(CEntity* player, const CEntity* camera, i32 localPlayer, CEntityState* states, i32 count) {
	const auto mark = [&](i32 index, u32 flags, u32 renderFlags = 0) {
		CEntityState* state = std::ranges::lower_bound(states, states + count, index, {}, &CEntityState::dwNumber);
		if (state != states + count && state->dwNumber == index) {
			state->dwFlags |= flags;
			state->dwRenderFlags |= renderFlags;
		}
	};
	mark(camera->dwNumber, EF_OWN_VIEW);
	mark(localPlayer, EF_OWN_VIEW);
	if (player->m_dwType == ET_PLAYER) {
		mark(static_cast<CPlayer*>(player)->m_nSpectatorTarget.GetIndex(), EF_OWN_VIEW);
		mark(static_cast<CPlayer*>(player)->m_ScanItem.GetIndex(), 0, ERF_ALWAYS_BLINKING);
	}
	const CMonster* creature = player->GetMonster();
	if (!g_gamemode || !creature || creature->m_nTeam <= 0) {
		return;
	}
	for (CEntity* other = g_pEM->m_pTypeHead[LowestSetBit(ET_PLAYER)]; other; other = other->m_pTypeNext) {
		if (static_cast<CPlayer*>(other)->m_nTeam == creature->m_nTeam) {
			mark(other->dwNumber, EF_TEAMMATE);
		}
	}
}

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

	sent.SortOnce(max);
	for (i32 i = 0; i < sent.count; i++) {
		if (i + AHEAD < sent.count) {
			FetchState(m_Entities[sent.items[i + AHEAD]]);
		}
		CopyState(out[i], *m_Entities[sent.items[i]]);
	}
	MarkOwnEntities(record->entity, camera, localPlayer, out, sent.count);
	record->entitiesSent = sent.count;
	ReportSentStates(client, *record, out);
	return sent.count;
}

void CEntityManager::AddAlwaysSentEntity(CEntity* entity) {
	if (m_nAlwaysSentEnd - m_nAlwaysSentStart >= std::size(m_AlwaysSent)) {
		gm->Printf("Max count for 'always sent entities' reached");
		return;
	}
	m_AlwaysSent[m_nAlwaysSentEnd++ % std::size(m_AlwaysSent)] = entity->GetRef();
}
