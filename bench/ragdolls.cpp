// A frame with 12 falling bodies, and with the same bodies at rest, compared with a frame without them.
#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include <doctest/doctest.h>

#include <chrono>
#include <cstdio>

#include "tests/physics/library/heap_watch.cpp"
#include "tests/physics/ragdolls/ragdoll_game.h"

static void Report(const char* what, RagdollGame& game, i32 frames) {
	const HeapWatch heap;
	f64 total = 0, slowest = 0;
	for (i32 i = 0; i < frames; i++) {
		const auto start = std::chrono::steady_clock::now();
		game.host.frameMilliseconds = 16;
		game.host.RunFrame();
		const f64 time = std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count();
		total += time;
		slowest = std::max(slowest, time);
	}
	std::printf("%-24s %7.3f ms a frame, the slowest %.3f; %.2f calls to the heap a frame\n", what, total / frames, slowest,
	            f64(heap.Calls()) / frames);
}

TEST_CASE("ragdolls") {
	RagdollGame game;
	game.Run(1000);
	Report("without bodies", game, 300);
	std::vector<CActor*> soldiers;
	for (i32 i = 0; i < 12; i++) {
		soldiers.push_back(game.AddSoldier({f32(i % 4) * 2500, 10, f32(i / 4) * 2500}));
	}
	const auto start = std::chrono::steady_clock::now();
	for (CActor* soldier : soldiers) {
		REQUIRE(soldier->ReplaceWithRagdoll());
		g_pEM->UnlinkFromRoomLists(soldier);
	}
	std::printf("12 deaths at once take %.3f ms\n",
	            std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count());
	Report("12 that fall", game, 60);
	game.Run(15000);
	Report("12 asleep", game, 300);
}
