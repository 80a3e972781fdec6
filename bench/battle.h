// A battle on the large level: soldiers of two parties in two of its halls, players among them who walk, shoot and throw, a
// car, and crates that fly about. The level's script replaces each one that falls.
#pragma once

#include "bench/large_level.h"
#include "bench/large_soldiers.h"
#include "bench/large_ways.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/core/level_state.h"
#include "game/core/work_counts.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic.h"
#include "game/scripting/lua/lua_script.h"
#include "host/script.h"
#include "host/show.h"
#include "tests/support/test_host.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace battle {

constexpr i32 SIDE = 10, SOLDIERS = 60, PLAYERS = 16, ENTITIES = 3300;
constexpr i32 FIRST_HALL = 4, HALLS = 2;

// A soldier who dies appears again at his party's end of the hall, at a free place. MakeNames writes the table "soldiers".
constexpr char SCRIPT[] = R"(
fallen = 0
function OnPlayerRespawnCommand(player, buttons)
	PostQEvent(player, ET_SetSpectatorMode, 4095)
	PostQEvent(player, ET_Respawn)
end
function IsFree(x, z)
	for name in pairs(soldiers) do
		local at = EntityPtr(name, "CEntity"):GetOrigin()
		if math.abs(at.x - x) < 1000 and math.abs(at.z - z) < 1000 then return false end
	end
	return true
end
function OnDeadCommon(entity, killer, kind)
	local dead = EntityPtr(entity, "CActor")
	local name = dead and dead:GetName() or ""
	local _, _, party = string.find(name, "^(%a+)_")
	if not party then return end
	soldiers[name] = nil
	fallen = fallen + 1
	local hall, row = 4 + math.mod(fallen, 2), party == "nazi" and 0 or 9
	local x, z
	for try = 0, 20 do
		x = hall * 10000 + 625 + 1250 * math.mod(fallen + try, 7)
		z = row * 10000 + 1000 + 2000 * math.mod(1 + math.floor(try / 7), 3)
		if IsFree(x, z) then break end
	end
	recruit = {
		entity_type = "monster", name = party .. "_again" .. fallen, room = "r" .. hall .. "_" .. row,
		origin = QVec3:new(x, 20, z),
		udp = "model 'models/mifs/characters/soldier.mif' initserver {\nside " .. party .. "\nactorscript soldier\naddweapon mp40\n}"
	}
	SpawnEntity("recruit")
	soldiers[recruit.name] = true
end
)";

// Walls around the whole level, so that nobody falls off.
inline std::string MakeOuterWalls() {
	constexpr i32 END = SIDE * large_level::ROOM;
	std::ostringstream out;
	for (i32 side : {-500, END}) {
		out << "box " << side << " -500 -500 " << side + 500 << " 6000 " << END + 500 << " surface 3\n";
		out << "box -500 -500 " << side << " " << END + 500 << " 6000 " << side + 500 << " surface 3\n";
	}
	return out.str();
}

// The place where a soldier begins. When there are fewer soldiers than usual, they stand farther apart. When there are more, each further
// group of the usual size stands at other nodes of the same rooms.
struct Post {
	Post(i32 number, i32 soldiers) {
		const bool isFew = soldiers < SOLDIERS;
		const i32 crowd = number / SOLDIERS, place = isFew ? number * SOLDIERS / soldiers : number % SOLDIERS;
		const i32 hall = FIRST_HALL + (place + (isFew ? number : 0)) % HALLS, row = place / HALLS, room = row / 3, node = row % 3;
		x = hall * large_level::ROOM + 3125 + (node + crowd % 2 * 3) * large_level::STEP_X;
		z = room * large_level::ROOM + 3000 + (node + crowd / 2) % 3 * large_level::STEP_Z;
		isFirstParty = room < SIDE / 2;
		party = isFirstParty ? "nazi" : "rebel";
		name = party + "_" + std::to_string(number);
	}
	i32 x, z;
	bool isFirstParty;
	std::string party, name;
};

