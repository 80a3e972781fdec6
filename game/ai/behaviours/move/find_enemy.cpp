#include "game/ai/behaviours/move/find_enemy.h"

#include <algorithm>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"

void CTAIBFindEnemy::SetParametrs(const CVarsContainer& words) {
	ReadNumber(words, 1, m_fEndTime, 1);
}

bool CTAIBFindEnemy::Begin() {
	m_dwState = (m_dwState & ~(AIBS_CHECKTARGETMOVE | AIBS_FACELOOKPOINT)) | AIBS_GLANCECROUCHOK;
	UpdateJumpAllowed();
	m_fEndTime += g_fAITime;
	UpdateAlarmPoint();
	m_pActor->AIC_StandUp();
	m_pCurrent = m_pActor->GetFrameNode();
	if (!ChangeGoal()) {
		if (!m_pMoveGoal) {
			return End(ebrResultError);
		}
		TurnToAlarm(true);
		return true;
	}
	if (!m_pCurrent || m_pCurrent == m_pMoveGoal) {
		return End(ebrResultError);
	}
	return FindNewPath(true) || End(ebrPathNotFound);
}

bool CTAIBFindEnemy::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	m_pActor->AIC_MoveType(EMT_MOVE_WARY);
	if (m_pActor->HasEnemy() && m_pActor->AIR_LastEnemyTrue()) {
		return End(ebrEnemyDetected);
	}
	if (g_fAITime > m_fEndTime) {
		return End(ebrTimeLeave);
	}
	const bool moves = m_eState == MOVE;
	const bool goesOn = moves ? MoveStep() : TurnStep();
	UpdateAttack(moves ? 2 : 1);
	return goesOn;
}

bool CTAIBFindEnemy::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_shellshock},
	                            {behavior_firing},
	                            {behavior_reloading, "-1 0"},
	                            {behavior_climb, ClimbLine},
	                            {behavior_pistoluse, LOSE_WEAPON}});
}

// --- What alarms him

// True when there is another alarm than before.
bool CTAIBFindEnemy::UpdateAlarmPoint() {
	i32 type = eatNone;
	m_bHasAlarm = m_pActor->AIR_AlarmInFrame(m_vNewAlarmPoint, type);
	if (!m_bHasAlarm) {
		return false;
	}
	m_bAlarmKindChanged = m_pActor->m_dwActorState & AISS_ALARMCHANGED;
	const f32 moved = Distance(m_vNewAlarmPoint, m_vAlarmPoint);
	QVec3 visible;
	i32 visibleType;
	if (m_bAlarmKnown && !m_bAlarmKindChanged && moved <= Distance(m_vNewAlarmPoint, m_pActor->origin) / 2 &&
	    !IsAlarmPointVisible(&visible, &visibleType)) {
		return false;
	}
	m_vAlarmPoint = m_vNewAlarmPoint;
	m_nAlarmValue = u32(type);
	m_bAlarmKnown = true;
	return true;
}

bool CTAIBFindEnemy::CanSeeAlarm() {
	static constexpr f32 FAR = 5000;
	static constexpr BBox ROOM = {{-300, -600, -300}, {300, 0, 300}};
	QVec3 centre;
	m_pActor->GetCenterOffset(centre);
	const QVec3 eye = m_pActor->GetEyePosition(), point = m_vAlarmPoint + centre;
	const TraceResult way = NavTrace(eye, point, ROOM, 0);
	return !way.startSolid && (way.fraction >= 1 || Distance(eye, point) * way.fraction >= FAR);
}

// --- Where the enemy may be

// Without a noise to go by, who leaves his post to search begins where he saw him last. In a battle too many would go there.
TNavNode* CTAIBFindEnemy::FindClue() const {
	if (m_bHasAlarm) {
		return g_pGroundNodes->FindNodeHeap(m_vAlarmPoint, m_pActor->AIR_GetEnemyPtr());
	}
	return m_pParent && m_pActor->HasEnemy() ? m_pActor->AIR_LastEnemyNode() : nullptr;
}

bool CTAIBFindEnemy::ChangeGoal() {
	static constexpr f32 STANDS = 200;
	const f32 speed = m_pActor->HasEnemy() ? m_pActor->m_EnemyMemory.fSpeed : 0;
	TNavNode* clue = FindClue();
	m_pMoveGoal = speed > STANDS ? GuessNode(speed, clue) : clue;
	return IsGoalUseful() || FindWanderGoal();
}

