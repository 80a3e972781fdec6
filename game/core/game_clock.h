// The clock of the game.
#pragma once

#include "engine/sys_timer.h"

// Follows the host's clock from InitGame to ShutdownGame. It isn't set back between levels, so what
// counts from a level's start is a difference.
extern CSysTimer* g_pSysTimer;

// Its milliseconds; 0 without a clock.
inline u32 GetGameTime() { return g_pSysTimer ? g_pSysTimer->t : 0; }

// Reports how long a stretch of work took; see ReadSteadyCounter.
void PrintTiming(f64 seconds, const char* label);
