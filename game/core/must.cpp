#include "game/core/must.h"

#include <cstdio>
#include <cstdlib>

#include "engine/game_import.h"

bool StopsWhenBroken() {
	static const bool stops = std::getenv("GAME_STOP_WHEN_BROKEN");
	return stops;
}

void ReportBroken(const char* condition, const char* file, i32 line) {
	if (StopsWhenBroken()) {
		std::fprintf(stderr, "%s:%d: must hold: %s\n", file, line, condition);
		std::abort();
	}
	gm->Warning(0, "%s:%d: must hold: %s", file, line, condition);
}
