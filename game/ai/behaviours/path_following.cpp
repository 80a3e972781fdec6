// How an actor walks along a path: from node to node, within the time for each, with everything that can stop him on the way.
#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/game_cvars.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/objects/doors/door.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/monster_shadow.h"

static bool IsCool(const TNavLink& link) {
	return link.flags & NLF_COOL;
}

static constexpr i32 WENT_ROUND = -2;

static CDoor* GetDoor(CEntity* entity) {
	return entity && IsDoorEntity(*entity) ? static_cast<CDoor*>(entity) : nullptr;
}

// --- From node to node

// The one after that to which he goes.
static const TNavNode* GetNextNode(const CNodePath* path) {
	return path && path->m_nCursor < path->m_nCount ? path->m_ppNodes[path->m_nCursor] : nullptr;
}

// Whether uneven ground follows on the node. The link was tested along its line only, so he must not cut the corner.
bool CTAIBaseBehavior::LeadsToSteps(const TNavNode& node) const {
	const TNavNode* next = GetNextNode(m_pPath);
	const TNavLink* link = next ? node.FindLink(next->id) : nullptr;
	return link && (link->flags & NLF_DIFF);
}

static constexpr QVec3 KNEE = {0, 600, 0}; // above steps

// In a doorway he may touch the jamb on the way: his feelers lead him past it.
static bool IsBehindWall(const QVec3& here, const TNavNode& node) {
	static constexpr QVec3 FROM_NODE_TO_KNEE = {0, 300, 0};
	return NavTrace(here + KNEE, node.pos + FROM_NODE_TO_KNEE, {}, GROUND_MASK).fraction < 1;
}

// Beside a doorway he may be nearest to the node in it already, while the way on from there is still behind the wall.
bool CTAIBaseBehavior::LeadsRoundCorner(const TNavNode& node) const {
	const TNavNode* next = GetNextNode(m_pPath);
	const TNavLink* link = next ? node.FindLink(next->id) : nullptr;
	const QVec3& here = m_pActor->origin;
	return link && !(link->flags & NLF_CLIMB) && !IsBehindWall(here, node) && IsBehindWall(here, *next);
}

bool CTAIBaseBehavior::IsNodeReached(const TNavNode& node) {
	static constexpr f32 ON_THE_NODE = 50;
	const QVec3& origin = m_pActor->origin;
	const QVec3& before = m_pActor->m_vFrameStartOrigin;
	if (node.id == m_nWayOut) {
		if (LevelDistance(origin, node.pos) > f32(node.radius) || LeadsRoundCorner(node)) {
			return false;
		}
		m_nWayOut = WENT_ROUND;
		return true;
	}
	const bool isThere = m_pActor->GetFrameNode() == &node;
	if (node.flags & NNF_EXACT) {
		// A runner would pass it with his next step.
		const auto onMap = [](const QVec3& point) { return QVec3{point.x, 0, point.z}; };
		return isThere && PointSegmentDistance(onMap(node.pos), onMap(before), onMap(origin)) < ON_THE_NODE;
	}
	const BBox& box = *m_pActor->GetWorldBox();
	const auto isInside = [&box](const QVec3& point) {
		return point.x > box.min.x && point.x < box.max.x && point.y > box.min.y && point.y < box.max.y && point.z > box.min.z &&
		       point.z < box.max.z;
	};
	const bool isTracked = &node == m_pTrackedNode;
	const QVec3& target = m_vTargetPoint;
	if (isInside(node.pos) ||
	    (isTracked && target.x >= box.min.x && target.x <= box.max.x && target.z >= box.min.z && target.z <= box.max.z) ||
	    (isThere && !LeadsToSteps(node) && !LeadsRoundCorner(node))) {
		return true;
	}
	if (origin == before) {
		return false;
	}
	// Whether he has passed the point in this frame, as seen along the way to it.
	const auto isPassed = [&](const QVec3& point) {
		const QVec3 way = Normalized(point - m_pPrevious->pos);
		return Dot(point - before, way) * Dot(point - origin, way) <= 0;
	};
	return !m_pPrevious || isPassed(node.pos) || (isTracked && isPassed(target));
}

