#include "game/core/game_clock.h"

#include "engine/game_import.h"

CSysTimer* g_pSysTimer = nullptr;

void PrintTiming(f64 seconds, const char* label) {
	gm->Printf("%s TIMING: %f", label, seconds);
	gm->DPrintf("%s TIMING: %f", label, seconds);
}
