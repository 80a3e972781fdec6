#include <doctest/doctest.h>

#include <cstring>

#include "game/ai/navigation/graph/node_file_records.h"
#include "tests/ai/navigation/nav_game.h"

static constexpr const char* FILE_NAME = "levels/test/test.nds";

// The places of the sections in the file of the graph below.
namespace at {
constexpr size_t NODES = sizeof(TNodeFileHeader);
constexpr size_t LINKS = NODES + 3 * sizeof(TNodeFileRecord) + sizeof(TNodeFileTag);
constexpr size_t CELLS = LINKS + 4 * sizeof(TNavLink) + sizeof(TNodeFileTag);
constexpr size_t NODE_ORDER = CELLS + CNodeStorage::CELL_COUNT * sizeof(TNodeFileCell) + sizeof(TNodeFileTag);
constexpr size_t CELL_INDEX = NODE_ORDER + 3 * sizeof(i32) + sizeof(TNodeFileTag);
} // namespace at

// Three nodes in a row with links both ways; the middle one has a tactic. Three links are climbs: over a wall, there and
// back, and down a ledge.
struct FileGame : NavGame {
	FileGame() {
		Draw({{0, 0, 0}, {3000, 100, 1000}, {6000, -900, 0}}, {{0, 1, NLF_CLIMBLOW}, {1, 0, NLF_CLIMBLOW}, {1, 2, NLF_CLIMBLOW}, {2, 1}});
		REQUIRE(ground.AllocateTactics(1));
		ground.tactics[0] = {{1, 0, 0}, 1500, NTF_WALL_SAFER | NTF_HIDE | NTF_ANGLE_45, 7};
		ground.nodes[1].tactics = ground.tactics;
		ground.nodes[1].tacticCount = 1;
		ground.nodes[1].flags = NNF_COVER;
		ground.nodes[1].radius = 700;
		ground.IndexNodes(false);
		REQUIRE(ground.SaveStorage());
	}
	std::string File() { return Read(FILE_NAME); }
	size_t CellIndexEnd() { return at::CELL_INDEX + size_t(ground.cellIndexCount) * sizeof(i32); }
};

template <class T>
static std::string With(std::string file, size_t place, T value) {
	std::memcpy(&file[place], &value, sizeof value);
	return file;
}

TEST_CASE("a graph is the same after it was saved and read, except for temporary marks") {
	FileGame game;
	CNodeStorage& ground = game.ground;
	ground.links[0].badCount = 5;
	REQUIRE(ground.LockLink(ground.links[1]));
	REQUIRE(ground.SaveStorage());
	CHECK(ground.links[1].lockCount == 0);
	CHECK(ground.links[0].badCount == 1);

	for (const char* name : {"", "test"}) {
		REQUIRE(ground.LoadStorage(name));
		REQUIRE(ground.nodeCount == 3);
		const TNavNode& middle = ground.nodes[1];
		CHECK(middle.pos == QVec3{3000, 100, 1000});
		CHECK(middle.radius == 700);
		CHECK(middle.linkCount == 2);
		CHECK(middle.FindLink(2) == &ground.links[2]);
		CHECK(ground.links[0].flags == (NLF_ALL | NLF_CLIMBLOW | NLF_COOL));
		CHECK(ground.links[1].flags == (NLF_ALL | NLF_CLIMBLOW | NLF_COOL));
		CHECK(ground.links[2].flags == (NLF_ALL | NLF_COOL));
		REQUIRE(middle.tacticCount == 1);
		CHECK(middle.tactics->distance == 1500);
		CHECK(middle.tactics->flags == (NTF_WALL_SAFER | NTF_ANGLE_45));
		CHECK(middle.tactics->owner == 0);
		CHECK((middle.flags & NNF_ACCURATE) != 0);
		CHECK(ground.states[1].cell == &ground.GetCell(middle.pos));
		CHECK(ground.meanHeight == -266);
		CHECK(game.IdAt({5900, 0, 0}) == 2);
	}
	// Those marks are no part of the checksums.
	const u32 nodeCrc = ground.nodeCrc, linkCrc = ground.linkCrc;
	nd_autoaccuratelinklimit.Record()->SetInt(1);
	REQUIRE(ground.LoadStorage());
	CHECK((ground.nodes[0].flags & NNF_ACCURATE) != 0);
	CHECK((ground.nodes[1].flags & NNF_ACCURATE) == 0);
	CHECK(ground.nodeCrc == nodeCrc);
	CHECK(ground.linkCrc == linkCrc);
}

