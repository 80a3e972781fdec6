// The battle with more and more soldiers in the same two halls: how long a frame takes, and which of the game's limits are reached.
//
//     build/bench_growth [SECONDS [SOLDIERS...]]
#include "bench/battle.h"
#include "bench/copies.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <numeric>
#include <vector>

namespace {

struct Outcome {
	std::vector<f64> times; // milliseconds of each frame
	f64 living = 0;         // soldiers in the average frame
};

} // namespace

static Outcome Play(battle::Battle& battle, i32 seconds) {
	Host& host = battle.host;
	host.profiler.isOn = false; // the profiler itself takes a twentieth of the time
	host.RunFrames(100);        // crates come to rest
	battle.JoinAll();
	g_WorkCounts = {};
	Outcome outcome;
	for (i32 time = 0; time < seconds * 1000; time += host.frameMilliseconds) {
		const f64 start = host.frameTimes.total;
		battle.Frame();
		outcome.times.push_back((host.frameTimes.total - start) * 1000);
		outcome.living += battle.CountSoldiers();
	}
	outcome.living /= f64(outcome.times.size());
	return outcome;
}

static void Measure(i32 soldiers, i32 seconds) {
	static constexpr i32 COPIES = 2;
	const std::vector<f64> shortest = PlayInCopies(COPIES, [&] {
		battle::Battle battle(battle::PLAYERS, soldiers);
		return Play(battle, seconds).times;
	});
	battle::Battle battle(battle::PLAYERS, soldiers);
	auto [times, living] = Play(battle, seconds);
	KeepShortest(times, shortest);
	std::sort(times.begin(), times.end());
	const f64 frames = f64(times.size()), mean = std::accumulate(times.begin(), times.end(), 0.0) / frames;
	std::printf("%3d soldiers: mean %6.3f  99%% %6.3f  slowest %6.3f ms a frame, %.1f us for each of %.0f who live; %.0f sweeps a frame;"
	            " %llu events refused, at most %d in use\n",
	            soldiers, mean, times[times.size() * 99 / 100], times.back(), mean * 1000 / living, living,
	            f64(g_WorkCounts.sweeps) / frames, (unsigned long long)g_WorkCounts.refusedEvents, g_WorkCounts.mostEvents);
	battle.PrintLog();
	std::fflush(stdout);
}

int main(int count, char** words) {
	const i32 seconds = count > 1 ? std::atoi(words[1]) : 10;
	std::vector<i32> crowds = {15, 30, 60, 120, 240};
	if (count > 2) {
		crowds.clear();
		std::transform(words + 2, words + count, std::back_inserter(crowds), std::atoi);
	}
	for (i32 soldiers : crowds) {
		Measure(soldiers, seconds);
	}
	return 0;
}
