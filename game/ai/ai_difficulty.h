// How well a party aims, and how much damage it deals and takes, at the level's difficulty.
#pragma once

#include "game/core/means_of_death.h"
#include "game/core/parties.h"

// The AI system keeps one for each party. Angles are in degrees, times in seconds.
struct TAIDifficulty {
	TAIDifficulty() {
		for (i32 mod = 0; mod < MOD_TOTAL; mod++) {
			fDamageTaken[mod] = fDamageDealt[mod] = 1;
		}
	}

	f32 fNoiseAngle = 3; // for the point that he aims at
	f32 fNoiseMinTime = 0.5f;
	f32 fNoiseMaxTime = 1;
	f32 fConvergenceMax = 0.6f;
	f32 fConvergenceMin = 0.5f;
	f32 fFailAngleMin = 0;
	f32 fFailAngleMax = 1.5f;
	f32 fFailTime = 3;
	f32 fFailTimeNoise = 1;
	f32 fEstimateNoise = 50;      // random part of an estimated chance to hit, in per cent
	f32 fEstimateImprecision = 3; // an estimate may assume up to this many radii beside the target
	f32 fEstimateNoiseLimit = 50; // chances from here on are left as they are
	f32 fDamageRatio = 1;
	f32 fDamageTaken[MOD_TOTAL]; // factors, by means of death
	f32 fDamageDealt[MOD_TOTAL];
};

// Reads the files "scripts/PARTY/LEVEL.dfl", which contain the values that differ from the defaults.
void LoadDifficulty(TAIDifficulty (&parties)[EAP_COUNT]);
