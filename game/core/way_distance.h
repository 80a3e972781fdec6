// The distance between two places of the level, along its rooms.
#pragma once

#include "engine/types.h"

f32 GetWayDistance(const QVec3& a, i32 roomOfA, const QVec3& b, i32 roomOfB);
