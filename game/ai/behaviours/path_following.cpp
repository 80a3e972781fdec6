// How an actor walks along a path: from node to node, within the time for each.
//
// MoveAlongPath takes him a step towards m_pCurrent, and PassNode goes on to the next node when he has reached that one. He cuts corners, but
// comes to the node itself before steps and gaps, round the end of a wall, and on his way through a doorway (IsNodeReached).
#include <algorithm>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/game_cvars.h"
#include "game/physics/shadows/monster_shadow.h"

static constexpr i32 WENT_ROUND = -2;

// The one after that to which he goes.
const TNavNode* CTAIBaseBehavior::GetNextNode() const {
	return m_pPath && m_pPath->m_nCursor < m_pPath->m_nCount ? m_pPath->m_ppNodes[m_pPath->m_nCursor] : nullptr;
}

// Whether uneven ground or a gap follows on the node. The link was tested along its line only, so he must not cut the corner.
bool CTAIBaseBehavior::LeadsToSteps(const TNavNode& node) const {
	const TNavNode* next = GetNextNode();
	const TNavLink* link = next ? node.FindLink(next->id) : nullptr;
	return link && (link->flags & (NLF_DIFF | NLF_JUMP));
}

// Beside a doorway or the foot of stairs he may be nearest to the node there already, while the way on from it is still behind the wall,
// above the side of the stairs, or across the end of a ditch. A gap is wider from there: he leaps over it from its edge.
bool CTAIBaseBehavior::LeadsRoundCorner(const TNavNode& node) const {
	static constexpr f32 SHOULDER = 150; // with less room he would pass the end of the wall on the wrong side
	static constexpr f32 AT_THE_EDGE = 300;
	const TNavNode* next = GetNextNode();
	const TNavLink* link = next ? node.FindLink(next->id) : nullptr;
	const QVec3& here = m_pActor->origin;
	if (link && (link->flags & NLF_JUMP)) {
		return LevelDistance(here, node.pos) > AT_THE_EDGE;
	}
	const auto isLedgeBefore = [next](const QVec3& from) { return IsLedgeBetween(from, next->pos); };
	return link && !(link->flags & NLF_CLIMB) && !IsBehindWall(here, node) &&
	       (IsBehindWall(here, *next, SHOULDER) || (isLedgeBefore(here) && !isLedgeBefore(node.pos - QVec3{0, NODE_HEIGHT, 0})));
}

// As on his way to and through doorways, whose nodes may lie some metres from them, unless he goes round somebody on the line.
bool CTAIBaseBehavior::IsHeldOnLink() const {
	return m_pCurrent && (m_pCurrent->flags & NNF_EXACT) && !(m_dwState & AIBS_PASSESBY);
}

