#include "game/ai/behaviours/tactical_behavior.h"

#include <cmath>
#include <utility>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/archive_values.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_cvars.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/shadows/monster_shadow.h"

f32 LevelDistance(const QVec3& a, const QVec3& b) {
	return std::hypot(a.x - b.x, a.z - b.z);
}

CTAIBaseBehavior::CTAIBaseBehavior() {
	UpdateJumpAllowed();
}

CTAIBaseBehavior::~CTAIBaseBehavior() {
	ReleasePath();
}

// --- A behaviour's life

bool CTAIBaseBehavior::Begin() {
	if (!PlanToNewGoal()) {
		return false;
	}
	if (m_pPath && m_pPath->m_nCount < 2) {
		ReleasePath();
		return End(ebrGoalReached);
	}
	m_dwState |= AIBS_FACELOOKPOINT | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	LookStraight();
	return true;
}

bool CTAIBaseBehavior::Evaluate() {
	m_pActor->AIC_StopMove();
	UpdateMovement();
	if (m_dwState & AIBS_LOOKPOINT) {
		TurnTo(m_vLookPoint);
		m_pActor->AIC_SetAimPitch(0);
	}
	UpdateAttack(m_dwState & AIBS_LOOKPOINT ? 2 : 0);
	return true;
}

// In the gait of his way he may hold his gun down.
void CTAIBaseBehavior::FightHere() {
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	CTAIBaseBehavior::Evaluate();
}

void CTAIBaseBehavior::Stop() {
	m_pActor->AIC_StopMove();
	ReleaseBody();
}

void CTAIBaseBehavior::ReleaseBody() {
	LookStraight();
	StopPointApproach();
	m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
}

void CTAIBaseBehavior::OnSubBehaviorEnd() {
	m_pTrackedNode = nullptr;
	SetState(AIBS_CLIMBLINK, false);
	SetState(AIBS_PATHNOTACTUAL, true);
}

void CTAIBaseBehavior::SignalEnemyChanged() {
	SetState(AIBS_PATHNOTACTUAL, true);
}

void CTAIBaseBehavior::SignalMasterDisconnected(CTAIMaster* master) {
	if (m_pPath) {
		m_pPath->ReleaseVisits();
	}
	CBehavior::SignalMasterDisconnected(master);
}

void CTAIBaseBehavior::DelayReloading() {
	static constexpr f32 DELAY = 2;
	m_flReloadDelayUntil = g_fAITime + DELAY;
	CBehavior::DelayReloading();
}

// --- The goal

// The enemy's node. When that has been far from him for some seconds, the squad doesn't know where he is.
bool CTAIBaseBehavior::ChangeGoal() {
	const TEnemyMemory& enemy = m_pActor->m_EnemyMemory;
	m_pMoveGoal = enemy.m_nEnemyMemoryState == EMS_NONE ? nullptr : enemy.pNode;
	if (!m_pMoveGoal) {
		return false;
	}
	const f32 near = 250 + 100 * RandomShare() + 2 * f32(m_pMoveGoal->radius);
	if (Distance(m_pMoveGoal->pos, m_pActor->AIR_LastEnemyPos()) <= near) {
		m_flWrongEnemyNodeSince = -1;
	} else if (m_flWrongEnemyNodeSince <= 0) {
		m_flWrongEnemyNodeSince = g_fAITime;
	} else {
		return g_fAITime - m_flWrongEnemyNodeSince <= 3.5f + RandomShare();
	}
	return true;
}

bool CTAIBaseBehavior::FindNewPath(bool skipPassedNode) {
	m_flPathSearchTime = g_fAITime;
	return false;
}

bool CTAIBaseBehavior::IsAtOrHeadingToNode(const TNavNode* node, bool includeGoal) {
	return node == m_pActor->GetFrameNode() || (includeGoal && (node == m_pCurrent || node == m_pMoveGoal));
}

void CTAIBaseBehavior::ReleasePath() {
	if (m_pPath) {
		::ReleasePath(std::exchange(m_pPath, nullptr));
	}
}

void CTAIBaseBehavior::UpdateJumpAllowed() {
	SetState(AIBS_JUMPALLOWED, m_pActor->m_dwActorSettings & AIAP_ALLOWJUMP);
}

// --- Body and eyes

