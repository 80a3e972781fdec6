// What actors do apart from walking and fighting: pastimes, cries, looks, reloading in peace.
#include "engine/math/vector.h"
#include "engine/model.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/effects/monster_sounds.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "game/physics/objects/base/physic.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/weapon.h"
#include "tests/ai/actor/idle_mind.h"

TEST_CASE_FIXTURE(IdleMindGame, "A pastime plays once, and not for those who run, duck or fight") {
	static constexpr struct {
		i32 gait;
		u32 control, flags;
		bool plays;
	} CASES[] = {
		{EMT_MOVE_WALK, 0, 0, true},           {EMT_MOVE_RUN, 0, 0, false},     {EMT_MOVE_WALK, AICS_RELOADING, 0, false},
		{EMT_MOVE_WALK, 0, MNF_DUCKED, false}, {EMT_MOVE_WOUNDED, 0, 0, false},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.gait);
		g_fAITime += 1;
		actor->m_nMoveType = row.gait;
		actor->m_dwActorControl = row.control;
		actor->m_dwMonsterFlags = row.flags;
		actor->AIC_Humor(2);
		CHECK(bool(actor->m_dwActorControl & AICS_HUMOR) == row.plays);
	}
	actor->m_dwActorControl = actor->m_dwMonsterFlags = 0;
	actor->m_nMoveType = EMT_MOVE_WALK;
	g_fAITime += 1;
	actor->AIC_Humor(99);
	CHECK(actor->m_nHumorIndex >= 1);
	CHECK(actor->m_nHumorIndex <= actor->m_nHumorCount);
	Play(20);
	CHECK(Playing().starts_with("humor"));
	Play(600); // also what the clock above has gone ahead
	CHECK(Playing() == "stay");
}

TEST_CASE("Who is hit right after he has begun to run doesn't run on over an edge") {
	static constexpr f32 DOCK = 800;
	IdleMindGame game("", "box -2000 0 -2000  2000 800 2000\n");
	CActor& actor = *game.actor;
	actor.SetPosition({600, DOCK + 20, 0}, {}, actor.room);
	actor.m_nWishedMoveType = EMT_MOVE_RERUN;
	game.Play(30);
	game.Play(20, AICS_FORWARD);
	REQUIRE(actor.origin.x > 800);
	actor.AIC_StopMove();
	actor.AIC_ForceAnimation("signpain_stomach1"); // which has to wait
	game.Play(60);
	CHECK(actor.origin.y > DOCK - 50);
}

TEST_CASE_FIXTURE(IdleMindGame, "The head follows somebody within its limits, and goes back to rest") {
	CEntity* target = g_pEM->Create(ET_DUMMY);
	target->room = 0;
	target->origin = actor->origin + QVec3{5000, 1500, -5000}; // 45 degrees to the left
	target->localBox = {{-10, -10, -10}, {10, 10, 10}};
	const auto look = [&] {
		Play(150);
		return actor->aBoneController[1].heading;
	};
	actor->AIC_SetLookLimits({.Target = target->GetRef()});
	CHECK(look() == doctest::Approx(45).epsilon(0.05));
	target->origin.x = -20000; // behind it
	CHECK(std::fabs(look()) <= 45);
	Play(400);
	CHECK(std::fabs(actor->aBoneController[1].heading) <= 3);
}

TEST_CASE_FIXTURE(IdleMindGame, "A hit with a knife counts as long as the body twitches") {
	actor->m_nPainWobbleKind = 2;
	actor->m_fPainWobbleStart = g_pSysTimer->f;
	actor->m_nPainWobbleAnim = actor->m_pModel->FindAnimation("stay_war");
	Play(20);
	CHECK(actor->IsKnifePainRunning());
	CHECK(actor->channels[0].blendWeight > 0);
	Play(60);
	CHECK(!actor->IsKnifePainRunning());
	CHECK(actor->m_nPainWobbleKind == 0);
}

TEST_CASE_FIXTURE(IdleMindGame, "Cries about enemies share one pause") {
	const auto cries = [&](f32 after, i32 type) {
		g_fAITime += after;
		const f32 before = actor->m_fLastCryTime;
		actor->PlayAICry(type, -1);
		return actor->m_fLastCryTime != before;
	};
	CHECK(cries(10, MST_ENEMY_LOST));
	CHECK(!cries(3, MST_ENEMY_WAS_DIE));
	CHECK(!cries(3, MST_ENEMY_LOST));
	CHECK(cries(1.5f, MST_ENEMY_LOST));
	CHECK(!cries(20, MST_SEE_ENEMY)); // nobody would hear it
	actor->m_fCryMuteTime = g_fAITime + 20;
	CHECK(!cries(10, MST_ENEMY_LOST));
}

TEST_CASE("Scripts hear once when a reload begins, and once when it ends, with the posture in which it began") {
	IdleMindGame game("addweapon mp40");
	CActor& actor = *game.actor;
	game.host.console.SetVariableFloat("lua_script_log", 1);
	actor.SetName("guard", false);
	actor.m_dwScriptCallbacks = u32(-1);
	g_pLuaScript->DoString("told = '' function ReloadCheck_guard(i, on, posture) told = told .. tostring(on) .. posture .. ' ' end");
	const auto reload = [&](u32 control, u32 flags) {
		g_fAITime += 1;
		actor.m_dwActorControl = control;
		actor.m_dwMonsterFlags = flags;
		actor.AIU_UpdateAnimation();
		return std::string(actor.GetHiAnimationName());
	};
	CHECK(reload(AICS_RELOADING, MNF_DUCKED) == "reload_dck");
	CHECK(reload(AICS_RELOADING, 0) == "reload_dck");
	CHECK(actor.m_nReportedReloadPosture == 2);
	reload(0, 0);
	CHECK(actor.m_nReportedReloadPosture == 0);
	CHECK(reload(AICS_RELOADING, 0) == "reload");
	g_pLuaScript->DoString("con_print('told: ' .. told)");
	CHECK_MESSAGE(game.Count("told: trueducked falseducked truestanded") == 1, game.Lines());
}

TEST_CASE("An actor's storm lifts nearby objects until he ends it") {
	IdleMindGame game("", "object crate 8\nat 900 260 0\nproperties\nentity_type simplephysic\nname 'crate'\n"
	                      "model 'models/mifs/physic/shared/crate.mif'\nend\n");
	CPhysic* crate = CPhysic::From(g_pEM->FindEntityByName("crate"));
	REQUIRE(crate);
	game.host.RunFrames(60);
	const f32 height = crate->origin.y;
	game.actor->AIC_StormEnable(true);
	game.actor->AIC_StormSetPoint({900, 0, 0});
	game.host.RunFrames(30);
	CHECK(crate->m_pStorm == game.actor->m_pStorm);
	CHECK(crate->origin.y > height + 500);
	game.actor->AIC_StormEnable(false);
	game.host.RunFrames(600);
	CHECK(crate->m_pStorm == nullptr);
	CHECK(crate->origin.y < height + 100);
}
