#include "game/ai/squads/master_pool.h"

#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_timer.h"
#include "tests/support/test_host.h"

namespace {

// An AI for three squads, without a level.
struct SmallPool : TestGame {
	SmallPool() {
		g_MasterPool.Create(3);
		g_MasterPool.m_nLastId = 0;
	}
	~SmallPool() { g_MasterPool.Destroy(); }

	std::vector<i32> GetOrder() {
		std::vector<i32> slots;
		g_MasterPool.ForEach([&](CTAIMaster& master) { slots.push_back(master.m_nPoolIndex); });
		return slots;
	}
};

i32 CountBlocks(const CTAIMaster& master) {
	i32 count = master.m_GlobalParamBlock.handles != nullptr;
	for (const TAIParamBlockRef& block : master.m_RoleParamBlocks) {
		count += block.handles != nullptr;
	}
	for (const TAIParamBlockRef& block : master.m_EnemyParamBlocks) {
		count += block.handles != nullptr;
	}
	return count;
}

} // namespace

TEST_CASE("A squad's place is taken again in the old order, its id never") {
	SmallPool pool;
	CTAIMaster* squads[3];
	for (i32 i = 0; i < 3; i++) {
		squads[i] = g_MasterPool.AllocMaster();
		REQUIRE(squads[i]);
		CHECK(squads[i]->m_nPoolIndex == i);
		CHECK(squads[i]->m_nId == i + 1);
	}
	const i32 full = g_MasterPool.GetUsedBytes();
	CHECK(!g_MasterPool.AllocMaster());
	CHECK(g_MasterPool.GetUsedBytes() == full);

	g_MasterPool.FreeMaster(squads[1]);
	CHECK(!GetPooledMaster(1));
	CHECK(pool.GetOrder() == std::vector<i32>{0, 2});
	CTAIMaster* next = g_MasterPool.AllocMaster();
	CHECK(next->m_nPoolIndex == 1);
	CHECK(next->m_nId == 4);
	CHECK(pool.GetOrder() == std::vector<i32>{0, 1, 2});
	CHECK(!g_MasterPool.FindMasterById(2));
	CHECK(g_MasterPool.FindMasterById(4) == next);
	CHECK(g_MasterPool.GetUsedBytes() == full);
	UpdateAllMasters(); // nobody belongs to them
	CHECK(g_MasterPool.GetCount() == 0);
}

TEST_CASE("Members beyond the usual ones get their values when they come") {
	SmallPool pool;
	CTAIMaster* squad = g_MasterPool.AllocMaster();
	CHECK(CountBlocks(*squad) == 4);
	squad->InitEnemyParamBlock(0);
	CHECK(CountBlocks(*squad) == 4);
	squad->InitEnemyParamBlock(7);
	squad->InitRoleParamBlock(5);
	CHECK(CountBlocks(*squad) == 6);
}

TEST_CASE("The parent of a squad is forgotten when it is gone") {
	SmallPool pool;
	CTAIMaster *child = g_MasterPool.AllocMaster(), *parent = g_MasterPool.AllocMaster();
	child->SetParentMaster(parent);
	CHECK(child->m_nParentPoolIndex == -1); // nobody is left in it
	parent->m_nActiveIndex = 5;
	parent->m_Friends.Take();
	child->SetParentMaster(parent);
	CHECK(child->GetParentMaster() == parent);
	parent->m_nActiveIndex = 6;
	CHECK(!child->GetParentMaster());
	CHECK(child->m_nParentPoolIndex == -1);
	parent->m_Friends.Release(0);
	parent->m_nActiveIndex = -1;
}

TEST_CASE("Morale moves half of the way, and hardly against the mood") {
	SmallPool pool;
	CTAIMaster* squad = g_MasterPool.AllocMaster();
	static constexpr struct {
		f32 before, delta, after;
	} CASES[] = {{100, -30, 100},    {0, -30, -15},        {40, 100, 70}, {40, 0.5f, 40},
	             {-20, 19, -0.975f}, {60, -40, 21.11111f}, {90, 20, 95},  {0, 500, 50}};
	for (const auto& [before, delta, after] : CASES) {
		CAPTURE(before);
		CAPTURE(delta);
		squad->m_fMorale = before;
		squad->m_fMoraleTime = 0;
		squad->ChangeMorale(delta, 10);
		CHECK(squad->m_fMorale == doctest::Approx(after));
		CHECK(squad->m_fMoraleTime == g_fAITime + 10);
	}
}
