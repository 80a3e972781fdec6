#include "game/ai/squads/node_surroundings.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "tests/ai/navigation/nav_game.h"

TEST_CASE("The nodes around a place are counted in four distances of way, and flooded once") {
	NavGame game;
	std::vector<QVec3> places = {{0, 0, 0}};
	std::vector<NavGame::Link> links;
	for (f32 length : {4000, 5000, 11000, 19000, 2000}) {
		const i32 last = i32(places.size()) - 1;
		places.push_back({f32(last + 1) * 1000, 0, 0});
		links.push_back({last, last + 1, 0, length});
	}
	game.Draw(places, links, NNF_DUCK);
	game.ground.nodes[0].flags = 0;
	ForgetNodeSurroundings();
	CTAIMaster squad;
	TNodeStats stats;
	g_fAITime = 3;
	stats.Update(&game.ground.nodes[0], squad);
	const u32 stamp = game.ground.searchStamp;
	for (i32 band = 0; band < TNodeStats::BANDS; band++) {
		CHECK(stats.bands[band].ducks == band + 1);
		CHECK(stats.bands[band].safers == 0);
	}
	CHECK(stats.refreshTime == 3.5f);
	stats.Update(&game.ground.nodes[0], squad);
	CHECK(stats.bands[3].ducks == 4);
	CHECK(game.ground.searchStamp == stamp);
	stats.Update(nullptr, squad);
	CHECK(stats.bands[3].ducks == 0);
	ForgetNodeSurroundings();
}
