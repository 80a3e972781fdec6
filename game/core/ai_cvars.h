// The console variables of the AI.
#pragma once

#include "game/core/console_var.h"

// One line for each row, however long it is.
// clang-format off
#define FOR_EACH_AI_CVAR(X) \
	X(ai_maxmonsterscount, Int, 512, 0xA10)         /* most creatures, and most squads; counts from the next level */ \
	X(ai_maxfriends, Int, 3, 0xA10)                 /* most members of a squad */ \
	X(ai_maxenemys, Int, 6, 0xA10)                  /* most enemies that a squad knows */ \
	X(ai_drawmemory, Int, 0, 0xA10)                 /* 1 draws what the selected actor remembers of enemies */ \
	X(ai_framepausedelay, Int, 2, 0xA10)            /* frames until the pause, when the AI is run step by step */ \
	X(ai_hidedbgent, Int, 0, 0xA10)                 /* 1 hides the debug entity, the player as a rule, from the AI */ \
	X(ai_drawdbginfo, Int, 0, 0xA10)                /* 1 draws what the AI knows and does */ \
	X(ai_wakeupdist, Float, 25000.0f, 0xA10)        /* units from a player within which actors wake up */ \
	X(ai_disable, Int, 0, 0xA10)                    /* 1 stops the AI */ \
	X(ai_drawbbox, Int, 0, 0xA10)                   /* unused */ \
	X(ai_logbehaviors, Int, 0, 0xA10)               /* unused */ \
	X(ai_logmonsters, Int, 0, 0xA10)                /* unused */ \
	X(ai_logmasters, Int, 0, 0xA10)                 /* unused */ \
	X(ai_logattackbrain, Int, 0, 0xA10)             /* unused */ \
	X(ai_loganimations, Int, 0, 0xA10)              /* unused */ \
	X(ai_log, Int, 0, 0xA10)                        /* unused */ \
	X(ai_forcebehavior, String, "", 0xA10)          /* behaviour, with its parameters, that every actor gets; empty for none */ \
	X(ai_mastermergingdist, Float, 25000.0f, 0xA10) /* units within which squads of one type join */ \
	X(ai_mastermeetingdist, Float, 20000.0f, 0xA10) /* units within which squads count as neighbours */ \
	X(ai_taibrainfile, String, "tai.brn", 0xA14)    /* file with the AI's decisions; counts from the next level */ \
	X(ai_actorhealths, Float, -1.0f, 0xA10)         /* health of every actor; 0 or less leaves each its own */ \
	X(ai_corpsetimer, Float, 1.0f, 0xA10)           /* seconds until a dead actor becomes a corpse */ \
	X(ai_memnodeindexator, Int, 268435456, 0xA10)   /* bytes for building the node index */ \
	X(ai_memnodeeditor, Int, 33554432, 0xA10)       /* bytes for the node editor */ \
	X(ai_membehaviortemp, Int, 16384, 0xA10)        /* least bytes for behaviours beyond their places; more for many creatures */ \
	X(ai_memai, Int, 2097152, 0xA10)                /* bytes for the AI */ \
	X(ai_pathcache, Int, 256, 0xA10)                /* most paths at a time */ \
	X(ai_forceanimhi, String, "", 0xA10)            /* animation of every actor's upper body; empty for none */ \
	X(ai_forceanimlow, String, "", 0xA10)           /* animation of every actor's lower body; empty for none */ \
	X(ai_findmasterbasedist, Float, 6000.0f, 0xA10) /* unused */ \
	X(ai_inittaifriends, Int, 2, 0xA10)             /* members for whom a new squad has memory ready */ \
	X(ai_inittaienemys, Int, 1, 0xA10)              /* enemies for whom a new squad has memory ready */ \
	X(ai_ignorepathsbounds, Int, 0, 0xA10)          /* 1: actors also take ways that are too narrow for them */ \
	X(ai_alarmdistancefactor, Float, 1.0f, 0xA10)   /* factor of the distance at which alarms are heard; 0 or less counts as 1 */ \
	X(ai_findnodemode, Int, 1, 0xA10)               /* 1 finds the nearest node by the index, 0 by a search of all */ \
	X(ai_manualcontrol, Int, 0, 0xA10)              /* moves the selected actor by hand: 1 sideways, 2 body and aim, 3 legs */ \
	X(ai_manualcontrolbodymode, Int, 1, 0xA10)      /* gait of that actor */ \
	X(ai_testenemyreachment, Int, 0, 0xA10)         /* 1 prints whether the selected actor reaches its enemy */ \
	X(ai_testbehaviorrotate, Int, 0, 0xA10)         /* unused */ \
	X(ai_modelrotation_basespeed, Float, 10.0f, 0xA10) \
	X(ai_oa_enabled, Int, 1, 0xA10)                              /* 1: actors evade what their obstacle sensors feel */ \
	X(ai_oa_orthofactor, Float, 1.0f, 0xA10)                     /* factor of the sideways part of that force */ \
	X(ai_oa_directionforcefactor, Float, 1.0f, 0xA10)            /* factor of the force towards the next node */ \
	X(ai_oa_obstacleforcefactor, Float, 0.5f, 0xA10)             /* factor of the force away from obstacles */ \
	X(ai_oa_debug, Int, 0, 0xA10)                                /* 1 draws obstacle sensors and forces */ \
	X(ai_targetnodesmoothfactor, Float, 1.4f, 0xA10)             /* node radii within which a node counts as passed */ \
	X(ai_maxactivebehaviors, Int, 200, 0xA10)                    /* unused */ \
	X(ai_subbehaviordebuglevel, Int, 0, 0xA10)                   /* which link of the behaviour chain is drawn; 0 the root */ \
	X(ai_oldscriptformat, Int, 0, 0xA10)                         /* unused */ \
	X(ai_drawhitboxes, Int, 0, 0xA10)                            /* 1 draws hit zones */ \
	X(ai_disabeanimeye, Int, 0, 0xA10)                           /* 1: actors look from a fixed point, not from their model's eyes */ \
	X(ai_erroraiminganglelimit, Float, 10.0f, 0xA10)             /* degrees off the aim within which the weapon's own direction counts */ \
	X(ai_notraceforfindsafers, Int, 0, 0xA10)                    /* 1 finds cover without looking whether the enemy sees it */ \
	X(ai_safer_dangerdistlimit_min, Float, 7000.0f, 0xA10)       /* units; least distance of cover from the threat */ \
	X(ai_safer_dangerdistlimit_extention, Float, 5000.0f, 0xA10) /* units that an actor goes back for cover */ \
	X(ai_inclinelimit_default, Float, 60.0f, 0xA10)              /* degrees to which a seat may tilt before the passenger falls to death */ \
	X(ai_inclinelimit_turning_passenger, Float, 45.0f, 0xA10)    /* the same for a passenger who turns with it */ \
	X(ai_safer_sidemovelimit, Float, 15000.0f, 0xA10)            /* the same to each side */ \
	X(ai_safer_distlimit, Float, 20000.0f, 0xA10)                /* units; longest way to cover */ \
	X(ai_drawdefenceinfo, Int, 0, 0xA10)                         /* 1 draws defended areas */ \
	X(ai_speedboostangle, Float, 60.0f, 0xA10)                   /* degrees; a way that turns less counts as straight */ \
	X(ai_speedboostmindist, Float, 4000.0f, 0xA10)               /* units of straight way from which on actors run faster */ \
	X(ai_rushattackmindist, Float, 4000.0f, 0xA10)               /* units of straight way from which on a rushing actor chooses its gait by where it looks */ \
	X(ai_rushangledifflimit, Float, 15.0f, 0xA10)                /* degrees between way and look up to which an actor can rush */ \
	X(ai_wpndirfix_difftime, Float, 0.5f, 0xA10)                 /* seconds that the aim counts as swinging, */ \
	X(ai_wpndirfix_anglelimit, Float, 30.0f, 0xA10)              /* after the weapon has turned by this many degrees in a frame */ \
	X(ai_aimvsweapondiff, Float, 25.0f, 0xA10)                   /* degrees between aim and weapon up to which actors fire */ \
	X(ai_telekinetic_speed, Float, 16000.0f, 0xA10)              /* unused */ \
	X(ai_holdposition_behdelay, Float, 5.0f, 0xA10)              /* seconds for which cover that proved useless stays taken */ \
	X(ai_holdposition_rushtimeout, Float, 20.0f, 0xA10)          /* seconds that an actor stays in cover on average */ \
	X(ai_pistoluse_enter, Float, 8000.0f, 0xA10)                 /* units; actors draw the pistol at enemies nearer than this, */ \
	X(ai_pistoluse_exit, Float, 12000.0f, 0xA10)                 /* and put it away beyond this */ \
	X(ai_painduration, Float, 0.4f, 0xA10)                       /* seconds that a hit shakes an actor's aim */ \
	X(ai_painamplitude, Float, 0.5f, 0xA10)                      /* how strongly it does */ \
	X(ai_knifepainduration, Float, 1.0f, 0xA10)                  /* the same for the knife: seconds */ \
	X(ai_knifepainamplitude, Float, 0.8f, 0xA10)                 /* and strength */ \
	X(ai_scare_distance, Float, 6000.0f, 0xA10)                  /* units in front of the target at which a warning burst begins */ \
	X(ai_scare_time, Float, 2.0f, 0xA10)                         /* seconds in which it walks up to the target */ \
	X(ai_timewaitonstop_max, Float, 3.0f, 0xA10)                 /* seconds that an actor waits for another one who stands in the way */ \
	X(ai_debugloadpath, String, "", 0xA10)                       /* file with the path that every search answers; empty for none */ \
	X(ai_wallsafer_shift_correct, Float, 230.0f, 0xA10)          /* units that actors keep from the wall behind which they hide */ \
	X(ai_wallsafer_shift_tracedist, Float, 1000.0f, 0xA10)       /* units within which they look for that wall */ \
	X(ai_weapon_spread_factor, Float, 0.5f, 0xA10)               /* factor of the spread when an actor fires precisely */ \
	X(ai_weapon_melee_damage_factor, Float, 0.2f, 0xA10)         /* factor of the melee damage of actors against actors */ \
	X(ai_drawweaponinfo, Int, 0, 0xA10)                          /* 1 prints the weapon statistics of the selected actor */ \
	X(ai_nonautomaticshotlimit, Float, 1.0f, 0xA10)              /* seconds after a shot for which a place in the line of fire counts as bad, also with a weapon that is not automatic */ \
	X(ai_disableforceattackpopup, Int, 0, 0xA10)                 /* 1 silences warnings of forced attack types */ \
	X(ai_maxlinklockernodes, Int, 30, 0xA10)                     /* unused */ \
	X(ai_maxlinklockerlinks, Int, 256, 0xA10)                    /* most links that one object may block */
// clang-format on

FOR_EACH_AI_CVAR(DECLARE_CONSOLE_VAR)

// Called once for each run, when the host asks for the module's interface.
void RegisterAICvars();

// How many creatures, and how many squads, the AI can hold: ai_maxmonsterscount within 1 and 4095, or 128.
i32 GetAICapacity();
