#pragma once

#include "engine/types.h"

// Where to go next for who walks straight to a place: to that, or to a corner of the vehicle that stands in his way. Ask again on each
// step. The navigation graph may be too sparse to lead round vehicles.
QVec3 FindStepRoundVehicle(const QVec3& here, const QVec3& place);
