// When an actor searches his way again, and how he comes round a wall or past an obstacle that the navigation graph doesn't know.
#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr QVec3 KNEE = {0, 600, 0}; // above steps
static constexpr QVec3 FROM_NODE_TO_KNEE = {0, 300, 0};
static constexpr u32 PLATFORMS = ET_CUSTOM | ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC; // lifts, boats and bridges

// In a doorway he may touch the jamb on the way: his feelers lead him past it.
bool CTAIBaseBehavior::IsBehindWall(const QVec3& here, const TNavNode& node) {
	return NavTrace(here + KNEE, node.pos + FROM_NODE_TO_KNEE, {}, GROUND_MASK).fraction < 1;
}

// Whether the ground on the straight way up to the node rises by more than a step at once, as at the open side of stairs.
bool CTAIBaseBehavior::IsBelowLedge(const QVec3& here, const TNavNode& node) {
	static constexpr f32 STEP = 350, STRIDE = 250;
	const QVec3 from = here + KNEE, way = node.pos + FROM_NODE_TO_KNEE - from;
	const i32 count = way.y > STEP ? i32(VectorLength(way) / STRIDE) : 0;
	f32 ground = here.y;
	for (i32 i = 1; i <= count; i++) {
		const f32 before = std::exchange(ground, TraceGround(from + way * (f32(i) / f32(count)), {}).end.y);
		if (ground - before > STEP) {
			return true;
		}
	}
	return false;
}

bool CTAIBaseBehavior::TakeRepathRequest() {
	const bool isRequested = m_dwState & AIBS_REPATH;
	if (isRequested) {
		SetState(AIBS_REPATH | AIBS_STOPTIMER, false);
	}
	return isRequested;
}

bool CTAIBaseBehavior::TakePath(CNodePath* path, bool skipPassedNode, const QVec3& target, OneNode oneNode) {
	m_pPath = path;
	m_flPathSearchTime = g_fAITime;
	m_nJumpRun = 0;
	if (path && (path->m_nCount > 1 || oneNode == OneNode::WALK)) {
		InitializePath(skipPassedNode, target);
	} else if (oneNode == OneNode::DROP) {
		ReleasePath();
	}
	return path != nullptr;
}

bool CTAIBaseBehavior::PlanToNewGoal() {
	m_pCurrent = ChangeGoal() ? m_pActor->GetFrameNode() : nullptr;
	if (!m_pCurrent) {
		return End(ebrResultError);
	}
	return m_pCurrent == m_pMoveGoal ? End(ebrGoalReached) : FindNewPath(true) || End(ebrPathNotFound);
}

bool CTAIBaseBehavior::PlanFromHere() {
	m_pCurrent = m_pActor->GetFrameNode();
	if (m_pCurrent == m_pMoveGoal) {
		m_pCurrent = nullptr;
	}
	return !m_pCurrent || FindNewPath(true) || End(ebrPathNotFound);
}

bool CTAIBaseBehavior::PlanFromNode() {
	m_pCurrent = m_pActor->GetFrameNode();
	if (!m_pCurrent) {
		return End(ebrResultError);
	}
	return FindNewPath(true) || End(ebrPathNotFound);
}

void CTAIBaseBehavior::StartCharge() {
	static constexpr i32 BATTLE_CRY = 12;
	m_dwState = (m_dwState & ~AIBS_FACELOOKPOINT) | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	if (m_pActor->m_nMoveType != EMT_MOVE_WOUNDED) {
		m_pActor->PlayAICry(BATTLE_CRY, -1);
	}
}

bool CTAIBaseBehavior::PathNotActual(const QVec3& target) {
	static constexpr f32 LEAST_PAUSE = 0.5f; // seconds
	if (!m_pPath || !m_pCurrent) {
		return true;
	}
	if (m_pCurrent->id == m_nWayOut) {
		return IsNodeOverdue(); // from any other node he would go back
	}
	if (m_dwState & AIBS_PATHNOTACTUAL) {
		SetState(AIBS_PATHNOTACTUAL, false);
		return true;
	}
	if (TakeRepathRequest()) {
		m_pPrevious = nullptr;
		return true;
	}
	if (BeginsBehindWall() || IsNodeOverdue()) {
		return true;
	}
	// An actor who stands beside the navigation graph begins every path like this.
	if (m_pPrevious && m_pLink && g_fAITime - m_flPathSearchTime >= LEAST_PAUSE && HasGoneAstray()) {
		return true;
	}
	return HasTargetMoved(target);
}