bool CTAIBaseBehavior::PassNode() {
	const bool isReached = m_pCurrent && IsNodeReached(*m_pCurrent);
	if (isReached) {
		ApplyPathStep();
	}
	return isReached;
}

void CTAIBaseBehavior::ApplyPathStep() {
	m_pPrevious = m_pCurrent;
	m_pCurrent = m_pPath ? m_pPath->Advance() : nullptr;
	if (m_pPath) {
		m_pPath->StraightAheadLength(m_pActor->origin);
	}
	m_pLink = nullptr;
	m_flLinkDistance = -1;
	SetState(AIBS_CLIMBLINK, false);
	if (m_pPrevious && m_pCurrent) {
		m_pLink = m_pPrevious->FindLink(m_pCurrent->id);
		if (!m_pLink) {
			m_pCurrent = nullptr; // the path is broken
			return;
		}
		EnterLink();
	} else {
		SetState(AIBS_DONTCHECKOBSTACLE | AIBS_CHECKDISTTOPRVNODE | AIBS_CHECKDISTTOCURNODE, false);
	}
	m_flNodeTime = 0;
	if (m_pCurrent) {
		UpdateNodeTime();
	}
}

void CTAIBaseBehavior::EnterLink() {
	static constexpr f32 LONG_LINK = 1000; // and more: watched for going astray
	static constexpr f32 STEEP = 30;
	const QVec3& origin = m_pActor->origin;
	const QVec3 way = m_pCurrent->pos - m_pPrevious->pos;
	const f32 length = VectorLength(way);
	m_flPrevNodeDistance = Distance(origin, m_pPrevious->pos);
	SetState(AIBS_CHECKDISTTOPRVNODE, LONG_LINK + m_flPrevNodeDistance <= length);
	SetState(AIBS_CHECKDISTTOCURNODE, LONG_LINK + Distance(origin, m_pCurrent->pos) <= length);
	SetState(AIBS_DONTCHECKOBSTACLE, VectorPitch(way) > STEEP);
	MarkClimbLink();
}

// The link that he is on, or the next one.
void CTAIBaseBehavior::MarkClimbLink() {
	const TNavNode* next = GetNextNode(m_pPath);
	const auto mark = [this](const TNavNode& from, const TNavNode& to) {
		m_nClimbFrom = from.id;
		m_nClimbTo = to.id;
		SetState(AIBS_CLIMBLINK, true);
	};
	if (!m_pPrevious || !m_pCurrent) {
		return;
	}
	if (m_pLink && (m_pLink->flags & NLF_CLIMB)) {
		mark(*m_pPrevious, *m_pCurrent);
	} else if (const TNavLink* link = next ? m_pPrevious->FindLink(m_pCurrent->id) : nullptr; link && (link->flags & NLF_CLIMB)) {
		mark(*m_pCurrent, *next);
	}
}

// He gets three times as long when he comes from the wrong side.
void CTAIBaseBehavior::UpdateNodeTime() {
	static constexpr f32 SLOW = 0.01f, USUAL_SPEED = 1000;
	if (!m_pCurrent) {
		return;
	}
	const QVec3 way = m_pCurrent->pos - m_pActor->origin;
	const bool isMoving = m_pActor->m_dwActorControl & AICS_MOVE, hasSpeed = isMoving && m_pActor->m_flVelocity >= SLOW;
	const f32 speed = hasSpeed ? m_pActor->m_flVelocity : USUAL_SPEED;
	m_pTimedNode = m_pCurrent;
	const f32 cosine = CosineBetween(isMoving ? m_pActor->m_vVelocity : m_pActor->m_vForward, way);
	m_flNodeTime = g_fAITime + (3 - cosine) * VectorLength(way) / speed;
}

bool CTAIBaseBehavior::SkipPassedNode() {
	static constexpr f32 SAME_WAY = 0.86f;
	if (!m_pPath || !m_pCurrent || m_pPath->m_nCursor == 0 || m_pPath->m_nCursor >= m_pPath->m_nCount) {
		return false;
	}
	const QVec3& origin = m_pActor->origin;
	const TNavNode& next = *m_pPath->m_ppNodes[m_pPath->m_nCursor];
	const bool isPassed = m_pActor->GetFrameNode() == m_pCurrent || CosineBetween(m_pCurrent->pos - origin, next.pos - origin) < SAME_WAY;
	if (!isPassed || LeadsRoundCorner(*m_pCurrent)) {
		return false;
	}
	ApplyPathStep();
	return true;
}

