#include <doctest/doctest.h>

#include <vector>

#include "engine/model.h"
#include "game/core/game_clock.h"
#include "game/entities/entity_list.h"
#include "tests/entities/entity_game.h"

TEST_CASE("the slot released last is taken next, and the walk stays in order") {
	EntityGame game;
	for (i32 i = 0; i < 10; i++) {
		game.Add(ET_DUMMY);
	}
	const TEntityRef seven = game.em.GetEntityAt(7)->GetRef();
	CHECK(seven.Get() == game.em.GetEntityAt(7));
	game.Remove(3);
	game.Remove(7);
	CHECK(game.em.GetEntityState(7) == nullptr);
	CHECK(game.em.GetNextEntity(7) == 8);
	CHECK(game.em.IsEntityRemoved(7));

	CEntity* first = game.Add(ET_DUMMY);
	CEntity* second = game.Add(ET_DUMMY);
	CHECK(first->dwNumber == 7);
	CHECK(first->dwSelfNumber == 7);
	CHECK(first->m_nUID == EntityUid(11));
	CHECK(second->dwNumber == 3);
	CHECK(second->m_nUID == EntityUid(12));
	CHECK(game.Walk() == std::vector<i32>{0, 1, 2, 3, 4, 5, 6, 7, 8, 9});
	CHECK(game.em.GetEntityCount() == 10);
	CHECK(seven.Get() == nullptr);
	CHECK(game.em.GetEntityOfType({7, EntityUid(11)}, ET_DUMMY | ET_ITEM) == first);
	CHECK(game.em.GetEntityOfType({7, EntityUid(11)}, ET_ITEM) == nullptr);
	CHECK(game.em.FindEntityByUID(EntityUid(12)) == second);

	SUBCASE("a type without a class takes neither slot nor id") {
		CHECK(game.em.Create(ET_CONSTRUCTION) == nullptr);
		CEntity* next = game.Add(ET_DUMMY);
		CHECK(next->dwNumber == 10);
		CHECK(next->m_nUID == EntityUid(13));
	}
	SUBCASE("after a flush all begins anew") {
		FlushEntities();
		CHECK(game.em.GetFirstEntity() == -1);
		CHECK(game.Add(ET_DUMMY)->GetRef() == TEntityRef(0, EntityUid(1)));
		CHECK(game.Add(ET_DUMMY)->GetRef() == TEntityRef(1, EntityUid(2)));
	}
}

TEST_CASE("a full table is reported with its statistics") {
	EntityGame game;
	for (i32 i = 0; i < MAX_ENTITIES; i++) {
		REQUIRE(game.em.Create(i % 5 ? ET_DUMMY : ET_TRIGGER));
	}
	CHECK(game.em.Create(ET_DUMMY) == nullptr);
	CHECK(game.em.GetEntityCount() == MAX_ENTITIES);
	CHECK(game.Printed("entity type 'trigger'           : parsed     0   created     0   total   819"));
	CHECK(game.Printed("TOTAL                           : parsed     0   created     0   total  4095"));
	CHECK(game.recorder.Has(LogKind::Error, "CEntityManager::Create() : Cannot add to entities array"));
}

TEST_CASE("an entity stays awake until the latest time that was asked for") {
	EntityGame game;
	CEntity* entity = game.Add(ET_DUMMY);
	game.em.SleepEntity(entity);
	CHECK(game.em.m_WakeList.GetCount() == 0);
	game.em.WakeEntity(entity, 500);
	game.em.WakeEntity(entity, 100);
	REQUIRE(game.em.IsWakeSlotInUse(entity->m_nWakeRecord));
	CHECK(game.em.m_WakeList.GetCount() == 1);
	CHECK(game.em.m_WakeList[entity->m_nWakeRecord].wakeTime == GetGameTime() + 500);
	CHECK(game.em.m_WakeList[entity->m_nWakeRecord].entity == entity->dwNumber);
	game.em.SleepEntity(entity);
	CHECK(entity->m_nWakeRecord == -1);
	CHECK(game.em.m_WakeList.GetCount() == 0);
}

