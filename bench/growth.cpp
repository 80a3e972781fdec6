// The battle with ever more soldiers in the same two halls: what a frame costs then, and what runs out.
//
//     build/bench_growth [SECONDS [SOLDIERS...]]
#include "bench/battle.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

static void Play(i32 soldiers, i32 seconds) {
	battle::Battle battle(battle::PLAYERS, soldiers);
	Host& host = battle.host;
	host.profiler.isOn = false; // it takes a twentieth of the time itself
	host.RunFrames(100);        // what stands about comes to rest
	battle.JoinAll();
	const TWorkCounts before = g_WorkCounts;
	std::vector<f64> times;
	i64 living = 0;
	for (i32 time = 0; time < seconds * 1000; time += host.frameMilliseconds) {
		const f64 start = host.frameTimes.total;
		battle.Frame();
		times.push_back((host.frameTimes.total - start) * 1000);
		living += battle.CountSoldiers();
	}
	f64 sum = 0;
	for (f64 time : times) {
		sum += time;
	}
	std::sort(times.begin(), times.end());
	const f64 frames = f64(times.size()), mean = sum / frames;
	std::printf("%3d soldiers: mean %6.3f  99%% %6.3f  slowest %6.3f ms a frame; %.0f live, each takes %.1f us; %.0f sweeps a frame;"
	            " %llu events refused, at most %d in use\n",
	            soldiers, mean, times[times.size() * 99 / 100], times.back(), f64(living) / frames, mean * 1000 * frames / f64(living),
	            f64(g_WorkCounts.sweeps - before.sweeps) / frames, (unsigned long long)(g_WorkCounts.refusedEvents - before.refusedEvents),
	            g_WorkCounts.mostEvents);
	battle.PrintLog();
	std::fflush(stdout);
}

int main(int count, char** words) {
	const i32 seconds = count > 1 ? std::atoi(words[1]) : 10;
	std::vector<i32> crowds = {15, 30, 60, 120, 240};
	if (count > 2) {
		crowds.clear();
		for (i32 i = 2; i < count; i++) {
			crowds.push_back(std::atoi(words[i]));
		}
	}
	// Each in a program of its own, so that none begins with what another has left.
	for (i32 soldiers : crowds) {
		const pid_t copy = fork();
		if (copy == 0) {
			Play(soldiers, seconds);
			_exit(0);
		}
		int status = 0;
		waitpid(copy, &status, 0);
		if (status != 0) {
			std::printf("%d soldiers: the program broke off\n", soldiers);
			return 1;
		}
	}
	return 0;
}
