// The clock of the game.
#pragma once

#include "engine/sys_timer.h"
#include "game/core/moment.h"

// Follows the host's clock from InitGame to ShutdownGame. It is set back only when a level begins after days of play, so
// compute times within a level as differences.
extern CSysTimer* g_pSysTimer;

// The present moment; long ago without a clock. It stands still while a script pauses a game of several players.
TMoment GetGameTime();
// The same in seconds. Within days the clock's own float becomes too coarse for timers.
f64 GetGameMoment();
// The same for scripts, which must be able to end such a pause, and for the mission's time: it doesn't stand still.
f64 GetScriptMoment();
// How many milliseconds the level's pauses of that kind have lasted.
extern i64 g_nPausedTime;
// Sets both times. Nothing may still be waiting for a moment of the old time.
void SetGameTime(u32 milliseconds);
// The wraps only came to saves later, and stand in another place there.
void ArchiveGameClock(CMedia& media);
void ArchiveClockWraps(CMedia& media);
// Saves hold such seconds as a float.
void ArchiveGameSeconds(CMedia& media, f64& seconds);

// Reports how long a stretch of work took; see ReadSteadyCounter.
void PrintTiming(f64 seconds, const char* label);
