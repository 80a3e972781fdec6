// What a moving box or line meets first: the question of shots, of the AI before it fires, and of players who aim.
#pragma once

#include "engine/trace_records.h"

class CEntity;

enum WeaponTraceFlags : u32 {
	WTF_PIERCING = 1,   // by the rules of a piercing shot
	WTF_RANDOM_FIRE = 2 // passes whatever lets shots through by chance ("collision_randomfire")
};

// The box is relative to the moving point; all zero for a line. NO_ENTITY in the result stands for the level, or nothing.
// A trace that starts inside something ends at its start. World, if given, gets what the level alone would stop.
void WeaponTraceLine(TraceResult& result, const CEntity* ignored, const QVec3& start, const QVec3& end, const BBox& box, u32 flags = 0,
                     TraceResult* world = nullptr);
// Also passes all entities of the excluded types.
void WeaponTraceLineA(TraceResult& result, const CEntity* ignored, u32 excludedTypes, const QVec3& start, const QVec3& end, const BBox& box,
                      u32 flags = 0, TraceResult* world = nullptr);
// Also passes a second entity.
void WeaponTraceLineB(TraceResult& result, const CEntity* ignored, const CEntity* alsoIgnored, const QVec3& start, const QVec3& end,
                      const BBox& box, u32 flags = 0);
