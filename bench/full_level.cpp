// The largest level that the game allows: written to data/levels/large, where "level large" finds it, then played, then
// started and ended again and again.
#include "bench/large_level.h"
#include "bench/large_ways.h"
#include "game/level/level_state.h"
#include "host/show.h"
#include "tests/support/test_host.h"

#include <chrono>
#include <cstdio>
#include <fstream>

namespace {

// Of the 4095 places the pools of items and grenades take some, and players, shots and debris need the rest.
constexpr i32 SIDE = 10, SOLDIERS = 40, ENTITIES = 3900, SECONDS = 10, STARTS = 100;

bool WriteLevel() {
	std::filesystem::create_directories("levels/large/lua");
	for (const char* script : {"init", "large_obj", "large_snd", "main"}) {
		std::ofstream(std::string("levels/large/lua/") + script + ".lua") << "-- This level has no scripts of its own.\n";
	}
	std::ofstream("levels/large/large.map") << large_level::MakeRooms(SIDE) << large_level::MakeObjects(SIDE, SOLDIERS, ENTITIES);
	SetLevelNames("large", "levels/large", "large.map");
	large_level::DrawWays(*g_pGroundNodes, SIDE);
	std::printf("%d nodes with %d links\n", g_pGroundNodes->nodeCount, g_pGroundNodes->linkCount);
	return g_pGroundNodes->SaveStorage();
}

std::string DescribeMemory(Host& host) {
	std::string text;
	for (const TagReport& tag : host.memoryAfterLevel) {
		text += tag.name + " " + std::to_string(tag.bytes) + " bytes in " + std::to_string(tag.blocks) + " blocks\n";
	}
	return text;
}

} // namespace

int main() {
	SampleFolder folder;
	TestGame game;
	Host& host = game.host;
	host.renders = false;
	if (!WriteLevel()) {
		std::puts("the level can't be written");
		return 1;
	}
	if (std::string error = host.StartLevel("large"); !error.empty()) {
		std::puts(error.c_str());
		return 1;
	}
	host.ConnectClient(0, "Visitor");
	host.RunFrames(SECONDS * 1000 / host.frameMilliseconds);
	std::printf("%d entities; milliseconds for each frame:\n%s", host.exports.pEntityManager->GetEntityCount(), ShowTimes(host, "").c_str());
	host.EndLevel();
	host.DisconnectClient(0);

	// Thousands of crates that come to rest take most of a start, and change nothing here.
	host.console.SetVariableInt("game_physic_world_rest_frames", 2);
	std::string first;
	const auto start = std::chrono::steady_clock::now();
	for (i32 i = 0; i < STARTS; i++) {
		host.StartLevel("large");
		host.RunFrames(2);
		host.EndLevel();
		const std::string memory = DescribeMemory(host);
		first = i == 1 ? memory : first;
		if (i > 1 && memory != first) {
			std::printf("after %d starts the memory differs:\n%s", i + 1, memory.c_str());
			return 1;
		}
	}
	const f64 seconds = std::chrono::duration<f64>(std::chrono::steady_clock::now() - start).count();
	std::printf("a start and an end take %.2f s; the memory is the same after each of %d:\n%s", seconds / STARTS, STARTS, first.c_str());
	return 0;
}
