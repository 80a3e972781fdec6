#include "game/ai/behaviours/attack_brain/attack_settings.h"

#include <algorithm>
#include <iterator>

#include "engine/memory_manager.h"
#include "game/core/text/text_tools.h"
#include "game/core/text/tokenizer.h"

TWeaponFireTiming g_aWeaponFireTiming[EWI_TOTAL];
f32 g_afPartyGrenadeTime[EAP_COUNT] = {};

static constexpr f32 COS_45 = 0.70710678f, COS_60 = 0.5f, COS_70 = 0.34202014f;

const CAttackTypeParams g_aAttackTypeParams[EAT_COUNT] = {
	// size, friends: radius, window, angle, cone; lead: time, scale from, to; sweep
	{-1, -1, -1, 0},                                   // none
	{-1, 100, 300, -1},                                // melee
	{-1, 100, 300, -1},                                // powermelee
	{150, 7000, -1, -1},                               // grenade
	{0, 100, 1000, 1, COS_45, 0.1f},                   // pistol
	{0, 100, 800, 1, COS_45, 0.1f},                    // rifle
	{0, 50, 500, 1, COS_45, 0.21f},                    // zoomrifle
	{0, 300, 1000, 3, COS_60, 0.1f},                   // submachine
	{0, 300, 1000, 6, COS_70, 0.1f},                   // machinegun
	{200, 7000, 1000, 6, COS_70, -1, 0.6f, 1},         // rocket
	{200, 3000, 1500, 20, COS_70, -1, 0.6f, 1, 5, 10}, // flamethrower
	{0, 300, 1000, 6, COS_60, 0.05f},                  // cannon
	{-1, 100, 300, -1},                                // buttofweapon
};

static void ReadFireTiming(CScript& file) {
	static constexpr struct {
		const char* key;
		f32 TWeaponFireTiming::*value;
	} KEYS[] = {
		{"firemin", &TWeaponFireTiming::fireMin},
		{"firemax", &TWeaponFireTiming::fireMax},
		{"pausemin", &TWeaponFireTiming::pauseMin},
		{"pausemax", &TWeaponFireTiming::pauseMax},
	};
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		for (const auto& row : KEYS) {
			file.ReadSetting(MakeText("%s_%s", GetWeaponNameById(weapon), row.key).text, g_aWeaponFireTiming[weapon].*row.value);
		}
	}
}

void ReadAttackBrainConfig() {
	CScript file;
	if (file.LoadFile("scripts\\attackbrain.cfg", TAG_LOADING)) {
		ReadFireTiming(file);
	}
	std::fill(std::begin(g_afPartyGrenadeTime), std::end(g_afPartyGrenadeTime), 0.0f);
}
