// How far it is from one place of the level to another, through its rooms.
#pragma once

#include "engine/types.h"

f32 GetWayDistance(const QVec3& a, i32 roomOfA, const QVec3& b, i32 roomOfB);
