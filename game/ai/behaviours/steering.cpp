// In which direction an actor moves, and what he faces while moving.
//
// He follows a force: the sum of a pull towards the target point and the pushes of obstacles. Relative to his view, the
// force corresponds to one of four directions of movement. The legs then turn so that this direction points along the
// force.
#include <algorithm>
#include <cmath>
#include <string_view>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/physics/shadows/monster_shadow.h"

// --- What he faces

void CTAIBaseBehavior::UpdateMovement() {
	QVec3 alarm;
	i32 alarmKind = 0;
	f32 weight = 0;
	bool glances = false;
	const bool hasAlarm = m_pActor->AIR_AlarmInFrame(alarm, alarmKind);
	if (hasAlarm) {
		QVec3 centre;
		m_pActor->GetCenterOffset(centre);
		alarm += centre;
		glances = IsAlarmGlanceDue(&weight);
	}
	if (m_flTurnProcessingTime < g_fAITime || WantsOtherDirMode(glances)) {
		ChooseDirMode(glances && !IsEnemyRecent() && IsPointSeen(alarm));
	}
	if (m_eDirMode == eDirToAlarm) {
		if (hasAlarm) {
			m_vLookPoint = alarm;
		}
		SetState(AIBS_LOOKPOINT | AIBS_FACELOOKPOINT | AIBS_ALARMLOOK, true);
		return;
	}
	SetState(AIBS_FACELOOKPOINT, m_eDirMode == eDirToEnemy);
	UpdateLookPoint();
}

void CTAIBaseBehavior::UpdateMovementOfGait() {
	static constexpr u32 TURNING_GAITS = 1u << EMT_MOVE_DUCKED | 1u << EMT_MOVE_WARY | 1u << EMT_MOVE_RERUN | 1u << EMT_MOVE_PANZER |
	                                     1u << EMT_MOVE_ALTERNATIVE | 1u << EMT_MOVE_RUSH | 1u << EMT_MOVE_RUSHNOHACK;
	const i32 gait = m_pActor->CalcMoveType();
	if (gait >= 0 && (TURNING_GAITS & 1u << gait)) {
		UpdateMovement();
	} else {
		m_dwState &= ~AIBS_FACELOOKPOINT;
	}
}

bool CTAIBaseBehavior::IsEnemyRecent() const {
	static constexpr f32 RECENT = 7;
	return m_pActor->AIR_LastEnemyNoDoubt() || g_fAITime - m_pActor->AIR_LastEnemyTime() < RECENT;
}

bool CTAIBaseBehavior::WantsOtherDirMode(bool glances) {
	switch (m_eDirMode) {
	case eDirToAlarm: return IsEnemyRecent();
	case eDirToEnemy: return !IsEnemyRecent();
	default: break;
	}
	return glances ? g_fAITime - m_flDirModeTime > 1 + 5 * RandomShare() || (m_pActor->m_dwActorState & AISS_ALARM)
	               : m_pActor->AIR_LastEnemyTrue();
}

void CTAIBaseBehavior::ChooseDirMode(bool seesAlarm) {
	static constexpr f32 SHORTEST = 3;
	static constexpr f32 LENGTHS[] = {1, 4, 5}; // indexed by mode
	m_eDirMode = m_pActor->AIR_LastEnemyNoDoubt() ? eDirToEnemy : seesAlarm ? eDirToAlarm : eDirToMove;
	const f32 period = std::max(GetFullTurnTime() * (1 + 0.5f * RandomShare()), SHORTEST);
	m_flDirModeTime = g_fAITime;
	m_flTurnProcessingTime = g_fAITime + LENGTHS[m_eDirMode] * period;
}

// --- The force

QVec3 CTAIBaseBehavior::GetPlaceOnLink(const QVec3& place, f32 ahead) const {
	const QVec3 &from = m_pPrevious ? m_pPrevious->pos : m_pActor->origin, way = m_pCurrent->pos - from, onMap = Horizontal(way);
	const f32 length = std::max(VectorLength(onMap), 1.0f), walked = Dot(place - from, onMap) / length;
	return from + way * std::min((std::clamp(walked, 0.0f, length) + ahead) / length, 1.0f);
}

