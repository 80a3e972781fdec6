// Functions with which the benchmarks measure times.
#pragma once

#include <algorithm>
#include <chrono>
#include <functional>
#include <vector>

#include "engine/types.h"

// Microseconds of each run, the fastest first. The middle one is the most reliable: a busy machine only changes the last ones.
inline std::vector<f64> TimeRuns(i32 runs, const std::function<void()>& run) {
	std::vector<f64> times;
	for (i32 i = 0; i < runs; i++) {
		const auto start = std::chrono::steady_clock::now();
		run();
		times.push_back(std::chrono::duration<f64, std::micro>(std::chrono::steady_clock::now() - start).count());
	}
	std::sort(times.begin(), times.end());
	return times;
}
