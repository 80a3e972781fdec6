#include "game/ai/behaviours/reactions/flee_from_projectile.h"

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/retreat.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/near_tp_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/ai_projectile_info.h"

// --- The projectile

static CAIProjectileInfo* GetInfo(const CActor& actor, i32 index) {
	if (index < 0 || index >= DANGER_RECORD_COUNT || actor.m_DangerRecords.records[index].nFreeLink != -1) {
		return nullptr;
	}
	const TDangerRecord& record = actor.m_DangerRecords.records[index];
	CEntity* entity = g_pEM->GetEntityAt(record.nEntity);
	return entity && entity->m_nUID == record.nUid ? entity->GetProjectileInfo() : nullptr;
}

bool CTAIBFleeFromProjectile::Track(i32 record) {
	static constexpr f32 SAFE = 1.5f;
	const CAIProjectileInfo* info = GetInfo(*m_pActor, record);
	if (!info) {
		return false;
	}
	m_nProjectile = record;
	m_nProjectileUid = m_pActor->m_DangerRecords.records[record].nUid;
	m_fDangerRadius = SAFE * info->m_fRadius;
	return true;
}

bool CTAIBFleeFromProjectile::IsTracked() const {
	return GetInfo(*m_pActor, m_nProjectile) && m_pActor->m_DangerRecords.records[m_nProjectile].nUid == m_nProjectileUid;
}

// He can if there is room beside its path. The point of danger is then where it passes him.
bool CTAIBFleeFromProjectile::CanDive() {
	return (m_pActor->m_dwAnimAvailability & AIAA_HASFALLINGGRENADE) && FleeStep(&m_vDangerPoint);
}

bool CTAIBFleeFromProjectile::PathNotActual(const QVec3& target) {
	static constexpr f32 MOVED = 1000;
	const i32 worst = m_pActor->AIR_DangerestProjectileToEscape();
	if (worst == -1 ? !IsTracked() : !Track(worst)) {
		return false;
	}
	const QVec3& position = m_pActor->m_DangerRecords.records[m_nProjectile].vPosition;
	if (Distance(position, m_vDangerPoint) > MOVED) {
		m_vDangerPoint = position;
		return true;
	}
	return !m_pPath;
}

// --- Beginning and end

bool CTAIBFleeFromProjectile::Begin() {
	static constexpr i32 SEES_GRENADE_CRY = 13;
	m_dwState &= ~AIBS_CHECKTARGETMOVE;
	if (!Track(m_pActor->AIR_DangerestProjectileToEscape())) {
		return End(ebrResultError);
	}
	m_vDangerPoint = m_pActor->m_DangerRecords.records[m_nProjectile].vPosition;
	LookStraight();
	m_pMoveGoal = nullptr;
	const bool canDive = CanDive();
	const bool hasCover = PrepareGoal();
	if ((hasCover || (!canDive && m_pMoveGoal)) && StartRun()) {
		m_eState = TO_COVER;
	} else if (canDive) {
		m_eState = TURN;
	} else {
		return End(ebrResultError);
	}
	m_pActor->AIC_CancelAttack();
	m_pActor->PlayAICry(SEES_GRENADE_CRY, -1);
	return true;
}

void CTAIBFleeFromProjectile::Stop() {
	m_pActor->AIC_ForceAnimation("");
	m_pActor->m_pAttackBrain->m_dwFlags &= ~ABF_HOLD_FIRE;
	m_pActor->m_dwMonsterFlags &= ~MNF_LYING;
	StopPointApproach();
}

bool CTAIBFleeFromProjectile::SubCondition_CTAIBShellShock(u32 permission) {
	return m_pActor->m_nShellShockKind == 1 || m_pActor->m_nShellShockKind == 2; // those that throw him down
}

bool CTAIBFleeFromProjectile::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_shellshock}, {behavior_firing}});
}

void CTAIBFleeFromProjectile::RestoreAfterSubBehavior() {
	CTAIBaseBehavior::RestoreAfterSubBehavior();
	if (m_pSubBehavior->GetType() == behavior_shellshock) {
		m_eState = END;
	}
}

void CTAIBFleeFromProjectile::SignalStopActionEvent(i32 kind, const CEvent& event) {
	if (!(event.source & EVS_CHANNEL_TWO)) {
		m_pActor->m_dwMonsterFlags |= m_eState == FALL ? u32(MNF_LYING) : 0u;
		if (m_eState == GETS_UP) {
			m_eState = END;
		}
	}
	CTAIBaseBehavior::SignalStopActionEvent(kind, event);
}

// --- A frame