// Whether he will be below a ledge in a moment, up which he can't step again, such as the edge of a railway platform. Two steps of stairs may
// lead down as far.
static bool LeadsDownLedge(const CActor& actor, const QVec3& way) {
	static constexpr f32 AHEAD = 700, LEVEL = 0.95f, REACH = 900, STEP = 400; // REACH: how far down IsInTheAir looks
	const QVec3 &here = actor.origin, ahead = Normalized(Horizontal(way)) * AHEAD;
	const QVec3 raise = {0, actor.m_vGroundNormal.y > LEVEL ? REACH - STEP : 0, 0};
	if (!IsInTheAir(here + raise + ahead)) {
		return false;
	}
	const f32 middle = TraceGround(here + KNEE + ahead / 2, {}).end.y, end = TraceGround(here + KNEE + ahead, {}).end.y;
	return here.y - middle > STEP || middle - end > STEP;
}

// The place on his link right before that goes up, where stairs begin.
static QVec3 FindFoot(const QVec3& from, const QVec3& to, f32 height) {
	static constexpr f32 STRIDE = 200, ROOM = 400, LEVEL = 150;
	const QVec3 ahead = Normalized(to - from);
	const f32 length = Distance(from, to) - ROOM;
	f32 at = 0;
	while (at < length && TraceGround(from + ahead * (at + ROOM), {}).end.y < height + LEVEL) {
		at += STRIDE;
	}
	return from + ahead * at;
}

// Whether he would touch a wall on his way. Where he is close to it already, his feelers lead him along it, as beside a doorway.
static bool IsBeforeWall(const QVec3& here, const QVec3& node) {
	static constexpr BBox BODY = {{-150, 0, -150}, {150, 0, 150}};
	static constexpr f32 CLOSE = 800;
	const f32 free = NavTrace(here + KNEE, node + FROM_NODE_TO_KNEE, BODY, GROUND_MASK).fraction;
	return free < 1 && free * LevelDistance(here, node) > CLOSE;
}

// Not leapt over or climbed, nor gone by lift or boat.
static bool IsWalked(const TNavLink& link) {
	return !(link.flags & (NLF_CLIMB | NLF_JUMP)) && (link.flags & (NLF_COOL | NLF_DIFF)) != NLF_COOL;
}

// Whoever pushes him aside, or stands in his way, may leave something before him that his link leads past. Then he first goes back to it: to the
// foot of the stairs beside which he is, across from a ditch, and a little ahead when he would pass the end of a wall on the wrong side.
bool CTAIBaseBehavior::SteerBackToLink() {
	static constexpr f32 NEXT_TO_STEPS = 100, BESIDE = 400;
	if (!m_pLink || !m_pPrevious || !m_pCurrent) {
		return false;
	}
	const QVec3 &here = m_pActor->origin, &next = m_pCurrent->pos, onLink = GetPlaceOnLink(here);
	const f32 aside = LevelDistance(here, onLink);
	if (IsWalked(*m_pLink) && aside > NEXT_TO_STEPS && IsBelowLedge(here, *m_pCurrent)) {
		m_vTargetPoint = m_vWantedTargetPoint = next; // it has slid along the way that he can't go
		return SteerToPoint(FindFoot(m_pPrevious->pos, next, here.y));
	}
	const bool leadsDown = LeadsDownLedge(*m_pActor, m_vTargetPoint - here);
	if (leadsDown || (aside > BESIDE && IsBeforeWall(here, {m_vTargetPoint.x, next.y, m_vTargetPoint.z}))) {
		m_vTargetPoint = m_vWantedTargetPoint = next; // it has slid over the edge of a bridge, or into the rooms beside a corridor
	}
	if (aside <= BESIDE || LeadsDownLedge(*m_pActor, onLink - here)) {
		return false;
	}
	if (leadsDown) {
		return SteerToPoint(onLink);
	}
	return IsBeforeWall(here, next) && SteerToPoint(GetPlaceOnLink(here, BACK_TO_LINK));
}

