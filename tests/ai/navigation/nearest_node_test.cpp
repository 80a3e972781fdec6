#include <doctest/doctest.h>

#include "game/ai/navigation/search/open_list.h"
#include "tests/ai/navigation/nav_game.h"

static const std::string WALL_EAST = "box 400 -1000 -2000  600 2000 2000\n";
static const std::string WALL_WEST = "box -600 -1000 -2000  -400 2000 2000\n";

TEST_CASE("an entity goes by the nearest node that it can reach") {
	for (bool walled : {false, true}) {
		CAPTURE(walled);
		NavGame game(WALL_EAST + (walled ? WALL_WEST : "") + "box -3000 -1000 1500  3000 2000 1600\n");
		game.Draw({{1000, 300, 0}, {-1010, 300, 0}, {0, 300, 3000}});
		game.ground.IndexNodes(false);
		const QVec3 place = {0, 300, 0};
		CEntity* entity = game.Add(ET_CUSTOM, place);
		entity->localBox = {{-100, 0, -100}, {100, 500, 100}};
		CHECK(game.IdAt(place) == 0);
		CHECK(game.ground.FindNodeHeap(place, entity)->id == (walled ? 0 : 1));
		CHECK(game.ground.FindNodeHeap(place, nullptr)->id == 0);
		CHECK(g_nSearchNesting == 0);

		// Nothing is traced while the open list is in use.
		const COpenListUse use;
		CHECK(game.ground.FindNodeHeap(place, entity)->id == 0);
	}
}

TEST_CASE("who is stuck gets a node that leads on, beside all walls, and not far below him or up in the air") {
	NavGame game(WALL_EAST + "box 0 460 -2000  400 600 2000\n"); // his head touches the edge of a ceiling
	game.Draw({{1000, 300, 0}, {-200, 300, 300}, {-300, -900, 0}, {-1500, 300, 0}, {-200, 1300, 0}}, {{0, 3}, {2, 3}, {3, 0}, {4, 3}});
	CEntity* entity = game.Add(ET_CUSTOM, {});
	entity->localBox = {{-100, 0, -100}, {100, 500, 100}};
	CHECK(game.ground.FindWayOut(entity->origin, *entity, nullptr)->id == 3);
	game.ground.nodes[3].pos.y = -400; // he can step down from a stage, but nobody steps up to him
	game.ground.nodes[4].pos = {-2500, 300, 0};
	CHECK(game.ground.FindWayOut(entity->origin, *entity, nullptr)->id == 4);
	game.ground.nodes[4].linkCount = 0;
	CHECK(game.ground.FindWayOut(entity->origin, *entity, nullptr)->id == 3);
	game.ground.nodes[3].linkCount = 0;
	CHECK(!game.ground.FindWayOut(entity->origin, *entity, nullptr));
}

TEST_CASE("who is stuck at the foot of a terrace gets a node down there, not the nearer one above its edge") {
	NavGame game("box -9000 -500 -9000  9000 0 9000\nbox 1000 0 -9000  9000 1200 9000\n");
	game.Draw({{1500, 1500, 0}, {-2500, 300, 0}}, {{0, 1}, {1, 0}});
	CEntity* entity = game.Add(ET_CUSTOM, {});
	entity->localBox = {{-100, 0, -100}, {100, 500, 100}};
	CHECK(game.ground.FindWayOut(entity->origin, *entity, nullptr)->id == 1);
}

TEST_CASE("who is on a boat gets a node on the quay, not the nearer one on the bed below him") {
	for (const f32 deck : {0.0f, -300.0f}) {
		NavGame game("box -9000 -1000 -9000  9000 -800 9000\nbox 1000 -800 -9000  9000 0 9000\n");
		game.Draw({{0, -500, 0}, {1500, 300, 0}}, {{0, 1}, {1, 0}});
		CEntity* entity = game.Add(ET_CUSTOM, {0, deck, 0});
		entity->localBox = {{-100, 0, -100}, {100, 500, 100}};
		CHECK(game.ground.FindWayOut(entity->origin, *entity, nullptr)->id == 1);
	}
}

