// Watches soldiers fight, as a player would, and counts the moments at which he would laugh at them.
//
//     ./dev bench umpire                 all scenes, with the worst moments of each count
//     ./dev bench umpire SCENE           one scene
//     ./dev bench umpire SCENE SEED      one play, with everything that the soldiers do
#include "bench/umpire_scenes.h"

#include <cstdio>
#include <cstdlib>
#include <map>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

using namespace umpire;

struct Play {
	const Scene* scene;
	i32 seed;
	std::FILE* answer = nullptr;
	Report report;
};

// --- Plays run in parallel, each in a process of its own

template <class Value>
void Write(std::FILE* file, const std::vector<Value>& values) {
	const size_t count = values.size();
	std::fwrite(&count, sizeof count, 1, file);
	std::fwrite(values.data(), sizeof(Value), count, file);
}
template <class Value>
bool Read(std::FILE* file, std::vector<Value>& values) {
	size_t count;
	if (std::fread(&count, sizeof count, 1, file) != 1) {
		return false;
	}
	values.resize(count);
	return std::fread(values.data(), sizeof(Value), count, file) == count;
}

void WriteReport(std::FILE* file, const Report& report) {
	std::fwrite(report.tallies, sizeof report.tallies, 1, file);
	std::fwrite(&report.strikes, sizeof report.strikes, 1, file);
	Write(file, report.noticing);
	Write(file, report.moments);
}
bool ReadReport(std::FILE* file, Report& report) {
	std::rewind(file);
	return std::fread(report.tallies, sizeof report.tallies, 1, file) == 1 &&
	       std::fread(&report.strikes, sizeof report.strikes, 1, file) == 1 && Read(file, report.noticing) && Read(file, report.moments);
}

void RunAll(std::vector<Play>& plays) {
	const size_t most = std::max(std::thread::hardware_concurrency(), 1u);
	std::map<pid_t, Play*> running;
	const auto waitForOne = [&] {
		const pid_t ended = wait(nullptr);
		Play& play = *running[ended];
		running.erase(ended);
		if (!ReadReport(play.answer, play.report)) {
			std::printf("the play %s %d broke off\n", play.scene->name, play.seed);
		}
		std::fclose(play.answer);
	};
	for (Play& play : plays) {
		if (running.size() >= most) {
			waitForOne();
		}
		play.answer = std::tmpfile();
		std::fflush(stdout);
		const pid_t child = play.answer ? fork() : -1;
		if (child == 0) {
			WriteReport(play.answer, PlayScene(*play.scene, play.seed));
			std::fclose(play.answer);
			_exit(0);
		}
		if (child < 0) {
			std::puts("no process can be started");
			std::exit(1);
		}
		running[child] = &play;
	}
	while (!running.empty()) {
		waitForOne();
	}
}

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

void PrintMoment(const Play& play, const Moment& moment) {
	std::printf("  %s %d at %.1f s: %s; %.1f\n", play.scene->name, play.seed, moment.time, moment.text, moment.size);
}

void PrintWorst(const std::vector<Play>& plays) {
	static constexpr size_t SHOWN = 4;
	for (i32 count = 0; count < COUNT_TOTAL; count++) {
		std::vector<std::pair<const Play*, const Moment*>> moments;
		for (const Play& play : plays) {
			const Moment* worst = nullptr; // one of each play
			for (const Moment& moment : play.report.moments) {
				worst = moment.count == count && (!worst || moment.size > worst->size) ? &moment : worst;
			}
			if (worst) {
				moments.push_back({&play, worst});
			}
		}
		std::stable_sort(moments.begin(), moments.end(), [](const auto& a, const auto& b) { return a.second->size > b.second->size; });
		if (!moments.empty()) {
			std::printf("%s:\n", COUNTS[count].what);
		}
		for (size_t i = 0; i < std::min(moments.size(), SHOWN); i++) {
			PrintMoment(*moments[i].first, *moments[i].second);
		}
	}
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
				plays.push_back({&scene, seed, nullptr, {}});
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
	RunAll(plays);
	PrintTable(plays);
	plays.size() == 1 ? PrintAll(plays[0]) : PrintWorst(plays);
	return 0;
}
