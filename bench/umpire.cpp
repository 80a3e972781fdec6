// Watches soldiers fight, as a player would, and counts the moments at which he would laugh at them.
//
//     ./dev bench umpire                 all scenes, with the worst moments of each count
//     ./dev bench umpire SCENE           one scene
//     ./dev bench umpire SCENE SEED      one play, with everything that the soldiers do
#include "bench/umpire_scenes.h"

#include <cstdio>
#include <cstdlib>

namespace {

using namespace umpire;

struct Play {
	const Scene* scene;
	i32 seed;
	const char* name = scene->name;
	Report report;

	Report Run() const { return PlayScene(*scene, seed); }
};

// --- The table

f32 GetMedian(std::vector<f32> values) {
	std::sort(values.begin(), values.end());
	return values.empty() ? 0 : values[values.size() / 2];
}

std::string Show(const Report& report, i32 count) {
	char text[40];
	const Tally& tally = report.tallies[count];
	if (count == NOTICING) {
		const std::vector<f32>& times = report.noticing;
		if (times.empty()) {
			return "-";
		}
		std::snprintf(text, sizeof text, "%.1f (%.0f)", GetMedian(times), *std::max_element(times.begin(), times.end()));
	} else if (tally.base == 0) {
		return "-";
	} else {
		std::snprintf(text, sizeof text, "%.1f", tally.amount / tally.base * COUNTS[count].scale);
	}
	return text;
}

void PrintTable(const std::vector<Play>& plays) {
	std::vector<std::pair<const Scene*, Report>> columns;
	Report all;
	for (const Play& play : plays) {
		if (columns.empty() || columns.back().first != play.scene) {
			columns.push_back({play.scene, {}});
		}
		columns.back().second.Add(play.report);
		all.Add(play.report);
	}
	std::printf("%-42s %-15s", "", "");
	for (const auto& [scene, report] : columns) {
		std::printf(" %10s", scene->name);
	}
	std::printf(" %10s  goal\n", "all");
	for (i32 count = 0; count < COUNT_TOTAL; count++) {
		std::printf("%-42s %-15s", COUNTS[count].what, COUNTS[count].unit);
		for (const auto& [scene, report] : columns) {
			std::printf(" %10s", Show(report, count).c_str());
		}
		std::printf(" %10s  %s\n", Show(all, count).c_str(), COUNTS[count].goal);
	}
	const f64 minutes = all.strikes.base / 60;
	std::printf(
		"In brackets stands the longest time. In %.0f minutes a soldier fires %.1f shots and strikes %.1f times a minute, though he has bullets.\n",
		minutes, all.tallies[BAD_SHOTS].base / minutes, all.strikes.amount / minutes);
}

void PrintAll(const Play& play) {
	std::vector<Moment> moments = play.report.moments;
	std::stable_sort(moments.begin(), moments.end(), [](const Moment& a, const Moment& b) { return a.time < b.time; });
	for (const Moment& moment : moments) {
		std::printf("%6.2f s %s; %.1f%s%s\n", moment.time, moment.text, moment.size, moment.count == COUNT_TOTAL ? "" : "  <-- ",
		            moment.count == COUNT_TOTAL ? "" : COUNTS[moment.count].what);
	}
}

} // namespace

int main(int count, char** words) {
	std::vector<Play> plays;
	for (const Scene& scene : GetScenes()) {
		for (i32 seed = 1; seed <= scene.seeds; seed++) {
			const i32 wanted = count > 2 ? std::atoi(words[2]) : seed;
			if ((count < 2 || std::string(words[1]) == scene.name) && seed == wanted) {
				plays.push_back({.scene = &scene, .seed = seed});
			}
		}
	}
	if (plays.empty()) {
		std::puts("umpire [SCENE [SEED]]; the scenes, and how many seeds each has:");
		for (const Scene& scene : GetScenes()) {
			std::printf("  %-8s %2d  %s\n", scene.name, scene.seeds, scene.about);
		}
		return 1;
	}
	plays::RunAll(plays);
	PrintTable(plays);
	plays.size() == 1 ? PrintAll(plays[0]) : plays::PrintWorst(plays, COUNTS, 4);
	return 0;
}
