// The settings that the attack brains of all creatures share.
#pragma once

#include "game/ai/attack_types.h"
#include "game/core/parties.h"
#include "game/weapons/weapon_ids.h"

// How long automatic fire lasts and pauses, in seconds.
struct TWeaponFireTiming {
	f32 fireMin = 0.9f;
	f32 fireMax = 1.5f;
	f32 pauseMin = 0.6f;
	f32 pauseMax = 1.1f;
};

// How an attack type aims, and how it spares friends. Negative lengths and angles don't count.
struct CAttackTypeParams {
	f32 m_fTraceHalfSize = -1; // half size of the box that tests the line of fire; 0 for a line
	f32 m_fFriendRadius = -1;  // round the target and the line of fire
	f32 m_fFriendWindow = -1;
	f32 m_fFriendAngle = -1; // degrees
	f32 m_fFriendConeCos = 0;
	f32 m_fLeadTime = -1; // seconds; 0 and less: as long as the shot flies
	f32 m_fLeadScaleMin = 1;
	f32 m_fLeadScaleMax = 1;
	f32 m_fSweepAmplitude = 0; // degrees
	f32 m_fSweepRate = 10;
};

extern TWeaponFireTiming g_aWeaponFireTiming[EWI_TOTAL];
extern const CAttackTypeParams g_aAttackTypeParams[EAT_COUNT];
// AI time before which nobody of the party throws a grenade.
extern f32 g_afPartyGrenadeTime[EAP_COUNT];

// Reads the fire timing from "scripts\attackbrain.cfg", where the level has one, and lets all parties throw grenades
// again. To be called when the AI of a level starts or comes from a save.
void ReadAttackBrainConfig();
