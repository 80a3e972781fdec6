// The console variables that the game itself owns, and those of the host that it reads.
#pragma once

#include "game/core/console_var.h"

// Name, kind, default, flags; registered in this order.
// One line for each row, however long it is.
// clang-format off
#define FOR_EACH_GAME_CVAR(X) \
	X(game_room_fullbox_extend, Float, 1000.0f, 0x2010) /* units that a room's box grows on each side */ \
	X(game_ef_limit_size, Float, 500.0f, 0x10)          /* units; physics objects in other rooms are sent to clients when they are this large, */ \
	X(game_ef_limit_distance, Float, 20000.0f, 0x10)    /* or this near, in units */ \
	X(game_door_defmax_movemass, Int, 300, 0x810)       /* unused */ \
	X(game_door_alwaysopen, Int, 0, 0x810)              /* 1: doors open for everybody in their area, even without a trigger */ \
	X(game_tracesignaldist, Int, 300, 0x810)            /* units that an entity moves before rooms and AI hear of it */ \
	X(game_log_sm, Int, 0, 0x810)                       /* 1 logs the state machines */ \
	X(game_debug_dc, Int, 0, 0x810) \
	X(game_client_ef_stats, Int, -1, 0x810)                                 /* client whose sent rooms and entities are printed, or "all"; -1 nobody's */ \
	X(game_debug_scripts, Int, 0, 0x810)                                    /* 1 keeps the camera out of cutscenes */ \
	X(game_debugentitiesfilter, Int, -1, 0x810)                             /* type bits of the entities that debugging shows */ \
	X(game_debugentities, Int, 0, 0x810)                                    /* 1 draws what entities are and do */ \
	X(game_friendlyfire, Int, 1, 0x10)                                      /* unused */ \
	X(game_draworigins, Int, 0, 0x810)                                      /* 1 draws the origins of entities */ \
	X(game_drawentitytype, Int, 0, 0x810)                                   /* 1 prints the types of entities */ \
	X(game_drawpushers, Int, 0, 0x810)                                      /* 1 draws the world boxes of entities */ \
	X(game_drawdynamiccollision, Int, 0, 0x810)                             /* 1 draws what entities collide with */ \
	X(game_drawrooms, Int, -1, 0x810)                                       /* number of the room to draw, or "all"; -1 none */ \
	X(game_playerhealth, Float, 100.0f, 0x12)                               /* health of a player at the start, before the difficulty counts */ \
	X(game_godmode, Float, 0.0f, 0x12)                                      /* 1: players take no damage */ \
	X(game_type, Int, 0, 0x18)                                              /* unused */ \
	X(game_smvars, Int, 512, 0x30)                                          /* unused */ \
	X(game_maxsmthreads, Int, 512, 0x30)                                    /* most threads of the state machines; counts from the next start */ \
	X(game_maxsmtimers, Int, 32, 0x30)                                      /* most timers of the state machines; counts from the next start */ \
	X(game_compilescripts, Int, 0, 0x30)                                    /* unused */ \
	X(game_entityfilter, Int, 0, 0x810)                                     /* type bits of the map objects that are left out at level start */ \
	X(game_corpseflytime, Int, 2, 0x10)                                     /* seconds that a dead player may still fly */ \
	X(game_corpsettl, Int, 5, 0x10)                                         /* seconds that a body stays when its creature is alive again elsewhere; 0 leaves none */ \
	X(game_entityinfoperiod, Int, 275, 0x10)                                /* milliseconds between two checks whom a player aims at, in multiplayer; below 0 never */ \
	X(game_alarminfoperiod, Int, 250, 0x810)                                /* milliseconds between two warnings of grenades; below 0 never */ \
	X(game_endmessage, String, "SYS_gameover", 0x430)                       /* text shown when the game is over */ \
	X(game_temp, Int, 0, 0x810)                                             /* unused */ \
	X(game_falldamage, Float, 1.0f, 0x12)                                   /* share of the full damage by falls */ \
	X(game_falldamage_maxspeed, Float, 30000.0f, 0x12)                      /* units a second at which a fall does the full damage */ \
	X(game_falldamage_minspeed, Float, 12000.0f, 0x12)                      /* units a second from which on a fall hurts */ \
	X(game_autorespawn, Int, 5, 0x10)                                       /* seconds until the dead come back by themselves, where the rules force it; 0 never */ \
	X(game_fraglimit, Int, 0, 0x430)                                        /* kills that end a match; 0 none */ \
	X(game_timelimit, Int, 0, 0x430)                                        /* how long a match lasts */ \
	X(game_timelimit_invert, Int, 0, 0x430)                                 /* 1 when the time limit is inverted; the host reads it */ \
	X(game_system_updatelow, Int, 7255, 0x810)                              /* unused */ \
	X(game_system_updatehigh, Int, 19151, 0x810)                            /* unused */ \
	X(game_selectbestweapon, Int, 0, 0x810)                                 /* unused */ \
	X(game_cfg_long_attack_mode_distance, Float, 200.0f, 0x810)             /* units that a long melee attack reaches further */ \
	X(game_cfg_armor_default, Float, 0.0f, 0x2012)                          /* armour of a player at the start, before the difficulty counts */ \
	X(game_cfg_armor_max, Float, 200.0f, 0x2012)                            /* highest armour of a player, before the difficulty counts */ \
	X(game_cfg_fire_damage_per_second, Float, 35.0f, 0x12)                  /* damage a second while a creature burns */ \
	X(game_cfg_fire_physic_flame_damage, Float, 20.0f, 0x12)                /* damage a second by a burning physics object */ \
	X(game_cfg_fire_physic_flame_max_damage, Float, 35.0f, 0x12)            /* most damage a second by all such fires together */ \
	X(game_cfg_fall_distance_limit, Float, 8000.0f, 0x12)                   /* units that the player may fall; a deeper fall ends the mission */ \
	X(game_cfg_vyrndamage_magnification_damage, Float, 2.0f, 0x810)         /* unused */ \
	X(game_cfg_vyrndamage_max_time, Float, 20.0f, 0x12)                     /* unused */ \
	X(game_cfg_vyrndoc_velocity, Float, 20.0f, 0x810)                       /* unused */ \
	X(game_cfg_vyrndoc_max_time, Float, 20.0f, 0x12)                        /* unused */ \
	X(game_cfg_min_shellshock_ignore_health, Float, 70.0f, 0x12)            /* a shocked player with less health than this bears small hits, */ \
	X(game_cfg_min_shellshock_no_ignore_damage, Float, 1800.0f, 0x12)       /* if their damage is below this */ \
	X(game_cfg_max_torso_angle, Float, 60.0f, 0x810)                        /* degrees that a player's body twists against the legs */ \
	X(game_cfg_max_vert_angle, Float, 50.0f, 0x810)                         /* degrees that a player's body bends up and down */ \
	X(game_cfg_player_fire_forward_noise, Float, 1000.0f, 0x2012)           /* units a second that a burning player staggers forwards and back */ \
	X(game_cfg_player_fire_side_noise, Float, 1000.0f, 0x2012)              /* the same to the sides */ \
	X(game_cfg_player_fire_time, Int, 5000, 0x2012)                         /* milliseconds that a player burns */ \
	X(game_cfg_player_fire_absorbed_damage, Float, 20.0f, 0x2810)           /* fire damage that a player bears before catching fire */ \
	X(game_cfg_mp_player_extension_box, Float, 250.0f, 0x2810)              /* units round a player where nobody else may appear, in multiplayer */ \
	X(game_cfg_actor_flame_damage_limit, Float, 60.0f, 0x810)               /* fire damage that other creatures bear before catching fire */ \
	X(game_cfg_actor_secondary_gun_damage_multiplier, Float, 1.7f, 0x2012)  /* factor of the damage by creatures that carry a second gun */ \
	X(game_cfg_grenade_self_damage_mult, Float, 1.0f, 0x12)                 /* factor of the damage by one's own grenades */ \
	X(game_cfg_rocket_self_damage_mult, Float, 1.0f, 0x12)                  /* factor of the damage by one's own rockets */ \
	X(game_cfg_areadamage_pow, Float, 0.5f, 0x12)                           /* power of the share of a blast that reaches a part of the body */ \
	X(game_cfg_time_lowgrav, Float, 35.0f, 0x2012)                          /* seconds that the powerup "low gravity" lasts */ \
	X(game_cfg_time_invis, Float, 30.0f, 0x2012)                            /* the same for "invisible" */ \
	X(game_cfg_time_dmgboost, Float, 30.0f, 0x2012)                         /* the same for "more damage" */ \
	X(game_cfg_time_speedboost, Float, 30.0f, 0x2012)                       /* the same for "faster" */ \
	X(game_cfg_time_invul, Float, 35.0f, 0x2012)                            /* the same for "invulnerable" */ \
	X(game_cfg_time_shocker, Float, 45.0f, 0x2012)                          /* the same for "shocker" */ \
	X(game_cfg_single_playermodel, String, "mifs/players/player.mif", 0x12) /* model of the player */ \
	X(game_difficulty_level, Int, 1, 0xc10)                                 /* -1 to 4; counts from the next level */ \
	X(game_dropitemonhand, Int, 1, 0x10)                                    /* 1: an actor that loses a weapon loses the one in its hand; 0: its heaviest */ \
	X(game_objectives, String, "", 0x2410)                                  /* names of the mission's objectives */ \
	X(game_objectives_acmpl, Int, 0, 0x2410)                                /* a bit for each objective that is done */ \
	X(game_debug_test_door, Int, 0, 0x810)                                  /* unused */ \
	X(game_cfg_shellshocklevel, Int, 45, 0x810)                             /* push by a blast that throws a player over */ \
	X(game_cfg_disttodetectingobj, Float, 10000.0f, 0xc10)                  /* units within which a player is warned of a grenade, */ \
	X(game_cfg_speedofdetectingobj, Float, 5000.0f, 0xc10)                  /* if it is slower than this, in units a second */ \
	X(game_cfg_default_attach_item_overforce, Float, 30.0f, 0xc10)          /* push that tears off an attached item */ \
	X(sv_poll, Int, 10, 0x10)                                               /* unused */ \
	X(game_cfg_mp_max_player_ragdolls, Int, 3, 0x10)                        /* ragdolls kept for the dead of each player model, in multiplayer */ \
	X(game_cfg_mp_forwardmove_speed, Float, 3500.0f, 0x12)                  /* units a second, forwards and back, in multiplayer */ \
	X(game_cfg_mp_sidemove_speed, Float, 3500.0f, 0x12)                     /* units a second, to the sides, in multiplayer */ \
	X(game_cfg_mp_respawn_interval_health, Int, 30000, 0x10)                /* milliseconds until a taken item comes back, in multiplayer */ \
	X(game_cfg_mp_respawn_interval_weapon, Int, 30000, 0x10)                /* the same for weapons */ \
	X(game_cfg_mp_respawn_interval_ammo, Int, 30000, 0x10)                  /* the same for ammunition */ \
	X(game_cfg_mp_respawn_interval_powerup, Int, 90000, 0x10)               /* the same for powerups */ \
	/* model of a spawn position in the entity editor */ \
	X(game_cfg_mp_ee_default_spawnpos_model, String, "mifs/physic/shared/stover/stover_baranka.mif", 0x810) \
	/* model of a weapon box in the entity editor */ \
	X(game_cfg_mp_ee_default_weapon_box_model, String, "mifs/objects/weapon_box_static.mif", 0x810) \
	/* model of the weapon in that box */ \
	X(game_cfg_mp_ee_default_weapon_model_in_box, String, "mifs/weapons/wpn_mp40_full.mif", 0x810) \
	X(u_menuy, Int, 150, 0)                            /* place of the editors' menus on the screen, from the top */ \
	X(u_menux, Int, 20, 0)                             /* the same from the left */ \
	X(game_debugdraw_only_ee_objects, Int, 0, 0x810)   /* unused */ \
	X(game_popup_inroomlist_error, Int, 1, 0x810)      /* 1 warns of map objects whose settings contradict each other */ \
	X(game_debug_ef_curr_room_only, Int, 0, 0x810)     /* 1: clients get the entities of one room only; 2: nothing else either */ \
	X(game_debug_ef_showstat, Int, 0, 0x810)           /* 1 prints statistics of what clients are sent; 2 more of them */ \
	X(game_debug_ef_log_sended, Int, 0, 0x810)         /* 1 prints every entity that clients are sent */ \
	X(lua_script_log, Int, 0, 0x810)                   /* 1 prints the messages of Lua scripts */ \
	X(lua_debugger_active, Int, 0, 0x810)              /* 1 lets breakpoints stop scripts; counts from the next level */ \
	X(game_debug_entity_id, Int, -1, 0x810)            /* index of the entity whose data are printed; -1 none */ \
	X(game_debug_player_anim, Int, 0, 0x810)           /* 1 prints the player's animations when they change */ \
	X(game_print_player_wpn_info, Int, 0, 0x810)       /* 1 prints data of the player's weapon */ \
	X(game_debug_update_stat, Int, 0, 0x810)           /* 2 counts the entities that are updated, by type; 12 also prints them to the console */ \
	X(game_scan_item_ray_length, Float, 2000.0f, 0x10) /* units within which players see what an item is */ \
	X(game_damage_headshot_factor, Float, 10.0f, 0x10) /* factor of the damage by hits on the head */ \
	X(game_damage_legshot_factor, Float, 0.5f, 0x10)   /* the same for the legs */ \
	X(game_damage_handshot_factor, Float, 1.0f, 0x10)  /* the same for the hands */ \
	X(game_debug_disable_effectmanager, Int, 0, 0x10)  /* 1: nobody sees or hears effects */ \
	X(game_debug_disable_weapon_models, Int, 0, 0x10)  /* 1: weapons have no models */ \
	X(game_max_players_friends_damage, Float, 120.0f, 0x10) \
	X(game_debug_load_only_jointed_physics, Int, 0, 0x10) /* 1 leaves out physics objects without joints at level start */ \
	X(game_bullet_fx_radius, Float, 300.0f, 0x10) \
	X(game_debug_default_tested_effect_name, String, "", 0x810) /* effect that test_effect shows when it gets no name */ \
	X(game_flame_max_sounds, Int, 5, 0x10)                      /* most fires that are heard at a time */ \
	X(game_flame_min_size_for_activate, Float, 1000.0f, 0x10)   /* units; larger objects make a sound of their own when they burn */ \
	X(game_flame_ragdoll_time, Int, 6000, 0x810)                /* milliseconds that actors and ragdolls burn */ \
	X(game_player_headshot_timeout, Int, 4000, 0x12)            /* about how many milliseconds lie between two bursts of blood from a player's head */ \
	X(game_player_shellshock_timeout, Int, 30000, 0x412)        /* about how many milliseconds a player is safe from the next shell shock */ \
	X(game_cfg_level_player_damage_taken, Float, 1.0f, 0x2010)  /* factor of the damage that the player takes in this level */ \
	X(sv_wish_to_break_cutscene, Int, 0, 0x18)                  /* the host sets it to 1 when the player wants to leave a cutscene */ \
	X(game_disable_scriptcache, Int, 0, 0x810)                  /* 1 reads script files anew at every use */ \
	X(game_cfg_forward_run_speed, Float, 4800.0f, 0x810)        /* units a second, forwards and back */ \
	X(game_cfg_side_run_speed, Float, 4800.0f, 0x810)           /* units a second, to the sides */ \
	X(g_physic_thread_affinity_mask, Int, 1, 8)                 /* unused */ \
	X(game_debug_emotion_sniper, Int, 0, 0x810)                 /* 1 draws what the sniper emotion aims at */ \
	X(game_grenade_attach_probability, Float, 12.5f, 0x2010)    /* per cent of the actors that keep the grenade they carry */
