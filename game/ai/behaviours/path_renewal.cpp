// When an actor looks for another way, and what helps who can't get on.
//
// PathNotActual tells the reasons for another way. Two clocks run for who can't get on: m_flBlockedSince since something stops his steps, and
// m_flHeldUpFor since he was 30 cm away from here. What helps him comes one after the other:
//
//   blocked for 0.25 s   he comes to the node itself, instead of cutting the corner (SteerToNode)
//   held up for 1 s      he goes through people (SteerToPoint), as he does after 2.5 s of steps to and fro
//   blocked for 1.5 s    he closes the node to everybody for ten seconds, and begins anew at one in his reach (IsNodeOverdue)
//   held up for 2 s      he goes round the corner of the wall between him and the node (IsHeldUpByCorner)
//   held up for 5 s      he rests now and then, and walks through crates (RestsBeforeObstacle)
//
// On the last, straight steps to a place he takes the path again once (GoRoundIfHeldUp), and gives up after 5 s.
#include <algorithm>
#include <cmath>

#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "game/physics/objects/base/physic.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr f32 LONGEST_STOP = 5; // then he is held up

// --- Plans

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

// The search shuns the nodes that people occupy, but not the long links that lead past these people.
bool CTAIBaseBehavior::SearchOrderedPath(TNodeSearch<TPositionMovement>& search, bool skipPassedNode, const QVec3& target) {
	ReleasePath();
	CNodePath* path = SearchWay(search, *m_pActor, m_pCurrent, m_pMoveGoal);
	if (const i32 passed = path ? CountPeopleOn(*path, *m_pActor) : 0; passed > 0) {
		search.m_fOccupiedWeight = 0;
		CNodePath* shortest = SearchWay(search, *m_pActor, m_pCurrent, m_pMoveGoal);
		if (shortest && CountPeopleOn(*shortest, *m_pActor) <= passed) {
			std::swap(path, shortest);
		}
		if (shortest) {
			::ReleasePath(shortest);
		}
	}
	return TakePath(path, skipPassedNode, target, OneNode::KEEP);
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

// --- Whether the path is out of date

bool CTAIBaseBehavior::PathNotActual(const QVec3& target) {
	static constexpr f32 LEAST_PAUSE = 0.5f; // seconds
	if (!m_pPath || !m_pCurrent) {
		return true;
	}
	if (IsCarriedByLift() || LeadsOffMovingDeck(m_pCurrent->pos)) {
		return false; // the nodes beside him aren't those of the floor or bank to which he comes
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
	if (BeginsBehindWall() || IsHeldUpByCorner() || IsNodeOverdue()) {
		return true;
	}
	// An actor who stands beside the navigation graph begins every path like this.
	if (m_pPrevious && m_pLink && g_fAITime - m_flPathSearchTime >= LEAST_PAUSE && HasGoneAstray()) {
		return true;
	}
	return HasTargetMoved(target);
}

bool CTAIBaseBehavior::TakeRepathRequest() {
	const bool isRequested = m_dwState & AIBS_REPATH;
	if (isRequested) {
		SetState(AIBS_REPATH | AIBS_STOPTIMER, false);
	}
	return isRequested;
}

template <class Test>
static bool HasCompany(const CActor& actor, Test counts) {
	static constexpr f32 NEAR = 1700;
	for (const u32 type : {ET_ACTOR, ET_PLAYER}) {
		for (const CEntity* other = g_pEM->m_pTypeHead[LowestSetBit(type)]; other; other = other->m_pTypeNext) {
			const bool isThere = !(other->dwFlags & EF_HIDDEN) && !(other->m_dwState & ESB_DYING);
			if (isThere && other != &actor && Distance(other->origin, actor.origin) < NEAR && counts(*other)) {
				return true;
			}
		}
	}
	return false;
}

// He can't get there, and probably nobody else can. But among others his time passes more slowly: if he closed a doorway through which they
// all go, those behind him would go round the house. So would he, if he closed it because of somebody who waits there for the same leader.
bool CTAIBaseBehavior::IsNodeOverdue() {
	static constexpr f32 LOCK_TIME = 10, PATIENCE = 1.5f, SLOWER = 0.6f;
	const auto isAhead = [this](const CEntity& other) {
		return CActor::ComesAlong(other, *m_pActor) &&
		       Distance(other.origin, m_pCurrent->pos) < Distance(m_pActor->origin, m_pCurrent->pos);
	};
	if (m_pActor->m_dwActorState & AISS_WASASLEEP) {
		m_flPathSearchTime = g_fAITime; // nothing stood in his way while he slept, so his time begins again
		m_flBlockedSince = 0;
		UpdateNodeTime();
	}
	if (HasCompany(*m_pActor, [](const CEntity&) { return true; })) {
		m_flNodeTime += SLOWER * g_fAIFrameTime;
	}
	const bool isBlocked = m_flBlockedSince > 0 && g_fAITime - m_flBlockedSince > PATIENCE;
	const bool isOverdue = isBlocked || g_fAITime > m_flNodeTime;
	if (isOverdue) {
		m_flBlockedSince = 0;
		if (!HasCompany(*m_pActor, isAhead)) {
			g_pGroundNodes->states[m_pCurrent->id].SetUnPassable(LOCK_TIME, NO_ENTITY);
		}
	}
	if (isBlocked) {
		FindWayOut();
	}
	return isOverdue;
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

// Above or below the link: under a wide bridge he is still beside it.
bool CTAIBaseBehavior::IsOnOtherLevel() const {
	static constexpr f32 LEVEL = 1500;
	const f32 height = m_pActor->origin.y;
	const auto [low, high] = std::minmax(m_pPrevious->pos.y, m_pCurrent->pos.y);
	return low - height > LEVEL || height - high > LEVEL;
}

// Others have pushed him so far aside that he would only slide along a wall. But who goes round somebody who stands before a gap comes back to
// his link behind him: a new path would begin before that one again. He gets on, though, and doesn't run against a wall.
bool CTAIBaseBehavior::IsPushedRoundCorner() const {
	static constexpr f32 ASIDE = 700, PATIENCE = 0.5f, STANDS = 500; // who is slower
	const auto stands = [](const CEntity& other) { return VectorLength(other.m_vVelocity) < STANDS; };
	return m_flLinkDistance > ASIDE && !(m_pLink->flags & (NLF_DIFF | NLF_COOL)) && IsBehindWall(m_pActor->origin, *m_pCurrent) &&
	       (m_flHeldUpFor > PATIENCE || !HasCompany(*m_pActor, stands));
}

// Too far beside the link, beyond its ends, or on another level.
bool CTAIBaseBehavior::HasGoneAstray() {
	static constexpr f32 TOO_WIDE = 3, TOO_FAR = 1.2f;
	const QVec3& origin = m_pActor->origin;
	m_flLinkDistance = PointSegmentDistance(origin, m_pPrevious->pos, m_pCurrent->pos);
	const bool isFarBeside = !(m_pLink->flags & NLF_COOL) && m_flLinkDistance > TOO_WIDE * m_pLink->passableWidth;
	if (IsOnOtherLevel() || isFarBeside || IsPushedRoundCorner()) {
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

// --- Round a wall

// The node nearest to him may be behind a wall. From there every path would lead him against that wall again. But who is on the roof of a
// car would only find the top of a table far away, from which no way leads to his goal: he steps down.
bool CTAIBaseBehavior::FindWayOut() {
	QVec3 corner = m_pActor->origin;
	TNavNode* node = g_pGroundNodes->FindWayOut(m_pActor->origin, *m_pActor, &corner);
	const auto leadsOn = [this](const TNavNode* from) { return from && (!m_pMoveGoal || g_pGroundNodes->AreJoined(*from, *m_pMoveGoal)); };
	if (node && !leadsOn(node) && leadsOn(m_pActor->GetFrameNode())) {
		return false;
	}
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

bool CTAIBaseBehavior::GoRound() {
	if ((m_dwState & AIBS_WENTROUND) || !FindWayOut() || !ChangeGoal() || m_pActor->GetFrameNode() == m_pMoveGoal) {
		return false;
	}
	SetState(AIBS_WENTROUND, true);
	StopPointApproach();
	m_pCurrent = m_pActor->GetFrameNode();
	return FindNewPath(true);
}

// Who runs cuts corners, and may end at the wall beside a doorway into which he has to turn. Others may have pushed him against its frame,
// but he slides past it if they only hold him up there for a moment.
bool CTAIBaseBehavior::GoRoundIfHeldUp(const QVec3& target) {
	static constexpr f32 AT_A_WALL = 0.5f, AT_A_FRAME = 1.5f, ALMOST_ALL_THE_WAY = 0.95f; // the place may be close to a wall
	if (m_flHeldUpFor <= AT_A_WALL || (m_dwState & AIBS_WENTROUND)) {
		return false;
	}
	const bool isHeldUp = m_flHeldUpFor > LONGEST_STOP || IsWallBefore(target) ||
	                      (m_flHeldUpFor > AT_A_FRAME && !CanWalkStraight(target, 0, ALMOST_ALL_THE_WAY));
	return isHeldUp && GoRound();
}

// He and his goal can be nearest to the same node, and yet on two sides of a wall.
bool CTAIBaseBehavior::GoRoundWallBefore(const QVec3& target) {
	return IsWallBefore(target) && GoRound();
}

// --- Steps, and what holds them up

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

// Whether something stops his steps, such as a wall or an open door.
bool CTAIBaseBehavior::IsBlocked() const {
	static constexpr f32 SLOW = 0.2f; // of his pace
	return LevelDistance(m_pActor->origin, m_pActor->m_vFrameStartOrigin) < SLOW * GetGaitSpeed() * g_fAIFrameTime;
}

// Who pushes into a gap that is too narrow for him bounces back a little again and again, or turns round in it.
void CTAIBaseBehavior::NoteProgress(bool walks) {
	static constexpr f32 PATIENCE = 2; // those who jostle each other in a doorway get on sooner
	const bool bounces = m_flBlockedSince > 0 && m_flHeldUpFor > PATIENCE;
	const bool isBlocked = bounces ? walks || NeedStopForAngle() : walks && !m_pActor->IsKeptFromWalking() && IsBlocked();
	m_flBlockedSince = !isBlocked ? 0 : m_flBlockedSince > 0 ? m_flBlockedSince : g_fAITime;
}

// Two who push each other move a little to and fro.
bool CTAIBaseBehavior::IsHeldUp(const QVec3* goal) {
	static constexpr f32 STEP = 300, FAR = 2000;
	if (const CMonsterShadow* body = m_pActor->m_pShadow) {
		m_vLastPlace += body->m_vLiftSpeed * g_fAIFrameTime; // a boat's way isn't his
	}
	const QVec3& here = m_pActor->origin;
	const f32 step = LevelDistance(here, m_vLastPlace);
	const bool isThrownBack = goal && step < FAR && LevelDistance(here, *goal) > LevelDistance(m_vLastPlace, *goal);
	if ((m_pActor->dwFlags & EF_HIDDEN) || (step > STEP && !isThrownBack)) {
		m_vLastPlace = m_pActor->origin;
		m_flHeldUpFor = 0;
	}
	m_flHeldUpFor += g_fAIFrameTime;
	return m_flHeldUpFor > LONGEST_STOP;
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

// Before a closed door, or something else that the graph doesn't know, he stands, and tries again every five seconds, for long enough to
// look for another way (IsNodeOverdue). But he doesn't wait for ever behind a crate that he has wedged on narrow stairs: he walks through it.
bool CTAIBaseBehavior::RestsBeforeObstacle() {
	static constexpr f32 TRY = 2, PERIOD = 5;
	const bool isHeldUp = IsHeldUp();
	SetState(AIBS_SQUEEZES, m_pActor->m_pShadow && (isHeldUp || (m_dwState & AIBS_SQUEEZES)) && MeetsFurniture());
	if (m_dwState & AIBS_SQUEEZES) {
		m_pActor->m_pShadow->m_dwState |= SHS_SQUEEZES;
		return false;
	}
	return isHeldUp && std::fmod(m_flHeldUpFor, PERIOD) > TRY;
}

// An actor who has stood still for the time of a full turn plans again. But not while he lets somebody go first: behind a doorway the
// way round him might lead round the house.
void CTAIBaseBehavior::UpdateStopTimeout(bool stopped) {
	static constexpr f32 PATIENCE = 4; // before a door through which others go
	const bool waits = m_flWaitsSince > 0 && g_fAITime - m_flWaitsSince < PATIENCE;
	const bool letsPass = stopped && (waits || (m_dwState & AIBS_OCCUPIEDWAIT));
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
	const bool walks = !stopped && m_pActor->m_vVelocity != QVec3{};
	if (walks || NeedStopForAngle()) {
		m_flWaitsSince = 0;
	} else if (stopped && m_flWaitsSince <= 0) {
		m_flWaitsSince = g_fAITime;
	}
	return m_flWaitsSince > 0 && g_fAITime - m_flWaitsSince > SHORT;
}

f32 CTAIBaseBehavior::GetFullTurnTime() const {
	static constexpr f32 WITHOUT_SPEED = 1.5f;
	return m_pActor->m_LegsYaw.speed > 0 ? 360 / m_pActor->m_LegsYaw.speed : WITHOUT_SPEED;
}
