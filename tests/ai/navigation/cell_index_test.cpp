#include <doctest/doctest.h>

#include <cfloat>
#include <set>

#include "game/ai/navigation/graph/index_cell_cache.h"
#include "game/core/ai_cvars.h"
#include "game/core/random.h"
#include "tests/ai/navigation/nav_game.h"

TEST_CASE("two nodes, indexed, saved and loaded") {
	const struct {
		const char* command;
		const char* links;
		const char* coincidences;
		uintmax_t fileSize;
	} cases[] = {
		{"indexnodes nofilter", "Created 4 indexed links", "Detected 65533 coincide indexes", 1048988},
		{"indexnodes", "Created 5 indexed links", "Detected 65531 coincide indexes", 1048992},
	};
	for (const auto& c : cases) {
		CAPTURE(c.command);
		NavGame game;
		game.Draw({{0, 0, 0}, {510, 0, 510}});
		game.host.commands.Run(-1, c.command);
		CHECK(game.Printed(c.links));
		CHECK(game.Printed("Created 0 link indices"));
		CHECK(game.Printed("Detected 65534 empty cells"));
		CHECK(game.Printed(c.coincidences));
		CHECK(game.Printed("Index time TIMING"));
		CHECK(game.ground.cellSizeX == 3);
		CHECK(game.ground.cellSizeZ == 3);

		game.host.commands.Run(-1, "savenodes none");
		CHECK(game.FileSize() == c.fileSize);
		game.ground.Clear();
		game.host.commands.Run(-1, "loadnodes");
		CHECK(!game.Printed("Can`t load nodes"));
		CHECK(game.Printed("Can`t load fly nodes"));
		CHECK(game.IdAt({505, 0, 505}) == 1);
		CHECK(game.IdAt({5, 0, 5}) == 0);
	}
}

static std::vector<QVec3> RandomPlaces(i32 count, i32 step, i32 height) {
	std::vector<QVec3> places;
	for (i32 i = 0; i < count; i++) {
		places.push_back({f32(Random() % 40 * step), f32(height ? Random() % height : 0), f32(Random() % 40 * step)});
	}
	return places;
}

TEST_CASE("on level ground the nearest node of all is found from everywhere") {
	NavGame game;
	const std::vector<QVec3> places = RandomPlaces(60, 317, 0);
	game.Draw(places);
	game.ground.IndexNodes(false);
	for (i32 i = 0; i < 20000; i++) {
		const QVec3 place = {f32(Random()) * 0.5f - 1000, 0, f32(Random()) * 0.5f - 1000};
		f32 nearest = FLT_MAX;
		for (const QVec3& node : places) {
			nearest = std::min(nearest, Distance(node, place));
		}
		const TNavNode* found = game.ground.FindNode(place);
		// Beyond the border only the border's cells count.
		const bool inside = place.x >= 0 && place.z >= 0 && place.x <= 12363 && place.z <= 12363;
		if (!found || (inside && Distance(found->pos, place) > nearest)) {
			FAIL("not the nearest node at ", place.x, " ", place.z);
		}
	}
}

// Tests every node for every cell, which the index avoids.
static std::vector<TCellCandidate> PlainCandidates(CNodeStorage& storage, i32 cell, f32 height, f64 difference) {
	const QVec3 centre = storage.CellCentre(cell);
	storage.openCount = 0;
	for (i32 i = 0; i < storage.nodeCount; i++) {
		const QVec3& pos = storage.nodes[i].pos;
		if (&storage.GetCell(pos) != &storage.cells[cell]) {
			storage.PushCandidate(storage.nodes[i],
			                      std::sqrt((pos.x - centre.x) * (pos.x - centre.x) + (pos.z - centre.z) * (pos.z - centre.z)));
		}
	}
	std::vector<TCellCandidate> found;
	while (storage.openCount) {
		const TNavNode* node = storage.PopCandidate();
		const f32 distance = storage.searchStates[node->id].f;
		const bool covered = std::any_of(found.begin(), found.end(), [&](const TCellCandidate& other) {
			return std::abs(other.pos.y - node->pos.y) <= height && f64(distance) - other.distance > difference;
		});
		if (!covered) {
			found.push_back({node->pos, distance, storage.CellNumber(&storage.GetCell(node->pos)), node->id});
		}
	}
	return found;
}

