// The console variables of the physics world.
#pragma once

#include "game/core/console_var.h"

// A row for each, however long.
// clang-format off
#define FOR_EACH_PHYSIC_CVAR(X) \
	X(game_physic_disableallowed, Int, 1, 0x810)              /* unused */ \
	X(game_physic_translatetozero, Int, 0, 0x810)             /* 1 shows the object that was made last at the origin of the world */ \
	X(game_physic_angular_fading_factor, Float, 0.01f, 0x810) /* unused */ \
	X(game_physic_linear_fading_factor, Float, 1e-6f, 0x810)  /* unused */ \
	X(game_physic_disable_update, Int, 0, 0x810)              /* bits: 1 objects do not update, 2 no steps, 8 prints step statistics, 0x20 no contacts, 0x40 bodies do not move */ \
	X(game_physic_simple_default_side, Float, 500.0f, 0x810)  /* units; side of the cube of an object without a file */ \
	X(game_physic_draw_common, Int, 0, 0x810)                 /* 1 draws physics objects, 2 with speed and pull */ \
	X(game_physic_draw_hidden, Int, 0, 0x810)                 /* 1 draws hidden ones too */ \
	X(game_physic_draw_mass, Int, 0, 0x810)                   /* 1 prints masses, 2 marks their centres */ \
	X(game_physic_draw_roominfo, Int, 0, 0x810)               /* 1 prints the room of each */ \
	X(game_physic_draw_mifs, Int, 0, 0x810)                   /* 1 prints the model of each */ \
	X(game_physic_draw_collision, Int, 0, 0x810)              /* 1 draws what objects collide with */ \
	X(game_physic_draw_constructions, Int, 0, 0x810)          /* 1 draws constructions, 2 also each one's parts */ \
	X(game_physic_draw_surfaces, Int, 0, 0x810)               /* 1 prints the surface of each */ \
	X(game_physic_draw_skip_geoms, Int, 0, 0x810)             /* 1 leaves the outlines out */ \
	X(game_physic_max_quadtree_depth, Int, 4, 0x810)          /* most levels of a room's collision tree, 1 to 9 */ \
	X(game_physic_min_quadtree_depth, Int, 3, 0x810)          /* a room with fewer levels gets a plain list */ \
	X(game_physic_quadtree_cell_size, Float, 5000.0f, 0x810)  /* units; least side of the tree's cells, at least 100 */ \
	X(game_physic_pull_factor, Float, 1.0f, 0x810)            /* factor of the force that pulls objects */ \
	X(game_physic_pull_distance, Float, 3000.0f, 0x810)       /* units within which a player catches objects to pull */ \
	X(game_physic_pushforce, Float, 1000.0f, 0x810)           /* strength of pushes; 1000 is the usual one */ \
	X(game_physic_push_mode, Int, 0, 0x810)                   /* 2: a push only breaks constructions, 3: it chooses the body to watch */ \
	X(game_physic_draw_rooms, Int, 0, 0x810)                  /* 1 draws the boxes of rooms */ \
	X(game_physic_thread_sleep, Int, 5, 0x810)                /* unused */ \
	X(game_physic_editor_scale, Float, 1.0f, 0x810)           /* scale at which the physics editor draws */ \
	/* model of a new body in the physics editor */ \
	X(game_physic_default_mifname, String, "models\\mifs\\physique\\kirpich.mif", 0x810) \
	X(game_physic_construction_lin_acc_over, Float, 1.0f, 0x810)           /* factor of the strength of constructions */ \
	X(game_physic_construction_ang_acc_over, Float, 1.0f, 0x810)           /* unused */ \
	X(game_physic_spawn_upward, Float, 0.0f, 0x810)                        /* units that the console sets new objects higher */ \
	X(game_physic_editor_group_mode, Int, 0, 0x810)                        /* 1: the physics editor moves all bodies */ \
	X(game_physic_editor_enable, Int, 0, 0x810)                            /* 1 switches the physics editor on */ \
	X(game_physic_debug_ignore_ground, Int, 0, 0x810)                      /* 1: no part of a construction stands firm on the ground */ \
	X(game_physic_world_cfm, Float, 1e-10f, 0x810)                         /* softness of all constraints; counts from the next level */ \
	X(game_physic_world_erp, Float, 0.9f, 0x810)                           /* share of an error that a step corrects; counts from the next level */ \
	X(game_physic_world_gravity, Float, -9800.0f, 0x810)                   /* units a second squared; counts from the next level */ \
	X(game_physic_surface_filename, String, "scripts/surfaces.phs", 0x810) /* file of the surfaces */ \
	X(game_physic_logic_box_exp_xz, Float, -20.0f, 0x810)                  /* unused */ \
	X(game_physic_logic_box_exp_y, Float, -20.0f, 0x810)                   /* unused */ \
	X(game_physic_touch_forcestart, Float, 50000.0f, 0x810) \
	X(game_physic_touch_forcemax, Float, 500000.0f, 0x810)                /* unused */ \
	X(game_physic_touch_growfactor, Float, 0.9f, 0x810)                   /* unused */ \
	X(game_physic_editor_draw_jointlimits, Int, 1, 0x810)                 /* 1 draws the limits of all joints in the physics editor, 0 of the chosen one */ \
	X(game_physic_editor_mass, Float, 1.0f, 0x810)                        /* mass that the physics editor writes; 1 keeps that of the file */ \
	X(game_physic_auto_push, Int, 1, 0x810)                               /* 1: entities that physics doesn't move take their bodies along */ \
	X(game_physic_contact_sound_interval, Int, 500, 0x810)                /* milliseconds between two sounds of a contact, where its surfaces don't say */ \
	X(game_physic_contact_particles_interval, Int, 1000, 0x810)           /* the same for particles */ \
	X(game_physic_contact_min_depth, Float, 2.0f, 0x810)                  /* depth of a contact from which on it sounds, where its surfaces don't say */ \
	X(game_physic_contact_max_depth, Float, 60.0f, 0x810)                 /* depth at which it is loudest */ \
	X(game_physic_contact_queue_size, Float, 15.0f, 0x810)                /* most impacts that sound in a frame */ \
	X(game_physic_world_rest_frames, Int, 1000, 0x810)                    /* most steps in which a new level comes to rest */ \
	X(game_physic_min_push_acc, Float, 0.001f, 0x810)                     /* least push for its mass that moves a ragdoll */ \
	X(game_physic_autofake_body_limit, Int, 50, 0x810)                    /* ragdolls with more limbs freeze when they fall asleep */ \
	X(game_physic_ragdoll_pushfactor, Float, 7.0f, 0x810)                 /* factor of pushes on ragdolls */ \
	X(game_physic_debug_draw_forces, Int, 0, 0x810)                       /* milliseconds that drawn forces stay */ \
	X(game_physic_debug_fix_negativ_size, Int, 0, 0x810)                  /* 1 mends negative sizes in files, 0 reports an error */ \
	X(game_physic_debug_print_body, Int, 0, 0x810)                        /* 1 prints the watched body */ \
	X(game_physic_debug_disable_shadow, Int, 0, 0x810)                    /* 1: creatures don't collide */ \
	X(game_physic_breakable_damage_factor, Float, 1.0f, 0x810)            /* factor of the damage by objects that hit breakable things */ \
	X(game_physic_draw_active_aabb, Int, 0, 0x810)                        /* 1 draws the boxes of bodies that are awake */ \
	X(game_physic_node_lock_mass_limit, Float, 500.0f, 0x810)             /* mass above which an object blocks navigation nodes, */ \
	X(game_physic_node_fulllock_mass_limit, Float, 500.0f, 0x810)         /* and above which it blocks them wholly */ \
	X(game_physic_item_trace_grow, Float, 5.0f, 0x810)                    /* factor of the size of items for a player who looks for one */ \
	X(game_physic_draw_shadow, Int, 0, 0x810)                             /* 1 draws the bodies of creatures */ \
	X(game_physic_shadow_update, Int, 0, 0x810)                           /* 1 reads their templates in each frame, to try values */ \
	X(game_physic_shadow_enable_threshold, Float, 50.0f, 0x810)           /* units a second from which on a moving actor keeps its body awake */ \
	X(game_physic_player_ladder_trace_dist, Float, 150.0f, 0x810)         /* units in front of a creature within which it finds a ladder */ \
	X(game_physic_actor_enlarge_capsule, Float, 1.7f, 0x810)              /* factor of the radius of bodies that are enlarged */ \
	X(game_physic_player_ladder_looking_factor, Float, -0.8f, 0x810)      /* unused */ \
	X(game_physic_player_ladder_upstep, Float, 300.0f, 0x810)             /* units above a creature's feet that a ladder must reach */ \
	X(game_physic_player_ladder_downstep, Float, 300.0f, 0x810)           /* units above the foot of a ladder at which a creature gets off */ \
	X(game_physic_player_ladder_aperture, Float, -0.6f, 0x810)            /* least cosine between way and ladder for climbing */ \
	X(game_physic_player_ladder_bbox_correction_xz, Float, 700.0f, 0x810) /* units within which a falling creature catches a ladder */ \
	X(game_physic_player_ladder_jump_force, Float, 1000.0f, 0x810)        /* force of the leap off a ladder */ \
	X(game_physic_player_ladder_attract_force, Float, 100.0f, 0x810)      /* force that holds a creature at a ladder */ \
	X(game_physic_player_ladder_attract_velocity, Float, 2000.0f, 0x810)  /* units a second towards the ladder */ \
	X(game_physic_player_ladder_vert_velocity, Float, 2500.0f, 0x810)     /* units a second, up and down */ \
	X(game_physic_player_ladder_horz_velocity, Float, 1000.0f, 0x810)     /* units a second, to the sides */ \
	X(game_physic_locknode_vel_threshold, Float, 2000.0f, 0x810)          /* units a second; faster objects block no navigation nodes */ \
	X(game_physic_item_pool_size, Int, 600, 0x810)                        /* most items in the pool of a type */ \
	X(game_physic_scrap_prealloc_size, Int, 0, 0x2010)                    /* scrap objects of each type that a level makes in advance */ \
	X(game_physic_scrap_prealloc_size_default, Int, 35, 0x10)             /* the same for levels that don't say */ \
	X(game_physic_force_load_cph, Int, 0, 0x810)                          /* 1 reads physics files anew at every use */ \
	X(game_physic_mempool_size, Int, 64, 0x810)                           /* megabytes for the physics library */ \
	X(game_physic_walk_on_ragdolls, Int, 0, 0x810)                        /* 1: creatures and objects collide with ragdolls */ \
	X(game_physic_bullet_timeout, Int, 1000, 0x810)                       /* milliseconds that a bullet caught by a shield lies on the ground afterwards */ \
	X(game_physic_bullet_maxcount, Int, 128, 0x810)                       /* most bullets that shields catch, 2 to 1024 */ \
	X(game_physic_limit_frame_delta, Int, 100, 0x810)                     /* milliseconds that the physics catches up in a frame, at most */ \
	X(game_physic_overload_max_enabled_bodies, Float, 80.0f, 0x810)       /* bodies awake that count as a load of 100 per cent, */ \
	X(game_physic_overload_min_enabled_bodies, Float, 20.0f, 0x810)       /* and as none */ \
	X(game_physic_overload_limit_iteration_decrease, Int, 70, 0x810)      /* per cent of load above which steps are less exact */ \
	X(game_physic_contact_damage_factor, Float, 0.005f, 0x810)            /* factor of the damage by collisions */ \
	X(game_physic_contact_damage_speed_min, Float, 2000.0f, 0x810)        /* units a second; slower ones do none, */ \
	X(game_physic_contact_damage_mass_min, Float, 10.0f, 0x810)           /* and lighter objects neither */ \
	X(game_physic_contact_damage_min, Float, 10.0f, 0x810)                /* least damage by a collision that counts */ \
	/* file of the storm's values */ \
	X(game_physic_storm_settings, String, "scripts\\stormsettings.cfg", 0x810) \
	X(game_physic_fetish_pool_size, Int, 400, 0x810)                        /* most small objects in the pool of a type */ \
	X(game_physic_fetish_overload_factor, Float, 0.5f, 0x810)               /* share of the pool from which on they go sooner, */ \
	X(game_physic_fetish_clean_factor, Float, 0.2f, 0x810)                  /* and from which on they go at all */ \
	X(game_physic_fetish_update_per_frame, Int, 10, 0x810)                  /* small objects looked at in a frame */ \
	X(game_physic_fetish_min_life_time, Int, 10000, 0x810)                  /* milliseconds that each stays at least */ \
	X(game_physic_fetish_min_distance, Float, 10000.0f, 0x810)              /* units from the player within which none goes */ \
	X(game_physic_fetish_wait_for_delete_time, Int, 5000, 0x810)            /* milliseconds out of view before one goes */ \
	X(game_physic_fetish_prealloc_size_decrease_limit, Int, 12, 0x810)      /* when a level wants more of a type than this, */ \
	X(game_physic_fetish_prealloc_size_max_limit, Int, 50, 0x810)           /* at most this many are made in advance, */ \
	X(game_physic_fetish_prealloc_size_decrease_factor, Float, 3.0f, 0x810) /* after division by this */ \
	X(game_physic_ragdoll_delete_count_limit, Int, 6, 0x810)                /* ragdolls in a room from which on some go, */ \
	X(game_physic_ragdoll_delete_overcount_limit, Int, 12, 0x810)           /* and from which on they go sooner */ \
	X(game_physic_ragdoll_wait_for_delete_time, Int, 5000, 0x810)           /* milliseconds out of view before one goes */ \
	X(game_physic_ragdoll_min_distance, Float, 10000.0f, 0x810)             /* units from the player within which none goes, unless the room is crowded */ \
	X(game_physic_ragdoll_deactivate_door, Int, 2000, 0x810)                /* milliseconds until a ragdoll no longer holds a door open */ \
	X(game_physic_ragdoll_delete_time_in_door, Int, 6000, 0x810)            /* milliseconds out of view before one in a door goes */ \
	X(game_physic_global_bullet_kick_factor, Float, 1.0f, 0x810)            /* factor of pushes by bullets */ \
	X(game_physic_global_splash_kick_factor, Float, 1.0f, 0x810)            /* factor of pushes by blasts */ \
	X(game_physic_noblood_roomlist, String, "", 0x2810)                     /* names of rooms without blood */ \
	X(game_physic_contactfix_nosound_timeout, Int, 2000, 0x810)             /* milliseconds after which a lasting contact is silent */ \
	X(game_physic_contactfix_disable_timeout, Int, 30000, 0x810)            /* unused */ \
	X(game_physic_contactfix_reset_first_timeout, Int, 1000, 0x810)         /* milliseconds apart that make two contacts out of one */ \
	X(game_physic_check_float_exeptions, Int, 0, 0x810)                     /* 1 reports invalid numbers in the steps */ \
	X(game_physic_temp_warm_mempool_size, Int, 20, 0x810)                   /* tens of megabytes for a step while a level comes to rest, */ \
	X(game_physic_temp_work_mempool_size, Int, 6, 0x810)                    /* and while it is played */ \
	X(game_physic_locker_extend, Float, 500.0f, 0x810)                      /* units round an object within which it blocks navigation nodes */
// clang-format on

FOR_EACH_PHYSIC_CVAR(DECLARE_CONSOLE_VAR)

// Once for each run, when the host asks for the module's interface.
void PhysicRegisterCvars();