TEST_CASE("nothing points at an entity that is gone") {
	EntityGame game;
	CEntity* door = game.Add(ET_DOOR);
	CEntity* part = game.Add(ET_DUMMY);
	part->m_Owner = door->GetRef();
	game.em.m_Rooms[100].AddViewLink(door, RVL_VIEWED_FROM);
	game.em.m_Rooms[3].AddViewLink(part, RVL_LOCATED_IN);
	game.em.m_Rooms[3].AddViewLink(door, RVL_LOCATED_IN);
	TClientRecord& client = game.em.m_pClients->GetRecord(0);
	client.entity = door;
	client.entityIndex = door->dwNumber;

	game.Remove(door->dwNumber);
	game.Add(ET_DOOR);
	CHECK(part->m_Owner.Get() == nullptr);
	CHECK(client.entity == nullptr);
	CHECK(client.entityIndex == NO_ENTITY);
	CHECK(game.em.m_Rooms[100].m_ViewLists[RVL_VIEWED_FROM].head == nullptr);
	CHECK(game.em.m_Rooms[3].m_ViewLists[RVL_LOCATED_IN].count == 1);
	CHECK(game.em.m_Rooms[3].HasViewLink(part, RVL_LOCATED_IN));
}

TEST_CASE("type keywords") {
	EntityGame game;
	CHECK(game.em.GetTypeMaskByName("monster") == ET_ACTOR);
	CHECK(game.em.GetTypeMaskByName("Monster") == ET_INVALID_TYPE);
	CHECK(game.Printed("Unknown entity type 'Monster'"));
	CVarsContainer words;
	CHECK(game.em.GetTypeMaskFromList(nullptr) == 0);
	words.Tokenize("door dragon player");
	CHECK(game.em.GetTypeMaskFromList(&words) == (ET_DOOR | ET_PLAYER | ET_INVALID_TYPE));
	CHECK(game.Printed("Unknown entity type 'dragon'"));
	CHECK(game.em.GetTypeKeyword(0) == std::string("BAD_TYPE"));
	CHECK(game.em.GetTypeKeyword(ET_INVALID_TYPE) == std::string());
	CHECK(game.em.GetTypeName(ET_PLAYER | ET_ACTOR) == std::string("monster player "));
	CHECK(std::string(game.em.GetTypeName(ET_ANY)).size() == 255);
	game.em.RegisterTypeKeyword("nothing", 0);
	CHECK(game.em.GetTypeMaskByName("nothing") == ET_INVALID_TYPE);
}

TEST_CASE("portals count their open doors") {
	EntityGame game;
	game.em.SetPortalOpen(0, true); // without a level there are none
	game.em.m_nPortals = 3;
	game.em.m_pPortalCounters.reset(new i32[3]{-1, -1, 0});
	game.em.ResetPortal(0, false);
	game.em.ResetPortal(1, true);
	game.em.SetPortalOpen(2, false);
	game.em.SetPortalOpen(3, true);
	game.em.SetPortalOpen(-1, true);
	CHECK(game.em.m_pPortalCounters[0] == 0);
	CHECK(game.em.m_pPortalCounters[1] == 1);
	CHECK(game.em.m_pPortalCounters[2] == -1);
}

