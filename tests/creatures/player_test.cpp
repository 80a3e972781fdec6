// A client's player: commands, messages to the client, watching, dying and saving.
#include <limits>

#include "game/ai/ai_manager.h"
#include "game/core/means_of_death.h"
#include "game/physics/ragdolls/ragdoll_physic.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/shots/weapon_traces.h"
#include "game/weapons/weapon.h"
#include "tests/creatures/player_game.h"

TEST_CASE("256 commands wait for the next frame, and one more is lost") {
	PlayerGame game;
	CPlayer* player = game.Join();
	const u32 before = player->m_nCmdRead;
	for (i32 i = 0; i < 257; i++) {
		PlayerGame::Command(0, f32(i));
	}
	CHECK(player->m_nCmdWrite - before == 256);
	game.host.RunFrames(1);
	CHECK(player->m_nCmdRead == before + 256);
	PlayerGame::Command(0, INFINITY, 0, NAN);
	CHECK(player->m_nCmdWrite == before + 257);
	const UserCmd& last = player->m_UserCmds[(before + 256) % 256];
	CHECK(last.forward == 0);
	CHECK(last.yaw == 0);
}

TEST_CASE("how fast a command lets a player go") {
	const struct {
		i32 mode;
		f32 forward;
		u32 buttons;
		f32 energy;
		bool ducks;
		f32 speed;
	} cases[] = {
		{1, 1, 0, 0, false, 3500},
		{1, 0, 0, 0, false, 0},
		{1, 1, 0, 0, true, 1750},
		{1, 1, UB_RUN, 10, false, 3500},
		{0, 1200, 0, 10, false, 1200},
		{0, 1200, UB_RUN, 10, false, 4800},
		{0, -1200, UB_RUN, 10, false, -4800},
		{0, 1200, UB_RUN, 0, false, 1200},
	};
	for (const auto& c : cases) {
		CAPTURE(c.mode);
		CAPTURE(c.forward);
		PlayerGame game(c.mode);
		CPlayer* player = game.Join();
		if (c.ducks) {
			game.host.GetClient(0).input.buttons = UB_DUCK;
			game.host.RunFrames(10);
		}
		player->m_EmotionStatus.m_nPsychicEnergy = c.energy;
		player->m_EmotionSystem.m_fRegenerationSpeed = 0;
		game.host.GetClient(0).input.forward = c.forward;
		game.host.GetClient(0).input.buttons = c.buttons | (c.ducks ? u32(UB_DUCK) : 0);
		game.host.RunFrames(1);
		const CMonsterShadow& shadow = *player->m_pShadow;
		CHECK(shadow.m_fMoveSpeed * shadow.m_vMoveDir.x == c.speed);
	}
}

TEST_CASE("who sends a command only in every third frame ducks and aims like the others") {
	f32 spreads[2];
	for (i32 period : {1, 3}) {
		PlayerGame game(1);
		CPlayer* player = game.Join();
		player->AddWeapon(EWI_MP40);
		game.host.RunFrames(200);
		Client& client = game.host.GetClient(0);
		client.input.buttons = UB_FIRE;
		game.host.RunFrames(90);
		client.input.buttons = UB_DUCK;
		for (i32 frame = 1; frame <= 60; frame++) {
			client.bot = frame % period != 0; // the host sends no commands for a bot
			game.host.RunFrame();
		}
		CHECK(player->m_fDuckFraction == 1);
		spreads[period / 3] = player->GetWeapon(EWI_MP40)->GetSpread();
	}
	CHECK(spreads[0] > 1);
	CHECK(spreads[1] == doctest::Approx(spreads[0]).epsilon(0.1));
}

TEST_CASE("who asks several times in one frame gets his life from the script once") {
	PlayerGame game(1);
	CPlayer* player = game.Join();
	REQUIRE(g_pLuaScript->DoString("asked = 0 local play = OnPlayerRespawnCommand\n"
	                               "function OnPlayerRespawnCommand(...) asked = asked + 1 play(...) end") == LS_DONE);
	for (i32 life = 1; life <= 2; life++) {
		player->SetSpectatorTarget(player->dwNumber, false);
		for (u32 buttons : {u32(UB_FIRE), 0u, u32(UB_FIRE)}) {
			PlayerGame::Command(0, 0, buttons);
		}
		game.host.RunFrames(10);
		CHECK(player->m_nSpectatorTarget.IsEmpty());
		CHECK(g_pLuaScript->DoString(("assert(asked == " + std::to_string(life) + ")").c_str()) == LS_DONE);
	}
}

