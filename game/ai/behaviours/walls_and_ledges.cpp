// What lies on the straight way that an actor would go: walls, ledges and pits, which the navigation graph leads round.
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr u32 PLATFORMS = ET_CUSTOM | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC; // lifts, boats and bridges

// With less than that room to each side. In a doorway he may touch the jamb on the way: his feelers lead him past it. On level ground a bed
// or bench counts, too, and on slopes only what is higher than the steps there.
bool CTAIBaseBehavior::IsBehindWall(const QVec3& here, const TNavNode& node, f32 room) {
	static constexpr f32 LEVEL = 100, ABOVE_STEP = 380;
	const bool isLevel = std::abs(node.pos.y - NODE_HEIGHT - here.y) < LEVEL;
	const QVec3 lower = {0, isLevel ? KNEE.y - ABOVE_STEP : 0, 0};
	return NavTrace(here + KNEE - lower, node.pos + FROM_NODE_TO_KNEE - lower, {{-room, 0, -room}, {room, 0, room}}, GROUND_MASK).fraction <
	       1;
}

// As at the open side of stairs.
bool CTAIBaseBehavior::IsBelowLedge(const QVec3& here, const TNavNode& node) {
	static constexpr f32 HIGHER = 650;
	return node.pos.y > here.y + HIGHER && IsLedgeBetween(here, node.pos);
}

bool CTAIBaseBehavior::LeadsOverEdge(const QVec3& here, const QVec3& way) {
	static constexpr f32 AHEAD = 700;
	return IsInTheAir(here + Normalized(Horizontal(way)) * AHEAD);
}

// A marker may stand at eye level. With types of entities these also count as ground.
static TraceResult TraceGroundBelow(const QVec3& place, u32 types) {
	static constexpr QVec3 DEPTH = {0, 10000, 0};
	static constexpr BBox POINT = {};
	const QVec3 end = place - DEPTH;
	TraceResult ground{};
	TraceRequest request{&ground, &place, &end, &POINT, GROUND_MASK};
	request.filter.typeMask = types;
	SweepTraceOverlap(request);
	if (ground.startSolid) {
		ground.end = place;
	}
	return ground;
}

// A marker may also stand on the floor inside a table, on whose top he would be there.
static TraceResult TraceGroundAtMarker(const QVec3& marker, u32 types) {
	static constexpr QVec3 INSIDE = {0, 50, 0}, TABLE = {0, 1500, 0};
	const auto isSolid = [](const QVec3& place) { return NavTrace(place, place - INSIDE, {}, GROUND_MASK).startSolid; };
	const bool isInTable = isSolid(marker + INSIDE) && !isSolid(marker + TABLE);
	return TraceGroundBelow(isInTable ? marker + TABLE : marker, types);
}

bool CTAIBaseBehavior::IsOnPlatform(const QVec3& place, const CEntity& platform) {
	return TraceGroundBelow(place + KNEE, PLATFORMS).entity == platform.dwNumber;
}

// On a boat the navigation graph stays behind.
bool CTAIBaseBehavior::IsOnSamePlatform(const QVec3& place) const {
	const CEntity* platform = m_pActor->m_pShadow ? m_pActor->m_pShadow->m_nGroundEntity.Get() : nullptr;
	return platform && TraceGroundBelow(place, PLATFORMS).entity == platform->dwNumber && CanWalkStraight(place, PLATFORMS, 0.95f);
}

// Whether he would run against its side, because he is below. A slope that he can walk up isn't one.
bool CTAIBaseBehavior::IsOnLedge(const QVec3& place) const {
	static constexpr f32 STEEP = 0.7f;
	const f32 step = GetStepHeight(), rise = TraceGroundBelow(place, PLATFORMS).end.y - m_pActor->origin.y;
	if (rise < step) {
		return false;
	}
	const QVec3 from = m_pActor->origin + QVec3{0, step, 0}, to = {place.x, from.y, place.z};
	const BBox upright = {{}, {0, rise - step, 0}};
	TraceResult side = FreshTraceResult(to);
	TraceRequest request{&side, &from, &to, &upright, GROUND_MASK};
	request.filter.typeMask = ET_CUSTOM;
	SweepTraceOverlap(request);
	return side.fraction < 1 && side.normal.y < STEEP;
}

