// Effects, and the caches of sounds and texts.
#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/effects/effects_manager.h"
#include "game/effects/sound_cache.h"
#include "game/level/level_state.h"
#include "game/physics/forces/telekinetic_storm.h"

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

void Cmd_effects_manager_list_effects(CVarsContainer& words) {
	const i32 count = g_pEffMgr ? g_pEffMgr->GetEffectCount() : 0;
	gm->Printf("Total %d effects registred", count);
	for (i32 i = 0; i < count; i++) {
		i32 id = -1;
		const char* name = g_pEffMgr->GetEffectByIndex(i, &id, "");
		gm->Printf("%.2d EffectID [%.2d] name \"%s\"", i, id, name);
	}
}

// Reads the effects script anew.
void Cmd_effects_manager_reset(CVarsContainer& words) {
	gm->Printf("Resetting EffectsManager");
	DeleteObject(g_pEffMgr);
	g_pEffMgr = MakeObject<CEffectsManager>(TAG_LEVEL);
	if (g_pEffMgr) {
		g_pEffMgr->Init();
		g_pEffMgr->PrecacheEffects(GetMapName(), nullptr);
	}
}

void Cmd_reload_storm_settings(CVarsContainer& words) {
	CTelekineticStorm::ReadSettings();
}

COMMAND_NOT_AVAILABLE(test_effect)
COMMAND_NOT_AVAILABLE(test_tutorial)
COMMAND_NOT_AVAILABLE(dbg_fade_ctrl)