// He cuts corners: the target point slides along the way that he goes already, as long as that passes the node closely. Where he
// must come to the node itself, he would only turn to and fro before it.
bool CTAIBaseBehavior::SteerToNode(const TNavNode& node) {
	static constexpr f32 AHEAD = 0.5f, FOLLOWING = 1.25f, AT_THE_CORNER = 300;
	static constexpr f32 PATIENCE = 0.25f; // who only brushes past the end of a wall goes on
	if (node.id == m_nWayOut) {
		if (LevelDistance(m_pActor->origin, m_vCorner) < AT_THE_CORNER) {
			m_vCorner = node.pos;
		}
		return SteerToPoint(m_vCorner);
	}
	if (&node != m_pTrackedNode) {
		m_pTrackedNode = const_cast<TNavNode*>(&node);
		m_pActor->m_pObstacleNode = m_pTrackedNode;
		m_vTargetPoint = m_vWantedTargetPoint = node.pos;
		return SteerToPoint(m_vTargetPoint);
	}
	if (SteerBackToLink()) {
		return true;
	}
	if (!SteerToPoint(m_vTargetPoint)) {
		return false;
	}
	const QVec3 ahead = Normalized(m_vResultForce), way = node.pos - m_pActor->origin;
	const QVec3 passing = m_pActor->origin + ahead * Dot(way, ahead);
	if (m_flBlockedSince > 0 && g_fAITime - m_flBlockedSince > PATIENCE) {
		m_vTargetPoint = m_vWantedTargetPoint = node.pos; // it has slid into the wall against which he walks
	} else if (Distance(passing, node.pos) <= f32(node.radius) * ai_targetnodesmoothfactor.Float() &&
	           CosineBetween(way, passing - m_pActor->origin) > AHEAD && !LeadsToSteps(node) && !(node.flags & NNF_EXACT)) {
		m_vWantedTargetPoint = passing;
		m_flTargetPointSpeed = FOLLOWING * Distance(m_vTargetPoint, passing);
	}
	const QVec3 rest = m_vWantedTargetPoint - m_vTargetPoint;
	const f32 step = m_flTargetPointSpeed * g_fAIFrameTime;
	m_vTargetPoint = VectorLength(rest) <= step ? m_vWantedTargetPoint : m_vTargetPoint + Normalized(rest) * step;
	return true;
}

// How the legs stand to the way, indexed by direction.
static constexpr f32 LEGS_OFFSETS[] = {0, 0, 180, 90, -90};

// An animation lasts for a moment. If he turned his legs for another direction before it changes, they would carry him off his way. So he
// goes on with the old one if that can lead there.
static bool KeepsStep(CActor& actor, EMoveDir direction, f32 moveYaw) {
	static constexpr f32 FARTHEST = 135; // that he turns for it
	const char* step = actor.GetMoveAnimationName(actor.m_nMoveType, i32(direction) - emdForward + MAC_FORWARD);
	return !actor.IsAnimChangeAllowed(0) && std::string_view(step) == actor.GetLowAnimationName() &&
	       std::fabs(WrapDegreesSigned(moveYaw + LEGS_OFFSETS[direction] - actor.m_LegsYaw.current)) < FARTHEST;
}

// He leaps to where he looks, and so runs up to the gap looking ahead.
bool CTAIBaseBehavior::WillLeap() const {
	static constexpr f32 RUN_UP = 4000;
	if (m_pLink && (m_pLink->flags & NLF_JUMP)) {
		return true;
	}
	const TNavNode* node = m_pPath ? m_pCurrent : nullptr;
	for (i32 i = node ? m_pPath->m_nCursor : 0; node && i < m_pPath->m_nCount && Distance(m_pActor->origin, node->pos) < RUN_UP; i++) {
		const TNavLink* link = node->FindLink(m_pPath->m_ppNodes[i]->id);
		if (link && (link->flags & NLF_JUMP)) {
			return true;
		}
		node = m_pPath->m_ppNodes[i];
	}
	return false;
}

// Before somebody, or between him and a wall, he could try one side after the other for ever. The centre follows him as if on a leash, and so
// comes to rest in the middle of his steps.
bool CTAIBaseBehavior::StepsToAndFro() {
	static constexpr f32 LEASH = 800, PATIENCE = 2.5f;
	const f32 distance = LevelDistance(m_pActor->origin, m_vStayCentre);
	if (distance > LEASH) {
		m_vStayCentre = m_pActor->origin + (m_vStayCentre - m_pActor->origin) * (LEASH / distance);
		m_flStayTime = 0;
	}
	m_flStayTime += g_fAIFrameTime;
	return m_flStayTime > PATIENCE;
}

