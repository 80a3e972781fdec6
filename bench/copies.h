// Other programs on the machine make some frames longer. So several copies of the program play the same frames, one copy after the other,
// and only the shortest time of each frame counts.
#pragma once

#include "engine/types.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <functional>
#include <vector>

inline void KeepShortest(std::vector<f64>& times, const std::vector<f64>& others) {
	for (size_t i = 0; i < std::min(times.size(), others.size()); i++) {
		times[i] = std::min(times[i], others[i]);
	}
}

// Runs this many copies of the program, and returns the shortest time of each frame.
inline std::vector<f64> PlayInCopies(i32 copies, const std::function<std::vector<f64>()>& play) {
	std::vector<f64> shortest;
	std::fflush(stdout);
	for (i32 i = 0; i < copies; i++) {
		int ends[2];
		if (pipe(ends) != 0) {
			break;
		}
		const pid_t copy = fork();
		if (copy == 0) {
			const std::vector<f64> times = play();
			std::FILE* out = fdopen(ends[1], "w");
			std::fwrite(times.data(), sizeof(f64), times.size(), out);
			std::fclose(out);
			_exit(0);
		}
		close(ends[1]);
		std::FILE* in = fdopen(ends[0], "r");
		std::vector<f64> times;
		for (f64 time; std::fread(&time, sizeof time, 1, in) == 1;) {
			times.push_back(time);
		}
		std::fclose(in);
		waitpid(copy, nullptr, 0);
		i == 0 ? shortest.swap(times) : KeepShortest(shortest, times);
	}
	return shortest;
}