// He can't get there, and probably nobody else can.
bool CTAIBaseBehavior::IsNodeOverdue() {
	static constexpr f32 LOCK_TIME = 10, PATIENCE = 1.5f;
	const bool isBlocked = m_flBlockedSince > 0 && g_fAITime - m_flBlockedSince > PATIENCE;
	const bool isOverdue = isBlocked || g_fAITime > m_flNodeTime;
	if (isOverdue) {
		m_flBlockedSince = 0;
		g_pGroundNodes->states[m_pCurrent->id].SetUnPassable(LOCK_TIME, NO_ENTITY);
	}
	if (isBlocked) {
		FindWayOut();
	}
	return isOverdue;
}

// The node nearest to him may be behind a wall. From there every path would lead him against that wall again.
bool CTAIBaseBehavior::FindWayOut() {
	QVec3 corner = m_pActor->origin;
	TNavNode* node = g_pGroundNodes->FindWayOut(m_pActor->origin, *m_pActor, &corner);
	if (node) {
		m_vCorner = corner;
		m_pActor->m_pNearestNode = node;
		m_pActor->m_nNearestNodeStamp = g_nAIFrame;
		m_pActor->m_vSaved = m_pActor->origin; // he remembers it until he moves
		m_nWayOut = node->id;
		m_pPrevious = nullptr;
	}
	return node;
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

// On a boat the navigation graph stays behind.
bool CTAIBaseBehavior::IsOnSamePlatform(const QVec3& place) const {
	const CEntity* platform = m_pActor->m_pShadow ? m_pActor->m_pShadow->m_nGroundEntity.Get() : nullptr;
	return platform && TraceGroundBelow(place, PLATFORMS).entity == platform->dwNumber && CanWalkStraight(place, PLATFORMS, 0.95f);
}

// Whether he would run against its side, because he is below. A slope that he can walk up isn't one.
bool CTAIBaseBehavior::IsOnLedge(const QVec3& place) const {
	static constexpr f32 STEP = 350, STEEP = 0.7f;
	const f32 rise = TraceGroundBelow(place, PLATFORMS).end.y - m_pActor->origin.y;
	if (rise < STEP) {
		return false;
	}
	const QVec3 from = m_pActor->origin + QVec3{0, STEP, 0}, to = {place.x, from.y, place.z};
	const BBox upright = {{}, {0, rise - STEP, 0}};
	TraceResult side = FreshTraceResult(to);
	TraceRequest request{&side, &from, &to, &upright, GROUND_MASK};
	request.filter.typeMask = ET_CUSTOM;
	SweepTraceOverlap(request);
	return side.fraction < 1 && side.normal.y < STEEP;
}

// Whether a pit, or the gap between two galleries, lies on the straight way. The narrow gap beside a boat isn't one, nor is a valley with
// slopes that he can walk.
bool CTAIBaseBehavior::IsBeyondPit(const QVec3& place) const {
	static constexpr f32 STEP = 600, STEEP = 850;
	static constexpr i32 WIDE = 2; // steps
	const QVec3 &here = m_pActor->origin, way = TraceGroundBelow(place, PLATFORMS).end - here;
	const i32 count = i32(VectorLength(way) / STEP);
	f32 ground = here.y;
	i32 inTheAir = 0;
	bool isWide = false, isSteep = false;
	for (i32 i = 1; i <= count && !(isWide && isSteep); i++) {
		const QVec3 point = here + way * (f32(i) / f32(count));
		const f32 below = TraceGroundBelow(point, PLATFORMS).end.y;
		isSteep |= std::abs(below - ground) > STEEP;
		ground = below;
		inTheAir = IsInTheAir(point) ? inTheAir + 1 : 0;
		isWide |= inTheAir == WIDE;
	}
	return isWide && isSteep;
}

// The node nearest to his goal may be behind a wall from that, too. The graph knows no trains: the node nearest to a seat may be on the
// ground below it.
TNavNode* CTAIBaseBehavior::FindNodeAt(const QVec3& place, CEntity* walker) const {
	static constexpr f32 BESIDE = 5000;
	TNavNode* nearest = g_pGroundNodes->FindNodeHeap(place, walker);
	const TraceResult ground = TraceGroundBelow(place, walker ? 0 : u32(ET_CUSTOM));
	const bool isBelow = ground.entity != NO_ENTITY && nearest && nearest->pos.y < ground.end.y;
	if (m_nWayOut == NO_NODE && !isBelow) {
		return nearest;
	}
	TNavNode* node = g_pGroundNodes->FindWayOut(ground.end, *m_pActor, nullptr);
	return node && (!isBelow || Distance(node->pos, place) < BESIDE) ? node : nearest;
}

// Along a wall he would only run to and fro, because his feelers turn him before it. On slopes the ground itself is in the way, but
// a ceiling between him and a higher node means that this is on another floor.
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
		if (std::fabs(first.pos.y - here.y) < SAME_HEIGHT) {
			return IsBehindWall(here, first);
		}
		return first.pos.y > here.y && NavTrace(here + KNEE, {here.x, first.pos.y, here.z}, {}, GROUND_MASK).fraction < 1;
	};
	return first.id != m_nWayOut && isBehind() && FindWayOut();
}

