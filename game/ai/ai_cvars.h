// The console variables of the AI.
#pragma once

#include "game/core/console_var.h"

#define FOR_EACH_AI_CVAR(X) \
	X(ai_maxmonsterscount, Int, 512, 0xA10) \
	X(ai_maxfriends, Int, 3, 0xA10) \
	X(ai_maxenemys, Int, 6, 0xA10) \
	X(ai_drawmemory, Int, 0, 0xA10) \
	X(ai_framepausedelay, Int, 2, 0xA10) \
	X(ai_hidedbgent, Int, 0, 0xA10) \
	X(ai_drawdbginfo, Int, 0, 0xA10) \
	X(ai_wakeupdist, Float, 25000.0f, 0xA10) \
	X(ai_disable, Int, 0, 0xA10) \
	X(ai_drawbbox, Int, 0, 0xA10) \
	X(ai_logbehaviors, Int, 0, 0xA10) \
	X(ai_logmonsters, Int, 0, 0xA10) \
	X(ai_logmasters, Int, 0, 0xA10) \
	X(ai_logattackbrain, Int, 0, 0xA10) \
	X(ai_loganimations, Int, 0, 0xA10) \
	X(ai_log, Int, 0, 0xA10) \
	X(ai_forcebehavior, String, "", 0xA10) \
	X(ai_mastermergingdist, Float, 25000.0f, 0xA10) \
	X(ai_mastermeetingdist, Float, 20000.0f, 0xA10) \
	X(ai_taibrainfile, String, "tai.brn", 0xA14) \
	X(ai_actorhealths, Float, -1.0f, 0xA10) \
	X(ai_corpsetimer, Float, 1.0f, 0xA10) \
	X(ai_memnodeindexator, Int, 268435456, 0xA10) \
	X(ai_memnodeeditor, Int, 33554432, 0xA10) \
	X(ai_membehaviortemp, Int, 16384, 0xA10) \
	X(ai_memai, Int, 2097152, 0xA10) \
	X(ai_pathcache, Int, 256, 0xA10) \
	X(ai_forceanimhi, String, "", 0xA10) \
	X(ai_forceanimlow, String, "", 0xA10) \
	X(ai_findmasterbasedist, Float, 6000.0f, 0xA10) \
	X(ai_inittaifriends, Int, 2, 0xA10) \
	X(ai_inittaienemys, Int, 1, 0xA10) \
	X(ai_ignorepathsbounds, Int, 0, 0xA10) \
	X(ai_alarmdistancefactor, Float, 1.0f, 0xA10) \
	X(ai_findnodemode, Int, 1, 0xA10) \
	X(ai_manualcontrol, Int, 0, 0xA10) \
	X(ai_manualcontrolbodymode, Int, 1, 0xA10) \
	X(ai_testenemyreachment, Int, 0, 0xA10) \
	X(ai_testbehaviorrotate, Int, 0, 0xA10) \
	X(ai_modelrotation_basespeed, Float, 10.0f, 0xA10) \
	X(ai_oa_enabled, Int, 1, 0xA10) \
	X(ai_oa_orthofactor, Float, 1.0f, 0xA10) \
	X(ai_oa_directionforcefactor, Float, 1.0f, 0xA10) \
	X(ai_oa_obstacleforcefactor, Float, 0.5f, 0xA10) \
	X(ai_oa_debug, Int, 0, 0xA10) \
	X(ai_targetnodesmoothfactor, Float, 1.4f, 0xA10) \
	X(ai_maxactivebehaviors, Int, 200, 0xA10) \
	X(ai_subbehaviordebuglevel, Int, 0, 0xA10) \
	X(ai_oldscriptformat, Int, 0, 0xA10) \
	X(ai_drawhitboxes, Int, 0, 0xA10) \
	X(ai_disabeanimeye, Int, 0, 0xA10) \
	X(ai_erroraiminganglelimit, Float, 10.0f, 0xA10) \
	X(ai_notraceforfindsafers, Int, 0, 0xA10) \
	X(ai_safer_dangerdistlimit_min, Float, 7000.0f, 0xA10) \
	X(ai_safer_dangerdistlimit_extention, Float, 5000.0f, 0xA10) \
	X(ai_inclinelimit_default, Float, 60.0f, 0xA10) \
	X(ai_inclinelimit_turning_passenger, Float, 45.0f, 0xA10) \
	X(ai_safer_sidemovelimit, Float, 15000.0f, 0xA10) \
	X(ai_safer_distlimit, Float, 20000.0f, 0xA10) \
	X(ai_drawdefenceinfo, Int, 0, 0xA10) \
	X(ai_speedboostangle, Float, 60.0f, 0xA10) \
	X(ai_speedboostmindist, Float, 4000.0f, 0xA10) \
	X(ai_rushattackmindist, Float, 4000.0f, 0xA10) \
	X(ai_rushangledifflimit, Float, 15.0f, 0xA10) \
	X(ai_wpndirfix_difftime, Float, 0.5f, 0xA10) \
	X(ai_wpndirfix_anglelimit, Float, 30.0f, 0xA10) \
	X(ai_aimvsweapondiff, Float, 25.0f, 0xA10) \
	X(ai_telekinetic_speed, Float, 16000.0f, 0xA10) \
	X(ai_holdposition_behdelay, Float, 5.0f, 0xA10) \
	X(ai_holdposition_rushtimeout, Float, 20.0f, 0xA10) \
	X(ai_pistoluse_enter, Float, 8000.0f, 0xA10) \
	X(ai_pistoluse_exit, Float, 12000.0f, 0xA10) \
	X(ai_painduration, Float, 0.4f, 0xA10) \
	X(ai_painamplitude, Float, 0.5f, 0xA10) \
	X(ai_knifepainduration, Float, 1.0f, 0xA10) \
	X(ai_knifepainamplitude, Float, 0.8f, 0xA10) \
	X(ai_scare_distance, Float, 6000.0f, 0xA10) \
	X(ai_scare_time, Float, 2.0f, 0xA10) \
	X(ai_timewaitonstop_max, Float, 3.0f, 0xA10) \
	X(ai_debugloadpath, String, "", 0xA10) \
	X(ai_wallsafer_shift_correct, Float, 230.0f, 0xA10) \
	X(ai_wallsafer_shift_tracedist, Float, 1000.0f, 0xA10) \
	X(ai_weapon_spread_factor, Float, 0.5f, 0xA10) \
	X(ai_weapon_melee_damage_factor, Float, 0.2f, 0xA10) \
	X(ai_drawweaponinfo, Int, 0, 0xA10) \
	X(ai_nonautomaticshotlimit, Float, 1.0f, 0xA10) \
	X(ai_disableforceattackpopup, Int, 0, 0xA10) \
	X(ai_maxlinklockernodes, Int, 30, 0xA10) \
	X(ai_maxlinklockerlinks, Int, 256, 0xA10)

FOR_EACH_AI_CVAR(DECLARE_CONSOLE_VAR)

// Once for each run, when the host asks for the module's interface.
void RegisterAICvars();

// How many creatures, and how many squads, the AI can hold: ai_maxmonsterscount within 1 and 4095, or 128.
i32 GetAICapacity();
