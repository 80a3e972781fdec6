// A trace on its way through the level and the entities.
#pragma once

#include "engine/trace_records.h"

class CEntity;

// State of the walk over the entities that may stand in the way.
struct TraceWalk {
	bool done = false;
	CEntity* current = nullptr;
	CEntity* ignored = nullptr;
	u32 typeMask = 0;
	bool skipGround = false;
	i32 room = 0;
	i32 roomThreshold = 1;
};

// One trace, on its caller's stack. What kind it is decides how exactly hit zones and physics parts
// are tested; the host's own traces have kind 0.
struct TraceRequest {
	TraceResult* result = nullptr;
	const QVec3* start = nullptr;
	const QVec3* end = nullptr;
	const BBox* box = nullptr;
	i32 contentMask = 0;
	i32 kind = 0;
	BBox sweepBounds;          // of the moving box, as far as the world lets it go
	QVec3 segmentCentre;       // of a ray
	QVec3 segmentHalf;
	bool isRay = false;
	f32 epsilon = 0.03125f;    // distance kept from a surface
	TraceWalk walk;
	TraceResult* worldCopy = nullptr;
};

void ResetTraceResult(TraceResult& result);
// Prepares the shared plane table for a new request.
TraceRequest& TraceRequestInit(TraceRequest& request);
// Clips the request's move against an axial box of the world.
void TraceBoxAgainstBox(TraceRequest& request, TraceResult& result, const BBox& target);
// The same for a single move without a request of its own.
void TraceAgainstBox(TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box, const BBox& target);
// Clips a move that is given in a turned box's own coordinates.
void TraceOrientedBox(TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box,
                      const QVec3 axes[3]);
void TraceModelPart(TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box,
                    const QVec3 axes[3]);
// Takes the candidate into the request's result when it lies nearer.
bool MergeTraceResult(TraceRequest& request, const TraceResult& candidate, CEntity* entity);
// The whole trace of game code: world, then entities in the order of their distance.
void SweepTraceOverlap(TraceRequest& request);
