// States in code what must hold.
#pragma once

#include "engine/types.h"

// MUST(g_nSearchNesting == 0); // searches and floods share one open list
//
// Use it for conditions that only a mistake in this module can break, never for outside input. A test ends at a broken
// condition. A server prints the place once and plays on, so the code behind it must not crash either.
#define MUST(condition) \
	do { \
		static bool isTold = false; \
		if (!(condition) && !isTold) { \
			isTold = true; \
			ReportBroken(#condition, __FILE__, __LINE__); \
		} \
	} while (false)

// True when the environment variable GAME_STOP_WHEN_BROKEN is set, as tests do. A broken condition then ends the program,
// and whole structures are checked after each frame.
bool StopsWhenBroken();
void ReportBroken(const char* condition, const char* file, i32 line);