// A node as far ahead as he could have run since then, but not too far from the clue if there is one.
TNavNode* CTAIBFindEnemy::GuessNode(f32 speed, TNavNode* clue) {
	static constexpr f32 LONG = 20000, TOO_FAR = 25000;
	TNodeSearch<TFindEnemyAwayMovement> search;
	search.m_pActor = m_pActor;
	search.m_pStartNode = m_pActor->AIR_LastEnemyNode();
	search.SetActorBounds(*m_pActor);
	search.SetDangerCurve(50, 1);
	search.m_vAwayDir = Normalized(m_pActor->m_EnemyMemory.vVelocity);
	search.m_fWantedTravel = (g_fAITime - m_pActor->AIR_LastEnemyTime()) * speed;
	if (const CEntity* enemy = m_pActor->AIR_GetEnemyPtr()) {
		const f32 real = 1.5f * Distance(m_pActor->AIR_LastEnemyPos(), enemy->origin);
		if (real > LONG) {
			search.m_fWantedTravel = std::min(real, search.m_fWantedTravel);
		}
	}
	TNavNode* guess = search.SearchNode();
	return guess && (!clue || PathLength(guess, clue, true) <= TOO_FAR) ? guess : clue;
}

bool CTAIBFindEnemy::IsGoalUseful() {
	static constexpr f32 NEAR = 3000;
	if (!m_pMoveGoal || Distance(m_pMoveGoal->pos, m_pActor->origin) < NEAR) {
		return false;
	}
	const f32 length = PathLength(m_pActor->GetFrameNode(), m_pMoveGoal, true);
	if (length < 0) {
		m_pMoveGoal = nullptr;
	}
	return length >= NEAR;
}

bool CTAIBFindEnemy::FindWanderGoal() {
	TNodeSearch<TFindEnemyMovement> search;
	search.m_pActor = m_pActor;
	search.m_pStartNode = m_pMoveGoal ? m_pMoveGoal : m_pActor->GetFrameNode();
	search.m_vEnemy = search.m_pStartNode ? search.m_pStartNode->pos : m_pActor->origin;
	search.m_nForbiddenNodes = NNF_DOOR | NNF_NOSTOP;
	search.SetActorBounds(*m_pActor);
	m_pMoveGoal = search.SearchNode();
	return IsGoalUseful();
}

bool CTAIBFindEnemy::FindNewPath(bool skipPassedNode) {
	ReleasePath();
	if (!m_pMoveGoal) {
		return false;
	}
	TNodeSearch<TPositionMovement> search;
	search.m_fCoolLinkFactor = 50;
	return SearchPath(search, skipPassedNode, {}, OneNode::DROP);
}

bool CTAIBFindEnemy::PathNotActual(const QVec3& target) {
	return UpdateAlarmPoint() || CTAIBaseBehavior::PathNotActual(target);
}

// --- Going there

bool CTAIBFindEnemy::IsUrgent() const {
	static constexpr u32 VIOLENT = 1u << eatDamage | 1u << eatShots | 1u << eatBoom | 1u << eatOtherDamage;
	static constexpr f32 FRESH = 10, RECENT = 20;
	const i32 type = m_pActor->m_nAlarmType;
	f32 duration = 0;
	const bool isViolent = type >= 0 && type < eatAlarmCount && (VIOLENT & 1u << type) && GetAlarmTypeInfo(type, &duration, nullptr);
	return (isViolent && g_fAITime - (m_pActor->m_fAlarmExpiry - duration) < FRESH) ||
	       (m_pActor->HasEnemy() && g_fAITime - m_pActor->AIR_LastEnemyTime() < RECENT) || m_pActor->AIR_LastEnemyNoDoubt();
}

bool CTAIBFindEnemy::MoveStep() {
	static constexpr f32 LONG_WAY = 10000, FAR = 20000;
	if (IsUrgent()) {
		const bool isFar = m_pPath && m_pPath->m_fTotalLength - m_pPath->m_fTravelled > LONG_WAY && m_pActor->HasEnemy() &&
		                   Distance(m_pActor->AIR_LastEnemyPos(), m_pActor->origin) > FAR;
		m_pActor->AIC_MoveType(isFar ? EMT_MOVE_RUN : EMT_MOVE_RERUN);
	}
	if (m_pPath) {
		PassNode();
	}
	if (PathNotActual({})) {
		if (!PlanAgain()) {
			return false;
		}
		if (m_eState != MOVE) {
			return true;
		}
	}
	UpdateMovement();
	if (!WalkOn()) {
		return false;
	}
	TurnToAlarm(false);
	return true;
}