bool CTAIBaseBehavior::GoRound() {
	if ((m_dwState & AIBS_WENTROUND) || !FindWayOut() || !ChangeGoal() || m_pActor->GetFrameNode() == m_pMoveGoal) {
		return false;
	}
	SetState(AIBS_WENTROUND, true);
	StopPointApproach();
	m_pCurrent = m_pActor->GetFrameNode();
	return FindNewPath(true);
}

// A ceiling counts as a wall.
bool CTAIBaseBehavior::IsWallBefore(const QVec3& target) const {
	static constexpr f32 AT_THE_WALL = 300; // there the goal may be
	const QVec3 from = m_pActor->origin + KNEE, to = TraceGroundBelow(target, PLATFORMS).end + KNEE;
	return (1 - NavTrace(from, to, {}, GROUND_MASK).fraction) * Distance(from, to) > AT_THE_WALL;
}

// He and his goal can be nearest to the same node, and yet on two sides of a wall.
bool CTAIBaseBehavior::GoRoundWallBefore(const QVec3& target) {
	return IsWallBefore(target) && GoRound();
}

// Whether something stops his steps, such as a wall or an open door.
bool CTAIBaseBehavior::IsBlocked() const {
	static constexpr f32 SLOW = 0.2f; // of his pace
	return LevelDistance(m_pActor->origin, m_pActor->m_vFrameStartOrigin) < SLOW * GetGaitSpeed() * g_fAIFrameTime;
}

// Two who push each other move a little to and fro.
bool CTAIBaseBehavior::IsHeldUp() {
	static constexpr f32 STEP = 300, PATIENCE = 5;
	if (LevelDistance(m_pActor->origin, m_vLastPlace) > STEP) {
		m_vLastPlace = m_pActor->origin;
		m_flHeldUpFor = 0;
	}
	m_flHeldUpFor += g_fAIFrameTime;
	return m_flHeldUpFor > PATIENCE;
}

// Whether a crate or the like stands right before him, or around him. Parts of a whole construction are like walls, and so are
// things that block the graph.
bool CTAIBaseBehavior::MeetsFurniture() const {
	static constexpr f32 STEP = 400, WIDER = 150; // his capsule is wider than his box
	const QVec3 &start = m_pActor->origin, end = start + Normalized(m_pCurrent->pos - start) * STEP;
	const BBox body = {m_pActor->localBox.min - QVec3{WIDER, 0, WIDER}, m_pActor->localBox.max + QVec3{WIDER, 0, WIDER}};
	TraceResult hit = FreshTraceResult(end);
	TraceRequest request{&hit, &start, &end, &body};
	request.filter.typeMask = ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC;
	NavTraceBox(request);
	CPhysic* thing = IsTraceHit(hit) ? CPhysic::From(g_pEM->GetEntityAt(hit.entity)) : nullptr;
	return thing && thing->IsDetached() && !(thing->m_dwPhysicFlags & EPHF_FACTOCCUPYNODE);
}

// Before a closed door, or something else that the graph doesn't know, he stands, and tries again every five seconds. But he
// doesn't wait for ever behind a crate that he has wedged on narrow stairs: he walks through it.
bool CTAIBaseBehavior::RestsBeforeObstacle() {
	static constexpr f32 TRY = 1, PERIOD = 5;
	const bool isHeldUp = IsHeldUp();
	SetState(AIBS_SQUEEZES, m_pActor->m_pShadow && (isHeldUp || (m_dwState & AIBS_SQUEEZES)) && MeetsFurniture());
	if (m_dwState & AIBS_SQUEEZES) {
		m_pActor->m_pShadow->m_dwState |= SHS_SQUEEZES;
		return false;
	}
	return isHeldUp && std::fmod(m_flHeldUpFor, PERIOD) > TRY;
}

void CTAIBaseBehavior::NoteProgress(bool walks) {
	const bool isBlocked = walks && !m_pActor->IsChangingMoveAnimation() && IsBlocked();
	m_flBlockedSince = !isBlocked ? 0 : m_flBlockedSince > 0 ? m_flBlockedSince : g_fAITime;
}

bool CTAIBaseBehavior::HasTargetMoved(const QVec3& target) {
	static constexpr f32 PATIENCE = 3, LONGEST_MOVE = 10000;
	const f32 left = m_pPath->m_fTotalLength - m_pPath->m_fTravelled;
	if (!(m_dwState & AIBS_CHECKTARGETMOVE) || g_fAITime - m_flPathSearchTime < PATIENCE ||
	    Distance(target, m_vPathTarget) <= std::clamp(left / 2, 0.0f, LONGEST_MOVE)) {
		return false;
	}
	m_pPrevious = nullptr;
	return true;
}

