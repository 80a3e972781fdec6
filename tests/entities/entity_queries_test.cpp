#include <doctest/doctest.h>

#include <limits>
#include <vector>

#include "engine/number_text.h"
#include "game/core/events/event.h"
#include "game/entities/entity_list.h"
#include "game/entities/traces/entity_walk.h"
#include "tests/entities/entity_game.h"

static std::vector<CEntity*> Content(const TEntityList& list) {
	return {list.entities, list.entities + list.count};
}

TEST_CASE("the nearest entities come with the farthest first") {
	EntityGame game;
	std::vector<CEntity*> row;
	for (f32 distance : {40, 10, 30, 50, 20}) {
		row.push_back(game.Add(ET_DUMMY, {distance, 0, 0}));
	}
	TEntityList list;
	CHECK(game.em.GetEntitiesInRadius(NO_ENTITY, {}, 60, ET_ANY, 0, list, 3) == 3);
	CHECK(Content(list) == std::vector<CEntity*>{row[2], row[4], row[1]});

	TEntityList others;
	CHECK(game.em.GetEntitiesInRadius(row[1]->dwNumber, {}, 50, ET_ANY, 0, others, 256) == 3);
	CHECK(Content(others) == std::vector<CEntity*>{row[0], row[2], row[4]});

	// Requests for more than the list holds, or for nothing at all, are harmless.
	CHECK(game.em.GetEntitiesInRadius(NO_ENTITY, {}, 60, ET_ANY, 0, others, 0) == 0);
	CHECK(game.em.GetEntitiesInRadius(NO_ENTITY, {}, 60, ET_ANY, 0, others, -1) == 0);
	CHECK(game.em.GetEntitiesInRadius(NO_ENTITY, {}, 60, ET_ANY, 0, others, 1000) == 5);
	CHECK(others.count == 8);
}

TEST_CASE("queries with more matches than a list holds") {
	EntityGame game;
	for (i32 i = 0; i < 300; i++) {
		game.Add(i % 2 ? ET_TRIGGER : ET_DUMMY, {}, i < 100 ? 1 : 0);
	}
	const BBox box = {{-1, -1, -1}, {1, 1, 1}};
	CEntity* first = game.em.GetEntityAt(0);
	TEntityList list;
	CHECK(game.em.GetEntitiesInBox(box, ET_ANY, 0, &list) == 300);
	CHECK(list.count == 256);
	CHECK(list.entities[0]->dwNumber == 100);
	CHECK(list.entities[200]->dwNumber == 0);
	CHECK(game.em.GetEntitiesInBox(box, ET_TRIGGER, 0, nullptr) == 150);
	CHECK(game.em.GetEntitiesTouching(first, ET_ANY, nullptr, false) == 300);
	first->m_dwState |= ESB_DELETED;
	CHECK(game.em.GetEntitiesTouching(first, ET_ANY, nullptr, false) == 299);
	CHECK(game.em.GetEntitiesTouching(first, ET_ANY, nullptr, true) == 300);

	list.count = 0;
	CHECK(game.em.GetEntitiesTouchingInRooms(first, box, ET_ANY, 0, list) == 256);
	CHECK(game.em.GetEntitiesTouchingInRooms(first, box, ET_ANY, 0, list) == 0);
	list.count = 0;
	CHECK(game.em.GetListEntitiesInBox(nullptr, box, ET_ANY, 0, &list) == 150);
}

TEST_CASE("entities that stand together are found in the same order, wherever they lie in memory") {
	EntityGame game;
	CEntity* row[10];
	for (CEntity*& entity : row) {
		entity = game.Add(ET_DUMMY);
	}
	const auto findNumbers = [&game] {
		game.em.m_Boxes.Sort(0);
		std::vector<i32> numbers;
		WalkBoxesNear(game.em, {{-1, -1, -1}, {1, 1, 1}}, [&numbers](const CEntity* entity) { numbers.push_back(entity->dwNumber); });
		return numbers;
	};
	const std::vector<i32> before = findNumbers();
	CHECK(before.size() == std::size(row));
	for (size_t i = 0; i < std::size(row) / 2; i++) {
		CEntity *&one = row[i], *&other = row[std::size(row) - 1 - i];
		std::swap(game.em.m_Entities[one->dwNumber], game.em.m_Entities[other->dwNumber]);
		std::swap(one->dwNumber, other->dwNumber);
	}
	CHECK(findNumbers() == before);
}

TEST_CASE("touch volumes count with the box that they point at") {
	EntityGame game;
	CEntity* trigger = game.Add(ET_TRIGGER);
	BBox volume = {{9000, 0, 0}, {9500, 10, 10}};
	trigger->m_pWorldBox = &volume;
	TEntityList list;
	CHECK(game.em.GetListEntitiesInBox(nullptr, {{9100, 0, 0}, {9200, 5, 5}}, ET_TRIGGER, 0, &list) == 1);
	CHECK(game.em.GetListEntitiesInBox(nullptr, {{0, 0, 0}, {5, 5, 5}}, ET_TRIGGER, 0, &list) == 0);
	CHECK(game.em.GetListEntitiesInBox(trigger, {{9100, 0, 0}, {9200, 5, 5}}, ET_TRIGGER, 0, &list) == 0);
	trigger->m_pWorldBox = &trigger->m_WorldBox;
}