TEST_CASE("a client is told about his player") {
	PlayerGame game;
	CPlayer* player = game.Join();
	PlayerStateRecord state;
	g_pEM->GetPlayerState(0, &state);
	CHECK(state.health == 100);
	CHECK(state.maxHealth == 100);
	CHECK(state.vehicle == NO_ENTITY);
	CHECK(state.viewEntity == player->dwNumber);
	CHECK(state.teleportRoom == -1);
	CHECK(state.cameraRoom == -1);
	CHECK(state.cameraFov == 90);
	CHECK(state.eyeOffset.y == 1650);
	const f32* words = reinterpret_cast<const f32*>(&state);
	CHECK(words[8] == 1);
	CHECK(words[16] == 1);
	CHECK(words[28] == 1);
	CHECK(reinterpret_cast<const i32*>(&state)[36] == NO_ENTITY);
	CHECK(words[44] == 1);
	CHECK(words[47] == 1);

	// Scripts may give any number.
	player->m_fHealth = player->m_fMaxHealth = 1e30f;
	player->m_fArmor = std::numeric_limits<f32>::quiet_NaN();
	game.host.RunFrames(1);
	g_pEM->GetPlayerState(0, &state);
	CHECK(state.health == std::numeric_limits<i32>::max());
	CHECK(state.armor == 0);

	// Kicks go on once in a frame, however many ask.
	player->m_nViewOffsetMode = VOM_KICK;
	player->m_ViewKick.m_Target.elevation = 5;
	player->m_dwPlayerFlags &= ~PLF_PITCH_RETURNS;
	game.host.RunFrames(1);
	const f32 kick = player->m_ViewKick.m_Value.elevation;
	g_pEM->GetPlayerState(0, &state);
	g_pEM->GetPlayerState(0, &state);
	CHECK(kick == doctest::Approx(0.1));
	CHECK(player->m_ViewKick.m_Value.elevation == kick);

	// He is turned, though he has a weapon that sways and kicks.
	player->AddWeapon(EWI_LUGER);
	player->SelectWeapon(EWS_PISTOL);
	game.host.RunFrames(100);
	REQUIRE(player->m_nCurrentWeapon == EWI_LUGER);
	player->SetViewAngles({0, 90, 0});
	PlayerGame::Send(player, ET_KickAngle, {1, 1, 10, 10, 10, 10, 10, 10, 10, 10});
	game.host.RunFrames(2);
	CHECK(player->m_vForward.z == doctest::Approx(-1).epsilon(0.01));
}

TEST_CASE("a player who joins a multiplayer game watches until he fires, and the dead return in the same way") {
	PlayerGame game(1);
	REQUIRE(game.host.ConnectClient(0, "Ann") == "");
	CPlayer* player = game.GetPlayer(0);
	UserCmd& input = game.host.GetClient(0).input;
	const auto fire = [&] {
		input.buttons = UB_FIRE;
		game.host.RunFrames(1);
		input.buttons = 0;
		game.host.RunFrames(5);
	};
	game.host.RunFrames(10);
	CHECK(player->m_nSpectatorTarget == player->GetRef());
	input.up = 3000;
	game.host.RunFrames(50);
	CHECK(player->origin.y > 1000); // he flies
	input.up = 0;
	fire();
	CHECK(player->m_nSpectatorTarget.IsEmpty());
	CHECK(player->m_fHealth == 100);
	CHECK(player->m_nAIIndex != -1);

	PlayerGame::Hit(game.GetPlayer(0), game.GetPlayer(0), -1, MOD_SUICIDE);
	CHECK(player->m_nAIIndex == -1);
	game.host.RunFrames(2);
	CHECK(player->IsDying());
	fire();
	CHECK(player->m_fHealth == 100);
	CHECK(player->m_pShadow->m_nMoveMode == MSJM_GROUND_MOVING);
	const f32 height = player->origin.y;
	game.host.RunFrames(3);
	CHECK(player->origin.y < height); // he comes down to the ground
}

