#include "game/ai/behaviours/move/way_round_vehicle.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>

#include "engine/math/box.h"
#include "engine/math/matrix.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/creatures/vehicles/technics.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/systems/physic_system_parts.h"

// Counter-clockwise or clockwise, so that each has its neighbours before and after it.
using Corners = std::array<QVec3, 4>;

static TraceResult TraceStep(const QVec3& from, const QVec3& to) {
	static constexpr BBox BODY = {{-200, 0, -200}, {200, 0, 200}}; // thinner than he is, so that it begins beside what he touches
	const QVec3 start = from + KNEE, end = to + KNEE;
	TraceResult way = FreshTraceResult(end);
	TraceRequest request{&way, &start, &end, &BODY, GROUND_MASK};
	request.filter.typeMask = ET_TECHNICS;
	SweepTraceOverlap(request);
	return way;
}

// He can't come closer to its side than this, but markers can.
static QVec3 MoveBeside(const CTechnics& vehicle, const QVec3& place) {
	static constexpr f32 BESIDE = 300;
	const QMatrix4 frame = PhysicMakeFrame(vehicle.origin, vehicle.angles);
	QMatrix4 toVehicle = frame;
	MatrixInverse(toVehicle);
	const BBox& box = vehicle.m_LocalBox;
	const QVec3 centre = BBoxCenter(box), half = box.max - centre;
	QVec3 way = MatrixTransformPoint(toVehicle, place) - centre;
	const f32 outX = half.x + BESIDE - std::abs(way.x), outZ = half.z + BESIDE - std::abs(way.z);
	if (const f32 out = std::min(outX, outZ); out > 0 && out < 2 * BESIDE) {
		f32& side = outX < outZ ? way.x : way.z;
		side += std::copysign(out, side);
	}
	return MatrixTransformPoint(frame, centre + way);
}

static Corners GetCorners(const CTechnics& vehicle) {
	static constexpr f32 ROOM = 600; // for his body
	const BBox& box = vehicle.m_LocalBox;
	const f32 left = box.min.x - ROOM, right = box.max.x + ROOM, back = box.min.z - ROOM, front = box.max.z + ROOM;
	Corners corners = {{{left, 0, back}, {right, 0, back}, {right, 0, front}, {left, 0, front}}};
	for (QVec3& corner : corners) {
		corner = MatrixTransformPoint(PhysicMakeFrame(vehicle.origin, vehicle.angles), corner);
	}
	return corners;
}

// How long the way is that begins at one corner and goes on to the next ones until the place is in sight.
static f32 GetWayLength(const QVec3& here, const QVec3& place, const Corners& corners, u32 first, u32 direction) {
	f32 length = 0;
	QVec3 from = here;
	for (u32 i = 0; i < corners.size() - 1; i++) {
		const QVec3& corner = corners[(first + i * direction) % corners.size()];
		if (IsTraceHit(TraceStep(from, corner))) {
			break;
		}
		length += Distance(from, corner);
		from = corner;
		if (!IsTraceHit(TraceStep(from, place))) {
			return length + Distance(from, place);
		}
	}
	return FLT_MAX;
}

QVec3 FindStepRoundVehicle(const QVec3& here, const QVec3& place) {
	static constexpr u32 ONWARD = 1, BACKWARD = 3;
	const TraceResult way = TraceStep(here, {place.x, here.y, place.z});
	CEntity* entity = IsTraceHit(way) ? g_pEM->GetEntityAt(way.entity) : nullptr;
	if (!entity || entity->m_dwType != ET_TECHNICS) {
		return place;
	}
	const auto& vehicle = static_cast<CTechnics&>(*entity);
	const QVec3 goal = MoveBeside(vehicle, {place.x, here.y, place.z});
	if (!IsTraceHit(TraceStep(here, goal))) {
		return place;
	}
	const Corners corners = GetCorners(vehicle);
	QVec3 step = place;
	f32 shortest = FLT_MAX;
	for (u32 first = 0; first < corners.size(); first++) {
		for (const u32 direction : {ONWARD, BACKWARD}) {
			if (const f32 length = GetWayLength(here, goal, corners, first, direction); length < shortest) {
				shortest = length;
				step = corners[first];
			}
		}
	}
	return step;
}