// When he can also go straight to the second node, the first one may lie in the other direction.
void CTAIBaseBehavior::ShortenWayOut() {
	const bool isFirst = m_pCurrent && m_pCurrent->id == m_nWayOut && m_pCurrent->id != m_nClimbFrom && !PathFinished();
	if (isFirst && g_pGroundNodes->IsInStraightReach(*m_pActor, *m_pPath->m_ppNodes[m_pPath->m_nCursor])) {
		ApplyPathStep();
		m_pPrevious = nullptr;
		m_nWayOut = m_pCurrent ? m_pCurrent->id : WENT_ROUND;
		m_vCorner = m_pActor->origin;
	}
}

void CTAIBaseBehavior::InitializePath(bool skipPassedNode, const QVec3& target) {
	m_pCurrent = m_pPath->Advance();
	if (m_nWayOut != WENT_ROUND && (!m_pCurrent || m_pCurrent->id != m_nWayOut)) {
		m_nWayOut = NO_NODE;
	}
	m_pTrackedNode = nullptr;
	m_vTargetPoint = m_pCurrent ? m_pCurrent->pos : m_pActor->origin;
	SetState(AIBS_CLIMBLINK, false);
	MarkClimbLink();
	const i32 climbTo = m_dwState & AIBS_CLIMBLINK ? m_nClimbTo : -1;
	const bool maySkip = skipPassedNode && m_pCurrent && m_pCurrent->id != m_nClimbFrom && m_pCurrent->id != m_nWayOut;
	if (!maySkip || !SkipPassedNode()) {
		ShortenWayOut();
		UpdateNodeTime();
	}
	SetState(AIBS_NEWPATH, true);
	m_pPath->StraightAheadLength(m_pActor->origin);
	m_flPathSearchTime = g_fAITime;
	m_nJumpRun = 0;
	if (m_dwState & AIBS_CHECKTARGETMOVE) {
		m_vPathTarget = target;
	}
	if (climbTo != -1) {
		SetState(AIBS_CLIMBLINK, true);
		m_nClimbTo = climbTo;
	}
}

bool CTAIBaseBehavior::PathFinished() const {
	return m_pPath && m_pPath->m_nCursor == m_pPath->m_nCount;
}

// --- When the way must be searched again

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

// A marker may stand at eye level.
static QVec3 GetGroundBelow(const QVec3& place) {
	const TraceResult ground = TraceGround(place, {});
	return ground.startSolid ? place : ground.end;
}