TEST_CASE("a player who watches a spectator sees through his own eyes again") {
	PlayerGame game(1);
	CPlayer *first = game.Join(0), *second = game.Join(1), *third = game.Join(2);
	second->SetSpectatorTarget(first->dwNumber, false);
	PlayerStateRecord state;
	game.host.RunFrames(1);
	first->SetOrigin({2000, 10, 3000});
	game.host.RunFrames(1);
	g_pEM->GetPlayerState(1, &state);
	CHECK(state.viewEntity == first->dwNumber);
	CHECK(state.moveType == 3);
	CHECK(state.origin.x == first->origin.x);

	third->SetSpectatorTarget(second->dwNumber, false);
	g_pEM->GetPlayerState(2, &state);
	CHECK(third->m_nSpectatorTarget == third->GetRef());
	CHECK(third->origin == second->origin);
	CHECK(third->room == second->room);
	CHECK(state.viewEntity == third->dwNumber);
}

TEST_CASE("outside of the level a player dies, once") {
	PlayerGame game;
	CPlayer* player = game.Join();
	player->SetOrigin({900000, 0, 0});
	game.host.RunFrames(3);
	CHECK(player->m_fHealth == -1);
	CHECK(player->IsDying());
	const TMoment time = player->m_nDeathTime;
	game.host.RunFrames(5);
	CHECK(player->m_nDeathTime == time);
	CHECK(gm->pConsole->GetVariableString("game_endmessage") == std::string("SYS_gameover"));
}

TEST_CASE("a client's body leaves with him, and a client who gets none is told") {
	PlayerGame game(1);
	game.Join();
	game.Join(1); // the level goes on for him
	game.host.DisconnectClient(0);
	game.host.RunFrames(300);
	const i32 before = g_pEM->GetEntityCount();
	for (i32 i = 0; i < 5; i++) {
		const i32 body = game.Join()->dwNumber;
		game.host.DisconnectClient(0);
		CHECK(g_pEM->IsEntityRemoved(body) == false);
		game.host.RunFrames(2);
		CHECK(g_pEM->IsEntityRemoved(body));
	}
	game.host.RunFrames(300);
	CHECK(g_pEM->GetEntityCount() == before);
	while (g_pEM->Create(ET_DUMMY)) {
	}
	game.host.recorder.Clear();
	game.host.ConnectClient(0, "Ann");
	game.host.RunFrames(1);
	CHECK(game.game.Printed("Ann"));
	CHECK(game.game.Printed("no place"));
}

TEST_CASE("the body follows the view") {
	PlayerGame game;
	CPlayer* player = game.Join();
	gm->pConsole->SetVariableString("game_cfg_max_torso_angle", "30");
	const auto twist = [player] { return -player->m_fLastYaw - player->angles.heading; };
	game.host.GetClient(0).input.yaw = -40;
	for (const f32 left : {32.8f, 25.6f, 18.4f, 11.2f, 4.0f, 4.0f, 4.0f}) {
		game.host.RunFrames(1);
		CHECK(twist() == doctest::Approx(left).epsilon(0.01));
	}
	game.host.GetClient(0).input.yaw = -36 - 70;
	game.host.RunFrames(1);
	CHECK(twist() == doctest::Approx(30));
}

TEST_CASE("friends don't hurt one another unless the server wants it") {
	PlayerGame game(1);
	CPlayer *ann = game.Join(0), *bob = game.Join(1);
	ann->Revive(); // he came where she stood
	ann->m_nTeam = bob->m_nTeam = 1;
	PlayerGame::Hit(ann, bob, 10, MOD_MP40);
	CHECK(ann->m_fHealth == 100);
	g_pEM->SetServerConfigVar("friendly_fire", "1");
	PlayerGame::Hit(ann, bob, 10, MOD_MP40);
	CHECK(ann->m_fHealth < 100);
	const f32 health = ann->m_fHealth;
	g_pEM->SetServerConfigVar("friendly_fire", "0");
	bob->m_nTeam = 2;
	PlayerGame::Hit(ann, bob, 10, MOD_MP40);
	CHECK(ann->m_fHealth < health);
}

