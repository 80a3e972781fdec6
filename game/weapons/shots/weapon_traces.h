// Finds what a moving box or line meets first. Used by shots, by the AI before it fires, and by players who aim.
#pragma once

#include "engine/trace_records.h"

class CEntity;

enum WeaponTraceFlags : u32 {
	WTF_PIERCING = 1,   // follows the rules of a piercing shot
	WTF_RANDOM_FIRE = 2 // passes everything that lets some shots through at random ("collision_randomfire")
};

// The box is relative to the moving point, and all zero for a line. NO_ENTITY in the result means the level, or no hit. A
// trace that starts inside something ends at its start. World, if given, receives the hit of the level alone.
void WeaponTraceLine(TraceResult& result, const CEntity* ignored, const QVec3& start, const QVec3& end, const BBox& box, u32 flags = 0,
                     TraceResult* world = nullptr);
// Also ignores all entities of the excluded types.
void WeaponTraceLineA(TraceResult& result, const CEntity* ignored, u32 excludedTypes, const QVec3& start, const QVec3& end, const BBox& box,
                      u32 flags = 0, TraceResult* world = nullptr);
// Also ignores a second entity.
void WeaponTraceLineB(TraceResult& result, const CEntity* ignored, const CEntity* alsoIgnored, const QVec3& start, const QVec3& end,
                      const BBox& box, u32 flags = 0);