TEST_CASE("the candidates of a cell, with slopes, floors and nodes at the same distance") {
	for (i32 height : {1, 90, 500, 3000}) {
		CAPTURE(height);
		NavGame game;
		game.Draw(RandomPlaces(40, 510, height));
		game.ground.IndexNodes(false);
		const f64 difference = std::hypot(game.ground.cellSizeX, game.ground.cellSizeZ) * 1.1;
		TIndexCellCache cache(game.ground, 100, difference);
		for (i32 cell = 0; cell < CNodeStorage::CELL_COUNT; cell += 7) {
			const std::vector<TCellCandidate> plain = PlainCandidates(game.ground, cell, 100, difference);
			const auto& quick = cache.Find(cell);
			// Of nodes in one cell and at one distance it doesn't matter which comes first.
			const bool same = std::equal(quick.begin(), quick.end(), plain.begin(), plain.end(),
			                             [](const auto& a, const auto& b) { return a.distance == b.distance && a.cell == b.cell; });
			if (!same) {
				FAIL("cell ", cell, " has ", quick.size(), " candidates instead of ", plain.size(), ", or in another order");
			}
			std::set<i32> cells, neighbours;
			for (const TCellCandidate& candidate : plain) {
				cells.insert(candidate.cell);
			}
			const TNodeCell& indexed = game.ground.cells[cell];
			for (i32 i = 0; i < indexed.neighbourCount; i++) {
				neighbours.insert(game.ground.CellNumber(indexed.neighbours[i]));
			}
			if (neighbours != cells || indexed.neighbourCount != i32(cells.size())) {
				FAIL("cell ", cell, " has other neighbours than the cells of its candidates");
			}
		}
	}
}

TEST_CASE("the filter leaves out nodes that something much nearer makes needless") {
	const std::string ceiling = "box -2000 2000 -2000  9000 2100 9000\n", wall = "box 2500 -1000 -2000  2600 1900 9000\n";
	const struct {
		const char* what;
		std::string solids;
		f32 factor;
		bool found;
	} cases[] = {
		{"the nearer node is on another floor", ceiling, 2, true},
		{"it is, but too much nearer", ceiling, 1.1f, false},
		{"it is, and there is a wall before the other", ceiling + wall, 2, false},
		{"it can be reached", "", 2, false},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		NavGame game(c.solids);
		game.Draw({{0, 4000, 0}, {5000, 0, 0}, {5000, 0, 5000}});
		nd_indexfilterfactor.Record()->SetFloat(c.factor);
		for (bool filter : {false, true}) {
			game.ground.IndexNodes(filter);
			const TNodeCell& cell = game.ground.GetCell({200, 0, 100});
			const bool found = std::count(cell.neighbours, cell.neighbours + cell.neighbourCount, game.ground.states[1].cell);
			CHECK(found == (c.found || !filter));
		}
	}
}

TEST_CASE("the size of the cells") {
	const struct {
		f32 from, to;
		i32 size;
	} cases[] = {{0, 254, 1}, {0, 255, 2}, {0, 510, 3}, {5.5f, 5.5f, 1}, {5, 5, 1}, {-2e9f, 2e9f, 15686276}};
	NavGame game;
	for (const auto& c : cases) {
		CAPTURE(c.to);
		game.Draw({{c.from, 0, 0}, {c.to, 0, 1000}});
		game.ground.IndexNodes(false);
		CHECK(game.ground.cellSizeX == c.size);
		CHECK(game.ground.FindNode({-1e12f, 0, -1e12f}) == &game.ground.nodes[0]);
	}
	game.Draw({{0, 0, 0}});
	game.recorder.Clear();
	game.ground.IndexNodes(true);
	CHECK(game.Printed("Indexator memory usage 0.00 percent; 0 bytes."));
	CHECK(game.Printed("Index time TIMING"));
	CHECK(!game.Printed("Created"));
	CHECK_MESSAGE(!game.ground.SaveStorage(), "a graph without cells would spoil the file");

	game.Draw({{0, 0, 0}, {510, 0, 510}});
	ai_memnodeindexator.Record()->SetInt(1023);
	game.ground.IndexNodes(true);
	CHECK(game.Printed("Can`t allocate index nodes tag - bad cvar ai_memnodeindexator value"));
	CHECK(game.IdAt({500, 0, 500}) == 1);
	CHECK(game.ground.SaveStorage());
}

TEST_CASE("every cell knows the links that cross it, the last one first") {
	NavGame game;
	game.Draw({{0, 0, 0}, {25500, 0, 0}, {0, 0, 25500}}, {{0, 1}, {0, 2}, {1, 0}});
	for (i32 i = 0; i < 3; i++) {
		game.ground.links[i].passableWidth = 80;
		game.ground.links[i].passableHeight = 1800;
	}
	game.ground.IndexNodes(false);
	const auto linksAt = [&](const QVec3& place) {
		std::vector<i32> links;
		for (const TLinkIndex* index = game.ground.GetCell(place).linkIndex; index && index->link != -1; index++) {
			links.push_back(index->link);
		}
		return links;
	};
	CHECK(linksAt({0, 0, 0}) == std::vector<i32>{2, 1, 0});
	CHECK(linksAt({12000, 0, 0}) == std::vector<i32>{2, 0});
	CHECK(linksAt({0, 0, 12000}) == std::vector<i32>{1});
	CHECK(linksAt({12000, 0, 12000}).empty());
	CHECK(game.ground.linkIndices[game.ground.linkIndexCount - 1].link == -1);
}