inline std::string MakeNames(i32 soldiers) {
	std::string lines = "soldiers = {}\n";
	for (i32 i = 0; i < soldiers; i++) {
		lines += "soldiers." + Post(i, soldiers).name + " = true\n";
	}
	return lines;
}

inline std::string MakeSoldiers(i32 soldiers) {
	std::ostringstream out;
	for (i32 i = 0; i < soldiers; i++) {
		const Post post(i, soldiers);
		out << "object " << post.name << " " << 5000 + i << "\nat " << post.x << " 20 " << post.z << "  0 "
			<< (post.isFirstParty ? 90 : 270) << " 0\nproperties\nentity_type monster\nname '" << post.name
			<< "'\nmodel 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside " << post.party
			<< "\nactorscript soldier\naddweapon mp40\n}\nend\n";
	}
	for (i32 i = 0; i < PLAYERS; i++) {
		out << "object begin" << i << " " << 5400 + i << "\nat " << (FIRST_HALL + i % HALLS) * large_level::ROOM + 1875 << " 20 "
			<< (i / HALLS + 1) * large_level::ROOM + 5000 << "\nproperties\nentity_type spawn_position\nend\n";
	}
	out << "object car 5500\nat " << FIRST_HALL * large_level::ROOM - 5000
		<< " 0 45000\nproperties\nentity_type technics\nname 'car'\nmodel 'models/mifs/objects/car.mif'\nend\n";
	return out.str();
}

// More soldiers mean fewer places for crates, because each soldier carries things and leaves a body.
inline i32 CountObjects(i32 soldiers) {
	static constexpr i32 PLACES = 4;
	return ENTITIES - std::max(soldiers - SOLDIERS, 0) * PLACES;
}

// Works in a copy of the sample game, because the rebels need scripts, and the game writes missing files.
class Battle {
public:
	// A single player can't die here, and his game can be saved.
	explicit Battle(i32 players = PLAYERS, i32 soldiers = SOLDIERS) : host(game.host), players(players) {
		host.renders = false;
		host.console.SetVariableInt("sv_maxclients", players);
		host.console.SetVariableInt("g_gamemode", players > 1);
		game.Restart();
		namespace fs = std::filesystem;
		fs::create_directories("scripts/rebel");
		fs::copy("scripts/nazi", "scripts/rebel", fs::copy_options::recursive | fs::copy_options::overwrite_existing);
		for (const char* script : {"init", "battle_obj", "battle_snd"}) {
			sample.folder.Write(std::string("levels/battle/lua/") + script + ".lua", "-- Nothing.\n");
		}
		sample.folder.Write("levels/battle/lua/main.lua", MakeNames(soldiers) + SCRIPT);
		sample.folder.Write("levels/battle/battle.map", large_level::MakeRooms(SIDE) + MakeOuterWalls() + MakeSoldiers(soldiers) +
		                                                    large_level::MakeObjects(SIDE, 0, CountObjects(soldiers)));
		SetLevelNames("battle", "levels/battle", "battle.map");
		large_level::DrawWays(*g_pGroundNodes, SIDE);
		large_level::AddCovers(*g_pGroundNodes);
		if (!g_pGroundNodes->SaveStorage()) {
			Fail("the ways can't be written");
		}
		Must(host.StartLevel("battle"));
	}

	void Join(i32 client) { Must(host.ConnectClient(client, "Ann" + std::to_string(client))); }
	void JoinAll() {
		for (i32 client = 0; client < players; client++) {
			Join(client);
		}
		host.RunFrames(2);
	}

	void Frame() {
		for (i32 client = 0; client < host.ClientCount(); client++) {
			if (host.IsClientConnected(client)) {
				Play(client);
			}
		}
		if (frame == FIRST_DRIVE) {
			Run("lua ProcessQEvent('Ann0', ET_ForceMount, 'car')");
		}
		if (players == 1 && frame % 16 == 0) {
			Run("lua EntityPtr('Ann0', 'CEntity'):SetMaxHitPoints(1000000) ProcessQEvent('Ann0', ET_Healths, '', 1000000)");
		}
		ThrowCrate();
		// The host keeps everything that it is sent, and would need more and more memory for it in the middle of a frame.
		host.recorder.effects.clear();
		host.recorder.messages.clear();
		host.recorder.sounds.clear();
		host.RunFrame();
		frame++;
	}

