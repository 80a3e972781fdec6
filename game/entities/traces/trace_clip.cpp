// Tests moves against single boxes.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "engine/math/plane.h"
#include "engine/world.h"
#include "game/entities/traces/trace_request.h"

void ResetTraceResult(TraceResult& result) {
	result.allSolid = result.startSolid = 0;
	result.fraction = 1;
	result.surface = 0;
	result.entity = NO_ENTITY;
	result.zoneDetail = 0;
	result.zone = -1;
	result.part = 0;
}

TraceResult FreshTraceResult(const QVec3& end) {
	TraceResult result{};
	ResetTraceResult(result);
	result.end = end;
	return result;
}

TraceRequest& TraceRequestInit(TraceRequest& request) {
	return request = {};
}

// How far the moving box extends against a plane's normal.
static f32 LeadingReach(const BBox& box, const QVec3& normal) {
	return normal.x * (normal.x < 0 ? box.max.x : box.min.x) + normal.y * (normal.y < 0 ? box.max.y : box.min.y) +
	       normal.z * (normal.z < 0 ? box.max.z : box.min.z);
}

// Clips the move against the six sides of a box. Their normals point outwards, and their codes aren't needed.
static void ClipMove(const TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const QPlane (&sides)[6]) {
	const QPlane* lead = nullptr;
	f32 enter = -1, leave = 1;
	bool startsOutside = false, endsOutside = false;
	for (const QPlane& side : sides) {
		const f32 offset = side.distance + (request.isRay ? 0 : LeadingReach(*request.box, side.normal));
		const f32 atStart = Dot(side.normal, start) + offset;
		const f32 atEnd = Dot(side.normal, end) + offset;
		if (atStart > 0) {
			startsOutside = true;
			if (atEnd >= atStart) {
				return;
			}
		}
		endsOutside |= atEnd > 0;
		if (atStart <= 0 && atEnd <= 0) {
			continue;
		}
		if (atStart > atEnd) {
			const f32 fraction = (atStart - request.epsilon) / (atStart - atEnd);
			if (fraction > enter) {
				enter = fraction;
				lead = &side;
			}
		} else {
			leave = std::min(leave, (atStart + request.epsilon) / (atStart - atEnd));
		}
		if (startsOutside && enter >= std::min(leave, result.fraction)) {
			return;
		}
	}
	if (!startsOutside) {
		result.startSolid = 1;
		result.allSolid |= !endsOutside;
		return;
	}
	if (lead) {
		QPlane plane = *lead;
		PlaneSignBits(plane);
		result.fraction = std::max(enter, 0.0f);
		result.normal = plane.normal;
		result.planeDistance = plane.distance;
		result.planeCode = plane.code;
		result.surface = 0;
	}
	result.end = result.fraction == 1 ? end : start + (end - start) * result.fraction;
}

void TraceBoxAgainstBox(const TraceRequest& request, TraceResult& result, const BBox& target) {
	const QPlane sides[6] = {
		{{1, 0, 0}, -target.max.x}, {{-1, 0, 0}, target.min.x}, {{0, 1, 0}, -target.max.y},
		{{0, -1, 0}, target.min.y}, {{0, 0, 1}, -target.max.z}, {{0, 0, -1}, target.min.z},
	};
	ClipMove(request, result, *request.start, *request.end, sides);
}

void TraceAgainstBox(TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box, const BBox& target) {
	TraceRequest request;
	request.start = &start;
	request.end = &end;
	request.box = &box;
	request.isRay = BBoxEquals(box, {});
	result = FreshTraceResult(end);
	TraceBoxAgainstBox(request, result, target);
}

void TraceOrientedBox(const TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box,
                      const QVec3 axes[3]) {
	QPlane sides[6];
	for (i32 axis = 0; axis < 3; axis++) {
		sides[axis * 2] = {axes[axis], -Component(box.max, axis)};
		sides[axis * 2 + 1] = {-axes[axis], Component(box.min, axis)};
	}
	ClipMove(request, result, start, end, sides);
}

// Whether the moving box misses the part, as most do. It does when the way of its middle misses the part's box, enlarged by half of
// the moving box.
static bool PassesBy(const BBox& moving, const QVec3& start, const QVec3& end, const BBox& box, const QVec3 axes[3]) {
	static constexpr f32 MARGIN = 1; // farther than the host counts as touching
	const QVec3 middle = BBoxCenter(moving), half = (moving.max - moving.min) * 0.5f;
	QVec3 from, to;
	BBox grown = box;
	for (i32 axis = 0; axis < 3; axis++) {
		const QVec3& along = axes[axis];
		const f32 reach = std::fabs(along.x) * half.x + std::fabs(along.y) * half.y + std::fabs(along.z) * half.z + MARGIN;
		Component(from, axis) = Dot(along, start + middle);
		Component(to, axis) = Dot(along, end + middle);
		Component(grown.min, axis) -= reach;
		Component(grown.max, axis) += reach;
	}
	return !BBoxIntersectsSegment(grown, from, to);
}

void TraceModelPart(const TraceRequest& request, TraceResult& result, const QVec3& start, const QVec3& end, const BBox& box,
                    const QVec3 axes[3]) {
	result = FreshTraceResult(end);
	if (request.isRay) {
		TraceOrientedBox(request, result, start, end, box, axes);
	} else if (!PassesBy(*request.box, start, end, box, axes)) {
		gm->pWorld->TraceEx(&result, &start, &end, &box, axes, request.box);
	}
}

// Converts from coordinates relative to the position back to world coordinates.
static void MoveTraceResult(TraceResult& result, const QVec3& position) {
	result.end += position;
	result.planeDistance -= Dot(result.normal, position);
}

TraceResult TracePlacedBox(const TraceRequest& request, const QVec3& position, const QVec3 axes[3], const BBox& box) {
	const QVec3 start = *request.start - position, end = *request.end - position;
	TraceResult result = FreshTraceResult(end);
	TraceOrientedBox(request, result, start, end, box, axes);
	MoveTraceResult(result, position);
	return result;
}

TraceResult TracePlacedPart(const TraceRequest& request, const QVec3& position, const QVec3 axes[3], const BBox& box) {
	TraceResult result;
	TraceModelPart(request, result, *request.start - position, *request.end - position, box, axes);
	MoveTraceResult(result, position);
	return result;
}

bool DoesTraceMeetBox(const TraceRequest& request, const BBox& target) {
	TraceResult result = FreshTraceResult(*request.end);
	TraceBoxAgainstBox(request, result, target);
	return IsTraceHit(result);
}
