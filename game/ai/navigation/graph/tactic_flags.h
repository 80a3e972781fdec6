// The flags of tactics by their names: those of the editor's menu, with its keys, and those of console commands.
#pragma once

#include "game/ai/navigation/graph/node_records.h"

struct TTacticFlagName {
	u32 flag;
	const char* command;
	const char* menu; // null if the menu doesn't offer it
	const char* key;
};

inline constexpr TTacticFlagName TACTIC_FLAG_NAMES[] = {
	{NTF_WALL_SAFER, "wallsafer_enable", "wall_safer_enable", "1"},
	{NTF_DUCK_SAFER, "ducksafer_enable", "duck_safer_enable", "2"},
	{NTF_LOW_SAFER, "lowsafer_enable", "low_safer_enable", "3"},
	{NTF_RELOAD_SAFER, "reloadsafer_enable", "reload_safer_enable", "4"},
	{NTF_LEFT, "left", "left", "L"},
	{NTF_RIGHT, "right", "right", "R"},
	{NTF_DUCK, "duck", "duck", "D"},
	{NTF_RANDOM_DUCK, "random_duck", "random_duck", "N"},
	{NTF_HIDE, "hide", "hide", "H"},
	{NTF_SHOOT_ONLY, "shoot_only", "shoot_only", "S"},
	{NTF_GRENADE_ONLY, "grenade_only", "grenade_only", "G"},
	{NTF_NOARMATTACK, "noarmattack", "noarmattack", "A"},
	{NTF_ANGLE_15, "angle_15"},
	{NTF_ANGLE_25, "angle_25"},
	{NTF_ANGLE_35, "angle_35"},
	{NTF_ANGLE_45, "angle_45"},
	{NTF_ANGLE_60, "angle_60"},
	{NTF_ANGLE_75, "angle_75"},
	{NTF_ANGLE_90, "angle_90"},
};
inline constexpr i32 TACTIC_MENU_FLAGS = 12; // the first ones

// The flags that each flag excludes, in order of priority.
struct TTacticRule {
	u32 flag;
	u32 excluded;
};

inline constexpr TTacticRule TACTIC_RULES[] = {
	{NTF_RELOAD_SAFER, NTF_WALL_SAFER | NTF_DUCK_SAFER | NTF_LOW_SAFER | NTF_LEFT | NTF_RIGHT | NTF_HIDE | NTF_SHOOT_ONLY |
                           NTF_GRENADE_ONLY | NTF_NOARMATTACK},
	{NTF_WALL_SAFER, NTF_DUCK_SAFER | NTF_LOW_SAFER | NTF_RELOAD_SAFER | NTF_HIDE},
	{NTF_DUCK_SAFER, NTF_WALL_SAFER | NTF_LOW_SAFER | NTF_RELOAD_SAFER | NTF_LEFT | NTF_RIGHT | NTF_NOARMATTACK},
	{NTF_LOW_SAFER,
     NTF_WALL_SAFER | NTF_DUCK_SAFER | NTF_RELOAD_SAFER | NTF_LEFT | NTF_RIGHT | NTF_DUCK | NTF_RANDOM_DUCK | NTF_HIDE | NTF_NOARMATTACK},
	{NTF_RANDOM_DUCK, NTF_DUCK},
	{NTF_SHOOT_ONLY, NTF_GRENADE_ONLY},
	{NTF_GRENADE_ONLY, NTF_SHOOT_ONLY},
};
