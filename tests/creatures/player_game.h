// Clients whose players walk about on a wide floor.
#pragma once

#include <cstring>
#include <functional>

#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "tests/physics/shadows/walkers.h"

// With a mode above 0 it is a multiplayer game, where new players watch first.
struct PlayerGame : PhysicGame {
	// More lines for the player's model may be given.
	explicit PlayerGame(i32 mode = 0, const std::string& modelLines = "")
		: PhysicGame(WalkGame::PEOPLE, "setting friendly_fire 0\n",
	                 {{GetModelFile(modelLines), MODEL + modelLines}, {"levels/yard/lua/main.lua", RESPAWN}}) {
		host.frameMilliseconds = 10;
		g_gamemode.Record()->SetInt(mode);
		gm->pConsole->SetVariableInt("sv_maxclients", 4);
		gm->pConsole->SetVariableString("game_cfg_single_playermodel", GetModelFile(modelLines).c_str() + std::strlen("models/"));
	}
	~PlayerGame() {
		host.frameMilliseconds = 16;
		g_gamemode.Record()->SetInt(0);
	}
	// The host reads a model file only once.
	static std::string GetModelFile(const std::string& lines) {
		return "models/mifs/players/player" + std::to_string(std::hash<std::string>()(lines)) + ".mif";
	}
	CPlayer* Join(i32 client = 0) {
		const std::string error = host.ConnectClient(client, "Ann" + std::to_string(client));
		REQUIRE(error == "");
		CPlayer* player = GetPlayer(client);
		REQUIRE(player);
		if (g_gamemode) {
			player->SetSpectatorTarget(NO_ENTITY, false);
			player->Revive();
		}
		host.RunFrames(10);
		return player;
	}
	CPlayer* GetPlayer(i32 client) { return static_cast<CPlayer*>(g_pEM->GetEntityAt(host.GetClient(client).entity)); }
	static void Command(i32 client, f32 forward, u32 buttons = 0, f32 yaw = 0) {
		UserCmd command{};
		command.forward = forward;
		command.buttons = buttons;
		command.yaw = yaw;
		g_pEM->UserInput(client, &command);
	}
	static void Send(CEntity* target, i32 id, std::initializer_list<i32> numbers) {
		EventPtr event = NewEvent(id);
		for (i32 number : numbers) {
			event->args.AddInt(number);
		}
		target->Send(std::move(event));
	}
	static void SendVector(CEntity* target, i32 id, const QVec3& vector) {
		EventPtr event = NewEvent(id);
		event->args.AddVector(vector);
		target->Send(std::move(event));
	}
	static void Hit(CPlayer* victim, CPlayer* attacker, f32 damage, i32 mod) {
		EventPtr event = NewEvent(ET_InflictDamage);
		event->args.AddInt(NO_ENTITY);
		event->args.AddInt(attacker->dwNumber);
		event->args.AddFloat(damage);
		event->args.AddInt(mod);
		for (i32 i = 0; i < 3; i++) {
			event->args.AddVector({});
		}
		victim->Send(std::move(event));
	}

	static constexpr const char* RESPAWN = "function OnPlayerRespawnCommand(player, buttons)\n"
										   "	PostQEvent(player, ET_SetSpectatorMode, 4095)\n"
										   "	PostQEvent(player, ET_Respawn)\n"
										   "end\n";
	static inline const std::string MODEL = "bone only -  0 0 0\n"
											"initserver bbox (-300 0 -300) (300 1800 300)\n"
											"initserver bbox_ducked (-300 0 -300) (300 1100 300)\n"
											"initserver viewoffset (0 1650 0)\n"
											"initserver loadphysicfile human\n";
};