// Farther from one of its ends than it is long. Only long links are watched.
bool CTAIBaseBehavior::IsBeyondLink() const {
	const QVec3& origin = m_pActor->origin;
	const f32 length = Distance(m_pCurrent->pos, m_pPrevious->pos);
	return ((m_dwState & AIBS_CHECKDISTTOPRVNODE) && length < Distance(origin, m_pPrevious->pos)) ||
	       ((m_dwState & AIBS_CHECKDISTTOCURNODE) && length < Distance(origin, m_pCurrent->pos));
}

// Too far beside the link, beyond its ends, or on another level: under a wide bridge he is still beside its links.
bool CTAIBaseBehavior::HasGoneAstray() {
	static constexpr f32 TOO_WIDE = 3, TOO_FAR = 1.2f, LEVEL = 1500;
	const QVec3& origin = m_pActor->origin;
	m_flLinkDistance = PointSegmentDistance(origin, m_pPrevious->pos, m_pCurrent->pos);
	const auto [low, high] = std::minmax(m_pPrevious->pos.y, m_pCurrent->pos.y);
	if (low - origin.y > LEVEL || origin.y - high > LEVEL ||
	    (!(m_pLink->flags & NLF_COOL) && m_flLinkDistance > TOO_WIDE * m_pLink->passableWidth)) {
		m_pPrevious = nullptr;
		return true;
	}
	const QVec3 way = m_pCurrent->pos - m_pPrevious->pos, walked = origin - m_pPrevious->pos;
	const f32 fromPrevious = VectorLength(walked);
	if (IsBeyondLink()) {
		return true;
	}
	if (Dot(way, walked) < 0) {
		if (fromPrevious > TOO_FAR * m_flPrevNodeDistance && fromPrevious > TOO_FAR * m_pPrevious->radius) {
			return true;
		}
		m_flPrevNodeDistance = fromPrevious;
	}
	return false;
}

bool CTAIBaseBehavior::CheckStuckTimeout() {
	if (m_pCurrent) {
		m_flNoNodeSince = -1;
		return true;
	}
	if (m_flNoNodeSince <= 0) {
		m_flNoNodeSince = g_fAITime;
	}
	return g_fAITime - m_flNoNodeSince <= 6.5f + 3 * RandomShare() || End(ebrResultError);
}

bool CTAIBaseBehavior::WalkOn() {
	return ((!m_pCurrent || MoveAlongPath(true)) && CheckStuckTimeout()) || End(ebrResultError);
}

bool CTAIBaseBehavior::WalkAndShoot() {
	if (!WalkOn()) {
		return false;
	}
	UpdateAttack(2);
	return true;
}

// An actor who has stood still for the time of a full turn plans again. But not while he lets somebody go first: behind a doorway the
// way round him might lead round the house.
void CTAIBaseBehavior::UpdateStopTimeout(bool stopped) {
	const bool letsPass = stopped && (m_dwState & AIBS_OCCUPIEDWAIT);
	if (letsPass) {
		m_flNodeTime += g_fAIFrameTime;
	}
	if (m_dwState & AIBS_REPATH) {
		return;
	}
	if (!stopped || letsPass) {
		SetState(AIBS_STOPTIMER, false);
	} else if (!(m_dwState & AIBS_STOPTIMER)) {
		static constexpr f32 LEAST = 0.1f;
		if (m_flFullTurnTime < LEAST) {
			m_flFullTurnTime = std::max(GetFullTurnTime(), LEAST);
		}
		SetState(AIBS_STOPTIMER, true);
		m_flStopDeadline = g_fAITime + m_flFullTurnTime;
	} else if (m_flStopDeadline < g_fAITime) {
		SetState(AIBS_REPATH, true);
		SetState(AIBS_STOPTIMER, false);
	}
}

// A runner who only turns keeps his gait, but nobody may run on the spot in front of a door or behind a climber.
bool CTAIBaseBehavior::HasWaitedLong(bool stopped) {
	static constexpr f32 SHORT = 0.3f;
	if (!stopped || NeedStopForAngle()) {
		m_flWaitsSince = 0;
	} else if (m_flWaitsSince <= 0) {
		m_flWaitsSince = g_fAITime;
	}
	return m_flWaitsSince > 0 && g_fAITime - m_flWaitsSince > SHORT;
}

f32 CTAIBaseBehavior::GetFullTurnTime() const {
	static constexpr f32 WITHOUT_SPEED = 1.5f;
	return m_pActor->m_LegsYaw.speed > 0 ? 360 / m_pActor->m_LegsYaw.speed : WITHOUT_SPEED;
}