bool CTAIBaseBehavior::ApplyMoveDirection(const QVec3& point, bool stopAtArrival) {
	SetMoveBit();
	CPhysicShadow* body = m_pActor->GetMover();
	const f32 distance = GetWayOfBody(point);
	const bool drives = m_pActor->m_pShadow && m_pActor->m_pShadow->m_vLiftSpeed != QVec3{}; // then holding him would leave him behind
	const bool isFar = distance >= (drives ? m_flArriveRadius : m_flFarDistance);
	if (body && isFar) {
		m_pActor->YieldToPlayers();
		body->SetMoveModeToPoint(MSJM_EXACT, point, GetGaitSpeed());
	} else {
		HoldAt(point);
	}
	if (isFar || distance >= m_flArriveRadius) {
		return true;
	}
	if (stopAtArrival) {
		Halt();
	}
	return false;
}

// At a wall an actor stands beside his body, and for some time afterwards. It is the body that goes to points.
f32 CTAIBaseBehavior::GetWayOfBody(const QVec3& point) const {
	const CMonsterShadow* body = m_pActor->m_pShadow;
	return LevelDistance(body ? m_pActor->origin - body->m_vShift : m_pActor->origin, point);
}

void CTAIBaseBehavior::Halt() {
	static constexpr f32 HOLD = 0.6f; // seconds
	m_pActor->AIC_StopMove();
	m_pActor->AIC_HoldMoveDirection(true, HOLD);
	if (CMonsterShadow* body = m_pActor->m_pShadow) {
		body->m_fMoveSpeed = body->m_fSideSpeed = 0; // or it would take one more step
	}
}

void CTAIBaseBehavior::SetMoveBit() {
	switch (m_eMoveDir) {
	case emdForward: m_pActor->AIC_MoveForward(); break;
	case emdBackward: m_pActor->AIC_MoveBackward(); break;
	case emdLeft: m_pActor->AIC_MoveLeft(); break;
	case emdRight: m_pActor->AIC_MoveRight(); break;
	default: break;
	}
}

f32 CTAIBaseBehavior::GetGaitSpeed() const {
	const QVec3& motion = m_pActor->channels[0].frameMotion;
	return std::hypot(motion.x, motion.z) * g_fAIFps;
}

bool CTAIBaseBehavior::IsPointApproached() const {
	const CPhysicShadow* body = m_pActor->GetMover();
	return body && (body->m_nMoveMode == MSJM_EXACT || body->m_nMoveMode == MSJM_XZFIXING);
}

void CTAIBaseBehavior::StopPointApproach() {
	if (IsPointApproached()) {
		m_pActor->GetMover()->SetMoveMode(MSJM_GROUND_MOVING);
	}
}

void CTAIBaseBehavior::TurnTo(const QVec3& point) {
	TurnToYaw(m_pActor->AIR_YawToPoint(point));
}

void CTAIBaseBehavior::TurnToYaw(f32 yaw) {
	m_pActor->AIC_SetLegsYaw(WrapDegrees(yaw), 0);
	m_pActor->AIC_SetBodyYaw(WrapDegrees(yaw));
}

void CTAIBaseBehavior::FaceLike(const QEuler& angles) {
	TurnToYaw(angles.heading);
	m_pActor->AIC_SetAimPitch(WrapDegrees(angles.elevation));
}

void CTAIBaseBehavior::FaceEnemy() {
	m_pActor->AIC_LegsYawToEnemy();
	m_pActor->AIC_BodyYawToEnemy();
	m_pActor->AIC_AimAtLastEnemyPos();
}

void CTAIBaseBehavior::LookStraight() {
	m_pActor->AIC_BodyYawToLegs();
	m_pActor->AIC_SetAimPitch(0);
}

void CTAIBaseBehavior::HoldAt(const QVec3& point) {
	static constexpr f32 OWN_SPEED = -1;
	if (CPhysicShadow* body = m_pActor->GetMover()) {
		body->SetMoveModeToPoint(MSJM_XZFIXING, point, OWN_SPEED);
	}
}

bool CTAIBaseBehavior::UpdateAttack(u32 aimMode) {
	m_pActor->m_pAttackBrain->m_nAimModeRequest = aimMode;
	return m_pActor->m_pAttackBrain->Update();
}

