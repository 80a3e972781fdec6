// Effects, and the caches of sounds and texts.
#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "engine/game_import.h"
#include "game/console/command_tools.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/effects/effects_manager.h"
#include "game/effects/sound_cache.h"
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

// Reads the effects script again.
void Cmd_effects_manager_reset(CVarsContainer& words) {
	gm->Printf("Resetting EffectsManager");
	CEffectsManager* before = std::exchange(g_pEffMgr, MakeObject<CEffectsManager>(TAG_LEVEL));
	if (g_pEffMgr) {
		g_pEffMgr->Init(before);
		g_pEffMgr->PrecacheEffects(GetMapName(), nullptr);
	}
	DeleteObject(before);
}

void Cmd_reload_storm_settings(CVarsContainer& words) {
	CTelekineticStorm::ReadSettings();
}

// --- Trying them out

void Cmd_test_effect(CVarsContainer& words) {
	const char* name = words.count > 1 ? words.GetString(1) : game_debug_default_tested_effect_name.Text();
	if (!*name) {
		gm->Printf("Effect name needed");
		return;
	}
	CEntity* entity = TraceAimedEntity();
	if (!entity || !g_pEffMgr) {
		return;
	}
	const i32 id = g_pEffMgr->GetEffectId(name);
	if (id == -1) {
		gm->Printf("Bad effect name '%s'", name);
	} else {
		g_pEffMgr->CreateEffect(id, entity);
	}
}

void Cmd_test_tutorial(CVarsContainer& words) {
	if (HasWords(words, 1, "Tutorial name needed!")) {
		gm->SendClientFX(ClientFXRecord(EFX_HUD_SHOW_TUTORIAL).SetText(words.GetString(1)));
	}
}

void Cmd_dbg_fade_ctrl(CVarsContainer& words) {
	if (!HasWords(words, 2, "Usage: dbg_fade_ctrl flags fade_time [black_screen_time=0]")) {
		return;
	}
	gm->SendClientFX(
		ClientFXRecord(EFX_FADE_CTRL).SetInfo(words.GetInt(1)).SetEntity(i32(u32(words.GetInt(2)) | u32(words.GetInt(3)) << 16)));
}