	// The warnings and errors on the console since the last call, each text once.
	void PrintLog() {
		std::map<std::string, i32> texts;
		for (LogKind kind : {LogKind::Warning, LogKind::Error}) {
			for (const std::string& text : host.recorder.Texts(kind)) {
				texts[std::string(LogKindName(kind)) + ": " + text]++;
			}
		}
		for (const auto& [text, count] : texts) {
			std::printf("%d times %s\n", count, text.c_str());
		}
		host.recorder.Clear();
	}

	// Runs a step, as in scripts of the host.
	void Run(const std::string& line) { Must(steps.RunLine(line)); }

	static i32 CountSoldiers() {
		return Count(ET_ACTOR, [](CEntity*) { return true; });
	}
	// Soldiers who have replaced a fallen one.
	static i32 CountJoined() { return g_pLuaScript->GetGlobal("fallen").ToInteger(); }
	// ET_SIMPLEPHYSIC for crates, ET_RAGDOLL for bodies that fall or are pushed about.
	static i32 CountAwake(u32 type) {
		return Count(type, [](CEntity* entity) { return static_cast<CPhysic*>(entity)->IsEnabled(); });
	}

	SampleCopy sample;
	TestGame game;
	Host& host;
	const i32 players;
	u32 frame = 0;

private:
	template <class Condition>
	static i32 Count(u32 type, const Condition& counts) {
		i32 count = 0;
		for (CEntity* entity = g_pEM->m_pTypeHead[std::countr_zero(type)]; entity; entity = entity->m_pTypeNext) {
			count += !(entity->m_dwState & ESB_DELETED) && counts(entity);
		}
		return count;
	}

	static constexpr u32 FIRST_DRIVE = 100; // everybody is alive by then

	static void Fail(const std::string& error) {
		std::puts(error.c_str());
		std::exit(1);
	}
	static void Must(const std::string& error) {
		if (!error.empty()) {
			Fail(error);
		}
	}

	// He walks up and down his hall, turns all the time, fires in bursts and throws a grenade now and then.
	void Play(i32 client) {
		static constexpr u32 BURST = 64, GRENADE = 1024;
		UserCmd& input = host.GetClient(client).input;
		const u32 step = frame + u32(client) * 97;
		input.forward = 4000;
		input.side = step % 256 < 128 ? 2000 : -2000;
		input.yaw = f32(step / 256 % 2 * 180 + 90) + 60 * std::sin(f32(step) / 40);
		input.pitch = 0;
		input.buttons = (step % BURST < BURST / 2 ? u32(UB_FIRE) : 0) | (step % GRENADE < 20 ? u32(UB_GRENADE) : 0);
	}

	// Throws up to one crate in each frame, so that about a hundred are always moving: the thrown ones, and those that they push.
	void ThrowCrate() {
		static constexpr i32 THROWN = 80;
		static constexpr i32 STRIDE = 37;
		i32& next = m_nNextCrate;
		if (CountAwake(ET_SIMPLEPHYSIC) >= THROWN) {
			return;
		}
		for (i32 tries = 0; tries < MAX_ENTITIES; tries++) {
			next = (next + STRIDE) % MAX_ENTITIES;
			CEntity* crate = g_pEM->GetEntityAt(next);
			if (!crate || crate->m_dwType != ET_SIMPLEPHYSIC || (crate->m_dwState & ESB_DELETED) || crate->room < 0) {
				continue;
			}
			if (EventPtr event = NewEvent(ET_PushPhysics)) {
				event->args.AddInt(NO_ENTITY);
				event->args.AddFloat(4000);
				event->args.AddVector(crate->origin);
				event->args.AddVector(crate->origin - QVec3{300, 1000, 200});
				crate->Post(std::move(event));
			}
			return;
		}
	}

	ScriptRunner steps{game.host, [](const std::string&) {}};
	i32 m_nNextCrate = 0;
};

} // namespace battle
