// The timed special states of a player, and the energy that they cost.
#pragma once

#include "engine/types.h"

// The player's energy and skill bookkeeping. Scripts know every field by its name.
struct TEmotionStatus {
	f32 m_nPsychicEnergy = 0;
	i32 m_nNumTripleHeadshots = 0;
	i32 m_nKnifeHitCounter = 0;
	f32 m_fKnifeHitTimer = -1;
	i32 m_nHeadshotCounter = 0;
	f32 m_fHeadshotTimer = -1;
	i32 m_nEnergyForReturn = 5;
	f32 m_nMaxPsychicEnergy = 20;
	f32 m_fKnifeHitTimerScale = 1;
	f32 m_fHeadshotTimerScale = 1;
	f32 m_fShieldEnergyCostMultiplier = 1;
	f32 m_fRunEnergyCostMultiplier = 1;
	f32 m_fBerserkTimeMultiplier = 1;
	f32 m_fSniperTimeMultiplier = 1;
	i32 m_nBonusPoints = 0;                  // skill points still to be given out
};

// Each player owns one.
class CEmotionSystem {
public:
	void EndAllEmotions() {}

	i32 m_nPerLevelBonusPoints = 0;
};
