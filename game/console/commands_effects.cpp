// Effects, emotions and the player's statistics.
#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/core/text/script_cache.h"
#include "game/effects/sound_cache.h"

static void DumpSounds(CSoundCache& cache, const char* name) {
	gm->Printf("%s", "");
	gm->Printf("%s", "");
	gm->Printf("%s", name);
	cache.Dump();
}

void Cmd_print_text_cache(CVarsContainer& words) {
	g_ScriptCache.Dump();
	DumpSounds(g_CommonSoundCache, "g_CommonSoundCache");
	DumpSounds(g_WeaponSoundCache, "g_WeaponSoundCache");
}

COMMAND_NOT_AVAILABLE(test_effect)
COMMAND_NOT_AVAILABLE(test_tutorial)
COMMAND_NOT_AVAILABLE(test_emotion)
COMMAND_NOT_AVAILABLE(test_rpg)
COMMAND_NOT_AVAILABLE(set_rpg_value)
COMMAND_NOT_AVAILABLE(dbg_fade_ctrl)
COMMAND_NOT_AVAILABLE(effects_manager_reset)
COMMAND_NOT_AVAILABLE(effects_manager_list_effects)
COMMAND_NOT_AVAILABLE(emotion_ctrl)
COMMAND_NOT_AVAILABLE(reload_storm_settings)