// Whether a pit, the gap between two galleries, or a basin out of which he can't step lies on the straight way. The narrow gap beside a
// boat isn't one, nor is a valley with slopes that he can walk.
bool CTAIBaseBehavior::IsBeyondPit(const QVec3& place) const {
	static constexpr f32 CHINK = 800, STEEP = 1130, NEARER = 100;
	const QVec3 &here = m_pActor->origin, way = TraceGroundBelow(place, PLATFORMS).end - here, ahead = Normalized(way);
	const f32 length = VectorLength(way), step = GetStepHeight();
	const auto groundAt = [&](f32 at) { return TraceGroundBelow(here + ahead * at, PLATFORMS).end.y; };
	const auto isSideOfBasin = [&](f32 at) {
		const f32 top = groundAt(at) - step;
		return groundAt(at - NEARER) < top && groundAt(at - NEARER - CHINK) < top;
	};
	f32 ground = here.y;
	bool isWide = false, isSteep = false, isInTheAir = false;
	for (f32 before = 0, at = 0; at < length && !(isWide && isSteep); before = at) {
		at = std::min(at + CHINK, length);
		const f32 rise = groundAt(at) - ground;
		for (f32 side = at; rise > step && side > before; side -= NEARER) {
			if (isSideOfBasin(side)) {
				return true;
			}
		}
		isSteep |= std::abs(rise) > STEEP;
		ground += rise;
		const bool wasInTheAir = std::exchange(isInTheAir, IsInTheAir(here + ahead * at));
		isWide |= wasInTheAir && isInTheAir;
	}
	return isWide && isSteep;
}

// The node nearest to a marker may be behind a wall from it. The graph knows no trains: the node nearest to a seat may be on the
// ground below it. From above, others count only if they are beside the marker: from a roof he sees the hill across the street.
TNavNode* CTAIBaseBehavior::FindNodeAt(const QVec3& place, CEntity* walker) const {
	static constexpr f32 BESIDE = 5000;
	TNavNode* nearest = g_pGroundNodes->FindNodeHeap(place, walker);
	const TraceResult ground = TraceGroundAtMarker(place, walker ? 0 : u32(ET_CUSTOM));
	const TNavNode* start = m_pActor->GetFrameNode();
	if (nearest && start && !g_pGroundNodes->AreJoined(*nearest, *start)) {
		const TNavNode* ownFoot = g_pGroundNodes->FindFoot(m_pActor->origin, *start, false, m_pActor); // he may stand beside a table, too
		const bool isJoined = ownFoot && g_pGroundNodes->AreJoined(*nearest, *ownFoot);
		if (TNavNode* foot = isJoined ? nullptr : g_pGroundNodes->FindFoot(ground.end, ownFoot ? *ownFoot : *start, true)) {
			return foot;
		}
	}
	const bool isBelow = !walker && nearest && nearest->pos.y < ground.end.y;
	const bool isOnTrain = isBelow && ground.entity != NO_ENTITY;
	const bool isBelowEdge = isBelow && !isOnTrain && IsBelowEdge(ground.end, nearest->pos);
	const bool isBehind = isBelowEdge || (!walker && !isOnTrain && nearest && IsBehindWall(ground.end, *nearest, 0));
	if (m_nWayOut == NO_NODE && !isOnTrain && !isBehind) {
		return nearest;
	}
	QVec3 corner;
	TNavNode* node = g_pGroundNodes->FindWayOut(ground.end, *m_pActor, isBehind ? &corner : nullptr);
	const bool isBetter = node && (!isBelow || Distance(node->pos, place) < BESIDE) && !(isBelowEdge && IsBelowEdge(ground.end, node->pos));
	return isBetter ? node : nearest;
}

