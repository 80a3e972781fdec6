// The console variables that the game itself owns, and those of the host that it reads.
#pragma once

#include "game/core/console_var.h"

// Name, kind, default, flags; registered in this order.
#define FOR_EACH_GAME_CVAR(X) \
	X(game_room_fullbox_extend, Float, 1000.0f, 0x2010) \
	X(game_ef_limit_size, Float, 500.0f, 0x10) \
	X(game_ef_limit_distance, Float, 20000.0f, 0x10) \
	X(game_door_defmax_movemass, Int, 300, 0x810) \
	X(game_door_alwaysopen, Int, 0, 0x810) \
	X(game_tracesignaldist, Int, 300, 0x810) \
	X(game_log_sm, Int, 0, 0x810) \
	X(game_debug_dc, Int, 0, 0x810) \
	X(game_client_ef_stats, Int, -1, 0x810) \
	X(game_debug_scripts, Int, 0, 0x810) \
	X(game_debugentitiesfilter, Int, -1, 0x810) \
	X(game_debugentities, Int, 0, 0x810) \
	X(game_friendlyfire, Int, 1, 0x10) \
	X(game_draworigins, Int, 0, 0x810) \
	X(game_drawentitytype, Int, 0, 0x810) \
	X(game_drawpushers, Int, 0, 0x810) \
	X(game_drawdynamiccollision, Int, 0, 0x810) \
	X(game_drawrooms, Int, -1, 0x810) \
	X(game_playerhealth, Float, 100.0f, 0x12) \
	X(game_godmode, Float, 0.0f, 0x12) \
	X(game_type, Int, 0, 0x18) \
	X(game_smvars, Int, 512, 0x30) \
	X(game_maxsmthreads, Int, 512, 0x30) \
	X(game_maxsmtimers, Int, 32, 0x30) \
	X(game_compilescripts, Int, 0, 0x30) \
	X(game_entityfilter, Int, 0, 0x810) \
	X(game_corpseflytime, Int, 2, 0x10) \
	X(game_corpsettl, Int, 5, 0x10) \
	X(game_entityinfoperiod, Int, 275, 0x10) \
	X(game_alarminfoperiod, Int, 250, 0x810) \
	X(game_endmessage, String, "SYS_gameover", 0x430) \
	X(game_temp, Int, 0, 0x810) \
	X(game_falldamage, Float, 1.0f, 0x12) \
	X(game_falldamage_maxspeed, Float, 30000.0f, 0x12) \
	X(game_falldamage_minspeed, Float, 12000.0f, 0x12) \
	X(game_autorespawn, Int, 5, 0x10) \
	X(game_fraglimit, Int, 0, 0x430) \
	X(game_timelimit, Int, 0, 0x430) \
	X(game_timelimit_invert, Int, 0, 0x430) \
	X(game_system_updatelow, Int, 7255, 0x810) \
	X(game_system_updatehigh, Int, 19151, 0x810) \
	X(game_selectbestweapon, Int, 0, 0x810) \
	X(game_cfg_long_attack_mode_distance, Float, 200.0f, 0x810) \
	X(game_cfg_armor_default, Float, 0.0f, 0x2012) \
	X(game_cfg_armor_max, Float, 200.0f, 0x2012) \
	X(game_cfg_fire_damage_per_second, Float, 35.0f, 0x12) \
	X(game_cfg_fire_physic_flame_damage, Float, 20.0f, 0x12) \
	X(game_cfg_fire_physic_flame_max_damage, Float, 35.0f, 0x12) \
	X(game_cfg_fall_distance_limit, Float, 8000.0f, 0x12) \
	X(game_cfg_vyrndamage_magnification_damage, Float, 2.0f, 0x810) \
	X(game_cfg_vyrndamage_max_time, Float, 20.0f, 0x12) \
	X(game_cfg_vyrndoc_velocity, Float, 20.0f, 0x810) \
	X(game_cfg_vyrndoc_max_time, Float, 20.0f, 0x12) \
	X(game_cfg_min_shellshock_ignore_health, Float, 70.0f, 0x12) \
	X(game_cfg_min_shellshock_no_ignore_damage, Float, 1800.0f, 0x12) \
	X(game_cfg_max_torso_angle, Float, 60.0f, 0x810) \
	X(game_cfg_max_vert_angle, Float, 50.0f, 0x810) \
	X(game_cfg_player_fire_forward_noise, Float, 1000.0f, 0x2012) \
	X(game_cfg_player_fire_side_noise, Float, 1000.0f, 0x2012) \
	X(game_cfg_player_fire_time, Int, 5000, 0x2012) \
	X(game_cfg_player_fire_absorbed_damage, Float, 20.0f, 0x2810) \
	X(game_cfg_mp_player_extension_box, Float, 250.0f, 0x2810) \
	X(game_cfg_actor_flame_damage_limit, Float, 60.0f, 0x810) \
	X(game_cfg_actor_secondary_gun_damage_multiplier, Float, 1.7f, 0x2012) \
	X(game_cfg_grenade_self_damage_mult, Float, 1.0f, 0x12) \
	X(game_cfg_rocket_self_damage_mult, Float, 1.0f, 0x12) \
	X(game_cfg_areadamage_pow, Float, 0.5f, 0x12) \
	X(game_cfg_time_lowgrav, Float, 35.0f, 0x2012) \
	X(game_cfg_time_invis, Float, 30.0f, 0x2012) \
	X(game_cfg_time_dmgboost, Float, 30.0f, 0x2012) \
	X(game_cfg_time_speedboost, Float, 30.0f, 0x2012) \
	X(game_cfg_time_invul, Float, 35.0f, 0x2012) \
	X(game_cfg_time_shocker, Float, 45.0f, 0x2012) \
	X(game_cfg_single_playermodel, String, "mifs/players/player.mif", 0x12) \
	X(game_difficulty_level, Int, 1, 0xc10) \
	X(game_dropitemonhand, Int, 1, 0x10) \
	X(game_objectives, String, "", 0x2410) \
	X(game_objectives_acmpl, Int, 0, 0x2410) \
	X(game_debug_test_door, Int, 0, 0x810) \
	X(game_cfg_shellshocklevel, Int, 45, 0x810) \
	X(game_cfg_disttodetectingobj, Float, 10000.0f, 0xc10) \
	X(game_cfg_speedofdetectingobj, Float, 5000.0f, 0xc10) \
	X(game_cfg_default_attach_item_overforce, Float, 30.0f, 0xc10) \
	X(sv_poll, Int, 10, 0x10) \
	X(game_cfg_mp_max_player_ragdolls, Int, 3, 0x10) \
	X(game_cfg_mp_forwardmove_speed, Float, 3500.0f, 0x12) \
	X(game_cfg_mp_sidemove_speed, Float, 3500.0f, 0x12) \
	X(game_cfg_mp_respawn_interval_health, Int, 30000, 0x10) \
	X(game_cfg_mp_respawn_interval_weapon, Int, 30000, 0x10) \
	X(game_cfg_mp_respawn_interval_ammo, Int, 30000, 0x10) \
	X(game_cfg_mp_respawn_interval_powerup, Int, 90000, 0x10) \
	X(game_cfg_mp_ee_default_spawnpos_model, String, "mifs/physic/shared/stover/stover_baranka.mif", 0x810) \
	X(game_cfg_mp_ee_default_weapon_box_model, String, "mifs/objects/weapon_box_static.mif", 0x810) \
	X(game_cfg_mp_ee_default_weapon_model_in_box, String, "mifs/weapons/wpn_mp40_full.mif", 0x810) \
	X(u_menuy, Int, 150, 0) \
	X(u_menux, Int, 20, 0) \
	X(game_debugdraw_only_ee_objects, Int, 0, 0x810) \
	X(game_popup_inroomlist_error, Int, 1, 0x810) \
	X(game_debug_ef_curr_room_only, Int, 0, 0x810) \
	X(game_debug_ef_showstat, Int, 0, 0x810) \
	X(game_debug_ef_log_sended, Int, 0, 0x810) \
	X(lua_script_log, Int, 0, 0x810) \
	X(lua_debugger_active, Int, 0, 0x810) \
	X(game_debug_entity_id, Int, -1, 0x810) \
	X(game_debug_player_anim, Int, 0, 0x810) \
	X(game_print_player_wpn_info, Int, 0, 0x810) \
	X(game_debug_update_stat, Int, 0, 0x810) \
	X(game_scan_item_ray_length, Float, 2000.0f, 0x10) \
	X(game_damage_headshot_factor, Float, 10.0f, 0x10) \
	X(game_damage_legshot_factor, Float, 0.5f, 0x10) \
	X(game_damage_handshot_factor, Float, 1.0f, 0x10) \
	X(game_debug_disable_effectmanager, Int, 0, 0x10) \
	X(game_debug_disable_weapon_models, Int, 0, 0x10) \
	X(game_max_players_friends_damage, Float, 120.0f, 0x10) \
	X(game_debug_load_only_jointed_physics, Int, 0, 0x10) \
	X(game_bullet_fx_radius, Float, 300.0f, 0x10) \
	X(game_debug_default_tested_effect_name, String, "", 0x810) \
	X(game_flame_max_sounds, Int, 5, 0x10) \
	X(game_flame_min_size_for_activate, Float, 1000.0f, 0x10) \
	X(game_flame_ragdoll_time, Int, 6000, 0x810) \
	X(game_player_headshot_timeout, Int, 4000, 0x12) \
	X(game_player_shellshock_timeout, Int, 30000, 0x412) \
	X(game_cfg_level_player_damage_taken, Float, 1.0f, 0x2010) \
	X(sv_wish_to_break_cutscene, Int, 0, 0x18) \
	X(game_disable_scriptcache, Int, 0, 0x810) \
	X(game_cfg_forward_run_speed, Float, 4800.0f, 0x810) \
	X(game_cfg_side_run_speed, Float, 4800.0f, 0x810) \
	X(g_physic_thread_affinity_mask, Int, 1, 8) \
	X(game_debug_emotion_sniper, Int, 0, 0x810) \
	X(game_grenade_attach_probability, Float, 12.5f, 0x2010)

