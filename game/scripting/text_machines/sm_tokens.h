// The words of the state-machine language: its conditions and commands.
#pragma once

#include <string_view>

#include "engine/types.h"

// Code, name, and a letter for each argument: S for a text, F for a number. Saved games hold the codes.
//
// One more condition takes:
// - its row at the end of the conditions, with the next even code; the odd code above it means its opposite
// - its case in state_machine_conditions.cpp, and its name in data/SCRIPTS.md
//
// One more command takes:
// - its row at the end of the commands, with the next code
// - its case in state_machine_commands.cpp, or in sm_event_commands.cpp if it only posts an event, and its name in
//   data/SCRIPTS.md
#define FOR_EACH_SM_CONDITION(X) \
	X(0, default, "") \
	X(2, chance, "F") \
	X(4, time_done, "") \
	X(6, anim_done, "") \
	X(8, triggered, "") \
	X(10, dying, "") \
	X(12, opened, "") \
	X(14, locked, "") \
	X(16, user_control, "") \
	X(18, is_active, "") \
	X(20, crewed, "") \
	X(22, var_check, "SS") \
	X(24, var_eq, "SF") \
	X(26, var_less, "SF") \
	X(28, var_greater, "SF") \
	X(30, is_picked, "") \
	X(32, timer_less, "SF") \
	X(34, damaged, "") \
	X(36, behavior_done, "") \
	X(38, detect_enemy, "") \
	X(40, hear_sound, "SF") \
	X(42, other_damaged, "S") \
	X(44, has_behavior, "") \
	X(46, has_enemy, "") \
	X(48, entity_exists, "S") \
	X(50, entity_is_alive, "S") \
	X(52, mark_dist_greater, "SF") \
	X(54, group_is_alive, "FF") \
	X(56, is_objective_done, "S") \
	X(58, all_objectives_done, "") \
	X(60, physic_touched, "") \
	X(62, looks_at, "SFF") \
	X(64, cvar_eq, "SF")

#define FOR_EACH_SM_COMMAND(X) \
	X(257, open_self, "") \
	X(258, close_self, "") \
	X(259, debugprint, "S") \
	X(260, play_wave, "S") \
	X(261, lock_self, "") \
	X(262, unlock_self, "") \
	X(263, solid, "") \
	X(264, not_solid, "") \
	X(265, help_message, "S") \
	X(266, base_message, "S") \
	X(267, instant_message, "S") \
	X(268, active, "F") \
	X(269, levelresult, "F") \
	X(270, shoot, "SFFFFFFFFF") \
	X(271, setcvar, "SS") \
	X(272, hide, "") \
	X(273, unhide, "") \
	X(274, var, "SS") \
	X(275, var_add, "SF") \
	X(276, var_add_var, "SS") \
	X(277, var_set, "SS") \
	X(278, var_concat, "SS") \
	X(279, var_concat_var, "SS") \
	X(280, printvar, "S") \
	X(281, end_thread, "") \
	X(282, sound, "FS") \
	X(293, loopsound, "S") \
	X(283, texbits, "F") \
	X(284, execute, "S") \
	X(285, damage_activators, "FFFFF") \
	X(286, wake_up, "S") \
	X(287, setscriptcam, "F") \
	X(288, addtimer, "S") \
	X(289, deltimer, "S") \
	X(290, pause_anim, "F") \
	X(291, add2diary, "S") \
	X(292, set_force, "F") \
	X(294, destroy_self, "") \
	X(295, turn_scripted, "F") \
	X(296, explosion, "SFFFFFF") \
	X(310, radio_sound, "S") \
	X(297, ai_pause, "F") \
	X(298, delete_self, "") \
	X(299, actor_turn, "SFF") \
	X(300, actor_selectweapon, "S") \
	X(301, actor_attack, "F") \
	X(302, actor_weaponvisible, "F") \
	X(303, bleed, "") \
	X(304, start_stream, "SF") \
	X(305, stop_stream, "S") \
	X(552, precache_stream, "S") \
	X(553, unload_stream, "S") \
	X(306, teleport_player, "") \
	X(307, upper_anim, "S") \
	X(308, lower_anim, "S") \
	X(309, pause_track, "F") \
	X(311, game_over, "S") \
	X(511, die, "") \
	X(512, setbehavior, "S") \
	X(513, setenemy, "S") \
	X(514, setmonstertype, "S") \
	X(515, setmonstermetatype, "S") \
	X(516, selfdamage, "FSSF") \
	X(517, damage, "SFSSF") \
	X(518, deleteenemy, "S") \
	X(519, deleteallenemy, "") \
	X(520, resetforcedenemy, "") \
	X(521, initservercommand, "S") \
	X(522, corpse, "F") \
	X(523, locknodes, "") \
	X(524, unlocknodes, "") \
	X(525, casteffect, "S") \
	X(526, unfreeze, "F") \
	X(527, stopeffect, "S") \
	X(528, casteffect_here, "S") \
	X(529, hidebrush, "S") \
	X(530, unhidebrush, "S") \
	X(531, link_entity, "S") \
	X(532, entity_cmd, "S") \
	X(533, set_anim, "S") \
	X(534, take_weapon, "SFF") \
	X(535, actor_shoot, "FFF") \
	X(537, hit_effect, "S") \
	X(538, fade, "FF") \
	X(539, hideroom, "S") \
	X(540, unhideroom, "S") \
	X(541, attachitem, "S") \
	X(542, detachitem, "S") \
	X(543, spawnbloodpool, "") \
	X(544, removemarks, "") \
	X(545, aim_at, "S") \
	X(546, stopspawnparticles, "") \
	X(547, posteventtoroom, "SSSS") \
	X(548, scripttext, "S") \
	X(549, casteffect_dir, "S") \
	X(550, postevent, "SS") \
	X(551, casteffect_tag, "SS") \
	X(554, enable_scene, "") \
	X(555, stop_scene, "") \
	X(556, total_fade, "F") \
	X(557, stop_entity_sounds, "")

enum SMCode : i32 {
#define SM_CODE(code, name, arguments) SM_##name = code,
	FOR_EACH_SM_CONDITION(SM_CODE) SM_END_OF_CONDITIONS,
	FOR_EACH_SM_COMMAND(SM_CODE) SM_END_OF_COMMANDS
#undef SM_CODE
};

inline constexpr i32 SM_LAST_CONDITION = SM_END_OF_CONDITIONS - 1;
inline constexpr i32 SM_MAX_ARGUMENTS = 10;

struct SMToken {
	i32 code;
	const char* name;
	std::string_view arguments; // the letters

	i32 CountArguments() const { return static_cast<i32>(arguments.size()); }
};

#define SM_ONE(code, name, arguments) +1
inline constexpr i32 SM_TOKEN_COUNT = FOR_EACH_SM_CONDITION(SM_ONE) FOR_EACH_SM_COMMAND(SM_ONE);
#undef SM_ONE
extern const SMToken SMTokenTable[SM_TOKEN_COUNT];

// Null when there is none. The odd code above a condition finds that condition.
const SMToken* FindSMToken(std::string_view name);
const SMToken* FindSMToken(i32 code);