// The node nearest to his goal may be behind a wall from that, too.
TNavNode* CTAIBaseBehavior::FindNodeAt(const QVec3& place, CEntity* walker) const {
	TNavNode* node = m_nWayOut == NO_NODE ? nullptr : g_pGroundNodes->FindWayOut(GetGroundBelow(place), *m_pActor, nullptr);
	return node ? node : g_pGroundNodes->FindNodeHeap(place, walker);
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

// He and his goal can be nearest to the same node, and yet on two sides of a wall or on two floors.
bool CTAIBaseBehavior::GoRoundWallBefore(const QVec3& target) {
	static constexpr f32 AT_THE_WALL = 300; // there the goal may be
	const QVec3 from = m_pActor->origin + KNEE, to = GetGroundBelow(target) + KNEE;
	return (1 - NavTrace(from, to, {}, GROUND_MASK).fraction) * Distance(from, to) > AT_THE_WALL && GoRound();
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

// Too far beside the link, beyond its ends, or fallen from it: under a wide bridge he is still beside its links.
bool CTAIBaseBehavior::HasGoneAstray() {
	static constexpr f32 TOO_WIDE = 3, TOO_FAR = 1.2f, TOO_LOW = 1500;
	const QVec3& origin = m_pActor->origin;
	m_flLinkDistance = PointSegmentDistance(origin, m_pPrevious->pos, m_pCurrent->pos);
	const bool isBelow = std::min(m_pPrevious->pos.y, m_pCurrent->pos.y) - origin.y > TOO_LOW;
	if (isBelow || (!IsCool(*m_pLink) && m_flLinkDistance > TOO_WIDE * m_pLink->passableWidth)) {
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

// An actor who has stood still for the time of a full turn plans again.
void CTAIBaseBehavior::UpdateStopTimeout(bool stopped) {
	if (m_dwState & AIBS_REPATH) {
		return;
	}
	if (!stopped) {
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

// --- A step along the path

// Keeps him on the link. If he is beside it, as at the beginning of his way, he moves over to it while he walks. For this,
// the line on which he is held is close enough to draw him sideways at half his speed, and not at all while he stands. When
// the link ends before he could get there, or when he has passed its end, he walks straight to the end.
static void HoldOnLink(CActor& actor, const QVec3& from, const QVec3& to) {
	static constexpr f32 PULL = 0.05f, SIDEWARDS = 0.5f; // seconds of his way, and the share of it that they bring him aside
	const auto onMap = [](const QVec3& way) { return QVec3{way.x, 0, way.z}; };
	const QVec3 along = Normalized(onMap(to - from)), way = onMap(actor.origin - from);
	const QVec3 aside = way - along * Dot(way, along);
	const f32 distance = VectorLength(aside), pull = PULL * actor.m_flVelocity * actor.m_fSpeedFactor;
	const f32 left = Dot(to - actor.origin, along);
	if (left < 0 || (distance > pull && SIDEWARDS * left < distance)) {
		actor.AIC_SetMoveSegment({to.x, actor.origin.y, to.z}, actor.origin);
		return;
	}
	const QVec3 shift = distance > pull ? aside * (1 - pull / distance) : QVec3{};
	actor.AIC_SetMoveSegment(to + shift, from + shift);
}

// The node on a lift, on which he waits until it has taken him to the height of the next one. Only lifts have such steep links.
const TNavNode* CTAIBaseBehavior::GetLiftNode() const {
	static constexpr f32 STEEPEST_SLOPE = 45, NODE_HEIGHT = 300, STEP = 400;
	const bool mayBeLift = m_pLink && m_pPrevious && IsCool(*m_pLink) && !(m_pLink->flags & (NLF_CLIMB | NLF_JUMP));
	return mayBeLift && VectorPitch(m_pCurrent->pos - m_pPrevious->pos) > STEEPEST_SLOPE &&
	               m_pCurrent->pos.y - NODE_HEIGHT - m_pActor->origin.y > STEP
	           ? m_pPrevious
	           : nullptr;
}

bool CTAIBaseBehavior::MoveAlongPath(bool face) {
	if (!UpdateDuckForPassage()) {
		SetState(AIBS_PATHNOTACTUAL, true);
	}
	const f32 straight = m_pPath ? m_pPath->m_fStraightLength : 0;
	if (m_pPath && straight > ai_speedboostmindist.Float()) {
		m_pActor->RequestExactRun();
	}
	static constexpr f32 NEAR = 300;
	const TNavNode* lift = GetLiftNode();
	if (lift) {
		UpdateNodeTime();
	}
	if (!SteerToNode(lift ? *lift : *m_pCurrent)) {
		SetState(AIBS_REPATH, true);
	}
	if ((m_pCurrent->flags & NNF_EXACT) && m_pCurrent->id != m_nWayOut) {
		HoldOnLink(*m_pActor, m_pPrevious ? m_pPrevious->pos : m_pActor->origin, m_pCurrent->pos);
	}
	const i32 gait = m_pActor->CalcMoveType();
	if (gait == EMT_MOVE_RUSH || gait == EMT_MOVE_RUSHNOHACK) {
		FaceWhileRushing(straight);
	}
	const bool stands = m_pActor->IsChangingMoveAnimation(); // for example while he strikes
	if (stands) {
		m_flNodeTime += g_fAIFrameTime;
	}
	m_pActor->YieldToPlayers();
	const EStopKind stop = NeedStop();
	const bool isOnLift = lift && LevelDistance(m_pActor->origin, lift->pos) < NEAR;
	const bool rests = stop == ESK_GO && !stands && (isOnLift || RestsBeforeObstacle());
	const bool waits = HasWaitedLong(stop != ESK_GO);
	NoteProgress(stop == ESK_GO && !rests);
	ApplyMoveDirectionBits();
	if (rests) {
		m_pActor->AIC_StopMove();
		UpdateNodeTime();
	} else if (stop == ESK_GO) {
		UpdateJumps();
	} else {
		static constexpr f32 HOLD = 0.3f;
		m_pActor->AIC_HoldMoveDirection(stop == ESK_STOP, HOLD);
		if (waits || gait == EMT_MOVE_DUCKED || gait == EMT_MOVE_WARY || gait == EMT_MOVE_WALK || gait == EMT_MOVE_PANZER) {
			m_pActor->AIC_StopMove();
		}
	}
	UpdateStopTimeout(stop != ESK_GO);
	if (face) {
		if (m_pActor->AIR_LastEnemyTrue() && m_pActor->CanTurnToEnemy()) {
			m_pActor->AIC_BodyYawToEnemy();
			m_pActor->AIC_AimAtLastEnemyPos();
		} else {
			LookStraight();
		}
	}
	return true;
}

// On a long enough way a rushing actor may turn his upper body to what he looks at.
void CTAIBaseBehavior::FaceWhileRushing(f32 straight) {
	if (!(m_dwState & AIBS_LOOKPOINT)) {
		m_pActor->ExpireMoveSector(0);
		return;
	}
	const f32 look = m_pActor->AIR_YawToPoint(m_vLookPoint);
	const f32 way = m_pPrevious ? WrapDegrees(VectorYaw(m_pCurrent->pos - m_pPrevious->pos)) : m_pActor->AIR_YawToPoint(m_pCurrent->pos);
	const f32 relative = WrapDegrees(look - way);
	if (m_pPath && straight > ai_rushattackmindist.Float()) {
		m_pActor->UpdateMoveSector(relative);
	} else {
		m_pActor->ExpireMoveSector(relative);
	}
}

// False when the passage is too low even for a ducked actor.
bool CTAIBaseBehavior::UpdateDuckForPassage() {
	static constexpr f32 HEADROOM = 1.1f;
	const auto heightOf = [](const BBox& box) { return box.max.y - box.min.y; };
	const bool isStrict = !ai_ignorepathsbounds && g_gamemode.Int() == 0;
	f32 height = heightOf(m_pActor->localBox); // upright, also while he ducks
	const f32 link = m_pLink && !IsCool(*m_pLink) ? m_pLink->passableHeight : std::numeric_limits<f32>::max();
	const f32 ahead = std::min(f32(m_pCurrent->height), link);
	bool isLow = false;
	if (m_pActor->AIR_CanDuck()) {
		isLow = HEADROOM * height > (m_pPrevious ? std::min(ahead, f32(m_pPrevious->height)) : ahead);
		if (isLow) {
			height = heightOf(m_pActor->m_DuckedBox);
		}
	}
	if (isStrict && height > ahead) {
		m_pActor->AIC_Duck();
		return false;
	}
	if (isLow) {
		m_pActor->AIC_Duck();
	} else if (!(m_pActor->m_dwActorState & AISS_DUCKREQUEST)) {
		m_pActor->AIC_StandUp();
	}
	return true;
}

// --- What stops him

EStopKind CTAIBaseBehavior::NeedStop() {
	CDoor* door = m_pPath ? GetDoor(m_pPath->m_Door.Get()) : nullptr;
	if (door && LevelDistance(m_pActor->origin, door->m_vCentre) < door->m_fPassRadius && !door->RequestPassage(m_pActor)) {
		return ESK_STOP_AND_HOLD;
	}
	if (NeedStopForDirection() || NeedStopForDoorWait()) {
		return ESK_STOP;
	}
	const EStopKind wait = WaitForOccupant();
	return wait == ESK_GO && NeedStopForAngle() ? ESK_STOP : wait;
}

bool CTAIBaseBehavior::NeedStopForDirection() const {
	return !IsDirectionAllowed();
}

bool CTAIBaseBehavior::NeedStopForDoorWait() {
	static constexpr f32 LONGEST_WAIT = 10, NEAR = 2000;
	CDoor* door = m_pCurrent && m_pLink && (m_pLink->flags & NLF_DOOR) ? GetDoor(g_pEM->GetEntityAt(m_pLink->door)) : nullptr;
	if (!door || door->IsPassable()) {
		if (door) {
			m_flDoorWait = 0;
		}
		SetState(AIBS_DOORWAITTIMER | AIBS_DOORCHECKOBSTACLE, false);
		return false;
	}
	const bool isNear = (m_pCurrent->flags & NNF_DOOR) || LevelDistance(m_pActor->origin, door->origin) < NEAR;
	const bool waits = isNear && door->IsTriggered();
	if (!(m_dwState & AIBS_DOORWAITTIMER)) {
		m_flDoorWait = g_fAITime + LONGEST_WAIT;
		SetState(AIBS_DOORWAITTIMER | AIBS_DOORCHECKOBSTACLE, true);
		return waits;
	}
	const bool stillWaits = g_fAITime <= m_flDoorWait;
	SetState(AIBS_DOORCHECKOBSTACLE, stillWaits);
	if (!stillWaits && m_pLink->lockCount < 255) {
		m_pLink->lockCount++; // others take another way
	}
	return stillWaits && waits;
}

CEntity* CTAIBaseBehavior::GetOccupant(const TNavNode& node) const {
	const TNodeState& state = g_pGroundNodes->states[node.id];
	CEntity* owner = state.owner == m_pActor->dwNumber || state.until <= g_fAITime ? nullptr : g_pEM->GetEntityAt(state.owner);
	return owner == m_pActor->AIR_GetEnemyPtr() ? nullptr : owner;
}

// Each occupation is waited for once.
EStopKind CTAIBaseBehavior::WaitForOccupant() {
	static constexpr f32 BEFORE_CLIMBERS = 10;
	CEntity* occupant = nullptr;
	const EStopKind kind = NeedStopForOccupied(&occupant);
	if (kind == ESK_GO) {
		SetState(AIBS_OCCUPIEDWAIT, false);
		return ESK_GO;
	}
	if (!(m_dwState & AIBS_OCCUPIEDWAIT)) {
		SetState(AIBS_OCCUPIEDWAIT, true);
		const bool givesWay = occupant->m_nUID > m_pActor->m_nUID;
		m_flOccupiedWaitUntil = g_fAITime + (kind == ESK_STOP ? BEFORE_CLIMBERS
		                                     : givesWay       ? 0.9f + 0.6f * RandomShare()
		                                                      : 0.5f + 0.1f * RandomShare());
	}
	if (g_fAITime >= m_flOccupiedWaitUntil) {
		return ESK_GO;
	}
	return kind == ESK_STOP ? ESK_STOP_AND_HOLD : ESK_STOP;
}

// Stop for an actor who keeps his place. Stop and hold for one who has only just arrived there.
EStopKind CTAIBaseBehavior::NeedStopForOccupied(CEntity** occupant) {
	static constexpr f32 NEAR = 1000;
	CEntity* owner = GetOccupant(*m_pCurrent);
	if (!owner) {
		return ESK_GO;
	}
	*occupant = owner;
	const f32 stoodFor = owner->GetStillTime();
	if (stoodFor < 0) {
		return ESK_STOP;
	}
	const bool isNearer = Distance(owner->origin, m_pCurrent->pos) < Distance(m_pActor->origin, m_pCurrent->pos);
	const bool isClose = Distance(owner->origin, m_pActor->origin) < NEAR + owner->m_fWorldRadius + m_pActor->m_fWorldRadius;
	return isNearer && isClose && stoodFor < ai_timewaitonstop_max.Float() ? ESK_STOP_AND_HOLD : ESK_GO;
}

bool CTAIBaseBehavior::NeedStopForAngle() {
	static constexpr u32 RUNNING = 1u << EMT_MOVE_RUN | 1u << EMT_MOVE_EXACTRUN | 1u << EMT_MOVE_RUNWARY | 1u << EMT_MOVE_RUNCROOKED |
	                               1u << EMT_MOVE_RUSH | 1u << EMT_MOVE_MELEE | 1u << EMT_MOVE_RUSHNOHACK;
	const f32 turn = GetTurnLeft();
	const i32 gait = m_pActor->CalcMoveType();
	const bool runs = RUNNING & (1u << gait), reruns = gait == EMT_MOVE_RERUN;
	m_flLinkDistance =
		m_pLink && m_pPrevious && m_pCurrent ? PointSegmentDistance(m_pActor->origin, m_pPrevious->pos, m_pCurrent->pos) : -1;
	if (!m_pCurrent || !(m_pCurrent->flags & NNF_EXACT)) {
		return turn > (reruns ? 90 : runs ? 30 : 120);
	}
	if (m_flLinkDistance < 0) {
		return turn > 3;
	}
	// The nearer he is to the line, the less it matters.
	const f32 limit = runs || reruns ? 3 : 6;
	const BBox& body = *m_pActor->GetLocalBox();
	const f32 width = std::hypot(body.max.x - body.min.x, body.max.z - body.min.z) / 2;
	return m_flLinkDistance > width ? turn > limit : m_flLinkDistance > width / 2 && turn > 2 * limit;
}

// --- Jumps: over links that ask for them, and at random on long straight ways

void CTAIBaseBehavior::UpdateJumps() {
	if (!(m_pActor->m_dwActorSettings & AIAP_ALLOWJUMP)) {
		return;
	}
	if (m_pLink && (m_pLink->flags & NLF_JUMP)) {
		DoJump();
		return;
	}
	if (!m_pPath || !m_pLink || !m_pCurrent || !m_pPrevious || !(m_dwState & AIBS_JUMPALLOWED) || !m_pActor->AIR_CanJump() ||
	    m_pCurrent->flags & NNF_EXACT) {
		return;
	}
	if (m_eMoveDir != emdForward) {
		return; // a leap leads to where he looks, off his way and perhaps to his enemy
	}
	const bool isRested = m_flNextJumpTime < g_fAITime;
	const bool wants = WantsToJump();
	if (m_nJumpRun == 0 && isRested && m_pPath->m_fTotalLength - m_pPath->m_fTravelled > 2500 + 1000 * RandomShare()) {
		BeginJumpRun();
	}
	if (m_nJumpRun > 0 || (wants && isRested)) {
		DoJump();
	}
}

bool CTAIBaseBehavior::WantsToJump() {
	static constexpr f32 HIGH = 300, SHORT_LINK = 700, STRAIGHT = 7;
	const bool isHigh = m_pCurrent->pos.y > m_pActor->origin.y + HIGH;
	if (!isHigh && (Random() < 16384 || m_pPath->m_nCursor < 3 || m_pPath->m_nCount < 4 || m_pPath->m_nCount - m_pPath->m_nCursor < 2 ||
	                m_pLink->length < SHORT_LINK)) {
		return false;
	}
	return GetTurnLeft() <= STRAIGHT;
}

// Makes several jumps in a row, as long as the nodes are ahead of him.
void CTAIBaseBehavior::BeginJumpRun() {
	static constexpr f32 AHEAD = 0.9f;
	const i32 most = m_pPath->m_nCount - m_pPath->m_nCursor - 1;
	if (most < 2) {
		return;
	}
	const i32 limit = std::min(most, 7 + Random() % 3);
	const QVec3& origin = m_pActor->origin;
	i32 count = 0;
	while (count < limit) {
		const TNavNode& node = *m_pPath->m_ppNodes[m_pPath->m_nCursor + count];
		if ((node.flags & NNF_EXACT) || CosineBetween(node.pos - origin, m_pCurrent->pos - origin) < AHEAD) {
			break;
		}
		count++;
	}
	m_nJumpRun = count >= 2 ? count : 0;
}

void CTAIBaseBehavior::DoJump() {
	m_pActor->AIC_Jump();
	m_flNextJumpTime = g_fAITime + 2 + 3 * RandomShare();
	if (m_nJumpRun > 0 && --m_nJumpRun == 0) {
		m_flNextJumpTime = g_fAITime + 4 + 4 * RandomShare();
	}
}