bool CTAIBFleeFromProjectile::Evaluate() {
	static constexpr f32 ROOM = 1000;
	if (m_pActor->AIR_IsBurning() && !m_pSubBehavior) {
		return End(ebrResultError);
	}
	const bool isInDanger = m_pActor->AIR_DangerestProjectileToEscape() != -1;
	if (!isInDanger && IsOver()) {
		return false;
	}
	if (Dive() || UpdateSubBehavior()) {
		return true;
	}
	if ((m_eState == TO_COVER || m_eState == SETTLE) && m_pMoveGoal) {
		g_pGroundNodes->OccupyNodes(m_pMoveGoal, ROOM, m_pActor, true);
	}
	switch (m_eState) {
	case END: return false;
	case TO_COVER:
		if (!RunToCover()) {
			if (!CanDive()) {
				return false;
			}
			m_eState = TURN;
		}
		return true;
	case SETTLE: return SettleInCover();
	case WAIT:
		m_pActor->AIC_Duck();
		FaceEnemy();
		m_pActor->m_pAttackBrain->Update();
		return true;
	case RUN: RunAway(); return true;
	default:
		ReleasePath();
		m_pActor->AIC_StopMove();
		if (m_eState == DONE && isInDanger) {
			m_eState = RUN;
			RunAway();
		}
		return true;
	}
}

// Asked while nothing threatens him.
bool CTAIBFleeFromProjectile::IsOver() {
	switch (m_eState) {
	case RUN:
	case TO_COVER: return !m_pSubBehavior && !IsTracked();
	case DONE:
	case FAILED: return !m_pSubBehavior;
	case WAIT: return !m_pSubBehavior && !IsTracked() && (g_fAITime > m_fTimer || !m_pActor->AIR_LastEnemyTrue());
	case FALL:
		if (g_fAITime > m_fTimer) {
			m_pActor->m_dwMonsterFlags &= ~MNF_LYING;
			m_eState = GET_UP;
		}
		return false;
	default: return false;
	}
}

// --- Down, and up again. True when the frame is over.

bool CTAIBFleeFromProjectile::Dive() {
	switch (m_eState) {
	case GET_UP:
		m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE;
		m_pActor->AIC_ForceAnimation("downup_facedown");
		m_eState = GETS_UP;
		return true;
	case GETS_UP:
		if (m_pActor->IsAnimDone()) {
			m_pActor->AIC_ForceAnimation("");
			m_eState = END;
		}
		return true;
	case TURN: TurnBack(); return m_eState == FALL;
	case FALL:
		m_pActor->StartDelay2();
		m_pActor->m_pAttackBrain->m_dwFlags |= ABF_HOLD_FIRE;
		m_pActor->AIC_ForceAnimation("falling_grenade");
		m_pActor->AIC_SetLegsYaw(m_fFallYaw, 0);
		m_pActor->AIC_BodyYawToLegs();
		return false;
	default: return false;
	}
}

void CTAIBFleeFromProjectile::TurnBack() {
	static constexpr f32 ENOUGH = 20;
	m_pActor->AIC_StopMove();
	m_pActor->AIC_SetLegsYaw(WrapDegrees(VectorYaw(m_pActor->origin - m_vDangerPoint)), 0);
	m_pActor->AIC_BodyYawToLegs();
	if (GetTurnLeft() < ENOUGH) {
		m_eState = FALL;
		m_pActor->AIC_CancelAttack();
		m_fTimer = g_fAITime + 3 + 2 * RandomShare();
		m_fFallYaw = m_pActor->m_LegsYaw.current;
	}
}

// --- To cover

bool CTAIBFleeFromProjectile::PrepareGoal() {
	m_pCurrent = m_pActor->GetFrameNode();
	m_pMoveGoal = nullptr;
	if (!m_pCurrent) {
		return End(ebrResultError);
	}
	return ChangeGoal() || End(ebrPathNotFound);
}

bool CTAIBFleeFromProjectile::ChangeGoal() {
	TNodeSearch<TFleeFromProjectileMovement> search;
	search.m_pActor = m_pActor;
	search.m_pStartNode = m_pActor->GetFrameNode();
	search.m_wForbiddenLinks |= NLF_JUMP;
	search.m_vFrom = m_pActor->origin;
	search.m_vThreat = m_pActor->AIR_LastEnemyPos();
	search.m_bNoGeometry = !m_pActor->HasEnemy();
	search.m_vProjectile = m_vDangerPoint;
	search.m_fSafeDistSq = m_fDangerRadius * m_fDangerRadius;
	search.m_fMinTravel = 500;
	search.m_nTacticMask = NTF_WALL_SAFER | NTF_DUCK_SAFER;
	if (const f32* bounds = m_pActor->GetSaferBoundValues()) {
		search.m_fBackLimit = bounds[1];
		search.m_fHalfWidth = bounds[2];
		search.m_fMaxTravel = bounds[3];
	}
	if (TakeGoal(search.SearchNode())) {
		return true;
	}
	m_pMoveGoal = search.m_pLastCover ? search.m_pLastCover : search.m_pBestFar;
	return search.m_pLastCover != nullptr;
}

bool CTAIBFleeFromProjectile::PlanToGoal() {
	static constexpr f32 CLAIM = 0.5f;
	m_pCurrent = m_pActor->GetFrameNode();
	TNodeSearch<TCommonMovement> search;
	if (!SearchPath(search, true, {})) {
		return false;
	}
	g_pGroundNodes->states[m_pMoveGoal->id].SetOccupant(m_pActor->dwNumber, CLAIM);
	return true;
}

