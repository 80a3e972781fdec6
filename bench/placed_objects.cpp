// The cost of doors, triggers and similar objects at rest: a frame of a level with 500 of them, compared with the same level without them.
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include "game/core/game_clock.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 COUNT = 500, FRAMES = 2000, SETTLING = 200;

std::string MakeLevel(i32 count) {
	static constexpr const char* KINDS[] = {
		"entity_type doorex\nopen_direction +_move", "entity_type door", "entity_type trigger", "entity_type switch", "entity_type custom",
	};
	std::string level = "room hall\nvolume -50000 0 -50000  50000 10000 50000\n"
						"object start 90\nat 0 100 0\nproperties\nentity_type spawn_position\nend\n";
	for (i32 i = 0; i < count; i++) {
		const i32 x = (i % 25 - 12) * 3500, z = (i / 25 - 10) * 4000 + 2000;
		level += "object door" + std::to_string(i) + " " + std::to_string(100 + i) + "\nat " + std::to_string(x) + " 1000 " +
		         std::to_string(z) + "\nbounds -500 -1000 -50  500 1000 50\n" + (i % 5 ? "animation default\n" : "own_geometry\n") +
		         "properties\n" + KINDS[i % 5] + "\nend\n";
	}
	return level;
}

// Microseconds that the entities take in a frame.
f64 Measure(i32 gameMode, i32 count) {
	TestFolder folder;
	folder.Write("levels/hall/hall.map", MakeLevel(count));
	TestGame game;
	game.host.console.SetVariableInt("g_gamemode", gameMode);
	if (!game.host.StartLevel("hall").empty() || !game.host.ConnectClient(0, "Ann").empty()) {
		std::exit(1);
	}
	game.host.RunFrames(SETTLING);
	std::chrono::duration<f64, std::micro> time{};
	for (i32 i = 0; i < FRAMES; i++) {
		game.Advance(16);
		g_pSysTimer->Update(0);
		const auto start = std::chrono::steady_clock::now();
		g_pEM->Think();
		time += std::chrono::steady_clock::now() - start;
	}
	return time.count() / FRAMES;
}

} // namespace

int main() {
	for (const i32 gameMode : {0, 1}) {
		const f64 empty = Measure(gameMode, 0), full = Measure(gameMode, COUNT);
		std::printf("%s: a frame with %d placed objects %.1f us, without %.1f us\n", gameMode ? "several players" : "one player", COUNT,
		            full, empty);
	}
}
