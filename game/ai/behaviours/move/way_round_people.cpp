#include "game/ai/behaviours/move/way_round_people.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/move/way_round_vehicle.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_records.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr f32 STANDS = 500; // and isn't only passing by, if he is slower

// Who stood in a scene when he fell asleep, unseen, keeps his place: he goes on there when a player comes. Whom a script has taken away
// doesn't.
static bool SleepsInScene(const CActor& actor) {
	const bool isTakenAway = (actor.m_dwActorSettings & AIAP_MANUALWAKEUP) || !(actor.dwRenderFlags & ERF_DRAWN);
	return actor.m_nAIIndex == -1 && !isTakenAway && IsInScene(actor) && VectorLength(actor.m_vVelocity) < STANDS;
}

// Calls the function for all others on the same floor, except whom he carries.
template <class Function>
static void ForOthers(const CActor& actor, Function function) {
	static constexpr f32 HIGH = 1000;
	if (!g_pAIManager) {
		return;
	}
	const auto tellOf = [&](CMonster& other) {
		const bool isCarried = other.m_Link.Get() == &actor;
		if (&other != &actor && !isCarried && !other.IsDying() && std::abs(other.origin.y - actor.origin.y) < HIGH) {
			function(other);
		}
	};
	for (i32 slot : g_pAIManager->m_Monsters) {
		CMonster& other = *g_pAIManager->m_Monsters[slot];
		if ((other.m_dwType & (ET_ACTOR | ET_PLAYER)) && !(other.dwFlags & EF_HIDDEN)) {
			tellOf(other);
		}
	}
	for (CEntity* entity = g_pEM->m_pTypeHead[LowestSetBit(ET_ACTOR)]; entity; entity = entity->m_pTypeNext) {
		if (CActor& other = static_cast<CActor&>(*entity); SleepsInScene(other)) {
			tellOf(other);
		}
	}
}

const QVec3& GetFrameStart(const CMonster& other) {
	const bool hasStepped = other.m_dwType == ET_ACTOR && other.m_dwLastUpdate == GetGameTime();
	return hasStepped ? static_cast<const CActor&>(other).m_vFrameStartOrigin : other.origin;
}

// Without the share of the deck or lift that carries him.
static QVec3 GetOwnVelocity(const CMonster& who) {
	return who.m_pShadow ? who.m_vVelocity - who.m_pShadow->m_vLiftSpeed : who.m_vVelocity;
}

// Of two who are abreast it is always the same one, or they would take turns and stay together.
bool MustFallBehind(const CActor& actor, const QVec3& way) {
	static constexpr f32 INSIDE = 500, ABREAST = 250, WALKS = 500, SAME_PACE = 0.7f;
	const QVec3 ahead = Normalized(Horizontal(way));
	const f32 pace = std::max(SAME_PACE * actor.m_flVelocity, WALKS);
	const QVec3& start = GetFrameStart(actor);
	bool isBehind = false;
	ForOthers(actor, [&](const CMonster& other) {
		const QVec3 apart = GetFrameStart(other) - start;
		const f32 lead = Dot(apart, ahead) + (other.dwNumber < actor.dwNumber ? ABREAST : -ABREAST);
		isBehind |= lead > 0 && std::hypot(apart.x, apart.z) < INSIDE && Dot(GetOwnVelocity(other), ahead) > pace;
	});
	return isBehind;
}

i32 CountPeopleOn(const CNodePath& path, const CActor& actor) {
	static constexpr f32 CLOSE = 600;
	static constexpr QVec3 ABOVE_GROUND = {0, NODE_HEIGHT, 0}; // there lie the links
	i32 count = 0;
	ForOthers(actor, [&](const CMonster& other) {
		const QVec3 place = other.origin + ABOVE_GROUND;
		bool isOnPath = false;
		for (i32 i = 1; i < path.m_nCount && !isOnPath; i++) {
			isOnPath = PointSegmentDistance(place, path.m_ppNodes[i - 1]->pos, path.m_ppNodes[i]->pos) < CLOSE;
		}
		count += isOnPath && VectorLength(other.m_vVelocity) < STANDS;
	});
	return count;
}

// Whether a body of that half width comes from one place to the other and touches nothing higher than a step.
static bool HasRoom(const QVec3& start, const QVec3& end, f32 width) {
	const BBox body = {{-width, 450, -width}, {width, 1000, width}};
	TraceResult way = FreshTraceResult(end);
	TraceRequest request{&way, &start, &end, &body, GROUND_MASK};
	request.filter.typeMask = ET_CUSTOM | ET_TECHNICS | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC;
	SweepTraceOverlap(request);
	return !IsTraceHit(way);
}