bool CTAIBFleeFromProjectile::StartRun() {
	if (!PlanToGoal()) {
		return End(ebrPathNotFound);
	}
	if (PathFinished() && !CanDive()) {
		return End(ebrResultError);
	}
	m_dwState |= AIBS_FACELOOKPOINT | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	m_eLookMode = 0;
	UpdateJumpAllowed();
	return true;
}

void CTAIBFleeFromProjectile::BeginSettling() {
	m_fSettleStart = g_fAITime;
	m_eState = SETTLE;
}

bool CTAIBFleeFromProjectile::RunToCover() {
	m_pActor->AIC_MoveType(EMT_MOVE_RUSH);
	StopPointApproach();
	if (m_pPath) {
		PassNode();
	}
	if (!m_pPath || !m_pCurrent) {
		BeginSettling();
		return true;
	}
	if (CTAIBaseBehavior::PathNotActual({}) && !PlanAgain()) {
		return false;
	}
	if (m_eState == SETTLE) {
		return true;
	}
	UpdateMovementOfGait();
	if (!WalkOn()) {
		return false;
	}
	ShootOn();
	return true;
}

bool CTAIBFleeFromProjectile::PlanAgain() {
	PrepareGoal();
	if (!m_pMoveGoal) {
		return End(ebrPathNotFound);
	}
	if (m_pCurrent && m_pCurrent != m_pMoveGoal && !PlanToGoal()) {
		return End(ebrPathNotFound);
	}
	if (m_pCurrent == m_pMoveGoal || PathFinished()) {
		ReleasePath();
		BeginSettling();
	}
	return true;
}

// The last steps. Where nothing covers him he ducks.
bool CTAIBFleeFromProjectile::SettleInCover() {
	static constexpr f32 LONGEST = 5;
	if (m_pMoveGoal) {
		m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
		UpdateMovement();
		SteerToPoint(m_pMoveGoal->pos);
		if (ApplyMoveDirection(m_pMoveGoal->pos, true) && g_fAITime - m_fSettleStart <= LONGEST) {
			ShootOn();
			return true;
		}
	}
	m_pActor->AIC_StopMove();
	m_pActor->AIC_LegsYawToEnemy();
	StopPointApproach();
	const TNavNode* node = m_pActor->GetFrameNode();
	if (node && m_pActor->AIR_FindNodeTactic(*node, nullptr, NTF_SAFERS) != -1) {
		return End(ebrGoalReached);
	}
	m_eState = WAIT;
	m_fTimer = g_fAITime + 2 + 2 * RandomShare();
	return true;
}

void CTAIBFleeFromProjectile::ShootOn() {
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	brain.m_dwFlags = (brain.m_dwFlags | ABF_NO_RELOAD) & ~ABF_HOLD_FIRE;
	brain.m_nAimModeRequest = 2;
	AttackWith(brain.m_dwEnabledTypes & ~(1u << EAT_GRENADE));
}

// --- Only away

void CTAIBFleeFromProjectile::RunAway() {
	m_pActor->AIC_StandUp();
	m_pActor->AIC_MoveType(EMT_MOVE_RUN);
	InvalidateNodeDistance();
	if (FollowWayOut()) {
		ShootOn();
	}
}

bool CTAIBFleeFromProjectile::FollowWayOut() {
	const auto stop = [this](State state, u32 result) {
		m_eState = state;
		if (result) {
			SetResult(result);
		}
		return false;
	};
	if (m_pPath && !m_pCurrent) {
		return stop(DONE, 0);
	}
	if (m_pPath) {
		PassNode();
	}
	if (PathNotActual({})) {
		m_pCurrent = m_pActor->GetFrameNode();
		if (m_pCurrent && !FindNewPath(true)) {
			return stop(FAILED, ebrPathNotFound);
		}
		if (m_pCurrent && !m_pPath) {
			return stop(DONE, ebrGoalReached);
		}
	}
	UpdateMovement();
	if (m_pCurrent && !MoveAlongPath(true)) {
		return stop(FAILED, 0);
	}
	return CheckStuckTimeout() || stop(FAILED, ebrResultError);
}

bool CTAIBFleeFromProjectile::FindNewPath(bool skipPassedNode) {
	ReleasePath();
	m_pSearchStart = FindSafeNode(*m_pActor, m_pCurrent, m_vDangerPoint, m_fDangerRadius, m_fDangerRadius, 0, NLF_CLIMB);
	CNodePath* path = m_pSearchStart ? FindWayRoundDanger(*m_pActor, m_pCurrent, m_pSearchStart, m_vDangerPoint, NLF_CLIMB) : nullptr;
	return TakePath(path, skipPassedNode, {}, OneNode::DROP);
}

void CTAIBFleeFromProjectile::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_eState);
	media.Archive(m_fDangerRadius);
	media.Archive(m_vDangerPoint);
	media.ArchiveUnsigned(m_nProjectile);
	ArchiveUid(m_nProjectileUid, media);
	media.Archive(m_fTimer);
	media.Archive(m_fFallYaw);
	g_pGroundNodes->ArchiveNodeRef(media, m_pSearchStart);
	media.Forget([this] { m_fSettleStart = g_fAITime; });
}
