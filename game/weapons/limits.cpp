#include "game/weapons/limits.h"

#include <iterator>

#include "engine/file_writer.h"
#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/stream/media.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/core/text/keyword_index.h"
#include "game/core/text/text_file.h"
#include "game/core/text/text_tools.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/monster_records.h"
#include "game/weapons/weapon_manager.h"

static constexpr const char* AMMO_SETTINGS = "scripts/ammo_settings.cfg";

struct AmmoLimit {
	i32 most = 0;
	i32 atStart = 0;
};
static AmmoLimit s_Ammo[AMMO_TOTAL];

// The factors of the difficulty level, by their names in the files.
static f32 ms_fQuantityCoeff = 1;
static f32 ms_fPlayerDamageCoeff = 1;
static f32 ms_fPlayerHealthCoeff = 1;
static f32 ms_fPlayerArmorCoeff = 1;
static f32 ms_fPlayerDamageTaken = 1;

struct DifficultyValue {
	const char* name;
	f32* value;
};
#define DIFFICULTY_VALUE(value) \
	{ #value, &value }
static constexpr DifficultyValue DIFFICULTY_VALUES[] = {DIFFICULTY_VALUE(ms_fQuantityCoeff), DIFFICULTY_VALUE(ms_fPlayerDamageCoeff),
                                                        DIFFICULTY_VALUE(ms_fPlayerHealthCoeff), DIFFICULTY_VALUE(ms_fPlayerArmorCoeff),
                                                        DIFFICULTY_VALUE(ms_fPlayerDamageTaken)};
#undef DIFFICULTY_VALUE

// --- Reading the settings

// Calls visit(key, value) for both limits of each kind of ammunition, in the order of the file.
template <class Visit>
static void VisitAmmoLimits(Visit visit) {
	for (i32 type = 0; type < AMMO_TOTAL; type++) {
		if (const TAmmoRecord* record = g_pWeaponMgr ? g_pWeaponMgr->GetAmmoRecord(type) : nullptr) {
			visit(MakeText("MaxAmmoQ_%s", record->name).text, s_Ammo[type].most);
			visit(MakeText("DefAmmoQ_%s", record->name).text, s_Ammo[type].atStart);
		}
	}
}

static void WriteAmmoSettings() {
	gm->Printf("Ammo settings file \"%s\" open error, writing default", AMMO_SETTINGS);
	CFileWriter file;
	if (!file.Open(AMMO_SETTINGS)) {
		if (g_developer) {
			gm->Printf("Can't write to %s", AMMO_SETTINGS);
		}
		return;
	}
	file.Print("Ammo Settings\n{\n\n");
	VisitAmmoLimits([&file](const char* key, i32 value) { file.Print("%-50s%d\n", key, value); });
	file.Print("\n}\n");
	file.Close();
}

static void LoadAmmoSettings() {
	CScript script;
	if (!script.LoadFile(AMMO_SETTINGS, TAG_LEVEL)) {
		if (IsFileMissing(AMMO_SETTINGS)) {
			WriteAmmoSettings();
		}
		return;
	}
	CKeywordIndex keywords(script);
	VisitAmmoLimits([&](const char* key, i32& value) {
		if (keywords.GoBehind(key)) {
			value = script.ReadInt();
		}
	});
}

static void LoadDifficultySettings() {
	for (const DifficultyValue& row : DIFFICULTY_VALUES) {
		*row.value = 1;
	}
	if (g_gamemode) {
		return;
	}
	CScript script;
	if (!script.LoadFile(MakeText("scripts/%s.dfs", GetDifficultyName()).text, TAG_LEVEL)) {
		gm->Printf("No global difficulty level settings found for current game mode");
		return;
	}
	for (const DifficultyValue& row : DIFFICULTY_VALUES) {
		script.ReadSetting(row.name, *row.value);
	}
	if (g_developer) {
		gm->Printf("===== Settings for difficulty level %d '%s' =====", GetDifficultyLevel(), GetDifficultyName());
		for (const DifficultyValue& row : DIFFICULTY_VALUES) {
			gm->Printf("%s = %f", row.name, f64(*row.value));
		}
		gm->Printf("===================================================");
	}
}

// --- The limits

void CLimits::Init() {
	LoadAmmoSettings();
	LoadDifficultySettings();
}

i32 CLimits::GetMaxAmmo(i32 ammo) {
	return ammo >= 0 && ammo < AMMO_TOTAL ? s_Ammo[ammo].most : 0;
}

i32 CLimits::GetDefAmmo(i32 ammo) {
	return ammo >= 0 && ammo < AMMO_TOTAL ? s_Ammo[ammo].atStart : 0;
}

void CLimits::Archive(CMedia& media) {
	for (const DifficultyValue& row : DIFFICULTY_VALUES) {
		media.Archive(*row.value);
	}
	for (AmmoLimit& limit : s_Ammo) {
		media.ArchiveUnsigned(limit.most);
		media.ArchiveUnsigned(limit.atStart);
	}
}

// --- The player

static f32 InSinglePlayer(f32 factor) {
	return g_gamemode ? 1.0f : factor;
}

f32 GetPlayerMaxArmor() {
	return InSinglePlayer(ms_fPlayerArmorCoeff) * game_cfg_armor_max.Float();
}

f32 GetPlayerDefaultArmor() {
	return InSinglePlayer(ms_fPlayerArmorCoeff) * game_cfg_armor_default.Float();
}

f32 GetPlayerMaxHealth() {
	return InSinglePlayer(ms_fPlayerHealthCoeff) * game_playerhealth.Float();
}

f32 GetPlayerDamageTakenCoeff() {
	return InSinglePlayer(ms_fPlayerDamageTaken * game_cfg_level_player_damage_taken.Float());
}

f32 GetPlayerDamageCoeff() {
	return InSinglePlayer(ms_fPlayerDamageCoeff);
}

f32 GetAmmoQuantityCoeff() {
	return InSinglePlayer(ms_fQuantityCoeff);
}

void GetPowerupInfo(TTimedEffect& effect, i32 type) {
	struct Powerup {
		const ConsoleVar& seconds;
		u32 stateBits;
		i32 clientCode;
	};
	// Indexed by PowerupType.
	static const Powerup POWERUPS[PUT_TOTAL] = {{game_cfg_time_lowgrav, 0x100, 9},  {game_cfg_time_invis, 0x80, 4},
	                                            {game_cfg_time_dmgboost, 0x200, 5}, {game_cfg_time_speedboost, 0x400, 6},
	                                            {game_cfg_time_invul, 0x800, 7},    {game_cfg_time_shocker, 0x1000, 8}};
	if (type < 0 || type >= PUT_TOTAL) {
		gm->Printf("Warning: Unknown powerup type %d", type);
		return;
	}
	effect.dwStateBits = POWERUPS[type].stateBits;
	effect.nClientCode = POWERUPS[type].clientCode;
	effect.fTimeLeft = POWERUPS[type].seconds.Float();
	effect.fValue = 0;
}
