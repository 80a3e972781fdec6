#include <doctest/doctest.h>

#include "engine/stream/media.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/ai_timer.h"
#include "tests/ai/navigation/nav_game.h"

using Ids = std::vector<i32>;

static Ids Flood(CNodeStorage& storage, i32 start, f32 radius, u32 forbidden = 0) {
	Ids ids;
	const COpenListUse use;
	storage.FloodRadius(&storage.nodes[start], radius, forbidden);
	while (const TNavNode* node = storage.FloodRadiusNext(radius, forbidden)) {
		ids.push_back(node->id);
	}
	return ids;
}

TEST_CASE("a flood finds the nodes within a distance") {
	NavGame game;
	// Node 3 is two links away on the short way and one on the long one, and 4 lies behind it.
	const std::vector<QVec3> places = {{0, 0, 0}, {1000, 0, 0}, {0, 0, 1000}, {1000, 0, 1000}, {2000, 0, 2000}};
	game.Draw(places, {{0, 3, 0, 5000, 200}, {0, 1, 0, 1000}, {0, 2, 0, 1500}, {1, 3, 0, 1000}, {1, 0, 0, 1000}, {3, 4, 0, 100}});
	CHECK(Flood(game.ground, 0, 999) == Ids{});
	CHECK(Flood(game.ground, 0, 1500) == Ids{1, 2});
	CHECK(Flood(game.ground, 0, 2000) == Ids{1, 2, 3});
	// Shorter ways turn up late and give nodes again.
	CHECK(Flood(game.ground, 0, 6000) == Ids{3, 1, 2, 4, 3, 4});
	game.ground.nodes[1].flags = NNF_DOOR;
	CHECK(Flood(game.ground, 0, 2000, NNF_DOOR) == Ids{2});
	const COpenListUse use;
	game.ground.FloodRadius(nullptr, 1000, 0);
	CHECK(!game.ground.FloodRadiusNext(1000, 0));
}

// A row of nodes, half a metre from one to the next.
struct RowGame : NavGame {
	f32 before = g_fAITime;

	explicit RowGame(i32 count = 5) {
		std::vector<QVec3> places;
		std::vector<Link> links;
		for (i32 i = 0; i < count; i++) {
			places.push_back({f32(i) * 500, 0, 0});
			for (i32 to : {i - 1, i + 1}) {
				if (to >= 0 && to < count) {
					links.push_back({i, to});
				}
			}
		}
		Draw(places, links);
	}
	~RowGame() { g_fAITime = before; }

	// One character for each node: X barred, o occupied, . free.
	std::string Row() {
		std::string row;
		for (i32 i = 0; i < ground.nodeCount; i++) {
			const TNodeState& state = ground.states[i];
			row += state.flags & NSF_UNPASSABLE ? 'X' : state.owner != NO_ENTITY && state.until >= g_fAITime ? 'o' : '.';
		}
		return row;
	}
};

TEST_CASE("an entity occupies the nodes round it for a tenth of a second") {
	RowGame game;
	TNavNode* nodes = game.ground.nodes;
	CEntity* entity = game.Add(ET_CUSTOM, {1000, 0, 0});
	entity->m_WorldBox = {{600, 0, -100}, {1500, 0, 100}};
	game.ground.OccupyNodes(&nodes[2], 1000, entity, false);
	CHECK(game.Row() == "ooXXo");
	CHECK(game.ground.states[0].owner == entity->dwNumber);
	CHECK(g_nSearchNesting == 0);
	game.ground.ExpireOccupation();
	CHECK(game.Row() == "ooXXo");
	g_fAITime += 0.11f;
	CHECK(game.Row() == "..XX.");
	game.ground.ExpireOccupation();
	CHECK(game.Row() == ".....");
	entity->m_dwType = ET_TECHNICS; // people may stand beside it
	game.ground.OccupyNodes(&nodes[2], 1000, entity, false);
	CHECK(game.Row() == "..XX.");
	g_fAITime += 0.11f;
	game.ground.ExpireOccupation();
	entity->m_dwType = ET_CUSTOM;

	// A soldier in cover stands beside the node, unless the wall itself is the cover.
	REQUIRE(game.ground.AllocateTactics(2));
	for (i32 i = 0; i < 2; i++) {
		game.ground.tactics[i].flags = i ? NTF_WALL_SAFER : NTF_DUCK_SAFER;
		nodes[i].flags = NNF_COVER;
		nodes[i].tactics = &game.ground.tactics[i];
		nodes[i].tacticCount = 1;
	}
	entity->m_WorldBox = {{9000, 0, 0}, {9000, 0, 0}};
	game.ground.OccupyNodes(&nodes[0], 600, entity, false);
	CHECK(game.Row() == ".o...");
	game.ground.OccupyNodes(&nodes[0], 600, entity, true);
	CHECK(game.Row() == "oo...");

	game.ground.OccupyNodes(nullptr, 600, entity, true);
	game.ground.UnpassableNodes(nullptr, 600, 1);
	game.ground.UnpassableNode(nullptr, entity, 1);
}