TEST_CASE("the broadcast ring owns its events") {
	EntityGame game;
	const i32 before = g_EventPool.GetUsedCount();
	game.em.m_nFrameCounter = 5;
	game.em.BroadcastEvent(nullptr, ET_ANY);
	game.em.BroadcastEvent(NewEvent(ET_RescanActivators), ET_TRIGGER);
	const TBroadcastRing& ring = game.em.m_Broadcasts;
	CHECK(ring.tail == 1);
	CHECK(ring.entries[0].event->id == ET_RescanActivators);
	CHECK(ring.entries[0].frameTag == 5);
	CHECK(ring.entries[0].typeMask == ET_TRIGGER);

	// A state as after many frames: only one place is left, at the end of the array.
	game.em.m_Broadcasts.entries[2047] = game.em.m_Broadcasts.entries[0];
	game.em.m_Broadcasts.entries[0] = {};
	game.em.m_Broadcasts.head = 2047;
	game.em.m_Broadcasts.tail = 2045;
	game.em.BroadcastEvent(NewEvent(ET_Test), ET_ANY);
	CHECK(!game.Printed("Broadcast buffer overrun"));
	game.em.BroadcastEvent(NewEvent(ET_Test), ET_ANY);
	CHECK(game.Printed("Broadcast buffer overrun"));
	CHECK(ring.tail == 2046);
	CHECK(g_EventPool.GetUsedCount() == before + 2);

	FlushEntities();
	CHECK(g_EventPool.GetUsedCount() == before);
	CHECK(ring.head == 0);
	CHECK(ring.tail == 0);
	CHECK(game.em.m_nFrameCounter == 0);
}

TEST_CASE("an event for one entity is queued, or released when the entity is gone") {
	EntityGame game;
	const i32 before = g_EventPool.GetUsedCount();
	CEntity* entity = game.Add(ET_DUMMY);
	game.em.PostEventToEntity(entity->dwNumber, NewEvent(ET_Test).release());
	CHECK(entity->GetQueuedCount() == 1);
	CHECK(entity->m_nWakeRecord != -1);
	game.em.PostEventToEntity(NO_ENTITY, NewEvent(ET_Test).release());
	game.em.PostEventToEntity(entity->dwNumber, nullptr);
	CHECK(g_EventPool.GetUsedCount() == before + 1);
}

TEST_CASE("slots for attached items") {
	EntityGame game;
	struct {
		const char* tag;
		const char* item;
		i32 slot;
		i32 counter;
	} cases[] = {
		{"", "medikit", 1, 32},     {"", "Gas_Mask", 0, 32},    {"", "grenade", 8, 32},    {"", "hat", 31, 31},
		{"BackPrimary", "", 3, 32}, {"itembox9", "hat", 9, 32}, {"itembox10", "", -1, 32},
	};
	for (const auto& test : cases) {
		CAPTURE(test.tag);
		CAPTURE(test.item);
		i32 counter = 0;
		CHECK(game.em.GetAttachSlotId(test.tag, test.item, &counter) == test.slot);
		CHECK(counter == test.counter);
	}
	i32 counter = 0, slot = 0;
	for (i32 i = 0; i < 22; i++) {
		slot = game.em.GetAttachSlotId("", "hat", &counter);
	}
	CHECK(slot == 10);
	CHECK(game.em.GetAttachSlotId("", "hat", &counter) == -2);
	CHECK(counter == 10);
}

TEST_CASE("clients and their bodies") {
	EntityGame game;
	CEntity* body = game.Add(ET_PLAYER);
	TClientRecord& client = game.em.m_pClients->GetRecord(0);
	i32 number = 0;
	CHECK(!game.em.GetEntityClientNumber(body->dwNumber, &number));
	CHECK(number == 999);
	PlayerStateRecord state{};
	game.em.GetPlayerState(-1, &state);
	CHECK(game.Printed("GetPlayerState for non-existing client -1"));
	CHECK(game.em.GetClientEntity(0) == NO_ENTITY);

	client.entity = body;
	client.entityIndex = body->dwNumber;
	client.clientNumber = 0;
	client.lastCommandWord = 77;
	body->m_pClientRecord = &client;
	CHECK(!game.em.GetEntityClientNumber(body->dwNumber, &number));
	CHECK(number == 0);
	game.em.m_pClients->SetInUse(0, true);
	CHECK(game.em.GetEntityClientNumber(body->dwNumber, &number));
	CHECK(game.em.GetLocalPlayer() == body);
	game.em.GetPlayerState(0, &state);
	CHECK(state.lastCommandWord == 77);
}
