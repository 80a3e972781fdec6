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

// Nodes stand 300 above the floor. Two that a door parts are door nodes; covers hide from a side, and at high walls soldiers
// look round the edge that lies to the left or right of that side.
struct Spot {
	QVec3 pos;
	u32 flags = 0;
	QVec3 cover;
	u32 edge = 0;
	bool isOutlying = false; // shots come from so far that he needn't hide from each
};
const Spot PLACES[] = {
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
	{{28300, 300, 10000}},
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
	{{66000, 300, 17000}, NNF_COVER, {0, 0, -1}, 0, true},
	{{75000, 300, 17000}},
	{{70800, 300, 4000}}, // 33 the shed
	{{75900, 300, 4000}, NNF_COVER, {1, 0, 0}},
	{{81300, 300, 21500}}, // 35 the stand
	{{82700, 2300, 21500}},
	{{47300, 300, 2000}, NNF_COVER, {-1, 0, 0}}, // 37 the other sides of the low walls
	{{56000, 300, 8000}, NNF_COVER, {0, 0, 1}},
	{{61300, 300, -4000}, NNF_COVER, {-1, 0, 0}},
	{{66000, 300, 15000}, NNF_COVER, {0, 0, 1}},
	{{45000, 300, -1500}}, // 41 round their ends
	{{47500, 300, -1500}},
	{{47500, 300, 5500}},
	{{59300, 300, 7800}},
	{{59300, 300, 10500}},
	{{59000, 300, -700}},
	{{61400, 300, -700}},
	{{59000, 300, -7300}},
	{{61400, 300, -7300}},
	{{62800, 300, 14800}},
	{{62800, 300, 17500}},
	{{69200, 300, 14800}},
	{{71500, 300, 2400}, NNF_COVER, {1, 0, 0}, NTF_RIGHT}, // 53 the corners of the shed, and round it
	{{71500, 300, 5600}, NNF_COVER, {1, 0, 0}, NTF_LEFT},
	{{77500, 300, 2400}, NNF_COVER, {-1, 0, 0}, NTF_LEFT},
	{{77500, 300, 5600}, NNF_COVER, {-1, 0, 0}, NTF_RIGHT},
	{{71000, 300, 1000}},
	{{71000, 300, 7000}},
	{{78000, 300, 1000}},
	{{78000, 300, 7000}},
	{{66000, 300, 5000}},
	{{16700, 300, 6300}, NNF_COVER, {-1, 0, 0}, NTF_LEFT}, // 62 beside the doors of the passage
	{{16700, 300, 3700}, NNF_COVER, {-1, 0, 0}, NTF_RIGHT},
	{{11300, 300, 6300}, NNF_COVER, {1, 0, 0}, NTF_RIGHT},
	{{11300, 300, 3700}, NNF_COVER, {1, 0, 0}, NTF_LEFT},
	{{73000, 300, 2900}}, // 66 the corners of the shed: the nearest places are no longer outside it
	{{73000, 300, 5100}},
	{{76300, 300, 2900}},
	{{76300, 300, 5100}},
};

// They lead both ways. In the field further ways join all places between which nothing stands.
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
	{{35, 36}, NLF_CLIMBHI | NLF_COOL},
	{{6, 62}},
	{{6, 63}},
	{{7, 62}},
	{{3, 64}},
	{{3, 65}},
	{{2, 64}},
};

constexpr BBox PASSAGE = {{-450, 0, -450}, {450, 1400, 450}};

struct SampleGraph : NavGame {
	std::vector<Spot> places{std::begin(PLACES), std::end(PLACES)};
	std::vector<Link> links;

	explicit SampleGraph(const std::string& map = ReadFile(LEVEL + std::string(".map"))) {
		Write("levels/test/test.map", map);
		REQUIRE(host.world->Load("levels/test/test.map") == "");
		for (i32 from = 0; from < i32(places.size()); from++) {
			AddLinks(from);
		}
		std::vector<QVec3> positions;
		for (const Spot& place : places) {
			positions.push_back(place.pos);
		}
		Draw(positions, links);
		for (i32 i = 0; i < ground.nodeCount; i++) {
			ground.nodes[i].flags = u16(places[size_t(i)].flags);
			ground.nodes[i].radius = 700;
			ground.nodes[i].height = 2500;
		}
		for (i32 i = 0; i < ground.linkCount; i++) {
			ground.links[i].passableWidth = 1400;
			ground.links[i].passableHeight = 2500;
		}
		AddCovers();
		ground.IndexNodes(false);
	}
	void AddLinks(i32 from) {
		static constexpr f32 FIELD = 31000, FARTHEST = 11000;
		for (const auto& way : WAYS) {
			for (const i32 end : {0, 1}) {
				if (way.ends[end] == from) {
					links.push_back({from, way.ends[1 - end], NLF_AUTO | way.flags});
				}
			}
		}
		const QVec3& here = places[size_t(from)].pos;
		for (i32 to = 0; to < i32(places.size()); to++) {
			const QVec3& there = places[size_t(to)].pos;
			if (to != from && std::min(here.x, there.x) > FIELD && here.y == there.y && Distance(here, there) < FARTHEST &&
			    IsFree(here, there)) {
				links.push_back({from, to, NLF_AUTO});
			}
		}
	}
	static bool IsFree(const QVec3& from, const QVec3& to) { return !IsTraceHit(NavTrace(from, to, PASSAGE, 0x44)); }
	void AddCovers() {
		static constexpr f32 BEFORE_IT = 700, OUT_OF_IT = 1000;
		const auto isCover = [](const Spot& place) { return (place.flags & NNF_COVER) != 0; };
		REQUIRE(ground.AllocateTactics(i32(std::count_if(places.begin(), places.end(), isCover))));
		TNavTactic* tactic = ground.tactics;
		for (i32 i = 0; i < ground.nodeCount; i++) {
			const Spot& place = places[size_t(i)];
			if (isCover(place)) {
				const u32 low = NTF_DUCK_SAFER | NTF_DUCK | (place.isOutlying ? 0u : u32(NTF_HIDE));
				const u32 kind = place.edge ? NTF_WALL_SAFER | place.edge : low;
				*tactic = {place.cover, place.edge ? OUT_OF_IT : BEFORE_IT, kind | NTF_ANGLE_60};
				ground.nodes[i].tactics = tactic++;
				ground.nodes[i].tacticCount = 1;
			}
		}
	}
	std::string File() {
		REQUIRE(ground.SaveStorage());
		return Read("levels/test/test.nds");
	}
};

} // namespace

TEST_CASE("the sample level's node file holds its graph, and nothing stands in the ways") {
	const std::string file = ReadFile(LEVEL + std::string(".nds"));
	SampleGraph game;
	CHECK_MESSAGE(game.File() == file, "to write it anew: build/test_ai_navigation -ns -tc='write the node file'");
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
