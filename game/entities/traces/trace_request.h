// A trace through the level and its entities.
#pragma once

#include "engine/math/box.h"
#include "engine/trace_records.h"
#include "game/entities/entity_flags.h"

class CEntity;

// Which entities a trace may hit. Its content mask can exclude others.
struct TraceFilter {
	const CEntity* ignored = nullptr; // also what it carries, and any other object with its index
	const CEntity* alsoIgnored = nullptr;
	const CEntity* only = nullptr; // tests this entity alone
	u32 typeMask = 0xFFFFFFFF;
	bool skipGround = false;          // also leaves out the m_nGroundEntity of the ignored one
	u32 passedFlags = EF_NOT_COUNTED; // entities with any of these flags are never hit
	u32 stateMask = 0;                // only entities whose state has one of these bits; 0 for all
	bool skipLoosePhysic = false;     // leaves out crates and similar things that nobody has to walk around
	bool skipAroundStart = false;     // leaves out entities that the trace starts inside of
	f32 radiusFactor = 1;             // makes entities count as nearer, as if they were larger by this factor
};

// How exactly hit zones and parts of physics objects are tested.
enum TraceKind : i32 {
	TRK_PLAIN,         // the host's own traces
	TRK_SHOT,          // tests hit zones
	TRK_PIERCING_SHOT, // tests hit zones, and tells what the shot did to worn items
	TRK_ITEM_SEARCH,   // treats physics items as larger than they are
	TRK_CREATURE_BOX,  // tests creatures by their boxes
	TRK_LOW_CREATURES  // the same, but only for creatures that aren't taller than their hit zones
};

// One trace, on its caller's stack. The caller sets the pointers, the mask, the kind and the filter.
struct TraceRequest {
	TraceResult* result = nullptr;
	const QVec3* start = nullptr;
	const QVec3* end = nullptr;
	const BBox* box = nullptr; // relative to the moving point; all zero for a ray
	i32 contentMask = 0;       // entities whose collision bits share a bit with it are passed
	i32 kind = TRK_PLAIN;
	TraceFilter filter;
	TraceResult* worldCopy = nullptr; // receives the hit of the level alone
	CEntity* goal = nullptr;          // when the level blocks the way to this one, no entities are tested

	// Set by the sweep.
	BBox sweepBounds;       // of the moving box, as far as the level lets it go
	CentredSegment segment; // of a ray
	bool isRay = false;
	f32 epsilon = 0.03125f; // distance that is kept from a surface
};

// Traces through the level, then through the entities in the order of their distance. Traces don't nest.
void SweepTraceOverlap(TraceRequest& request);
// Traces through the entities alone, without the level: for navigation, and to look for doors.
void NavTraceBox(TraceRequest& request);
// Traces through ladders alone, including hidden ones, without the level.
void SweepLadders(TraceRequest& request);

// Sets the result to "nothing hit". The end of the way and the fields that the host writes stay.
void ResetTraceResult(TraceResult& result);
// Resets a request.
TraceRequest& TraceRequestInit(TraceRequest& request);

// --- For CEntity::TraceAgainst ---

// A result for one shape of an entity that says: nothing hit on the whole way.
TraceResult FreshTraceResult(const QVec3& end);
inline bool IsTraceHit(const TraceResult& result) {
	return result.startSolid || result.fraction < 1;
}

// Clips the request's move against an axial box of the world.
void TraceBoxAgainstBox(const TraceRequest& request, TraceResult& result, const BBox& target);
// The same for a single move without a request of its own.
void TraceAgainstBox(TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box, const BBox& target);
// Clips a move against a turned box. Start and end are relative to the box's position.
void TraceOrientedBox(const TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box,
                      const QVec3 axes[3]);
// The same with a fresh result. Moving boxes are left to the host.
void TraceModelPart(const TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box,
                    const QVec3 axes[3]);

// The request's move against a turned box that stands somewhere in the world.
TraceResult TracePlacedBox(const TraceRequest& request, const QVec3& position, const QVec3 axes[3], const BBox& box);
TraceResult TracePlacedPart(const TraceRequest& request, const QVec3& position, const QVec3 axes[3], const BBox& box);
// Whether the request's move touches the box at all.
bool DoesTraceMeetBox(const TraceRequest& request, const BBox& target);

// Takes over the candidate when it is nearer than the request's result.
bool MergeTraceResult(TraceRequest& request, const TraceResult& candidate, const CEntity* entity);
// Takes over the candidate in any case. Remembers a start inside a solid.
void TakeTraceResult(TraceRequest& request, const TraceResult& candidate, const CEntity* entity);
void TraceAgainstEntityBox(TraceRequest& request, const CEntity* entity, const BBox& worldBox);
// Tests the box of the entity's model, turned like the model.
void TraceAgainstModelBox(TraceRequest& request, CEntity* entity);
