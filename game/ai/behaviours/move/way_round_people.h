#pragma once

#include "engine/types.h"

class CActor;

// Where to go next for who walks straight to a place: to that, or past somebody in his way. Two who meet keep to the right. Who stands at
// the place itself doesn't count. Ask again on each step.
QVec3 FindStepRoundPeople(CActor& actor, const QVec3& place);
// Who stands idly at the place makes room for him, unless he plays a scene there. For each step.
void PushAwayFrom(CActor& actor, const QVec3& place);
// The place itself, or the nearest one beside who stands there already, or will be there first. Ask again on each step.
QVec3 FindFreePlace(CActor& actor, const QVec3& place);
