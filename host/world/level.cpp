#include "host/world/level.h"

#include <algorithm>

bool Level::TraceSolids(const Sweep& sweep, i32 mask, TraceResult* out) const {
	f64 limit = 1;
	SweepHit best;
	i32 bestSolid = -1;
	bool stays = false;
	f64 margin = SURFACE_DISTANCE + sweep.touch;
	solidTree.Along(sweep.start, sweep.way, sweep.half + Vec(margin, margin, margin), limit, [&](i32 index) {
		const Convex& solid = solids[size_t(index)];
		SweepHit hit;
		// A point can only touch faces.
		size_t stops = sweep.isPoint ? solid.faces.size() : solid.stops.size();
		if ((solid.skip & u32(mask) & 0xFF) || !SweepStops(sweep, solid.stops.data(), i32(stops), &hit)) {
			return;
		}
		if (hit.grazes >= 0 && !IsSurrounded(sweep.At(hit.grazes), sweep.way, sweep.touch, mask)) {
			return;
		}
		stays |= hit.stays;
		bool nearer = bestSolid < 0 || hit.share < best.share || (hit.share == best.share && index < bestSolid);
		if (hit.inside != best.inside ? hit.inside : nearer) {
			best = hit;
			bestSolid = index;
			limit = hit.share;
		}
	});
	if (bestSolid < 0) {
		return false;
	}
	best.stays = stays;
	const Convex& solid = solids[size_t(bestSolid)];
	const Stop& stop = solid.stops[size_t(best.stop)];
	WriteHit(best, stop, solid.faces[size_t(stop.face)].surface | solid.skip, out);
	return true;
}

// A point may move along a face, unless another solid lies on the other side of that face: then it would move inside the
// joint between the two.
bool Level::IsSurrounded(const Vec& place, const Vec& way, f64 touch, i32 mask) const {
	f64 length = Length(way), step = touch * 4;
	Vec ahead = length > 0 ? way * (1 / length) : Vec(0, 1, 0);
	Vec side = Cross(ahead, std::fabs(ahead.y) < 0.9 ? Vec(0, 1, 0) : Vec(1, 0, 0));
	side = side * (1 / Length(side));
	Vec up = Cross(side, ahead);
	static constexpr f64 AROUND[8][2] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {0.7, 0.7}, {-0.7, 0.7}, {-0.7, -0.7}, {0.7, -0.7}};
	for (const f64* around : AROUND) {
		Vec p = place + ahead * step + side * (around[0] * step) + up * (around[1] * step);
		bool covered = false;
		solidTree.Overlap(Bounds{p, p}.Grown({touch, touch, touch}), [&](i32 index) {
			const Convex& solid = solids[size_t(index)];
			covered |= !(solid.skip & u32(mask) & 0xFF) && solid.Contains(p, touch);
		});
		if (!covered) {
			return false;
		}
	}
	return true;
}

bool Level::TraceWater(const Sweep& sweep, i32 mask, TraceResult* out) const {
	SweepHit best;
	const Water* met = nullptr;
	for (const Water& water : waters) {
		SweepHit hit;
		const Convex& body = water.body;
		if (!(body.skip & u32(mask) & 0xFF) && SweepStops(sweep, body.stops.data(), i32(body.stops.size()), &hit) && hit.grazes < 0 &&
		    (!met || hit.inside > best.inside || hit.share < best.share)) {
			best = hit;
			met = &water;
		}
	}
	if (met) {
		const Stop& stop = met->body.stops[size_t(best.stop)];
		WriteHit(best, stop, met->body.faces[size_t(stop.face)].surface, out);
		out->room = met->model;
	}
	return met != nullptr;
}

bool Level::TraceWaterSurface(const Sweep& sweep, i32 mask, TraceResult* out) const {
	SweepHit best;
	const Water* met = nullptr;
	f64 side = 1;
	for (const Water& water : waters) {
		const Convex& body = water.body;
		if (body.skip & u32(mask) & 0xFF) {
			continue;
		}
		for (f64 from : {1.0, -1.0}) { // from above, from below
			f64 start = (sweep.start.y - body.max.y) * from - sweep.half.y, end = start + sweep.way.y * from;
			if (start <= -sweep.touch || end > -sweep.touch) {
				continue;
			}
			Vec at = sweep.At(start / (start - end));
			f64 share = std::max(0.0, (start - SURFACE_DISTANCE) / (start - end));
			if (at.x + sweep.half.x >= body.min.x && at.x - sweep.half.x <= body.max.x && at.z + sweep.half.z >= body.min.z &&
			    at.z - sweep.half.z <= body.max.z && (!met || share < best.share)) {
				best.share = share;
				met = &water;
				side = from;
			}
		}
	}
	if (met) {
		Plane surface;
		surface.normal = {0, side, 0};
		surface.distance = -met->body.max.y * side;
		WriteHit(best, surface, met->body.faces[0].surface, out);
		out->room = met->model;
	}
	return met != nullptr;
}

void Level::FindSolids(const Bounds& box, std::vector<i32>* out) const {
	out->clear();
	solidTree.Overlap(box, [&](i32 index) { out->push_back(index); });
	std::sort(out->begin(), out->end());
}