bool CTAIBaseBehavior::AttackWith(u32 attackTypes) {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	const u32 before = std::exchange(brain.m_dwEnabledTypes, attackTypes);
	const bool fires = brain.Update();
	brain.m_dwEnabledTypes = before;
	return fires;
}

f32 CTAIBaseBehavior::GetTurnLeft() const {
	return std::fabs(WrapDegreesSigned(m_pActor->m_LegsYaw.target - m_pActor->m_LegsYaw.current));
}

bool CTAIBaseBehavior::TurnToPoint(const QVec3& point, bool flag) {
	const bool isSeen = IsPointSeen(point);
	if (isSeen) {
		TurnTo(point);
	}
	return isSeen;
}

// An obstacle must not be near the actor, nor much nearer than the point.
bool CTAIBaseBehavior::IsPointSeen(const QVec3& point) {
	static constexpr f32 NEAR = 3000, MOST_OF_THE_WAY = 0.6f;
	const QVec3 eye = m_pActor->GetEyePosition();
	const TraceResult way = NavTrace(eye, point, {}, 0);
	return way.fraction > MOST_OF_THE_WAY || (!way.startSolid && Distance(eye, way.end) > NEAR);
}

// --- Saving

// Enumerations that pick rows of tables.
template <class Enum>
static void ArchiveEnum(CMedia& media, Enum& value, Enum last) {
	u32 number = value;
	media.Archive(number);
	if (media.Require(number <= u32(last), "direction of a behaviour")) {
		value = Enum(number);
	}
}

void CTAIBaseBehavior::Archive(CMedia& media) {
	CBehavior::Archive(media);
	ArchiveMovement(media);
}

void CTAIBaseBehavior::ArchiveMovement(CMedia& media) {
	media.Mark("CTAIBaseBehavior");
	ArchivePath(media);
	media.ArchiveUnsigned(m_nWayOut);
	ArchiveEnum(media, m_eSmoothRawDir, emdRight);
	ArchiveEnum(media, m_eSmoothHeldDir, emdRight);
	ArchiveEach(media, m_flSmoothingCallTime, m_flSmoothingDeadline, m_flNextJumpTime, m_flStopDeadline, m_flOccupiedWaitUntil,
	            m_flFullTurnTime, m_flNoNodeSince, m_flWrongEnemyNodeSince, m_flPathSearchTime);
	media.Archive(m_nGlanceCount);
	media.Archive(m_flGlanceInterval);
	media.ArchiveLong(m_nGoalRetries);
	ArchiveEach(media, m_flReserved1, m_flAlarmGlanceTime, m_flTurnProcessingTime, m_flDirModeTime);
	ArchiveEnum(media, m_eDirMode, eDirToMove);
	media.Archive(m_eLookMode);
	media.Archive(m_nLookAroundState);
	media.Archive(m_flLookAroundTime);
	media.Archive(m_vPathTarget);
	ArchiveEach(media, m_flReloadDelayUntil, m_flFireLineCosine);
	ArchiveEach(media, m_vObstacleForce, m_vTargetForce, m_vResultForce, m_vTargetPoint, m_vWantedTargetPoint);
	media.Archive(m_flTargetPointSpeed);
	ArchiveEach(media, m_vStayCentre, m_vMovePoint);
	media.Archive(m_flMovePointDistance);
	media.Archive(m_nReserved10);
	ArchiveEach(media, m_flStayTime, m_flHeldUpFor);
	media.Archive(m_vLastPlace);
	ArchiveEach(media, m_flWaitsSince, m_flBlockedSince);
	media.Archive(m_nReserved16);
	ArchiveEach(media, m_flDoorWait, m_flNodeTime, m_flLiftWait, m_flLeaderCourse);
	media.Archive(m_vCorner);
	media.Archive(m_dwFireLineFrame);
	ArchiveEach(media, m_flFireLineUntil, m_flReserved20);
	media.Archive(m_eGlanceState);
	ArchiveEach(media, m_flGlanceBaseYaw, m_flGlanceYaw, m_flGlanceTime);
	media.Archive(m_vLookPoint);
	media.ArchiveSigned(m_dwState);
	ArchiveEach(media, m_flGuessPhaseTime, m_flGuessFactor);
	ArchiveEnum(media, m_eMoveDir, emdRight);
	ArchiveEach(media, m_flLinkDistance, m_flPrevNodeDistance, m_flLinkFactorA, m_flLinkFactorB);
	media.ArchiveUnsigned(m_nJumpRun);
	media.Archive(m_flAttackBlockedSince);
	media.ArchiveUnsigned(m_nClimbFrom);
	media.ArchiveUnsigned(m_nClimbTo);
	ArchiveEach(media, m_flFarDistance, m_flArriveRadius);
}