bool CanStepFrom(const QVec3& start, const QVec3& place) {
	static constexpr f32 WIDTH = 300;
	return HasRoom(start, place, WIDTH) && !IsInTheAir(place);
}

QVec3 FindStepRoundPeople(CActor& actor, const QVec3& place) {
	static constexpr f32 AHEAD = 1500, WIDTH = 600, AT_PLACE = 500; // WIDTH: half of the way that he needs
	static constexpr f32 BESIDE = 800, BETWEEN = 600, BEYOND = 200, MIDDLE = 200;
	const QVec3 way = Horizontal(place - actor.origin), ahead = Normalized(way), right = {-ahead.z, 0, ahead.x};
	f32 nearest = AHEAD, side = 0;
	ForOthers(actor, [&](const CMonster& other) {
		const QVec3 toOther = other.origin - actor.origin;
		const f32 distance = Dot(toOther, ahead), aside = Dot(toOther, right), pace = Dot(other.m_vVelocity, ahead);
		const bool isAtPlace = distance > VectorLength(way) - AT_PLACE;
		if (distance > 0 && distance < nearest && std::abs(aside) < WIDTH && (pace < -STANDS || !isAtPlace) && pace < STANDS) {
			nearest = distance;
			side = aside;
		}
	});
	const f32 better = side > MIDDLE ? -1 : 1;
	for (const f32 beside : {BESIDE, -BESIDE, BETWEEN, -BETWEEN}) {
		const QVec3 step = actor.origin + ahead * (nearest + BEYOND) + right * (side + better * beside);
		if (nearest < AHEAD && !actor.AIR_IsPlaceTaken(step) && CanStepFrom(actor.origin, step)) {
			return step;
		}
	}
	return place;
}

// He pushes them ahead of him. Whom a wall holds up he walks into, and pushes him aside from the place itself.
bool PushAwayFrom(const CTAIBaseBehavior& walker, const QVec3& place) {
	static constexpr f32 BESIDE = 1300, AT_PLACE = 400, THERE = 100;
	static constexpr f32 INSIDE = 600, YIELDS = 100, PATIENCE = 1;
	CActor& actor = *walker.m_pActor;
	const f32 way = LevelDistance(actor.origin, place);
	if (way > BESIDE) {
		return false;
	}
	if (walker.m_flHeldUpFor > PATIENCE) {
		actor.ClearDelay3();
		return false;
	}
	bool isPushing = false;
	ForOthers(actor, [&](CMonster& other) {
		const bool isHeld = LevelDistance(actor.origin, other.origin) < INSIDE && VectorLength(other.m_vVelocity) < YIELDS;
		if (!other.IsMoving() && LevelDistance(other.origin, place) < AT_PLACE && (way < THERE || !isHeld)) {
			isPushing |= actor.SeparateFrom(other);
		}
	});
	return isPushing;
}

// As in a queue in which all move up at once. He may not have taken his first step yet.
static bool IsLeaving(CMonster& other, const QVec3& place) {
	const auto* actor = other.m_dwType == ET_ACTOR ? static_cast<const CActor*>(&other) : nullptr;
	return actor && other.IsMoving() && Dot(actor->m_vObstaclePoint, place - other.origin) <= 0;
}

static bool IsNearer(const CActor& actor, const CMonster& other, const QVec3& place) {
	static constexpr f32 MORE = 1.5f;
	// Some of the others have made their step of this frame already. Of two who are equally near, each would be nearer when he asks.
	const f32 step = other.dwNumber < actor.dwNumber ? VectorLength(actor.m_vVelocity) * g_fAIFrameTime * MORE : 0;
	return LevelDistance(other.origin, place) < LevelDistance(actor.origin, place) + step;
}

// Whether somebody stands there, or will be there before him. Companions agree on their places.
static bool IsTakenBefore(const CActor& actor, const QVec3& place, f32 room) {
	bool isTaken = false;
	ForOthers(actor, [&](CMonster& other) {
		const bool isFirst = IsNearer(actor, other, place) || VectorLength(other.m_vVelocity) < STANDS;
		isTaken |= LevelDistance(other.origin, place) < room && isFirst && !IsLeaving(other, place) && !CActor::ComesAlong(actor, other);
	});
	return isTaken;
}

// Closer to a corner he would walk on the spot.
static bool IsAtWall(const QVec3& place) {
	static constexpr f32 WIDTH = 400;
	return !HasRoom(place, place, WIDTH);
}

