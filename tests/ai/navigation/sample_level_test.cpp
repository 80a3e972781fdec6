// The navigation graph of the sample level.
#include <doctest/doctest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/entities/traces/trace_request.h"
#include "tests/ai/navigation/nav_game.h"

namespace {

constexpr const char* LEVEL = "data/levels/sample/sample";

std::string ReadFile(const std::string& name) {
	std::ifstream file(name, std::ios::binary);
	std::ostringstream content;
	content << file.rdbuf();
	return content.str();
}

// Nodes stand 300 above the floor. Two that a door parts are door nodes; covers hide from a side.
const struct {
	QVec3 pos;
	u32 flags = 0;
	QVec3 cover;
} PLACES[] = {
	{{2000, 300, 5600}}, // 0 the hall
	{{5400, 300, 5700}},
	{{9500, 300, 5700}},
	{{11200, 300, 5000}, NNF_DOOR},
	{{13000, 300, 5000}, NNF_DOOR}, // 4 the passage
	{{15000, 300, 5000}, NNF_DOOR},
	{{16800, 300, 5000}, NNF_DOOR}, // 6 the yard
	{{19900, 300, 6500}},
	{{24500, 300, 6000}},
	{{19800, 300, 10500}}, // 9 the ramp and the terrace
	{{22500, 1300, 10500}},
	{{25900, 1300, 10000}},
	{{27300, 300, 10000}},
	{{3800, 300, 900}}, // 13 the stairs and the gallery
	{{6200, 2300, 900}},
	{{11000, 2300, 900}},
	{{25000, 300, 3000}}, // 16 behind the wall with the window
	{{27800, 300, 3300}, NNF_COVER, {0, 0, 1}},
	{{27800, 300, 7500}},
	{{28800, 300, 2250}, NNF_DOOR}, // 19 the gate and the field
	{{31500, 300, 2250}, NNF_DOOR},
	{{38000, 300, 3000}},
	{{45000, 300, 2000}, NNF_COVER, {1, 0, 0}},
	{{45000, 300, 6000}},
	{{52000, 300, 6500}},
	{{53200, 300, 9900}},
	{{56000, 300, 9900}, NNF_COVER, {0, 0, -1}},
	{{61000, 300, 6000}},
	{{59300, 300, -4000}, NNF_COVER, {1, 0, 0}},
	{{66000, 300, 10000}},
	{{69200, 300, 17000}}, // 30 where the guards stand
	{{66000, 300, 17000}, NNF_COVER, {0, 0, -1}},
	{{75000, 300, 17000}},
	{{70800, 300, 4000}}, // 33 the shed
	{{75900, 300, 4000}, NNF_COVER, {1, 0, 0}},
	{{81300, 300, 21500}}, // 35 the stand
	{{82700, 2300, 21500}},
};

// They lead both ways.
const struct {
	i32 ends[2];
	u32 flags = 0;
} WAYS[] = {
	{{0, 1}},
	{{1, 2}},
	{{2, 3}},
	{{3, 4}, NLF_DOOR},
	{{4, 5}},
	{{5, 6}, NLF_DOOR},
	{{6, 7}},
	{{7, 8}},
	{{7, 9}},
	{{9, 10}, NLF_DIFF},
	{{10, 11}},
	{{11, 12}, NLF_DIFF},
	{{8, 18}},
	{{18, 12}},
	{{0, 13}},
	{{13, 14}, NLF_DIFF},
	{{14, 15}},
	{{8, 16}},
	{{16, 17}},
	{{16, 19}},
	{{19, 20}, NLF_DOOR},
	{{20, 21}},
	{{21, 22}},
	{{21, 23}},
	{{23, 24}},
	{{24, 25}},
	{{25, 26}},
	{{24, 27}},
	{{27, 28}},
	{{27, 29}},
	{{29, 30}},
	{{30, 31}},
	{{30, 32}},
	{{27, 33}},
	{{33, 34}},
	{{32, 35}},
	{{35, 36}, NLF_CLIMBHI | NLF_COOL},
};

struct SampleGraph : NavGame {
	SampleGraph() {
		std::vector<QVec3> places;
		std::vector<Link> links;
		for (const auto& place : PLACES) {
			for (const auto& way : WAYS) {
				for (const i32 end : {0, 1}) {
					if (way.ends[end] == i32(places.size())) {
						links.push_back({way.ends[end], way.ends[1 - end], NLF_AUTO | way.flags});
					}
				}
			}
			places.push_back(place.pos);
		}
		Draw(places, links);
		for (i32 i = 0; i < ground.nodeCount; i++) {
			ground.nodes[i].flags = u16(PLACES[i].flags);
			ground.nodes[i].radius = 700;
			ground.nodes[i].height = 2500;
		}
		for (i32 i = 0; i < ground.linkCount; i++) {
			ground.links[i].passableWidth = 1400;
			ground.links[i].passableHeight = 2500;
		}
		const auto isCover = [](const auto& place) { return (place.flags & NNF_COVER) != 0; };
		REQUIRE(ground.AllocateTactics(i32(std::count_if(std::begin(PLACES), std::end(PLACES), isCover))));
		TNavTactic* tactic = ground.tactics;
		for (i32 i = 0; i < ground.nodeCount; i++) {
			if (isCover(PLACES[i])) {
				*tactic = {PLACES[i].cover, 700, NTF_DUCK_SAFER | NTF_DUCK | NTF_HIDE | NTF_ANGLE_60};
				ground.nodes[i].tactics = tactic++;
				ground.nodes[i].tacticCount = 1;
			}
		}
		ground.IndexNodes(false);
	}
	std::string File() {
		REQUIRE(ground.SaveStorage());
		return Read("levels/test/test.nds");
	}
};

} // namespace

TEST_CASE("the sample level's node file holds its graph, and nothing stands in the ways") {
	const std::string file = ReadFile(LEVEL + std::string(".nds")), map = ReadFile(LEVEL + std::string(".map"));
	SampleGraph game;
	CHECK_MESSAGE(game.File() == file, "to write it anew: build/test_ai_navigation -ns -tc='write the node file'");

	game.Write("levels/test/test.map", map);
	REQUIRE(game.host.world->Load("levels/test/test.map") == "");
	for (const auto& way : WAYS) {
		CAPTURE(way.ends[0]);
		CAPTURE(way.ends[1]);
		if (way.flags & NLF_CLIMB) {
			continue;
		}
		const BBox box = {{-200, 0, -200}, {200, 1400, 200}};
		CHECK(!IsTraceHit(NavTrace(PLACES[way.ends[0]].pos, PLACES[way.ends[1]].pos, box, 0x44)));
	}
}

TEST_CASE("write the node file" * doctest::skip()) {
	const std::filesystem::path place = std::filesystem::absolute(LEVEL + std::string(".nds"));
	SampleGraph game;
	std::ofstream(place, std::ios::binary) << game.File();
}