bool CTAIBFindEnemy::PlanAgain() {
	if (!ChangeGoal()) {
		if (!m_pMoveGoal) {
			return End(ebrResultError);
		}
		TurnToAlarm(true);
		return true;
	}
	m_pCurrent = m_pActor->GetFrameNode();
	ReleasePath();
	if (m_pCurrent && (m_pCurrent == m_pMoveGoal || !FindNewPath(true))) {
		m_pCurrent = nullptr;
		return End(ebrPathNotFound);
	}
	return true;
}

// --- Turning to an alarm

void CTAIBFindEnemy::TurnToAlarm(bool force) {
	static constexpr f32 RECENT = 10, USUAL = 1.5f;
	const bool isTooSoon = g_fAITime < m_fTurnTime && !m_bAlarmKindChanged;
	const bool knowsEnemy =
		m_pActor->AIR_LastEnemyNoDoubt() || (m_pActor->HasEnemy() && g_fAITime - m_pActor->AIR_LastEnemyTime() < RECENT);
	if (!force && (!m_bAlarmKnown || isTooSoon || knowsEnemy || !CanSeeAlarm())) {
		return;
	}
	const f32 speed = m_pActor->m_LegsYaw.speed;
	m_fTurnTime = g_fAITime + (speed > 0 ? 360 / speed : USUAL) * (1 + 0.4f * RandomShare());
	m_fNextGlanceTime = 0;
	if (m_bAlarmKnown) {
		QVec3 centre;
		m_pActor->GetCenterOffset(centre);
		TurnTo(m_vAlarmPoint);
		m_pActor->AIC_SetAimPitch(std::max(m_pActor->AIR_PitchToPoint(m_vAlarmPoint + centre), 0.0f));
	}
	m_eState = force ? FORCED_TURN : TURN;
}

bool CTAIBFindEnemy::TurnStep() {
	static constexpr f32 LEAST_GLANCE = 10;
	if (g_fAITime > m_fTurnTime) {
		if (m_eState == FORCED_TURN) {
			return End(ebrResultError);
		}
		UpdateNodeTime();
		m_eState = MOVE;
		m_fTurnTime = g_fAITime + 4 + 4 * RandomShare();
		return true;
	}
	m_pActor->AIC_StopMove();
	if (UpdateAlarmPoint()) {
		TurnTo(m_vAlarmPoint);
	} else if (g_fAITime > m_fNextGlanceTime) {
		m_fNextGlanceTime = g_fAITime + 0.5f + 0.5f * RandomShare();
		const f32 most = m_eState == FORCED_TURN ? 180 : 90;
		const f32 glance = LEAST_GLANCE + (most - LEAST_GLANCE) * RandomShare();
		TurnToYaw(WrapDegrees(m_pActor->m_LegsYaw.target + (RandomShare() > 0.5f ? glance : -glance)));
	}
	m_pActor->AIC_SetAimPitch(0);
	return true;
}

// --- Debugging and saving

void CTAIBFindEnemy::DebugDraw(bool drawPath) {
	static constexpr u32 RED = 0xFFFF0000;
	CTAIBaseBehavior::DebugDraw(drawPath);
	if (gm->pRender && m_pMoveGoal) {
		const QVec3& goal = m_pMoveGoal->pos;
		const BBox mark = {goal + QVec3{-200, -100, -200}, goal + QVec3{200, 700, 200}};
		gm->pRender->DrawBox(&mark, RED, nullptr, false);
	}
}

TText CTAIBFindEnemy::GetDebugInfo() {
	static constexpr const char* STATES[] = {"move", "turn", "forcedturn"};
	return MakeText("%s\nstate: %s;  timeout %.2f\nturntime %.2f", CTAIBaseBehavior::GetDebugInfo().text,
	                m_eState < std::size(STATES) ? STATES[m_eState] : "unknow", f64(m_fEndTime - g_fAITime), f64(m_fTurnTime - g_fAITime));
}

void CTAIBFindEnemy::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_nAlarmValue);
	media.Archive(m_vAlarmPoint);
	media.Archive(m_vNewAlarmPoint);
	media.Archive(m_bHasAlarm);
	media.Archive(m_bAlarmKindChanged);
	media.Archive(m_fEndTime);
	media.Archive(m_eState);
	media.Archive(m_fTurnTime);
	media.Archive(m_fNextGlanceTime);
	media.Require(m_eState <= FORCED_TURN, "state of a search");
	m_bAlarmKnown = m_bAlarmKnown || m_nAlarmValue != eatNone;
}