TEST_CASE("barred nodes open again after a time, locked ones don't") {
	RowGame game(1200);
	game.ground.UnpassableNodes(&game.ground.nodes[0], 600000, 1);
	game.ground.states[3].Lock();
	const std::string barred(1200, 'X');
	CHECK(game.Row() == barred);
	game.ground.ExpireOccupation();
	CHECK(game.Row() == barred);
	g_fAITime += 1.5f;
	// The second call continues at node 500.
	game.ground.ExpireOccupation();
	CHECK(game.Row().find('.') == 500);
	CHECK(game.Row().rfind('.') == 999);
	game.ground.ExpireOccupation();
	game.ground.ExpireOccupation();
	CHECK(game.Row() == "...X" + std::string(1196, '.'));
	CHECK(game.ground.expiryCalls == 4);

	// A lock lasts longer than the mark, and nobody else takes the node in the meantime.
	TNodeState& state = game.ground.states[3];
	state.SetOccupant(7, 1);
	state.SetUnPassable(1, 7);
	CHECK(state.owner == NO_ENTITY);
	state.Unlock();
	state.Unlock();
	CHECK(state.lockCount == 0);
	state.SetOccupant(7, 1);
	state.SetOccupant(8, 1);
	CHECK(state.owner == 7);
	g_fAITime += 1.1f;
	state.SetOccupant(8, 1);
	CHECK(state.owner == 8);
}

TEST_CASE("claims of nodes and covers are saved, and dropped where the graph has become smaller") {
	const auto archive = [](bool saving) {
		CMedia media(false);
		REQUIRE((saving ? media.OpenForWrite("claims", "sav") : media.OpenForRead("claims", "sav")));
		CNodeStorage::ArchiveClaims(media);
		media.Close();
		CHECK(!media.failed);
	};
	RowGame game;
	game.ground.states[1].SetOccupant(7, 5);
	game.ground.states[2].SetUnPassable(5, 7);
	game.ground.states[4].SetUnPassable(5, 7);
	REQUIRE(game.ground.AllocateTactics(1));
	game.ground.tactics[0].owner = 3;
	archive(true);
	for (size_t nodes : {5, 3}) {
		game.Draw(std::vector<QVec3>(nodes));
		REQUIRE(game.ground.AllocateTactics(1));
		archive(false);
		CHECK(game.Row() == std::string(".oX.X").substr(0, nodes));
		CHECK(game.ground.states[1].owner == 7);
		CHECK(game.ground.tactics[0].owner == 3);
	}
}

TEST_CASE("links count their locks") {
	RowGame game;
	TNavLink& link = game.ground.links[0];
	for (i32 i = 0; i < 255; i++) {
		REQUIRE(game.ground.LockLink(link));
	}
	CHECK(!game.ground.LockLink(link));
	for (i32 i = 0; i < 254; i++) {
		game.ground.UnlockLink(link);
	}
	CHECK((link.flags & NLF_LOCKED) != 0);
	game.ground.UnlockLink(link);
	CHECK((link.flags & NLF_LOCKED) == 0);
	game.ground.UnlockLink(link);
	CHECK(link.lockCount == 0);
}

TEST_CASE("links and nodes under a box") {
	NavGame game;
	// The long links cross many cells; the last one passes the box at 200 units.
	game.Draw({{0, 0, 0}, {20000, 0, 0}, {0, 0, 1200}, {20000, 0, 1200}, {10000, 0, 100}}, {{0, 1}, {1, 0}, {2, 3}});
	for (i32 i = 0; i < 3; i++) {
		game.ground.links[i].passableWidth = 1000;
		game.ground.links[i].passableHeight = 1800;
	}
	game.ground.IndexNodes(false);
	const BBox box = {{9000, -100, -1000}, {11000, 100, 1000}}, above = {{9000, 1000, -1000}, {11000, 3000, 1000}};
	const struct {
		const char* what;
		BBox box;
		bool segment;
		i32 nodeRoom, linkRoom;
		Ids nodes, links;
	} cases[] = {
		{"lines", box, true, 9, 9, {4}, {1, 0}},
		{"with their width", box, false, 9, 9, {4}, {1, 0, 2}},
		{"with their height", above, false, 9, 9, {}, {1, 0, 2}},
		{"lines below the box", above, true, 9, 9, {}, {}},
		{"as far as there is room", box, false, 0, 2, {}, {1, 0}},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		i32 nodeItems[9];
		TNavLink* linkItems[9];
		TLockList<i32> nodes{nodeItems, c.nodeRoom};
		TLockList<TNavLink*> links{linkItems, c.linkRoom};
		game.ground.CollectBoxNodesAndLinks(nodes, links, c.box, c.segment);
		const auto linkIds = [&] {
			Ids ids;
			for (const TNavLink* link : links) {
				ids.push_back(i32(link - game.ground.links));
			}
			return ids;
		};
		CHECK(Ids(nodes.begin(), nodes.end()) == c.nodes);
		CHECK(linkIds() == c.links);
		nodes.count = links.count = 0;
		game.ground.CollectBoxNodes(nodes, c.box);
		game.ground.CollectBoxLinks(links, c.box, c.segment);
		CHECK(Ids(nodes.begin(), nodes.end()) == c.nodes);
		CHECK(linkIds() == c.links);
	}
}
