// What hurt actors show: the animations for each part of the body, and how long the heavier pains last.
#pragma once

#include "engine/types.h"

// The parts are those of HitZoneType from the head to the torso; others have no animations.
// An animation's name is the base name with a number from 1 to the count.
const char* GetPainAnimName(i32 part); // for flinching
i32 GetPainAnimCount(i32 part);
const char* GetPainTableRow(i32 part); // for a significant pain
i32 GetSignificantPainAnimCount(i32 part);

// Seconds, by chance.
f32 GetRandomSignificantPainTime();
f32 GetRandomShellShockTime();

// Takes the usual values and what "scripts/actorpain.cfg" says otherwise. Once for each run.
void ReadActorPainConfig();