void CTAIBaseBehavior::ArchivePath(CMedia& media) {
	bool hasPath = m_pPath;
	media.Archive(hasPath);
	if (hasPath && !media.saving && !media.failed) {
		m_pPath = AllocPath();
		media.Require(m_pPath, "number of paths");
	}
	if (m_pPath && hasPath) {
		m_pPath->Archive(media);
		// A squad that ends tells only its own friends. In a damaged save he may be none of them.
		if (!media.saving && m_pPath->m_pOwner != m_pActor->m_pMaster) {
			m_pPath->m_pOwner = nullptr;
		}
	}
	for (TNavNode** node : {&m_pCurrent, &m_pTimedNode, &m_pPrevious, &m_pTrackedNode}) {
		g_pGroundNodes->ArchiveNodeRef(media, *node);
	}
	g_pGroundNodes->ArchiveLinkRef(media, m_pLink);
}

// --- Debugging

TText CTAIBaseBehavior::GetDebugInfo() {
	static constexpr const char* MODES[] = {"DirToAlarm", "DirToEnemy", "DirToMove"};
	const char* contact = g_fAITime < m_pActor->m_fContactAttackBlock ? "contact disabled" : "";
	if (ai_oa_debug) {
		return MakeText("tf %.0f; of %.0f; rf %.0f\ndir mode: %s; %s", VectorLength(m_vTargetForce),
		                VectorLength(m_vResultForce - m_vTargetForce), VectorLength(m_vResultForce), MODES[m_eDirMode], contact);
	}
	return MakeText("dir mode: %s; %s", MODES[m_eDirMode], contact);
}

static void DrawArrow(const QVec3& from, const QVec3& way, u32 colour) {
	const QVec3 tip = from + way;
	const QVec3 side = Normalized(Cross(way, {0, 1, 0}));
	for (const QVec3& end : {from, tip - way * 0.1f + side * 50, tip - way * 0.1f - side * 50}) {
		gm->pRender->DrawLine(&tip, &end, colour);
	}
}

void CTAIBaseBehavior::DebugDraw(bool drawPath) {
	static constexpr u32 WHITE = 0xFFFFFFFF, RED = 0xFFFF0000;
	if (!gm->pRender) {
		return;
	}
	if (drawPath && nd_drawpaths) {
		DrawPath();
	}
	if (const TNavNode* node = m_pActor->GetFrameNode()) {
		node->Render(WHITE, 50);
	}
	if (m_pMoveGoal && g_pAIManager) {
		const QVec3 above = m_pMoveGoal->pos + QVec3{0, 500, 0};
		gm->pRender->DrawSprite(g_pAIManager->m_hMarkerNull, &above, 200, 200, WHITE);
	}
	if (ai_oa_debug) {
		m_pActor->DrawObstacleSensors();
		const QVec3 from = m_pActor->origin + QVec3{0, 1520, 0}, to = from + m_vTargetForce;
		gm->pRender->DrawLine(&from, &to, 0xFF0000D0);
		DrawArrow(m_pActor->origin + QVec3{0, 1510, 0}, m_vResultForce, 0xFF00FFFF);
	}
	gm->pRender->DrawSphere(&m_vTargetPoint, 300, WHITE);
	gm->pRender->DrawSphere(&m_vWantedTargetPoint, 290, RED);
}

void CTAIBaseBehavior::DrawPath() {
	if (m_pPath) {
		m_pPath->Print(0xFFFF0000);
		CEntity* door = m_pPath->m_Door.Get();
		if (door && IsDoorEntity(*door)) {
			door->DebugDraw();
		}
	}
	if (m_pCurrent) {
		m_pCurrent->Render(0xFFFFFF00, 200);
	}
	if (m_pPrevious) {
		m_pPrevious->Render(0xFF0F00FF, 200);
	}
}
