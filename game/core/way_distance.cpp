#include "game/core/way_distance.h"

#include "engine/game_import.h"
#include "engine/world.h"

f32 GetWayDistance(const QVec3& a, i32 roomOfA, const QVec3& b, i32 roomOfB) {
	TDistanceQuery query = {.a = a, .roomA = roomOfA, .b = b, .roomB = roomOfB};
	gm->pWorld->QueryDistance(&query);
	return query.distance;
}