static bool IsInWall(const QVec3& place) {
	static constexpr f32 WIDTH = 50;
	return !HasRoom(place, place, WIDTH);
}

bool HasRunAgainstWall(const CTAIBaseBehavior& walker, const QVec3& place) {
	static constexpr f32 PATIENCE = 1, BESIDE = 600, BEFORE = 1200;
	const QVec3& here = walker.m_pActor->origin;
	const QVec3 goal = {place.x, here.y, place.z};
	const f32 way = LevelDistance(here, place);
	return walker.m_flHeldUpFor > PATIENCE && ((way < BESIDE && IsAtWall(goal)) || (way < BEFORE && IsInWall(goal)));
}

// Whether he comes there in a few steps, and before others.
static bool CanTake(const CActor& actor, const QVec3& place, const QVec3& start) {
	static constexpr f32 ROOM = 550;
	return !IsTakenBefore(actor, place, ROOM) && CanStepFrom(start, place);
}

bool CanStandAt(const CActor& actor, const QVec3& place, const QVec3& start) {
	return CanTake(actor, place, start) && !IsAtWall(place);
}

static bool IsSentTo(const CActor& actor, const QVec3& place) {
	static constexpr f32 SAME = 50;
	return actor.m_pShadow && LevelDistance(actor.m_pShadow->m_vTarget, place) < SAME;
}

QVec3 FindFreePlace(CActor& actor, const QVec3& place, f32 inside) {
	static constexpr i32 RINGS = 2, PLACES = 8;
	static constexpr f32 BESIDE = 850, TURN = 360.0f / PLACES;
	static constexpr f32 AT_WALL = 5000; // in a trench there may be no other place
	static constexpr f32 BETTER = 300;   // otherwise he would step to and fro between two that are equally near
	if (!IsTakenBefore(actor, place, inside)) {
		return place;
	}
	const QVec3 centre = {place.x, actor.origin.y, place.z}, out = actor.origin - centre;
	QVec3 best = centre + Normalized(out) * std::min(VectorLength(out), BESIDE);
	f32 shortest = FLT_MAX;
	for (i32 ring = 1; ring <= RINGS && shortest > AT_WALL; ring++) {
		for (i32 i = 0; i < PLACES; i++) {
			const QVec3 free = centre + AngleForward({0, TURN * f32(i), 0}) * (BESIDE * f32(ring));
			const f32 way = LevelDistance(actor.origin, free) + (IsAtWall(free) ? AT_WALL : 0) - (IsSentTo(actor, free) ? BETTER : 0);
			if (way < shortest && CanTake(actor, free, actor.origin)) {
				shortest = way;
				best = free;
			}
		}
	}
	return best;
}

QVec3 FindExactPlace(const CTAIBaseBehavior& walker, const QVec3& place) {
	static constexpr f32 INSIDE = 420, STEP = 1000; // INSIDE: figures of one scene may touch, each at a marker of its own
	CActor& actor = *walker.m_pActor;
	const bool isClose = LevelDistance(actor.origin, place) < STEP; // before, the other one may only pass by
	bool isKept = false;
	ForOthers(actor, [&](CMonster& other) {
		const bool comesFirst = isClose && other.IsMoving() && IsNearer(actor, other, place) && !IsLeaving(other, place);
		isKept |= LevelDistance(other.origin, place) < INSIDE && (IsInScene(other) || comesFirst);
	});
	return isKept ? FindFreePlace(actor, place, INSIDE) : place;
}

bool WaitsForTurn(const CTAIBaseBehavior& walker) {
	static constexpr f32 PATIENCE = 4, IN_A_FIGHT = 1;
	return walker.m_flHeldUpFor <= (walker.m_pActor->HasEnemy() ? IN_A_FIGHT : PATIENCE);
}

bool IsBeforeOthers(const CTAIBaseBehavior& walker, const QVec3& place) {
	static constexpr f32 NEAR = 2500;
	const CActor& actor = *walker.m_pActor;
	return LevelDistance(actor.origin, place) < NEAR && actor.AIR_IsPlaceTaken(place) && walker.CanLeavePath(place);
}

QVec3 PassOthers(CTAIBaseBehavior& walker, const QVec3& place) {
	CActor& actor = *walker.m_pActor;
	walker.m_dwState |= AIBS_DONTCHECKOBSTACLE;
	actor.ClearDelay3();
	const QVec3 corner = FindStepRoundVehicle(actor.origin, place);
	return corner == place ? FindStepRoundPeople(actor, place) : corner;
}