// clang-format on

// The host owns these; InitGame looks them up in this order.
// One line for each row, however long it is.
// clang-format off
#define FOR_EACH_HOST_CVAR(X) \
	X(sv_maxclients) /* most players */ \
	X(sv_rejmsg) \
	X(sv_cheats)           /* 1 allows cheats; entity information then shows health */ \
	X(g_spectators_only)   /* 1: players can only watch */ \
	X(g_stickyclient)      /* 1: the player takes weapons and health into the next level */ \
	X(g_gamemode)          /* 0 single player, others multiplayer */ \
	X(g_level_start_video) /* 1 while a video plays before the level; the module ends it with 0 */ \
	X(g_paused) \
	X(g_sptimer) \
	X(g_developer)       /* 1 prints what helps developers */ \
	X(g_noclip)          /* 1: spectators fly through walls */ \
	X(g_crossblendtime)  /* half seconds in which an animation blends into the next, in multiplayer */ \
	X(g_game_cur_rules)  /* folder of the multiplayer rules */ \
	X(sv_level_accel)    /* how quickly creatures reach the wished speed on the ground */ \
	X(sv_level_airaccel) /* the same in the air; 0 takes the one of the ground */ \
	X(sv_level_friction) /* how quickly they stop */ \
	X(sv_level_maxspeed_normal) \
	X(sv_level_maxspeed_ducked) \
	X(sv_level_maxspeed_air) \
	X(sv_level_jumpstrength) \
	X(sv_level_gravity)   /* units a second squared */ \
	X(sv_level_upstep)    /* units; the highest step that creatures can walk up */ \
	X(sv_level_minnormal) /* least vertical part of a surface's normal on which creatures can stand after a step up */ \
	X(g_desable_toggle_menu) \
	X(g_loadmap)            /* the module names the next level here */ \
	X(sv_levelresult)       /* the module tells here how the level ended, */ \
	X(sv_level_comp_reason) /* and why */ \
	X(sv_localhost)         /* 1 when the game runs here, not as the client of another */ \
	X(r_bulletfx) \
	X(g_startscene) /* name of the level that is the start scene */ \
	X(g_autosave)   /* 1 asks for a save soon after level start */
// clang-format on

FOR_EACH_GAME_CVAR(DECLARE_CONSOLE_VAR)

#define DECLARE_HOST_VAR(name) extern ConsoleVar name;
FOR_EACH_HOST_CVAR(DECLARE_HOST_VAR)
#undef DECLARE_HOST_VAR

void RegisterGameCvars();
// Reports each variable that the host doesn't have.
void ImportHostCvars();