bool CTAIBaseBehavior::IsNodeReached(const TNavNode& node) {
	static constexpr f32 ON_THE_NODE = 50, BESIDE_IT = 150; // when furniture beside it leaves his body no room there
	const QVec3& origin = m_pActor->origin;
	const QVec3& before = m_pActor->m_vFrameStartOrigin;
	if (node.id == m_nWayOut) {
		static constexpr f32 BODY = 250;
		const TNavNode* next = GetNextNode();
		const bool takesLiftDown = next && LeadsUpByLift(*next, node); // whose floor always hides the next node
		if (LevelDistance(origin, node.pos) > (takesLiftDown ? BODY : f32(node.radius)) || (!takesLiftDown && LeadsRoundCorner(node))) {
			return false;
		}
		m_nWayOut = WENT_ROUND;
		return true;
	}
	if (GetLiftNode()) {
		return false; // from a lift on its way up the next steps would lead over its edge
	}
	const bool isThere = m_pActor->GetFrameNode() == &node;
	if (IsHeldOnLink()) {
		// A runner would pass it with his next step.
		const f32 tolerance = m_flBlockedSince > 0 ? BESIDE_IT : ON_THE_NODE;
		return isThere && PointSegmentDistance(Horizontal(node.pos), Horizontal(before), Horizontal(origin)) < tolerance;
	}
	const BBox& box = *m_pActor->GetWorldBox();
	const bool isTracked = &node == m_pTrackedNode;
	const QVec3& target = m_vTargetPoint; // where he cuts the corner
	if (BBoxContainsPoint(box, node.pos) || (isTracked && BBoxContainsPoint(box, {target.x, box.min.y, target.z}))) {
		return true;
	}
	const bool comesByLift = m_pLink && m_pPrevious && LeadsUpByLift(*m_pPrevious, node); // and leaves it straight ahead
	if (isThere && !comesByLift && !LeadsToSteps(node) && !LeadsRoundCorner(node)) {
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
	return m_pPrevious ? isPassed(node.pos) || (isTracked && isPassed(target)) : !LeadsRoundCorner(node);
}

bool CTAIBaseBehavior::PassNode() {
	const bool isReached = m_pCurrent && IsNodeReached(*m_pCurrent);
	if (isReached) {
		g_pGroundNodes->states[m_pCurrent->id].Open();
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
	static constexpr f32 STEEP = 30, FRESH = 0.5f;
	const QVec3& origin = m_pActor->origin;
	const QVec3 way = m_pCurrent->pos - m_pPrevious->pos;
	const f32 length = VectorLength(way);
	m_flPrevNodeDistance = Distance(origin, m_pPrevious->pos);
	SetState(AIBS_CHECKDISTTOPRVNODE, LONG_LINK + m_flPrevNodeDistance <= length);
	SetState(AIBS_CHECKDISTTOCURNODE, LONG_LINK + Distance(origin, m_pCurrent->pos) <= length);
	SetState(AIBS_DONTCHECKOBSTACLE, VectorPitch(way) > STEEP);
	MarkClimbLink();
	// On the way down he would fall from it, or into its shaft. He may have found his way before others shunned it.
	if (LeadsUpByLift(*m_pCurrent, *m_pPrevious) && (!IsShunned(*m_pLink) || g_fAITime - m_flPathSearchTime > FRESH)) {
		ShunLift();
	}
}

// The link that he is on, or the next one.
void CTAIBaseBehavior::MarkClimbLink() {
	const TNavNode* next = GetNextNode();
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

// He gets three times as long when he comes from the wrong side. On a short link, such as on winding stairs, a runner stands to turn first.
void CTAIBaseBehavior::UpdateNodeTime() {
	static constexpr f32 SLOW = 0.01f, USUAL_SPEED = 1000, FASTEST_WALK = 2000, TO_TURN_AND_START = 1.5f;
	if (!m_pCurrent) {
		return;
	}
	const QVec3 way = m_pCurrent->pos - m_pActor->origin;
	const i32 gait = m_pActor->CalcMoveType();
	const f32 fastest = gait == EMT_MOVE_WALK || gait == EMT_MOVE_DUCKED ? FASTEST_WALK : FLT_MAX; // else he still runs from his last order
	const bool isMoving = m_pActor->m_dwActorControl & AICS_MOVE;
	const bool hasSpeed = isMoving && m_pActor->m_flVelocity >= SLOW && m_pActor->m_flVelocity <= fastest;
	const f32 speed = hasSpeed ? m_pActor->m_flVelocity : USUAL_SPEED;
	m_pTimedNode = m_pCurrent;
	const f32 cosine = CosineBetween(isMoving ? m_pActor->m_vVelocity : m_pActor->m_vForward, way);
	m_flNodeTime = g_fAITime + std::max((3 - cosine) * VectorLength(way) / speed, TO_TURN_AND_START);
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

// When he can also go straight to the second node, the first one may lie in the other direction. But steps begin at the first one.
void CTAIBaseBehavior::ShortenWayOut() {
	const bool isFirst = m_pCurrent && m_pCurrent->id == m_nWayOut && m_pCurrent->id != m_nClimbFrom && !PathFinished();
	if (isFirst && !LeadsToSteps(*m_pCurrent) && g_pGroundNodes->IsInStraightReach(*m_pActor, *m_pPath->m_ppNodes[m_pPath->m_nCursor])) {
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
	if (m_pPrevious == m_pCurrent) {
		m_pPrevious = nullptr; // the last way ended where this one begins, and he may not have come to the node itself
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

// --- A step along the path

// Keeps him on the link. If he is beside it, as at the beginning of his way, he moves over to it while he walks. For this,
// the line on which he is held is close enough to draw him sideways at half his speed, and not at all while he stands. When
// the link ends before he could get there, or when he has passed its end, he walks straight to the end.
static void HoldOnLink(CActor& actor, const QVec3& from, const QVec3& to) {
	static constexpr f32 PULL = 0.05f, SIDEWARDS = 0.5f; // seconds of his way, and the share of it that they bring him aside
	const QVec3 along = Normalized(Horizontal(to - from)), way = Horizontal(actor.origin - from);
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

// His body keeps to his link, or to the next one if he leaps there.
static void KeepOnLink(const CActor& actor, const TNavNode* previous, const TNavNode& current, const TNavNode* next) {
	const TNavLink* link = next ? current.FindLink(next->id) : nullptr;
	const bool leaps = link && (link->flags & NLF_JUMP);
	if (actor.m_pShadow) {
		actor.m_pShadow->SetWay(leaps ? current.pos : previous ? previous->pos : actor.origin, leaps ? next->pos : current.pos);
	}
}

// Steers him past somebody who is on the line to his node, if there is enough room beside: his feelers notice too late who stands right beside
// him when he sets out. To and from a doorway they don't lead him at all, so there he also comes back to the link. In the open he would turn to
// and fro before somebody who stands between him and the link.
bool CTAIBaseBehavior::PassesSomebody() {
	static constexpr f32 BEYOND = 1000; // so that he also goes round who stands at the node, unless that is his goal
	static constexpr f32 ON_LINK = 150;
	const bool wasPassing = m_dwState & AIBS_PASSESBY, leadsThroughDoor = m_pCurrent->flags & NNF_DOOR;
	SetState(AIBS_PASSESBY, false);
	if ((m_pCurrent->flags & NNF_ACCURATE) || m_pCurrent->id == m_nWayOut || (!leadsThroughDoor && m_pActor->HasEnemy())) {
		return false; // on a narrow bridge he stays in the middle
	}
	const QVec3 &here = m_pActor->origin, &node = m_pCurrent->pos;
	const QVec3 place = GetNextNode() ? node + Normalized(node - here) * BEYOND : node;
	QVec3 step = FindStepRoundPeople(*m_pActor, place);
	if (step != place) {
		const QVec3 back = GetPlaceOnLink(step, BEYOND);
		SetState(AIBS_PASSESBY, CanStepFrom(step, {back.x, here.y, back.z}));
	} else if (leadsThroughDoor && wasPassing && LevelDistance(here, GetPlaceOnLink(here)) > ON_LINK) {
		step = GetPlaceOnLink(here, BACK_TO_LINK);
		SetState(AIBS_PASSESBY, true);
	}
	return (m_dwState & AIBS_PASSESBY) && SteerToPoint(step);
}

// To the next node, or to the middle of the lift that takes him there. Whether he is to stand still until a lift, boat or drawbridge has moved.
bool CTAIBaseBehavior::SteerAlongPath() {
	static constexpr f32 ON_THE_LIFT = 300;
	const TNavNode* lift = GetLiftNode();
	if (!lift && StaysOnMovingLift()) {
		return true;
	}
	if (const TNavNode* wayOut = nullptr; IsLiftComingDown(wayOut)) {
		UpdateNodeTime();
		return !wayOut || !SteerToPoint(wayOut->pos);
	}
	const bool isAway = lift != m_pPrevious && IsPlatformAway();
	if (lift || isAway) {
		WaitForLift();
		SetState(AIBS_PASSESBY, false);
	} else if (PassesSomebody()) {
		return false;
	}
	if (!SteerToNode(lift ? *lift : *m_pCurrent)) {
		SetState(AIBS_REPATH, true);
	}
	KeepOnLink(*m_pActor, m_pLink ? m_pPrevious : nullptr, *m_pCurrent, GetNextNode());
	if (IsHeldOnLink() && m_pCurrent->id != m_nWayOut) {
		HoldOnLink(*m_pActor, m_pPrevious ? m_pPrevious->pos : m_pActor->origin, m_pCurrent->pos);
	}
	return isAway || (lift && LevelDistance(m_pActor->origin, lift->pos) < ON_THE_LIFT);
}

void CTAIBaseBehavior::FaceEnemyOrWay() {
	if (m_pActor->AIR_LastEnemyTrue() && m_pActor->CanTurnToEnemy()) {
		m_pActor->AIC_BodyYawToEnemy();
		m_pActor->AIC_AimAtLastEnemyPos();
	} else {
		LookStraight();
	}
}

// Never fails.
bool CTAIBaseBehavior::MoveAlongPath(bool face) {
	if (!UpdateDuckForPassage()) {
		SetState(AIBS_PATHNOTACTUAL, true);
	}
	const f32 straight = m_pPath ? m_pPath->m_fStraightLength : 0;
	if (m_pPath && straight > ai_speedboostmindist.Float()) {
		m_pActor->RequestExactRun();
	}
	const bool waitsForPlatform = SteerAlongPath();
	const i32 gait = m_pActor->CalcMoveType();
	if (gait == EMT_MOVE_RUSH || gait == EMT_MOVE_RUSHNOHACK) {
		FaceWhileRushing(straight);
	}
	const bool stands = m_pActor->IsKeptFromWalking();
	if (stands) {
		m_flNodeTime += g_fAIFrameTime;
	}
	m_pActor->YieldToPlayers();
	const EStopKind stop = NeedStop();
	const bool rests = stop == ESK_GO && !stands && (waitsForPlatform || RestsBeforeObstacle());
	const bool waits = HasWaitedLong(stop != ESK_GO);
	NoteProgress(stop == ESK_GO && !rests);
	ApplyMoveDirectionBits();
	if (rests) {
		if (waitsForPlatform && m_pActor->channels[0].frameMotion != QVec3{}) {
			Halt(); // his legs run on, and would take him over the edge, or push others there
		} else {
			m_pActor->AIC_StopMove();
		}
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
		FaceEnemyOrWay();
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
	const f32 link = m_pLink && !(m_pLink->flags & NLF_COOL) ? m_pLink->passableHeight : std::numeric_limits<f32>::max();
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
