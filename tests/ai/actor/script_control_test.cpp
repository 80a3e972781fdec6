// How level scripts take control of an actor.
#include "game/ai/squads/tai_master.h"
#include "game/core/game_clock.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"
#include "tests/ai/actor/actor_game.h"

TEST_CASE("A script turns an actor, by an angle or to one") {
	ActorGame game;
	CActor& actor = *game.actor;
	const struct {
		const char* mode;
		i32 isRelative;
		f32 angle, expected;
	} CASES[] = {{"top", 0, -90, 270}, {"top", 0, 720, 0},    {"top", 0, -0.00005f, 0},
	             {"top", 1, 30, 40},   {"legs", 1, -30, 350}, {"yaw", 1, 15, 15}};
	actor.m_BodyYaw.current = 10;
	actor.m_LegsYaw.current = 20;
	for (const auto& row : CASES) {
		EventPtr event = NewEvent(ET_ScriptActorTurn);
		event->args.AddString(row.mode);
		event->args.AddInt(row.isRelative);
		event->args.AddFloat(row.angle);
		actor.Send(std::move(event));
		const TTurnAngle& angle = *row.mode == 't' ? actor.m_BodyYaw : *row.mode == 'l' ? actor.m_LegsYaw : actor.m_AimPitch;
		CHECK(angle.target == doctest::Approx(row.expected));
	}
	actor.Send(NewEvent(ET_ScriptActorTurn));
	CHECK(game.Count("incorrect number of parameters in ET_ScriptActorTurn") == 1);
}

TEST_CASE("An actor driven by a script is awake, and leaves his squad") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.SetDummy(true);
	g_pEM->WakeEntity(&actor, 1000);
	game.host.RunFrames(2);
	CHECK(actor.IsScriptDriven());
	CHECK(actor.m_nAIIndex != -1);
	actor.SetDummy(false);
	game.host.RunFrames(2);
	CHECK(!actor.IsScriptDriven());
	CHECK(!(actor.m_dwMonsterFlags & MNF_BUILT_IN_WEAPON));
	actor.Send(NewEvent(ET_ScriptTurnScripted));
	CHECK(game.Count("Incorrect arguments count in Actor setting 'ScriptTurnScripted'") == 1);
}

TEST_CASE("An actor taken over by a script stops, attacks as often as told, and falls when he dies") {
	ActorGame game("", "side nazi\nmonstertype soldier\nbodytype humanlike\naddweapon k98\nsetammo <all> 100");
	CActor& actor = *game.actor;
	g_pEM->WakeEntity(&actor, 100000);
	actor.AIC_WakeUp();
	game.host.RunFrames(60);
	actor.PlayBothChannels("run_forward", true);
	game.host.RunFrames(1);
	actor.m_dwActorControl |= AICS_FORWARD | AICS_RELOADING;
	actor.SetDummy(true);
	game.host.RunFrames(30);
	const QVec3 place = actor.origin;
	game.host.RunFrames(60);
	CHECK(Distance(place, actor.origin) < 10);

	actor.AIC_SelectWeaponById(EWI_K98);
	game.host.RunFrames(120);
	CWeapon* gun = actor.GetCurrentWeapon();
	REQUIRE(gun);
	REQUIRE(gun->GetWeaponId() == EWI_K98);
	const i32 loaded = gun->GetAmmo();
	for (i32 shots = 1; shots <= 2; shots++) {
		EventPtr order = NewEvent(ET_ScriptActorAttack);
		order->args.AddInt(1);
		actor.Send(std::move(order));
		game.host.RunFrames(180);
		CHECK(gun->GetAmmo() == loaded - shots);
	}

	actor.Die();
	game.host.RunFrames(10);
	CHECK(g_pEM->GetEntityAt(actor.dwNumber) != &actor); // a ragdoll lies in his place
}

TEST_CASE("Ropes need their animations, and a vehicle must exist") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.AIC_WakeUp();
	CEntity* rope = g_pEM->Create(ET_DUMMY);
	rope->SetName("rope1", false);
	const auto move = [&](const char* mode, const char* entity) {
		EventPtr event = NewEvent(ET_SetMoveMode);
		event->args.AddString(mode);
		event->args.AddString(entity);
		actor.Send(std::move(event));
		return actor.m_pShadow->m_nMoveMode;
	};
	actor.m_dwAnimAvailability &= ~AIAA_HASROPE;
	CHECK(move("rope", "rope1") == MSJM_GROUND_MOVING);
	CHECK(game.Count("there is no corresponded animations") == 1);
	actor.m_dwAnimAvailability |= AIAA_HASROPE;
	CHECK(move("rope", "rope1") == MSJM_MOVEDBYENTITY);
	CHECK(actor.m_nWishedMoveType == EMT_MOVE_ROPEDOWN);
	CHECK(move("normal", "") == MSJM_GROUND_MOVING);
	CHECK(actor.m_nWishedMoveType == EMT_MOVE_WALK);
	CHECK(move("passenger", "nobody") == MSJM_GROUND_MOVING);
	CHECK(game.Count("'nobody' entity is not exist") == 1);
}

TEST_CASE("Fire burns for its time, and isn't lit twice; a corpse lies there") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.AIC_WakeUp();
	const auto burn = [&](i32 milliseconds) {
		EventPtr event = NewEvent(ET_Flame);
		event->args.AddInt(milliseconds);
		actor.Send(std::move(event));
		return actor.m_nBurnEndTime - GetGameTime();
	};
	CHECK(burn(3000) == 3000);
	CHECK(burn(9000) == 3000);

	actor.Send(NewEvent(ET_ScriptTurnCorpse));
	CHECK(actor.m_nAIIndex == -1);
	CHECK(actor.localBox.max.y == 400);
	CHECK(bool(actor.m_dwActorState & AISS_CORPSE));
	actor.SetDummy(false); // the scene is over
	game.host.RunFrames(5);
	CHECK(!actor.m_pMaster);
}