bool CTAIBaseBehavior::SteerToPoint(const QVec3& point) {
	static constexpr f32 ARRIVED = 0.001f, WEAK = 0.01f, JOSTLED = 1; // JOSTLED: seconds
	if (m_pActor->m_pShadow) {
		m_pActor->m_pShadow->SetWay(m_pActor->origin, point);
	}
	SetState(AIBS_OBSTACLE, false);
	m_vTargetForce = m_vObstacleForce = {};
	const QVec3 way = Horizontal(point - m_pActor->origin);
	if (VectorLength(way) > ARRIVED) {
		m_vTargetForce = Normalized(way) * (m_pActor->m_ObstacleParameters[0] * ai_oa_directionforcefactor.Float());
		m_pActor->m_vObstaclePoint = m_vTargetForce;
		// Where he is held on the link, a push could only turn him away from his steps.
		const bool isHeld = m_pCurrent && (m_pCurrent->flags & NNF_EXACT);
		if (!(m_dwState & (AIBS_DONTCHECKOBSTACLE | AIBS_DOORCHECKOBSTACLE)) && !isHeld) {
			m_pActor->m_bWalksOverSteps = m_pLink && (m_pLink->flags & NLF_DIFF);
			m_pActor->m_bGoesThroughOthers = m_flHeldUpFor > JOSTLED || StepsToAndFro();
			m_vObstacleForce = m_pActor->GetObstacleForce();
		}
		SetState(AIBS_OBSTACLE, m_vObstacleForce.x + m_vObstacleForce.y + m_vObstacleForce.z > 1);
	}
	m_vResultForce = m_vObstacleForce + m_vTargetForce;
	if (VectorLengthSquared(m_vResultForce) < WEAK) {
		return false;
	}
	const f32 yaw = WrapDegrees(VectorYaw(m_vResultForce));
	if ((m_dwState & AIBS_FACELOOKPOINT) && !WillLeap()) {
		SelectDirection(yaw);
	} else if (!KeepsStep(*m_pActor, m_eMoveDir, yaw)) {
		m_eMoveDir = emdForward;
	}
	TurnLegsToMove(yaw);
	return true;
}

// --- The direction. Delta is where he wants to look, measured from where he must go.

void CTAIBaseBehavior::SelectDirection(f32 moveYaw) {
	static constexpr f32 USUAL_MARGIN = 30, FOR_CHANGE = 1; // degrees, seconds
	const f32 look = m_dwState & AIBS_LOOKPOINT ? m_pActor->AIR_YawToPoint(m_vLookPoint) : moveYaw;
	const f32 delta = WrapDegrees(look - moveYaw);
	const bool isAlarm = m_dwState & AIBS_ALARMLOOK;
	const EMoveDir before = m_eMoveDir;
	switch (m_pActor->m_nBodyType) {
	case ABT_BIPEDLIKE: m_eMoveDir = BipedDirection(delta, isAlarm ? 0 : USUAL_MARGIN); break;
	case ABT_CRABLIKE: m_eMoveDir = CrabDirection(delta); break;
	case ABT_BELAZLIKE: m_eMoveDir = BipedDirection(delta, 0); break;
	case ABT_FISHLIKE: m_eMoveDir = isAlarm ? BipedDirection(delta, 0) : emdForward; break;
	case ABT_HUMANLIKE: m_eMoveDir = HumanDirection(delta); break;
	default: break;
	}
	if (!GaitLeadsThere()) {
		m_eMoveDir = emdForward;
	}
	if (KeepsStep(*m_pActor, before, moveYaw)) {
		m_eMoveDir = before;
	}
	if (m_eMoveDir != before) {
		UpdateNodeTime();
		m_flNodeTime += FOR_CHANGE;
	}
}

// Walking and running, like most gaits, only lead ahead.
bool CTAIBaseBehavior::GaitLeadsThere() const {
	const i32 direction = i32(m_eMoveDir) - emdForward + MAC_FORWARD;
	return m_eMoveDir <= emdForward || *m_pActor->GetMoveAnimationName(m_pActor->CalcMoveType(), direction);
}

// He stays with the old direction a little beyond the border.
EMoveDir CTAIBaseBehavior::BipedDirection(f32 delta, f32 margin) {
	static constexpr f32 HELD = 22.5f;
	const f32 low = 90 + margin, high = 270 - margin;
	const EMoveDir raw = delta <= low || delta > high ? emdForward : emdBackward;
	if (!(m_dwState & AIBS_SMOOTHDIR)) {
		return raw;
	}
	EMoveDir direction = raw;
	if (raw == emdForward) {
		const bool isNear = (delta > low - HELD && delta <= low) || (delta > high && delta < high + HELD);
		direction = isNear && m_eMoveDir == emdBackward ? emdBackward : raw;
	} else {
		const bool isNear = delta < low + HELD || delta > high - HELD;
		direction = isNear && m_eMoveDir == emdForward ? emdForward : raw;
	}
	SmoothingControl(raw, &direction);
	return direction;
}