// The host owns these; InitGame looks them up in this order.
#define FOR_EACH_HOST_CVAR(X) \
	X(sv_maxclients) \
	X(sv_rejmsg) \
	X(sv_cheats) \
	X(g_spectators_only) \
	X(g_stickyclient) \
	X(g_gamemode) \
	X(g_level_start_video) \
	X(g_paused) \
	X(g_sptimer) \
	X(g_developer) \
	X(g_noclip) \
	X(g_crossblendtime) \
	X(g_game_cur_rules) \
	X(sv_level_accel) \
	X(sv_level_airaccel) \
	X(sv_level_friction) \
	X(sv_level_maxspeed_normal) \
	X(sv_level_maxspeed_ducked) \
	X(sv_level_maxspeed_air) \
	X(sv_level_jumpstrength) \
	X(sv_level_gravity) \
	X(sv_level_upstep) \
	X(sv_level_minnormal) \
	X(g_desable_toggle_menu) \
	X(g_loadmap) \
	X(sv_levelresult) \
	X(sv_level_comp_reason) \
	X(sv_localhost) \
	X(r_bulletfx) \
	X(g_startscene) \
	X(g_autosave)

FOR_EACH_GAME_CVAR(DECLARE_CONSOLE_VAR)

#define DECLARE_HOST_VAR(name) extern ConsoleVar name;
FOR_EACH_HOST_CVAR(DECLARE_HOST_VAR)
#undef DECLARE_HOST_VAR

void RegisterGameCvars();
// Reports each variable that the host doesn't have.
void ImportHostCvars();