TEST_CASE("nodes on a bridge must be met exactly, from one head to the other") {
	// A platform with a bridge to a ledge along a wall, which is as narrow.
	NavGame game("box -8000 0 -4000  0 3000 4000\nbox 0 2800 -800  6000 3000 800\n"
	             "box 6000 0 -4000  7500 3000 4000\nbox 7500 0 -4000  8000 6000 4000\n");
	const f32 height = 3300;
	NavGame::Draw({{-4000, height, 0}, {-200, height, 3000}, {-200, height, 0}, {3000, height, 0}, {6750, height, 3000}});
	nd_autoaccuratelinklimit.Record()->SetInt(-1);
	game.ground.IndexNodes(false);
	REQUIRE(game.ground.SaveStorage());
	REQUIRE(game.ground.LoadStorage());
	for (i32 i = 0; i < 5; i++) {
		CAPTURE(i);
		CHECK(bool(game.ground.nodes[i].flags & NNF_ACCURATE) == (i >= 2));
	}
}

TEST_CASE("another kind of file leaves the graph unchanged, without a message") {
	FileGame game;
	const std::string file = game.File();
	constexpr size_t reserved = 12, version = 14, nodeCount = 52, linkCount = 56;
	const struct {
		const char* what;
		std::string file;
		bool accepted;
	} cases[] = {
		{"a short header", file.substr(0, 67), false},
		{"another tag", With(file, 0, 'X'), false},
		{"another form", With(With(file, reserved, u16(1)), version, u16(3)), false},
		{"an older version", With(file, version, u16(1)), true},
		{"a later form of this version", With(file, reserved, u16(1)), true},
		{"too many nodes", With(file, nodeCount, 16384), false},
		{"less than no nodes", With(file, nodeCount, -1), false},
		{"less than no links", With(file, linkCount, -1), false},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		game.Write(FILE_NAME, c.file);
		game.ground.expiryCalls = 9;
		game.recorder.Clear();
		CHECK(game.ground.LoadStorage() == c.accepted);
		CHECK(game.ground.expiryCalls == (c.accepted ? 0 : 9));
		CHECK(!game.Printed("terrible"));
	}
	CHECK(!game.ground.LoadStorage("elsewhere"));
	CHECK(game.ground.loaded);
}

TEST_CASE("a damaged node file gives its error and an empty graph") {
	FileGame game;
	const std::string file = game.File();
	const size_t cellIndexEnd = game.CellIndexEnd(), linkIndices = cellIndexEnd + sizeof(TNodeFileTag);
	const i32 cellIndexCount = game.ground.cellIndexCount, linkIndexCount = game.ground.linkIndexCount;
	constexpr size_t node = at::NODES + sizeof(TNodeFileRecord);
	const struct {
		i32 code;
		std::string file;
	} cases[] = {
		{1, file.substr(0, at::NODES + 200)},
		{1, With(file, node, 2)}, // id
		{1, With(file, node + offsetof(TNodeFileRecord, tacticCount), 5)},
		{1, With(file, node + offsetof(TNodeFileRecord, linkCount), 4)},
		{1, With(file, node + offsetof(TNodeFileRecord, firstLink), -1)},
		{2, With(file, node + offsetof(TNodeFileRecord, cellX), i16(256))},
		{2, With(file, node + offsetof(TNodeFileRecord, cellZ), i16(-1))},
		{3, With(file, at::LINKS - 1, 'X')},
		{4, file.substr(0, at::LINKS + 40)},
		{4, With(file, at::LINKS, i16(3))},    // target
		{4, With(file, at::LINKS + 4, -1.0f)}, // length
		{5, file.substr(0, at::CELLS - 1)},
		{6, file.substr(0, at::CELLS + 1000)},
		{7, With(file, at::CELLS, cellIndexCount)},
		{8, With(file, at::CELLS + 4, 3)},
		{81, With(file, at::CELLS + 8, linkIndexCount)},
		{9, With(file, at::NODE_ORDER - 2, 'X')},
		{10, file.substr(0, at::NODE_ORDER + 5)},
		{11, With(file, at::NODE_ORDER, 3)},
		{13, file.substr(0, at::CELL_INDEX - 4)},
		{14, file.substr(0, at::CELL_INDEX + 2)},
		{15, With(file, at::CELL_INDEX, 65536)},
		{16, With(file, cellIndexEnd, 'X')},
		{17, file.substr(0, file.size() - 1)},
		{17, With(file, linkIndices, 4)},     // link
		{17, With(file, file.size() - 8, 0)}, // the last list has no end
	};
	for (const auto& c : cases) {
		CAPTURE(c.code);
		CAPTURE(&c - cases);
		game.Write(FILE_NAME, file);
		REQUIRE(game.ground.LoadStorage());
		game.Write(FILE_NAME, c.file);
		game.recorder.Clear();
		CHECK(!game.ground.LoadStorage());
		CHECK_MESSAGE(game.Printed(("Loading nodes process has been spawning terrible error with code " + std::to_string(c.code)).c_str()),
		              game.Lines());
		CHECK(!game.ground.loaded);
		CHECK(game.ground.nodeCount == 0);
		CHECK(!game.ground.SaveStorage());
		CHECK(game.File() == c.file);
	}
}
