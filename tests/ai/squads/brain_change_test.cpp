#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "tests/ai/ai_level.h"

TEST_CASE("Squads store the values that the brain reads, even after another brain was loaded") {
	AILevel level;
	CTAIMaster* squad = g_MasterPool.AllocMaster(); // it is asleep, so it isn't in the AI's list
	REQUIRE(squad);
	const auto countValues = [&] {
		i32 count = 0;
		for (i32 i = 0; i < SQUAD_PARAM_COUNT; i++) {
			count += squad->m_GlobalParamBlock.handles[i].values != nullptr;
		}
		return count;
	};
	const i32 values = countValues(), bytes = GetParamPoolsUsedBytes();
	CHECK(values > 0);
	level.recorder.Clear();
	CHECK(g_pAIManager->m_Brain.Load("tai.brn"));
	CHECK(countValues() == values);
	CHECK(GetParamPoolsUsedBytes() == bytes);
	CHECK(level.recorder.Texts(LogKind::Error).empty());
	g_pAIManager->m_Brain.Release();
	CHECK(countValues() == 0);
	g_MasterPool.FreeMaster(squad);
}
