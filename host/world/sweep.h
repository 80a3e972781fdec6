// A box or point on its way, and what stops it.
#pragma once

#include "engine/trace_records.h"
#include "host/world/convex.h"

// How far a stopped mover keeps from the surface, measured square to it.
inline constexpr f64 SURFACE_DISTANCE = 0.03125;
// Less deep than this is only touching. It grows with the distance from the origin, as places there are coarser.
f64 TouchDepth(const Vec& place);

// The box is centred here: a box that is not moves its middle instead.
struct Sweep {
	Vec start, way, half;
	bool isPoint = false;
	f64 touch = 0;

	Sweep(const QVec3& from, const QVec3& to, const BBox& box);
	Vec At(f64 share) const { return start + way * share; }
};

struct SweepHit {
	f64 share = 1;       // of the way that is free
	i32 stop = -1;       // which stop was met; when it starts inside, the nearest
	bool inside = false; // the start lies inside
	bool stays = false;  // and the end too
	f64 grazes = -1;     // not below 0: a point runs along the surface from this share on and enters nowhere
};

// Whether the sweep meets the body that the stops enclose. With `grazes` set the body alone does not stop it,
// but a second one on the other side of the surface would.
bool SweepStops(const Sweep& sweep, const Stop* stops, i32 count, SweepHit* hit);

// The stops of a box with its own axes. At most MAX_BOX_STOPS.
inline constexpr i32 MAX_BOX_STOPS = 30;
i32 FindBoxStops(const Vec& centre, const Vec& half, const Vec axes[3], Stop* out);

// Writes what was met and how far the way was free. The end is left to the caller.
void WriteHit(const SweepHit& hit, const Plane& plane, u32 surface, TraceResult* out);