TEST_CASE("shots and rockets fly on where a dead player stood, and others can begin there") {
	PlayerGame game(1);
	CPlayer *ann = game.Join(0), *bob = game.Join(1);
	const QVec3 middle = bob->origin + QVec3{0, 900, 0}, aside = {2000, 0, 0};
	const auto getStruck = [&] {
		TraceResult hit = {};
		WeaponTraceLineA(hit, ann, ET_RAGDOLL, middle - aside, middle + aside, {});
		return hit.entity;
	};
	CEntity* rocket = g_pEM->Create(ET_PROJECTILE);
	const auto stopsRocket = [&] {
		TraceResult hit = {};
		g_pEM->TraceEx(&hit, rocket, middle - aside, middle + aside, {}, 8, 0, true);
		return hit.entity == bob->dwNumber;
	};
	const auto isInTheWay = [&] {
		TraceResult hit = {};
		g_pEM->Trace(&hit, ann, ET_MONSTER, &middle, &middle, ann->GetLocalBox(), 0);
		return hit.entity == bob->dwNumber;
	};
	CHECK(getStruck() == bob->dwNumber);
	CHECK(stopsRocket());
	CHECK(isInTheWay());
	PlayerGame::Hit(bob, bob, -1, MOD_SUICIDE);
	CHECK(getStruck() == NO_ENTITY);
	CHECK_FALSE(stopsRocket());
	CHECK_FALSE(isInTheWay());
	bob->Revive();
	CHECK(getStruck() == bob->dwNumber);
}

TEST_CASE("only the bodies of a player's last two deaths lie in the level") {
	PlayerGame game(1);
	CPlayer* player = game.Join();
	REQUIRE(player->m_nRagdolls == 3);
	const auto ragdoll = [player](i32 i) { return static_cast<CRagdollPhysic*>(player->m_pRagdolls[i].Get()); };
	for (i32 i = 0; i < 3; i++) {
		ragdoll(i)->Deactivate();
	}
	player->m_nNextRagdoll = 0; // he has left one when he came, as a spectator
	const struct {
		i32 last;
		std::vector<i32> lying;
	} deaths[] = {{0, {0}}, {1, {0, 1}}, {2, {1, 2}}, {0, {0, 2}}};
	for (const auto& death : deaths) {
		CAPTURE(death.last);
		PlayerGame::Hit(player, player, -1, MOD_SUICIDE);
		CHECK(player->m_nLastRagdoll == death.last);
		std::vector<i32> lying;
		for (i32 i = 0; i < 3; i++) {
			if (!ragdoll(i)->IsParked()) {
				lying.push_back(i);
			}
		}
		CHECK(lying == death.lying);
		player->Revive();
	}
}

TEST_CASE("commands that wait come back with a save") {
	PlayerGame game;
	game.Join();
	for (f32 forward : {1.0f, 2.0f, 3.0f}) {
		PlayerGame::Command(0, forward);
	}
	REQUIRE(game.host.Save("waiting") == "");
	game.host.RunFrames(2);
	SUBCASE("in their order, and the next five reports tell of the jump") {
		REQUIRE(game.host.Load("waiting") == "");
		const CPlayer* player = game.GetPlayer(0);
		REQUIRE(player->m_nCmdWrite - player->m_nCmdRead == 3);
		for (u32 i = 0; i < 3; i++) {
			CHECK(player->m_UserCmds[player->m_nCmdRead + i].forward == f32(i + 1));
		}
		for (i32 report = 1; report <= 6; report++) { // the host has asked for the first one already
			CAPTURE(report);
			CHECK(game.host.GetClient(0).player.teleportRoom == (report <= 5 ? player->room : -1));
			game.host.RunFrames(1);
		}
	}
	SUBCASE("more than can wait aren't loaded") {
		game.GetPlayer(0)->m_nCmdWrite = game.GetPlayer(0)->m_nCmdRead + 257;
		CHECK((game.host.Save("many") != "" || game.host.Load("many") != ""));
		CHECK(game.game.Printed("waiting commands of a player"));
	}
	SUBCASE("nor a weapon slot that doesn't exist") {
		game.GetPlayer(0)->m_nPlayerSlot = 8;
		CHECK((game.host.Save("slot") != "" || game.host.Load("slot") != ""));
		CHECK(game.game.Printed("weapon slot of a player"));
	}
}
