#include "game/ai/navigation/obstacles/nav_trace.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/world.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/core/ai_timer.h"
#include "game/core/game_cvars.h"
#include "game/core/level_trace.h"
#include "game/creatures/monster.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr u32 DOOR_TYPES = ET_DOOR | ET_DOOREX;
// Thin enough for any opening, and thick enough not to slip past an edge.
static constexpr BBox DOOR_PROBE = {{-5, -5, -5}, {5, 5, 5}};

TraceResult NavTrace(const QVec3& from, const QVec3& to, const BBox& box, i32 mask) {
	g_nAITraces++;
	return TraceLevel(from, to, mask, box);
}

void PlaceThroughRooms(CEntity& entity, const QVec3& position) {
	QVec3 centre;
	entity.GetCenter(centre);
	const TraceResult way = NavTrace(centre, position + centre - entity.origin, {}, TRACE_ROOMS);
	entity.SetPosition(position, entity.angles, way.fraction < 1 && way.room >= 0 ? way.room : entity.room);
}

f32 GetStepHeight() {
	return std::max(sv_level_upstep.Float(), 1.0f);
}

TraceResult TraceGround(const QVec3& from, const BBox& box) {
	static constexpr f32 DEPTH = 10000;
	return NavTrace(from, from - QVec3{0, DEPTH, 0}, box, GROUND_MASK);
}

// Whether the level's ground rises or falls by more than a step at once on the straight way to a node.
static bool IsStepBetween(const QVec3& here, const QVec3& node, bool rises) {
	static constexpr f32 STRIDE = 250;
	const QVec3 from = here + KNEE, way = node + FROM_NODE_TO_KNEE - from;
	const i32 count = i32(VectorLength(way) / STRIDE);
	f32 ground = here.y;
	for (i32 i = 1; i <= count; i++) {
		const f32 before = std::exchange(ground, TraceGround(from + way * (f32(i) / f32(count)), {}).end.y);
		if ((rises ? ground - before : before - ground) > GetStepHeight()) {
			return true;
		}
	}
	return false;
}

bool IsLedgeBetween(const QVec3& here, const QVec3& node) {
	return IsStepBetween(here, node, true);
}

bool IsBelowEdge(const QVec3& here, const QVec3& node) {
	return here.y - (node.y - NODE_HEIGHT) > GetStepHeight() && IsStepBetween(here, node, false);
}

bool IsBehindRail(CEntity& passenger, const QVec3& from, const QVec3& to, const BBox& box) {
	const CMonster* creature = passenger.GetMonster();
	const CEntity* ground = creature && creature->m_pShadow ? creature->m_pShadow->m_nGroundEntity.Get() : nullptr;
	if (!ground || ground->m_dwType != ET_CUSTOM) {
		return false;
	}
	TraceResult way{};
	TraceRequest request{&way, &from, &to, &box, GROUND_MASK};
	request.filter.typeMask = ET_CUSTOM;
	NavTraceBox(request);
	return IsTraceHit(way);
}

bool IsInTheAir(const QVec3& place) {
	static constexpr QVec3 RISE = {0, 600, 0}, DROP = {0, 900, 0};
	const QVec3 from = place + RISE, to = place - DROP;
	if (NavTrace(from, to, {}, GROUND_MASK).fraction < 1) {
		return false;
	}
	TraceResult ground{};
	TraceRequest request{&ground, &from, &to, &DOOR_PROBE, GROUND_MASK};
	request.filter.typeMask = ~u32(ET_ACTOR | ET_PLAYER); // nobody walks on people
	NavTraceBox(request);
	return !IsTraceHit(ground);
}

CEntity* FindSinkingLift(const QVec3& place, f32 height) {
	static constexpr f32 SLOW = -0.05f; // metres a second
	const QVec3 top = {place.x, height, place.z};
	TraceResult hit{};
	TraceRequest request{&hit, &place, &top, &DOOR_PROBE, GROUND_MASK};
	request.filter.typeMask = ET_CUSTOM;
	NavTraceBox(request);
	CEntity* lift = IsTraceHit(hit) ? g_pEM->GetEntityAt(hit.entity) : nullptr;
	const CPhysicShadow* mover = lift ? lift->GetMover() : nullptr;
	return mover && mover->m_pBody && physics::dBodyGetLinearVel(mover->m_pBody)[1] < SLOW ? lift : nullptr;
}

// The leaf of a barrier may begin above the nodes, and still stop people. Only lifts have steep links, and the doors above these are those
// of the floor to which the lift goes: they may be locked until it is there.
TraceResult DoorTraceNodes(const QVec3& from, const QVec3& to) {
	static constexpr BBox UPRIGHT = {{-5, -5, -5}, {5, 1200, 5}};
	static constexpr f32 STEEPEST_SLOPE = 45;
	TraceResult result{};
	TraceRequest request{&result, &from, &to, &DOOR_PROBE};
	SweepTraceDoors(request);
	if (!IsTraceHit(result) && std::abs(VectorPitch(to - from)) <= STEEPEST_SLOPE) {
		request = {&result, &from, &to, &UPRIGHT};
		SweepTraceDoors(request);
	}
	return result;
}

void SweepTraceDoors(TraceRequest& request) {
	request.filter.typeMask = DOOR_TYPES;
	NavTraceBox(request);
}

bool IsDoorEntity(const CEntity& entity) {
	return entity.m_dwType & DOOR_TYPES;
}
