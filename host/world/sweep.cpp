/*
 * Finds how far a moving box or point gets before a convex body stops it, the body being given as
 * planes whose normals point outwards. SweepStops lessens the height above each plane by the box's
 * reach, so that the box can be treated as a point, and looks for a part of the way that is behind
 * all planes. FindBoxStops supplies such planes for a turned box, and WriteHit turns the result
 * into a trace record.
 */
#include "host/world/sweep.h"

#include <algorithm>

f64 TouchDepth(const Vec& place) {
	// The second value follows the spacing of floats: at 100000 it is about 0.012.
	return std::max(0.001, MaxAbs(place) * 0x1p-23);
}

Sweep::Sweep(const QVec3& from, const QVec3& to, const BBox& box) {
	Vec middle = (Vec(box.min) + Vec(box.max)) * 0.5;
	half = (Vec(box.max) - Vec(box.min)) * 0.5;
	isPoint = MaxAbs(half) == 0;
	start = Vec(from) + middle;
	way = Vec(to) - Vec(from);
	touch = std::max(TouchDepth(from), TouchDepth(to));
}

bool SweepStops(const Sweep& sweep, const Stop* stops, i32 count, SweepHit* hit) {
	f64 enter = -1e30, leave = 1e30, nearest = -1e30;
	f64 leadStart = 0, leadEnd = 0;
	i32 lead = -1, nearestStop = 0;
	bool startsOut = false, endsOut = false, grazes = false;
	for (i32 i = 0; i < count; i++) {
		const Stop& stop = stops[i];
		f64 from = stop.Height(sweep.start) - Reach(sweep.half, stop.normal);
		f64 to = from + Dot(stop.normal, sweep.way);
		if (from > -sweep.touch) {
			if (to > -sweep.touch) {
				// One plane that the mover stays in front of proves a miss. Only a point within
				// the touch depth at both ends goes on, as grazing.
				if (!sweep.isPoint || from > sweep.touch || to > sweep.touch) {
					return false;
				}
				grazes = true;
				continue;
			}
			startsOut = true;
			// From a height of 10 to -30 the plane is crossed at 0.25. The body is entered at the
			// last such crossing, so the greatest share leads.
			f64 share = from / (from - to);
			if (share > enter) {
				enter = share;
				lead = i;
				leadStart = from;
				leadEnd = to;
			}
		} else {
			endsOut |= to > -sweep.touch;
			if (from > nearest) {
				nearest = from;
				nearestStop = i;
			}
			if (to > 0) {
				leave = std::min(leave, from / (from - to));
			}
		}
	}
	// The test is written so that a place that isn't a number is never in front of a stop.
	if (enter >= leave || (startsOut && lead < 0)) {
		return false;
	}
	*hit = SweepHit();
	if (grazes) {
		hit->grazes = std::max(0.0, enter);
	}
	if (startsOut) {
		// Stops short of the surface: heights of 10 and -30 give 9.96875 / 40, about 0.249. A
		// start that is already closer gives 0 instead of a move backwards.
		hit->share = std::clamp((leadStart - SURFACE_DISTANCE) / (leadStart - leadEnd), 0.0, 1.0);
		hit->stop = lead;
	} else {
		hit->share = 0;
		hit->stop = nearestStop;
		hit->inside = true;
		hit->stays = !endsOut;
	}
	return true;
}

i32 FindBoxStops(const Vec& centre, const Vec& half, const Vec axes[3], Stop* out) {
	i32 count = 0;
	auto add = [&](Vec direction) {
		f64 length = Length(direction);
		if (length < 1e-6) {
			return;
		}
		direction = direction * (1 / length);
		for (i32 i = 0; i < count; i++) {
			if (std::fabs(Dot(out[i].normal, direction)) > 1 - 1e-10) {
				return;
			}
		}
		f64 reach = std::fabs(Dot(axes[0], direction)) * half.x + std::fabs(Dot(axes[1], direction)) * half.y +
		            std::fabs(Dot(axes[2], direction)) * half.z;
		for (f64 sign : {1.0, -1.0}) {
			Stop stop;
			stop.normal = direction * sign;
			stop.distance = -Dot(stop.normal, centre) - reach;
			out[count++] = stop;
		}
	};
	for (i32 i = 0; i < 3; i++) {
		add(axes[i]);
	}
	for (i32 i = 0; i < 3; i++) {
		Vec upright;
		upright[i] = 1;
		add(upright);
	}
	// Planes along pairs of edges. With the faces alone, an upright box would be stopped beside
	// edges that it misses. If the turned box is upright too, these are duplicates or have no
	// length, and 6 stops remain.
	for (i32 i = 0; i < 9; i++) {
		Vec upright;
		upright[i / 3] = 1;
		add(Cross(axes[i % 3], upright));
	}
	return count;
}

// A bit for each negative component, and the axis that the normal follows, or 3.
static i32 PlaneCode(const QVec3& n) {
	i32 axis = 3;
	if (std::fabs(n.x) == 1) {
		axis = 0;
	}
	if (std::fabs(n.y) == 1) {
		axis = 1;
	}
	if (std::fabs(n.z) == 1) {
		axis = 2;
	}
	// The normal (0, 0, -1) gives 4 + 16 = 20, and the slanted (0.6, -0.8, 0) gives 2 + 24 = 26.
	return i32(n.x < 0) | i32(n.y < 0) << 1 | i32(n.z < 0) << 2 | axis << 3;
}

void WriteHit(const SweepHit& hit, const Plane& plane, u32 surface, TraceResult* out) {
	out->startSolid = hit.inside;
	out->allSolid = hit.inside && hit.stays;
	// A hit must never look like a free way, even if almost nothing is missing.
	out->fraction = std::min(f32(hit.share), 0x1.fffffep-1f);
	out->normal = ToFloat(plane.normal);
	out->planeDistance = f32(plane.distance);
	out->planeCode = PlaneCode(out->normal);
	out->surface = i32(surface);
}