// Along a wall he would only run to and fro, because his feelers turn him before it. On slopes the ground itself is in the way, but
// a ceiling between him and a higher node means that this is on another floor, and beside a ramp or dock he would run against its side, or
// fall to a lower node.
bool CTAIBaseBehavior::BeginsBehindWall() {
	static constexpr i32 FIRST_NODES = 2;
	static constexpr f32 SAME_HEIGHT = 750;
	const bool isNew = m_dwState & AIBS_NEWPATH;
	SetState(AIBS_NEWPATH, false);
	if (!isNew || m_pPath->m_nCursor > FIRST_NODES) {
		return false;
	}
	const TNavNode& first = *m_pPath->m_ppNodes[0];
	const QVec3& here = m_pActor->origin;
	const auto isBehind = [&] {
		const f32 rise = first.pos.y - here.y;
		if (rise >= SAME_HEIGHT) {
			return NavTrace(here + KNEE, {here.x, first.pos.y, here.z}, {}, GROUND_MASK).fraction < 1 || IsLedgeBetween(here, first.pos);
		}
		const bool isOnSlope = rise < -SAME_HEIGHT;
		return IsBelowEdge(here, first.pos) ||
		       (!isOnSlope && (IsBehindWall(here, first) || IsBehindRail(*m_pActor, here + KNEE, first.pos + FROM_NODE_TO_KNEE, {})));
	};
	return first.id != m_nWayOut && isBehind() && FindWayOut();
}

// Somebody in his way has turned him aside, and now the corner of a wall is between him and the node.
bool CTAIBaseBehavior::IsHeldUpByCorner() {
	static constexpr f32 PATIENCE = 2;
	const bool isTime = m_flHeldUpFor >= PATIENCE && m_flHeldUpFor - g_fAIFrameTime < PATIENCE; // once: in a pit there is no way out
	if (!isTime || !IsBehindWall(m_pActor->origin, *m_pCurrent) || !FindWayOut()) {
		return false;
	}
	m_flHeldUpFor = 0;
	return true;
}

// A ceiling counts as a wall.
bool CTAIBaseBehavior::IsWallBefore(const QVec3& target) const {
	static constexpr f32 AT_THE_WALL = 300; // there the goal may be
	const QVec3 from = m_pActor->origin + KNEE, to = TraceGroundBelow(target, PLATFORMS).end + KNEE;
	return (1 - NavTrace(from, to, {}, GROUND_MASK).fraction) * Distance(from, to) > AT_THE_WALL;
}

bool CTAIBaseBehavior::CanLeavePath(const QVec3& target) const {
	static constexpr f32 ALMOST_ALL_THE_WAY = 0.95f; // the place may be close to a wall
	return CanWalkStraight(target, 0, ALMOST_ALL_THE_WAY) && !IsBehindRail(*m_pActor, m_pActor->origin + KNEE, target + KNEE, {}) &&
	       !IsOnLedge(target) && !IsBeyondPit(target);
}

bool CTAIBaseBehavior::CanWalkStraight(const QVec3& to, u32 types, f32 leastFraction) const {
	static constexpr f32 NARROWER = 60;
	const f32 step = to.y < m_pActor->origin.y ? 200 : GetStepHeight(); // downwards the floor itself ends the way at its edge
	BBox body = *m_pActor->GetLocalBox();
	body.min += {NARROWER, 0, NARROWER};
	body.max -= {NARROWER, step, NARROWER};
	const QVec3 up = {0, step, 0};
	const QVec3 start = m_pActor->origin + up, end = TraceGroundBelow(to, PLATFORMS | types).end + up; // a marker may be above the floor
	TraceResult way{};
	TraceRequest request{&way, &start, &end, &body, GROUND_MASK};
	request.filter.ignored = m_pActor;
	request.filter.typeMask = types;
	SweepTraceOverlap(request);
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	return (!way.startSolid && way.fraction >= leastFraction) || (enemy && way.entity == enemy->dwNumber);
}
