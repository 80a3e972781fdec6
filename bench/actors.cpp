// The time of a frame with 60 soldiers: asleep, standing awake, walking with a gun in their hands, and fighting.
//
// Only in the last case does anybody attack, so only that one includes what squads and behaviours cost in a fight.
#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include <doctest/doctest.h>

#include <chrono>
#include <cstdio>

#include "engine/math/angles.h"
#include "game/ai/squads/tai_master.h"
#include "tests/ai/actor/actor_game.h"
#include "tests/physics/library/heap_watch.cpp"

static constexpr i32 SOLDIERS = 60, FRAMES = 200;

static std::string MakeOthers() {
	std::string objects;
	for (i32 i = 1; i < SOLDIERS; i++) {
		char text[300];
		std::snprintf(
			text, sizeof text,
			"}\nend\nobject soldier%d %d\nat %d 20 %d  0 %d 0\nproperties\nentity_type monster\nmodel 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside nazi\nmonstertype soldier\nbodytype humanlike\naddweapon mp40\n",
			i, 100 + i, i % 10 * 3000, i / 10 * 4000, i * 50);
		objects += text;
	}
	return objects;
}

template <class Step>
static void Report(const char* what, ActorGame& game, Step step) {
	for (i32 i = 0; i < 60; i++) {
		step();
		game.host.RunFrames(1);
	}
	const HeapWatch heap;
	f64 total = 0, slowest = 0;
	for (i32 i = 0; i < FRAMES; i++) {
		const auto start = std::chrono::steady_clock::now();
		step();
		game.host.RunFrames(1);
		const f64 time = std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count();
		total += time;
		slowest = std::max(slowest, time);
	}
	std::printf("%-24s %7.3f ms a frame, the slowest %.3f; %.1f calls to the heap a frame\n", what, total / FRAMES, slowest,
	            f64(heap.Calls()) / FRAMES);
}

TEST_CASE("actors") {
	ActorGame game("", "side nazi\nmonstertype soldier\nbodytype humanlike\naddweapon mp40\n" + MakeOthers());
	std::vector<CActor*> soldiers;
	for (CEntity* entity : g_pEM->m_Entities) {
		if (entity->m_dwType == ET_ACTOR) {
			soldiers.push_back(static_cast<CActor*>(entity));
		}
	}
	REQUIRE(soldiers.size() == SOLDIERS);
	const auto nothing = [] {};
	Report("60 soldiers asleep", game, nothing);

	for (CActor* soldier : soldiers) {
		soldier->AIC_WakeUp();
		soldier->AIC_SelectWeaponById(EWI_MP40);
	}
	Report("standing", game, nothing);

	game.host.console.SetVariableFloat("ai_disable", 1);
	Report("walking and aiming", game, [&] {
		for (CActor* soldier : soldiers) {
			soldier->AIC_MoveForward();
			soldier->AIC_SetLegsYaw(WrapDegrees(soldier->m_LegsYaw.target + 1), 0);
			soldier->UpdateTurns(0.016f);
			soldier->UpdateMoveType();
			soldier->AIU_UpdateAnimation();
			soldier->AIU_UpdateAttack(true);
			QVec3 aim;
			soldier->GetAimDirection(aim);
		}
	});

	// All see him, tell one another, and fight.
	game.host.console.SetVariableFloat("ai_disable", 0);
	game.host.ConnectClient(0, "Visitor");
	for (CEntity* player : g_pEM->m_Entities) {
		if (player->m_dwType == ET_PLAYER) {
			player->SetOrigin({13500, 20, 30000});
			player->m_dwState |= ESB_INVULNERABLE;
		}
	}
	const i32 events = g_EventPool.GetUsedCount();
	Report("fighting one player", game, nothing);
	std::printf("%d events wait, %d before\n", g_EventPool.GetUsedCount(), events);
}
