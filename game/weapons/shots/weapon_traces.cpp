#include "game/weapons/shots/weapon_traces.h"

#include "engine/skip_bits.h"
#include "game/entities/traces/trace_request.h"

static void TraceWeapon(TraceResult& result, const TraceFilter& filter, const QVec3& start, const QVec3& end, const BBox& box, u32 flags,
                        TraceResult* world) {
	TraceRequest request{&result,
	                     &start,
	                     &end,
	                     &box,
	                     flags & WTF_RANDOM_FIRE ? LETS_SHOTS_PASS | LETS_SOME_SHOTS_PASS : LETS_SHOTS_PASS,
	                     flags & WTF_PIERCING ? TRK_PIERCING_SHOT : TRK_SHOT};
	request.filter = filter;
	request.worldCopy = world;
	SweepTraceOverlap(request);
	if (result.startSolid) {
		result.end = start;
	}
}

void WeaponTraceLine(TraceResult& result, const CEntity* ignored, const QVec3& start, const QVec3& end, const BBox& box, u32 flags,
                     TraceResult* world) {
	TraceWeapon(result, {.ignored = ignored}, start, end, box, flags, world);
}

void WeaponTraceLineA(TraceResult& result, const CEntity* ignored, u32 excludedTypes, const QVec3& start, const QVec3& end, const BBox& box,
                      u32 flags, TraceResult* world) {
	TraceWeapon(result, {.ignored = ignored, .typeMask = ~excludedTypes}, start, end, box, flags, world);
}

void WeaponTraceLineB(TraceResult& result, const CEntity* ignored, const CEntity* alsoIgnored, const QVec3& start, const QVec3& end,
                      const BBox& box, u32 flags) {
	TraceWeapon(result, {.ignored = ignored, .alsoIgnored = alsoIgnored}, start, end, box, flags, nullptr);
}
