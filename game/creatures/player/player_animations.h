// The animations that others see when a player moves.
#pragma once

#include "engine/types.h"

// Each kind with its names in the model, for single-player and multiplayer games. A model may have an
// additional animation for a weapon, with the weapon's name at its end.
#define FOR_EACH_PLAYER_ANIMATION(X) \
	X(PAK_STAND, "mp_stay_war", "mp_stay_war") \
	X(PAK_RUN_FORWARD, "mp_rerun_forward", "mp_rerun_forward") \
	X(PAK_RUN_LEFT, "mp_rerun_left", "mp_rerun_left") \
	X(PAK_RUN_RIGHT, "mp_rerun_right", "mp_rerun_right") \
	X(PAK_RUN_BACK, "mp_rerun_backward", "mp_rerun_backward") \
	X(PAK_WALK_FORWARD, "mp_go_forward", "mp_rerun_forward") \
	X(PAK_WALK_BACK, "mp_go_backward", "mp_rerun_backward") \
	X(PAK_WALK_LEFT, "mp_go_left", "mp_rerun_left") \
	X(PAK_WALK_RIGHT, "mp_go_right", "mp_rerun_right") \
	X(PAK_ATTACK, "mp_attack1", "mp_attack1") \
	X(PAK_ATTACK_RUN, "mp_attack1_rerun", "mp_attack1_rerun") \
	X(PAK_ATTACK_RUN_DUCKED, "mp_attack1_rerun_dck", "mp_attack1_rerun_dck") \
	X(PAK_DUCKED, "mp_stay_dck", "mp_stay_dck") \
	X(PAK_DUCKED_FORWARD, "mp_dck_forward", "mp_dck_forward") \
	X(PAK_DUCKED_BACK, "mp_dck_backward", "mp_dck_backward") \
	X(PAK_DUCKED_LEFT, "mp_dck_left", "mp_dck_left") \
	X(PAK_DUCKED_RIGHT, "mp_dck_right", "mp_dck_right") \
	X(PAK_ATTACK_DUCKED, "mp_attack1_dck", "mp_attack1_dck") \
	X(PAK_RELOAD, "mp_reload", "mp_reload") \
	X(PAK_RELOAD_DUCKED, "mp_reload_dck", "mp_reload_dck") \
	X(PAK_SWING, "mp_swing", "mp_swing") \
	X(PAK_SWING_DUCKED, "mp_swing_dck", "mp_swing_dck") \
	X(PAK_FIRST_BULLET, "mp_shotgun_firstbullet", "mp_shotgun_firstbullet") \
	X(PAK_FIRST_BULLET_DUCKED, "mp_shotgun_firstbullet_dck", "mp_shotgun_firstbullet_dck") \
	X(PAK_KNIFE_FORWARD, "mp_rerun_forward_knife", "mp_rerun_forward_knife") \
	X(PAK_KNIFE_LEFT, "mp_rerun_left_knife", "mp_rerun_left_knife") \
	X(PAK_KNIFE_RIGHT, "mp_rerun_right_knife", "mp_rerun_right_knife") \
	X(PAK_KNIFE_BACK, "mp_rerun_backward_knife", "mp_rerun_backward_knife") \
	X(PAK_KNIFE_STAND, "mp_stay_war_knife", "mp_stay_war_knife") \
	X(PAK_BERSERK_ATTACK1, "mp_berserk_attack1", "mp_berserk_attack1") \
	X(PAK_BERSERK_ATTACK2, "mp_berserk_attack2", "mp_berserk_attack2") \
	X(PAK_KNIFE_ATTACK, "mp_attack_knife", "mp_attack_knife") \
	X(PAK_KNIFE_ATTACK2, "mp_attack_knife2", "mp_attack_knife2") \
	X(PAK_THROW_M39, "mp_attack_quick_m39", "mp_attack_quick_m39") \
	X(PAK_THROW_STUN, "mp_attack_quick_stun", "mp_attack_quick_stun") \
	X(PAK_THROW_MOLOTOV, "mp_attack_quick_molotov", "mp_attack_quick_molotov") \
	X(PAK_JUMP, "mp_jump", "mp_jump") \
	X(PAK_FALL, "mp_falling_down", "mp_falling_down") \
	X(PAK_LAND, "mp_landed", "mp_landed")

enum PlayerAnimationKind : i32 {
#define KIND_VALUE(id, single, multi) id,
	FOR_EACH_PLAYER_ANIMATION(KIND_VALUE)
#undef KIND_VALUE
		PAK_TOTAL
};

// The name of a kind in the model; "default" for an unknown kind.
const char* GetAnimKindName(i32 kind);
