// The clock of the game.
#pragma once

#include "engine/sys_timer.h"

// Follows the host's clock from InitGame to ShutdownGame. It is only set back for a level that begins after days, so what
// counts from a level's start is a difference.
extern CSysTimer* g_pSysTimer;

// Its milliseconds; 0 without a clock. They begin anew after 49.7 days: compare differences.
inline u32 GetGameTime() {
	return g_pSysTimer ? g_pSysTimer->t : 0;
}
// Its seconds, which go on for ever. Moments to come are kept as these: the clock's own float grows too coarse for timers
// within days.
f64 GetGameMoment();
// Sets both. Nothing may still wait for a moment of before.
void SetGameTime(u32 milliseconds);
// Saves hold them as a float.
void ArchiveGameSeconds(CMedia& media, f64& seconds);

// Reports how long a stretch of work took; see ReadSteadyCounter.
void PrintTiming(f64 seconds, const char* label);