TEST_CASE("the nearest entity of a type is good enough within a metre") {
	EntityGame game;
	CEntity* far = game.Add(ET_DUMMY, {8000, 0, 0});
	CEntity* near = game.Add(ET_DUMMY, {5000, 0, 0});
	const BBox box = {};
	auto find = [&](f32 radius, bool useVisibility = false, u32 exclusion = 0) {
		return game.em.FindNearestEntityOfType(box, ET_DUMMY, radius, useVisibility, exclusion, true);
	};
	CHECK(find(10000) == near);
	CHECK(find(4500) == nullptr);
	CHECK(find(10000, true) == nullptr);
	near->m_dwState |= ESB_LOCKED;
	CHECK(find(10000, false, ESB_LOCKED) == far);
	far->m_dwState |= ESB_DELETED;
	CHECK(find(10000, false, ESB_LOCKED) == nullptr);
	CEntity* close = game.Add(ET_DUMMY, {1400, 0, 0});
	CEntity* closer = game.Add(ET_DUMMY, {600, 0, 0});
	CHECK(find(10000) == close);
	CHECK(find(500) == closer);
}

TEST_CASE("events reach everybody in a box as copies") {
	EntityGame game;
	const i32 before = g_EventPool.GetUsedCount();
	CEntity* a = game.Add(ET_DUMMY);
	CEntity* b = game.Add(ET_DUMMY, {}, 4);
	CEntity* hidden = game.Add(ET_DUMMY);
	CEntity* away = game.Add(ET_DUMMY, {9000, 0, 0});
	hidden->dwFlags |= EF_HIDDEN;
	b->dwFlags |= EF_HELP_FRAME;
	const BBox box = {{-1, -1, -1}, {1, 1, 1}};
	game.em.PostEventInBox(box, ET_ANY, NewEvent(ET_Test), EF_HIDDEN);
	CHECK(a->GetQueuedCount() == 1);
	CHECK(b->GetQueuedCount() == 1);
	CHECK(hidden->GetQueuedCount() == 0);
	CHECK(away->GetQueuedCount() == 0);
	CHECK(g_EventPool.GetUsedCount() == before + 2);
	game.em.PostEventInBoxFlags(box, ET_ANY, NewEvent(ET_Test), 0, EF_HELP_FRAME);
	CHECK(a->GetQueuedCount() == 1);
	CHECK(b->GetQueuedCount() == 2);
	game.em.PostEventInBox(box, ET_ANY, nullptr, 0);

	SUBCASE("a box without end holds everybody") {
		static constexpr f32 END = std::numeric_limits<f32>::infinity();
		game.em.PostEventInBox({{-END, -END, -END}, {END, END, END}}, ET_ANY, NewEvent(ET_Test), 0);
		CHECK(away->GetQueuedCount() == 1);
	}
	SUBCASE("with the last event of the pool nobody gets a copy") {
		std::vector<EventPtr> all;
		while (EventPtr event = NewEvent(ET_Test)) {
			all.push_back(std::move(event));
		}
		EventPtr last = std::move(all.back());
		all.pop_back();
		game.em.PostEventInBox(box, ET_ANY, std::move(last), 0);
		CHECK(a->GetQueuedCount() == 1);
		CHECK(NewEvent(ET_Test) != nullptr);
	}
}

TEST_CASE("entities by name") {
	EntityGame game;
	CEntity* player = game.Add(ET_PLAYER);
	player->SetName("lamp", false);
	game.Add(ET_DUMMY)->SetName("lamp", false);
	game.Add(ET_DUMMY);
	game.Add(ET_DUMMY)->SetName("lamp", false);
	game.Add(ET_DUMMY)->SetName(" old lamp", false);
	game.em.m_pClients->GetRecord(0).entity = player;
	game.em.m_pClients->SetInUse(0, true);
	struct {
		const char* name;
		i32 index;
	} cases[] = {
		{"lamp", 1},
		{"Lamp", NO_ENTITY},
		{nullptr, NO_ENTITY},
		{"UNNAMED", 2},
		{" old lamp", 4},
		{"$client0", 0},
		{" $client0", 0},
		{" $cli ent 0", 0},
		{"$client", NO_ENTITY},
		{"$clientx", 0},
		{"$client-1", 0},
		{"$client7", NO_ENTITY},
		{"$client99999999999", NO_ENTITY},
	};
	for (const auto& test : cases) {
		CAPTURE(test.name);
		CHECK(game.em.FindEntityIndexByName(test.name) == test.index);
	}
	CHECK(game.Printed("CEntityManager::FindEntityByName : incorrect client name"));
	CHECK(!game.Printed("client7 doesn't exist"));
	gm->pConsole->SetVariableInt("g_developer", 1);
	CHECK(!game.em.FindEntityByNameCmd("$client7"));
	CHECK(game.Printed("CEntityManager::FindEntityByName : client7 doesn't exist"));
	CHECK(game.em.m_nSelectedEntity == NO_ENTITY);
	CHECK(game.em.FindEntityByNameCmd("lamp"));
	CHECK(game.em.m_nSelectedEntity == 1);
	CHECK(game.em.IsValidEntityPointer(player));
	CHECK(!game.em.IsValidEntityPointer(nullptr));
}
