// Watches people walk through random places, as a player would, and counts what would annoy him.
//
//     ./dev bench journeys                 all plays, with the worst moments of each count
//     ./dev bench journeys KIND            those of one kind
//     ./dev bench journeys KIND SEED       one play, with everybody's place twice a second
//     ./dev bench journeys KIND FIRST LAST the plays with these seeds
#include "bench/journeys_plays.h"

#include <climits>

namespace {

using namespace journeys;

struct Play {
	const PlayKindRow* kind;
	i32 seed;
	bool tells;
	const char* name = kind->name;
	Report report;

	Report Run() const { return kind->play(seed, kind->seconds, tells); }
};

void PrintTable(const std::vector<Play>& plays) {
	std::printf("%-42s", "moments in a hundred plays");
	for (const PlayKindRow& kind : KINDS) {
		std::printf(" %12s", kind.name);
	}
	const auto print = [&](const char* what, auto measure) {
		std::printf("\n%-42s", what);
		for (const PlayKindRow& kind : KINDS) {
			f64 sum = 0, count = 0;
			for (const Play& play : plays) {
				if (play.kind == &kind && play.report.plays) {
					sum += f64(measure(play.report));
					count++;
				}
			}
			std::printf(" %12.1f", count ? sum / count * 100 : 0);
		}
	};
	for (i32 count = 0; count < COUNT_TOTAL; count++) {
		print(COUNTS[count].what, [&](const Report& report) {
			return std::ranges::count_if(report.moments, [&](const plays::Moment& moment) { return moment.count == count; });
		});
	}
	print("(ways that end well)", [](const Report& report) { return report.arrivals; });
	std::puts("\n");
}

} // namespace

int main(int count, char** words) {
	std::vector<Play> plays;
	const i32 first = count > 2 ? std::atoi(words[2]) : 1, last = count > 3 ? std::atoi(words[3]) : count > 2 ? first : INT_MAX;
	for (const PlayKindRow& kind : KINDS) {
		for (i32 seed = first; seed <= std::min(last, kind.seeds); seed++) {
			if (count < 2 || std::string(words[1]) == kind.name) {
				plays.push_back({.kind = &kind, .seed = seed, .tells = first == last});
			}
		}
	}
	if (plays.empty()) {
		std::puts("journeys [KIND [SEED [LAST_SEED]]]; the kinds, and how many seeds each has:");
		for (const PlayKindRow& kind : KINDS) {
			std::printf("  %-10s %3d  %s\n", kind.name, kind.seeds, kind.about);
		}
		return 1;
	}
	plays::RunAll(plays);
	PrintTable(plays);
	plays::PrintWorst(plays, COUNTS, 10);
	return 0;
}
