// How actors show pain: the animations for each part of the body, and the duration of heavy pain.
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

// Sets the defaults, and then reads "scripts/actorpain.cfg". Called once in each run.
void ReadActorPainConfig();
