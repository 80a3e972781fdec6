// A trace on its way through the level and the entities.
#pragma once

#include "engine/math/box.h"
#include "engine/trace_records.h"
#include "game/entities/entity_flags.h"

class CEntity;
class TraceSurroundings;

// Which entities a trace may hit, beside what its content mask leaves out.
struct TraceFilter {
	const CEntity* ignored = nullptr; // also any other object with the same entity index
	const CEntity* alsoIgnored = nullptr;
	const CEntity* only = nullptr; // looks at this one alone
	u32 typeMask = 0xFFFFFFFF;
	bool skipGround = false;          // leaves out the ignored one's m_nGroundEntity, too
	u32 passedFlags = EF_NOT_COUNTED; // entities with one of them are never hit
	u32 stateMask = 0;                // only entities whose state has one of these bits; 0 for all
	bool skipLoosePhysic = false;     // leaves out crates and the like that nobody has to walk around
	bool skipAroundStart = false;     // leaves out those inside of whom the trace starts
	f32 radiusFactor = 1;             // makes entities count as nearer, as if they were that much larger
};

// How exactly hit zones and parts of physics objects are tested.
enum TraceKind : i32 {
	TRK_PLAIN,         // the host's own traces
	TRK_SHOT,          // hit zones
	TRK_PIERCING_SHOT, // hit zones, with what the shot did to worn items
	TRK_ITEM_SEARCH,   // physics items count as larger than they are
	TRK_CREATURE_BOX,  // creatures by their boxes
	TRK_LOW_CREATURES  // the same, but only creatures that are not taller than their hit zones
};

// One trace, on its caller's stack. The caller sets the pointers, the mask, the kind and the filter.
struct TraceRequest {
	TraceResult* result = nullptr;
	const QVec3* start = nullptr;
	const QVec3* end = nullptr;
	const BBox* box = nullptr; // relative to the moving point; all zero for a ray
	i32 contentMask = 0;       // entities whose collision bits share one with it are passed
	i32 kind = TRK_PLAIN;
	TraceFilter filter;
	TraceResult* worldCopy = nullptr;          // gets what the level alone would stop
	TraceSurroundings* surroundings = nullptr; // of somebody who traces several times at the same place

	// Filled by the sweep.
	BBox sweepBounds;       // of the moving box, as far as the level lets it go
	CentredSegment segment; // of a ray
	bool isRay = false;
	f32 epsilon = 0.03125f; // distance kept from a surface
};

// The whole trace: the level, then the entities in the order of their distance. Traces don't nest.
void SweepTraceOverlap(TraceRequest& request);
// The entities alone, without the level: for the navigation and those who look for doors.
void NavTraceBox(TraceRequest& request);
// Ladders alone, hidden ones too, without the level.
void SweepLadders(TraceRequest& request);

// Nothing hit. The place of the end and what the host writes stay.
void ResetTraceResult(TraceResult& result);
// Makes a request new again.
TraceRequest& TraceRequestInit(TraceRequest& request);

// --- For CEntity::TraceAgainst ---

// A result for one shape of an entity: nothing hit on the whole way.
TraceResult FreshTraceResult(const QVec3& end);
inline bool IsTraceHit(const TraceResult& result) {
	return result.startSolid || result.fraction < 1;
}

// Clips the request's move against an axial box of the world.
void TraceBoxAgainstBox(const TraceRequest& request, TraceResult& result, const BBox& target);
// The same for a single move without a request of its own.
void TraceAgainstBox(TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box, const BBox& target);
// Clips a move against a turned box; start and end are relative to the box's position.
void TraceOrientedBox(const TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box,
                      const QVec3 axes[3]);
// The same from a fresh result, and with moving boxes left to the host.
void TraceModelPart(const TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box,
                    const QVec3 axes[3]);

// The request's move against a turned box that stands somewhere in the world.
TraceResult TracePlacedBox(const TraceRequest& request, const QVec3& position, const QVec3 axes[3], const BBox& box);
TraceResult TracePlacedPart(const TraceRequest& request, const QVec3& position, const QVec3 axes[3], const BBox& box);
// Whether the request's move meets the box at all.
bool DoesTraceMeetBox(const TraceRequest& request, const BBox& target);

// Takes the candidate into the request's result when it lies nearer.
bool MergeTraceResult(TraceRequest& request, const TraceResult& candidate, const CEntity* entity);
// Takes it in any case. A start inside a solid stays noted.
void TakeTraceResult(TraceRequest& request, const TraceResult& candidate, const CEntity* entity);
void TraceAgainstEntityBox(TraceRequest& request, const CEntity* entity, const BBox& worldBox);
// The box of the entity's model, turned as the model is.
void TraceAgainstModelBox(TraceRequest& request, CEntity* entity);
