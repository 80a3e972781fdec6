#include "game/core/ai_cvars.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/globals.h"

FOR_EACH_AI_CVAR(DEFINE_CONSOLE_VAR)

void RegisterAICvars(){FOR_EACH_AI_CVAR(REGISTER_CONSOLE_VAR)}

i32 GetAICapacity() {
	static constexpr i32 USUAL_CAPACITY = 128;
	static constexpr i32 HIGHEST_CAPACITY = 4095; // value pools link their entries with 16 bits, and need eight for each creature
	const i32 wanted = ai_maxmonsterscount.Int();
	return wanted < 1 ? USUAL_CAPACITY : std::min(wanted, HIGHEST_CAPACITY);
}
