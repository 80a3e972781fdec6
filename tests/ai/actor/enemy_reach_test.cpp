// How near an actor can get to an enemy.
#include "game/ai/actor/actor.h"
#include "game/ai/squads/squad_records.h"
#include "tests/ai/navigation/path_game.h"

TEST_CASE_FIXTURE(PathGame, "Only the part of the way to an enemy that leads up to the first obstacle counts") {
	CActor& actor = static_cast<CActor&>(*Add(ET_ACTOR));
	actor.localBox = actor.m_DuckedBox = {{-400, 0, -400}, {400, 1800, 400}};
	CTAIEnemy enemy;
	enemy.m_vPos = {4000, 0, 0};
	TEnemyReachment way;
	CHECK(!actor.AIR_CanReach(way, enemy)); // nobody knows his node
	CHECK(way.m_shFullCount == -1);

	const struct {
		const char* what;
		i32 link, flags; // from a node to the next one
		f32 radius;      // of the node behind it
		f32 beyondNode;  // where the enemy stands
		f32 percent, boundPercent;
		i32 end, boundEnd; // where the way ends
	} CASES[] = {
		{"free", 0, 0, 5000, 0, 100, 100, -1, -1},        {"free, but he is far from his node", 0, 0, 5000, 3100, 99, 99, -1, -1},
		{"locked", 2, NLF_LOCKED, 5000, 0, 50, 50, 2, 2}, {"a jump at once", 0, NLF_JUMP, 5000, 0, 0, 0, 0, 0},
		{"narrow", 1, 0, 500, 0, 100, 25, -1, 1},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.what);
		Draw({{0, 0, 0}, {1000, 0, 0}, {2000, 0, 0}, {3000, 0, 0}, {4000, 0, 0}}, {{0, 1}, {1, 2}, {2, 3}, {3, 4}});
		MakeRoom();
		ground.IndexNodes(false);
		ground.links[row.link].flags |= u16(row.flags);
		ground.nodes[row.link + 1].radius = i16(row.radius);
		enemy.m_pNode = &ground.nodes[4];
		enemy.m_vPos = {4000 + row.beyondNode, 0, 0};
		actor.m_pNearestNode = &ground.nodes[0];
		REQUIRE(actor.AIR_CanReach(way, enemy));
		CHECK(way.m_flPercent == row.percent);
		CHECK(way.m_flBoundPercent == row.boundPercent);
		CHECK(way.m_shBreak == row.end);
		CHECK(way.m_shBoundBreak == row.boundEnd);
		CHECK(way.m_shFullCount == 4);
		CHECK(way.wFlags == (row.beyondNode > 3000 ? 0 : 1) + (row.end == 0 ? 2 : 0));
	}
	CHECK(!g_pDebugPath);
	Type("ai_testenemyreachment 1");
	actor.AIR_CanReach(way, enemy);
	REQUIRE(g_pDebugPath); // which developers see
	CHECK(g_pDebugPath->m_nCount == 5);
	Type("ai_testenemyreachment 0");
}
