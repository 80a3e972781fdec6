// A moving box or point, and what stops it.
#pragma once

#include "engine/trace_records.h"
#include "host/world/convex.h"

// How far a stopped mover stays away from the surface, measured perpendicularly.
inline constexpr f64 SURFACE_DISTANCE = 0.03125;
// Penetrations up to this depth count as touching. It grows with the distance from the origin, where floats are coarser.
f64 TouchDepth(const Vec& place);

// The box is centred here. For a box that isn't centred, sweep its middle.
struct Sweep {
	Vec start, way, half;
	bool isPoint = false;
	f64 touch = 0;

	Sweep(const QVec3& from, const QVec3& to, const BBox& box);
	Vec At(f64 share) const { return start + way * share; }
};

struct SweepHit {
	f64 share = 1;       // share of the way that is free
	i32 stop = -1;       // the stop that was hit; the nearest one if the sweep starts inside
	bool inside = false; // the start lies inside
	bool stays = false;  // the end is inside as well
	f64 grazes = -1;     // if not below 0: from this share on a point moves along the surface without entering
};

// Whether the sweep hits the body that the stops enclose. When `grazes` is set, the body alone doesn't stop the sweep, but
// a second body on the other side of the surface would.
bool SweepStops(const Sweep& sweep, const Stop* stops, i32 count, SweepHit* hit);

// The stops of a turned box; at most MAX_BOX_STOPS.
inline constexpr i32 MAX_BOX_STOPS = 30;
i32 FindBoxStops(const Vec& centre, const Vec& half, const Vec axes[3], Stop* out);

// Writes what was hit, and how far the way was free. The caller writes the end.
void WriteHit(const SweepHit& hit, const Plane& plane, u32 surface, TraceResult* out);