EMoveDir CTAIBaseBehavior::CrabDirection(f32 delta) {
	struct Sector {
		f32 end; // included
		EMoveDir direction;
	};
	static constexpr Sector SECTORS[] = {{45, emdForward}, {135, emdLeft}, {225, emdBackward}, {315, emdRight}, {360, emdForward}};
	static constexpr f32 HELD = 30;
	i32 sector = 0;
	while (delta > SECTORS[sector].end) {
		sector++;
	}
	const EMoveDir raw = SECTORS[sector].direction;
	if (!(m_dwState & AIBS_SMOOTHDIR)) {
		return raw;
	}
	EMoveDir direction = raw;
	const f32 begin = sector > 0 ? SECTORS[sector - 1].end : -45;
	const f32 end = sector < 4 ? SECTORS[sector].end : 405;
	if (delta < begin + HELD && m_eMoveDir == SECTORS[sector > 0 ? sector - 1 : 3].direction) {
		direction = m_eMoveDir;
	} else if (delta > end - HELD && m_eMoveDir == SECTORS[sector < 4 ? sector + 1 : 1].direction) {
		direction = m_eMoveDir;
	}
	SmoothingControl(raw, &direction);
	return direction;
}

EMoveDir CTAIBaseBehavior::HumanDirection(f32 delta) {
	switch (m_pActor->CalcMoveType()) {
	case EMT_MOVE_DUCKED:
	case EMT_MOVE_WARY:
	case EMT_MOVE_RERUN:
	case EMT_MOVE_PANZER:
	case EMT_MOVE_ALTERNATIVE:
	case EMT_MOVE_DUCKTRICK:
	case EMT_MOVE_WALLATTACK:
	case EMT_MOVE_WALLARMATTACK: return CrabDirection(delta);
	case EMT_MOVE_ROPEDOWN: return emdDirNone;
	default: return emdForward;
	}
}

// A direction is held against the raw one for about half a second.
void CTAIBaseBehavior::SmoothingControl(EMoveDir raw, EMoveDir* direction) {
	static constexpr f32 STALE = 0.1f;
	if (g_fAITime - m_flSmoothingCallTime > STALE) {
		*direction = raw;
	}
	m_flSmoothingCallTime = g_fAITime;
	const bool isHeld = *direction != raw;
	const bool isSame = isHeld && raw == m_eSmoothRawDir && *direction == m_eSmoothHeldDir;
	if (isHeld && !isSame) {
		m_flSmoothingDeadline = g_fAITime + 0.5f + 0.1f * RandomShare();
		m_eSmoothRawDir = raw;
		m_eSmoothHeldDir = *direction;
	} else if (!isHeld || g_fAITime > m_flSmoothingDeadline) {
		*direction = raw;
		m_eSmoothRawDir = m_eSmoothHeldDir = emdDirNone;
	}
}

void CTAIBaseBehavior::TurnLegsToMove(f32 moveYaw) {
	m_pActor->AIC_SetLegsYaw(WrapDegrees(moveYaw + LEGS_OFFSETS[m_eMoveDir]), 0);
}

const char* GetDirectionName(u32 direction) {
	static constexpr const char* NAMES[] = {"DirNone", "Forward", "Backward", "Left", "Right"};
	return direction < std::size(NAMES) ? NAMES[direction] : "<unknow>";
}

bool CTAIBaseBehavior::IsDirectionAllowed() const {
	switch (m_pActor->m_nBodyType) {
	case ABT_CRABLIKE:
	case ABT_HUMANLIKE: return m_eMoveDir != emdDirNone;
	case ABT_BIPEDLIKE:
	case ABT_BELAZLIKE: return m_eMoveDir == emdForward || m_eMoveDir == emdBackward;
	case ABT_FISHLIKE: return m_eMoveDir == emdForward;
	default: return false;
	}
}

void CTAIBaseBehavior::ApplyMoveDirectionBits() {
	if (IsDirectionAllowed()) {
		SetMoveBit();
	} else {
		m_pActor->AIC_StopMove();
	}
}