TEST_CASE("who is on a wagon or table whose nodes lead nowhere gets the node at its foot") {
	NavGame game("box -9000 -500 -9000  9000 0 9000\nbox -1000 0 -1000  1000 1100 1000\n" + WALL_WEST);
	game.Draw({{0, 1400, 0}, {600, 1400, 0}, {1800, 300, 0}, {5000, 300, 0}, {-1500, 300, 0}},
	          {{0, 1}, {1, 0}, {2, 3}, {3, 2}, {3, 4}, {4, 3}});
	game.ground.NumberParts();
	CEntity* entity = game.Add(ET_CUSTOM, {0, 1100, 0});
	entity->localBox = {{-100, 0, -100}, {100, 500, 100}};
	CHECK(game.ground.FindWayOut(entity->origin, *entity, nullptr, &game.ground.nodes[3]) == &game.ground.nodes[2]);
	CHECK(game.ground.FindWayOut({-350, 1100, 0}, *entity, nullptr, &game.ground.nodes[3]) == &game.ground.nodes[2]); // touching a wall
	CHECK(!game.ground.FindWayOut({0, 5100, 0}, *entity, nullptr, &game.ground.nodes[3]));                            // from a roof
}

TEST_CASE(
	"who stands beside a table with nodes on it gets the node on the floor from which a way leads to his goal, but none behind a trench") {
	for (const bool hasTrench : {false, true}) {
		NavGame game(std::string("box -9000 -500 -9000  ") + (hasTrench ? "700" : "1200") + " 0 9000\nbox 1200 -500 -9000  9000 0 9000\n");
		game.Draw({{400, 700, 0}, {400, 700, 600}, {1500, 300, 0}, {2500, 300, 0}, {9000, 300, 0}},
		          {{0, 1}, {1, 0}, {2, 3}, {3, 2}, {3, 4}, {4, 3}});
		CEntity* entity = game.Add(ET_CUSTOM, {});
		entity->localBox = {{-100, 0, -100}, {100, 500, 100}};
		game.ground.NumberParts();
		const TNavNode* node = game.ground.FindWayOut(entity->origin, *entity, nullptr, &game.ground.nodes[4]);
		CHECK((node ? node->id : NO_NODE) == (hasTrench ? NO_NODE : 2));
	}
}

TEST_CASE("where walls are before all nodes, he gets the one that he can reach round a corner on firm ground") {
	for (const bool hasGround : {false, true}) {
		NavGame game(WALL_EAST + (hasGround ? "box -9000 -500 -9000  9000 0 9000\n" : ""));
		game.Draw({{1000, 300, 1900}, {1000, 300, 0}}, {{0, 1}});
		CEntity* entity = game.Add(ET_CUSTOM, {});
		entity->localBox = {{-100, 0, -100}, {100, 500, 100}};
		QVec3 corner;
		const TNavNode* node = game.ground.FindWayOut(entity->origin, *entity, &corner);
		CHECK(bool(node) == hasGround);
		CHECK((!hasGround || std::abs(corner.z) > 2000));
	}
}

TEST_CASE("only walkers' nodes count, unless others are asked for") {
	NavGame game;
	game.Draw({{0, 0, 0}, {1000, 0, 0}, {500, 0, 1000}, {500, 0, -1000}});
	game.ground.nodes[0].flags = NNF_FLY | NNF_AIR;
	game.ground.nodes[3].flags = NNF_AIR;
	game.ground.IndexNodes(false);
	CHECK(game.IdAt({0, 0, 0}) != 0);
	CHECK(game.ground.FindNodeByFlags({2, 0, 0}, NNF_FLY)->id == 0);
	CHECK(game.ground.FindNodeByFlags({500, 0, -900}, NNF_FLY | NNF_AIR)->id == 3);
	CHECK(!game.ground.FindNodeByFlags({0, 0, 0}, NNF_DUCK));
	game.ground.Clear();
	CHECK(!game.ground.FindNode({}));
	CHECK(!game.ground.FindNodeByFlags({}, NNF_FLY));
	CHECK(!game.ground.FindNodeHeap({}, nullptr));
}

TEST_CASE("entities forget their nearest node with the graph") {
	NavGame game;
	game.Draw({{0, 0, 0}, {1000, 0, 1000}});
	game.ground.IndexNodes(false);
	CEntity* entity = game.Add(ET_CUSTOM, {900, 0, 900});
	REQUIRE(entity->GetNearestNode() == &game.ground.nodes[1]);
	g_pFlyNodes->Clear();
	CHECK(!entity->m_pNearestNode);
	game.ground.Clear();
	CHECK(!entity->GetNearestNode());
}
