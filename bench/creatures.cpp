// A frame in which 60 creatures walk and each looks at another, compared with the same frame while they sleep.
//
// The creatures come from the tests. They contain checks, which only work inside a test case.
#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include <doctest/doctest.h>

#include <chrono>
#include <cstdio>

#include "tests/physics/library/heap_watch.cpp"
#include "tests/physics/shadows/walkers.h"

namespace {

constexpr i32 CREATURES = 60, FRAMES = 300;

// Walks in circles, and looks at the other one.
class Soldier : public Walker<CActor> {
public:
	bool Move() override {
		if (speed != 0) {
			angles.heading += 1;
			TVisibilityResult result;
			seen += EvaluateVisibility(other, result);
		}
		return Walker<CActor>::Move();
	}

	Soldier* other = nullptr;
	f32 seen = 0;
};

void Report(const char* what, WalkGame& game) {
	const HeapWatch heap;
	f64 total = 0, slowest = 0;
	for (i32 i = 0; i < FRAMES; i++) {
		const auto start = std::chrono::steady_clock::now();
		game.Frame(16);
		const f64 time = std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count();
		total += time;
		slowest = std::max(slowest, time);
	}
	std::printf("%-28s %7.3f ms a frame, the slowest %.3f; %.2f calls to the heap a frame\n", what, total / FRAMES, slowest,
	            f64(heap.Calls()) / FRAMES);
}

} // namespace

TEST_CASE("creatures") {
	WalkGame game;
	std::vector<Soldier*> soldiers;
	for (i32 i = 0; i < CREATURES; i++) {
		soldiers.push_back(game.Adopt(new Soldier, {f32(i % 10) * 3000 - 15000, 0, f32(i / 10) * 4000 - 10000}, f32(i * 50)));
		soldiers.back()->m_vViewOffset = {0, 1600, 0};
	}
	for (i32 i = 0; i < CREATURES; i++) {
		soldiers[size_t(i)]->other = soldiers[size_t((i + 17) % CREATURES)];
	}
	game.Run(1000);
	Report("60 creatures asleep", game);
	for (Soldier* soldier : soldiers) {
		soldier->speed = 2500;
	}
	Report("60 that walk and look", game);
	f32 seen = 0;
	for (const Soldier* soldier : soldiers) {
		seen += soldier->seen;
	}
	std::printf("on average they saw %.0f %% of each other\n", seen / (CREATURES * FRAMES));
}
