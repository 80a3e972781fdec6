// Reading the stored value of a fact about a squad, compared with measuring the fact each time.
#include <chrono>
#include <cstdio>
#include <memory>

#include "game/ai/actor/actor.h"
#include "game/ai/brain/params/tai_params.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "tests/support/test_host.h"

template <class Call>
static f64 GetNanoseconds(Call call) {
	static constexpr i32 ROUNDS = 5'000'000;
	f32 sum = 0;
	const auto start = std::chrono::steady_clock::now();
	for (i32 i = 0; i < ROUNDS; i++) {
		sum += call();
	}
	const f64 time = std::chrono::duration<f64, std::nano>(std::chrono::steady_clock::now() - start).count() / ROUNDS;
	return sum < 0 ? 0 : time; // uses the sum, so that the compiler can't drop it
}

int main() {
	TestGame game;
	const auto squad = std::make_unique<CTAIMaster>();
	CActor actors[MAX_SQUAD_FRIENDS];
	for (CActor& actor : actors) {
		actor.m_fHealth = 80;
		squad->m_Friends[squad->m_Friends.Take()].m_pActor = &actor;
	}
	for (i32 i = 0; i < MAX_SQUAD_ENEMIES; i++) {
		squad->m_Enemies[squad->m_Enemies.Take()].m_nAvgFVis = 50;
	}
	squad->m_nCurrentFriend = 0;

	TAIParamHandle squadHandles[SQUAD_PARAM_COUNT], roleHandles[ROLE_PARAM_COUNT];
	squad->m_GlobalParamBlock.handles = squadHandles;
	squad->m_RoleParamBlocks[0].handles = roleHandles;
	const ETAIParam facts[] = {param_AvgFVis, param_SumFriendHealths, param_RoleAvgDistToFriend};
	for (ETAIParam fact : facts) {
		ValidateTerm(fact, 0, 0, 0);
	}
	InitParamValuePools();
	std::printf("%-22s %10s %10s\n", "ns for a term", "kept", "measured");
	for (ETAIParam fact : facts) {
		const TAIParamInfo& info = TAIParamTable[fact];
		TAIParamHandle& handle = (info.scope == TAIParamScope::Role ? roleHandles : squadHandles)[info.scopeIndex];
		const TAITerm term = {u32(fact)};
		const f64 measured = GetNanoseconds([&] { return EvaluateTerm(term, *squad); });
		InitParamHandle(handle, fact);
		const f64 kept = GetNanoseconds([&] { return EvaluateTerm(term, *squad); });
		ReleaseParamHandle(handle);
		std::printf("%-22s %10.1f %10.1f\n", info.name, kept, measured);
	}
	squad->m_GlobalParamBlock = squad->m_RoleParamBlocks[0] = {};
	TermParamValuePools();
	for (i32 slot : squad->m_Friends) {
		squad->m_Friends.Release(slot);
	}
}
