#include "game/ai/behaviours/cover/hide_to_safer.h"

#include <algorithm>
#include <cmath>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/cover/leaving_cover.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/ai/navigation/search/path_length.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"

// Indexed by mode, like the names that developers read.
static constexpr const char* SEARCHES[] = {"enemyselfdir", "enemytomydir", "aroundbase", "aroundgroup", "aroundenemy", "aroundself"};
static constexpr const char* SEARCH_NAMES[] = {"EnemySelfDir", "EnemyToMyDir", "AroundBase",
                                               "_mode_error_", "_mode_error_", "_mode_error_"};
static constexpr const char* HEAR_MODES[] = {"normal", "nohear", "onlyhide", "nohearonlyhide"};

CTAIBHideToSafer::CTAIBHideToSafer() {
	m_dwState &= ~AIBS_CHECKTARGETMOVE;
}

void CTAIBHideToSafer::SetParametrs(const CVarsContainer& words) {
	static constexpr f32 NEAREST = 1000;
	ReadNumber(words, 1, m_fMinDistance, NEAREST);
	ReadNumber(words, 2, m_fSearchRadius, m_fMinDistance + NEAREST);
	ReadWord(words.GetString(3), SEARCHES, m_eSearchMode);
	ReadNumber(words, 4, m_fHearFactor, 0);
	ReadWord(words.GetString(5), HEAR_MODES, m_dwHearMode);
	ReadNumber(words, 6, m_fParam6, 1);
	ReadNumber(words, 7, m_fTimeLimit, 1);
	ReadNumber(words, 8, m_nMinCover, 1, 100);
}

bool CTAIBHideToSafer::Begin() {
	UpdateJumpAllowed();
	if (!PlanFromNode()) {
		return false;
	}
	m_dwState &= ~AIBS_FACELOOKPOINT;
	m_pActor->AIC_StandUp();
	m_fTimeLimit = g_fAITime + std::max(m_fTimeLimit, 1.0f);
	return true;
}

// --- The search for cover

TNavNode* CTAIBHideToSafer::GetSearchCentre() {
	CTAIMaster* squad = m_pActor->GetMaster();
	switch (m_eSearchMode) {
	case AROUND_BASE: return squad ? g_pGroundNodes->FindNode(squad->m_vBase) : nullptr;
	case AROUND_GROUP: return squad ? squad->GetGroupCenterNode() : g_pGroundNodes->FindNode(m_pActor->origin);
	case AROUND_SELF: return m_pActor->GetFrameNode();
	default: return m_pActor->AIR_LastEnemyNode();
	}
}

// Points away from the enemy. For the first two modes.
QVec3 CTAIBHideToSafer::GetSearchDirection() {
	return m_eSearchMode == ENEMY_SELF_DIR ? AngleForward(m_pActor->m_EnemyMemory.vFacing)
	                                       : Normalized(m_pActor->origin - m_pActor->AIR_LastEnemyPos());
}

// The nearest to the centre that serves, as far as he has to walk from there.
bool CTAIBHideToSafer::FindHideNode() {
	static constexpr f32 CONE = 0.7f;
	m_pSafer = nullptr;
	TNavNode* centre = GetSearchCentre();
	if (!centre) {
		return false;
	}
	const bool hasDirection = m_eSearchMode <= ENEMY_TO_MY_DIR;
	const QVec3 direction = GetSearchDirection(), enemy = m_pActor->AIR_LastEnemyPos();
	CNodeStorage& ground = *g_pGroundNodes;
	const COpenListUse use;
	ground.FloodRadius(centre, m_fSearchRadius, 0);
	while (TNavNode* node = ground.FloodRadiusNext(m_fSearchRadius, 0)) {
		if ((node->flags & NNF_COVER) && ground.ways[node->id] >= m_fMinDistance && !m_pActor->AIR_IsNodeOccupied(*node) &&
		    (!hasDirection || Dot(Normalized(node->pos - enemy), direction) >= CONE) && TakeHideNode(*node)) {
			return true;
		}
	}
	return false;
}

// One open side is enough, but the cover must be wide enough for him.
bool CTAIBHideToSafer::TakeHideNode(TNavNode& node) {
	i32 cover = 0;
	m_nTactic = m_pActor->AIR_FindNodeTactic(node, &cover, NTF_SAFERS);
	if (m_nTactic == -1 || cover < m_nMinCover) {
		return false;
	}
	const TNavTactic& tactic = node.tactics[m_nTactic];
	const u32 sides = tactic.flags & (NTF_LEFT | NTF_RIGHT);
	if ((sides != NTF_LEFT && sides != NTF_RIGHT) || tactic.distance / 2 <= GetBodyRadius(*m_pActor)) {
		return false;
	}
	m_pSafer = &node;
	return true;
}

const TNavTactic& CTAIBHideToSafer::GetTactic() const {
	return m_pSafer->tactics[m_nTactic];
}

void CTAIBHideToSafer::Claim() {
	static constexpr f32 CLAIM = 1;
	g_pGroundNodes->states[m_pSafer->id].SetOccupant(m_pActor->dwNumber, CLAIM);
}

// --- The way there

bool CTAIBHideToSafer::FindNewPath(bool skipPassedNode) {
	ReleasePath();
	if (!FindHideNode()) {
		return false;
	}
	TNodeSearch<TCommonMovement> search;
	search.ForbidClimbs();
	if (!TakePath(SearchWay(search, *m_pActor, m_pCurrent, m_pSafer), skipPassedNode, {}, OneNode::DROP)) {
		return false;
	}
	Claim();
	return true;
}

// Also when the cover is taken or no longer protects, or when the enemy is near.
bool CTAIBHideToSafer::PathNotActual(const QVec3& target) {
	return m_pActor->AIR_IsNodeOccupied(*m_pSafer) || CTAIBaseBehavior::PathNotActual(target) ||
	       m_pActor->AIR_FindNodeTactic(*m_pSafer, nullptr, NTF_SAFERS) == -1 ||
	       PathLength(m_pSafer, m_pActor->AIR_LastEnemyNode(), true) < m_fMinDistance;
}

bool CTAIBHideToSafer::Evaluate() {
	m_pActor->AIC_MoveType(m_eState == MOVE ? EMT_MOVE_RUN : EMT_MOVE_WARY);
	return m_eState == HIDE ? UpdateHide() : m_eState == MOVE ? UpdateMove() : UpdateExact();
}

bool CTAIBHideToSafer::UpdateMove() {
	if (!m_pSafer) {
		return End(ebrResultError);
	}
	if (m_pSafer->IsInRadius(m_pActor->origin, std::max(f32(m_pSafer->radius), GetTactic().distance))) {
		return StartExact();
	}
	if (g_fAITime > m_fTimeLimit) {
		SetResult(ebrTimeLeave);
	}
	if (!m_pPath) {
		return StartExact();
	}
	InvalidateNodeDistance();
	if (m_eGlanceState == 0) {
		PassNode();
	}
	if (!m_pCurrent) {
		return StartExact();
	}
	Claim();
	if (PathNotActual({})) {
		m_pCurrent = m_pActor->GetFrameNode();
		if (m_pCurrent) {
			return FindNewPath(true) ? m_pPath || StartExact() : End(ebrResultError);
		}
	}
	UpdateMovement();
	if ((m_pCurrent && !MoveAlongPath(true)) || !CheckStuckTimeout()) {
		return End(ebrResultError);
	}
	if (CheckReaction(MOVE)) {
		return false;
	}
	m_pActor->m_pAttackBrain->Update();
	return true;
}

// The side from which the enemy would come sooner.
bool CTAIBHideToSafer::ChooseHideSide() {
	const TNavTactic& tactic = GetTactic();
	const QVec3 left = GetLeftOf(tactic) * tactic.distance, &enemy = m_pActor->AIR_LastEnemyPos();
	const u32 sides = tactic.flags & (NTF_LEFT | NTF_RIGHT);
	if (!sides) {
		return false;
	}
	const bool isLeft = sides == NTF_LEFT || (sides != NTF_RIGHT && PathLengthToPosition(m_pSafer->pos + left, enemy, true) <
	                                                                    PathLengthToPosition(m_pSafer->pos - left, enemy, true));
	m_nSide = isLeft ? LEFT : RIGHT;
	m_vHideDir = isLeft ? left : -left;
	return true;
}

bool CTAIBHideToSafer::StartExact() {
	static constexpr f32 LONGEST = 10;
	ChooseHideSide();
	m_vExactPoint = m_pSafer->pos;
	m_dwState |= AIBS_FACELOOKPOINT;
	m_fExactStart = 0;
	m_eState = EXACT;
	SetMovePoint(m_vExactPoint);
	m_fExactTimeout = g_fAITime + LONGEST;
	return true;
}

bool CTAIBHideToSafer::UpdateExact() {
	if (!m_pSafer) {
		return End(ebrResultError);
	}
	if (g_fAITime > m_fExactTimeout) {
		SetResult(ebrResultError);
		m_fExactTimeout = g_fAITime + 1 + RandomShare();
	}
	m_vLookPoint = m_pSafer->pos + m_vHideDir;
	m_dwState = (m_dwState | AIBS_LOOKPOINT) & ~AIBS_ALARMLOOK;
	SteerToPoint(m_vExactPoint);
	if (MovePointApproached(GetBodyRadius(*m_pActor) / 2)) {
		Halt();
		m_eState = HIDE;
	} else if (GetTurnLeft() < 2 + RandomShare()) {
		ApplyMoveDirectionBits();
	}
	return !CheckReaction(EXACT);
}

// --- Hidden

bool CTAIBHideToSafer::IsToldBySquad() const {
	return m_pActor->m_EnemyMemory.IsFromSquad();
}

// He only looks at places that aren't behind the next corner.
void CTAIBHideToSafer::ListenForAlarm() {
	static constexpr f32 HALF_WAY = 0.5f, NEAR = 1000;
	QVec3 alarm;
	i32 type;
	if (!m_pActor->AIR_AlarmInFrame(alarm, type)) {
		m_bAlarmHeard = false;
		return;
	}
	const QVec3 eye = m_pActor->GetEyePosition();
	const TraceResult way = NavTrace(eye, alarm, {}, 0);
	if (way.fraction > HALF_WAY && Distance(way.end, eye) > NEAR) {
		m_bAlarmHeard = true;
		m_vAlarmPoint = alarm;
	}
}

f32 CTAIBHideToSafer::ChooseBodyYaw(f32 legsYaw) {
	static constexpr f32 FARTHEST_TURN = 30;
	if (m_bAlarmHeard) {
		f32 weight;
		IsAlarmGlanceDue(&weight); // the next one comes later
		return m_pActor->AIR_YawToPoint(m_vAlarmPoint);
	}
	const f32 toEnemy = m_pActor->AIR_YawToPoint(m_pActor->AIR_LastEnemyPos());
	return KnowsEnemyPlace() && std::fabs(WrapDegreesSigned(legsYaw - toEnemy)) <= FARTHEST_TURN ? toEnemy : legsYaw;
}

bool CTAIBHideToSafer::UpdateHide() {
	static constexpr f32 MOST_OF_THE_COVER = 0.8f;
	if (!m_pSafer || !(GetTactic().flags & (NTF_LEFT | NTF_RIGHT))) {
		return false;
	}
	const f32 yaw = m_pActor->AIR_YawToPoint(m_pActor->origin + m_vHideDir);
	ListenForAlarm();
	m_pActor->AIC_SetBodyYaw(ChooseBodyYaw(yaw));
	m_pActor->AIC_SetLegsYaw(yaw, 0);
	m_pActor->CountAsStanding();
	m_pActor->AIC_StopMove();
	Claim();
	if (CheckReaction(HIDE)) {
		return false;
	}
	if (Distance(m_pActor->origin, m_vExactPoint) > MOST_OF_THE_COVER * GetTactic().distance - GetBodyRadius(*m_pActor)) {
		StartExact();
	}
	return true;
}

// --- What ends it

// Whether he reacts to a noise. The farther away it is, the more it has to say about the enemy.
bool CTAIBHideToSafer::HearsEnemy(State state) {
	static constexpr f32 OWN_RELOAD_ALARM = 10000;
	static constexpr f32 DISTANCES[eatAlarmCount][3] = {
		{}, {35000, 8000, 6000}, {2000, 2000, 2000}, {5000, 5000, 5000}, {}, {2000, 2000, 2000}, {}, {25000, 25000, 25000},
		{}}; // indexed by type and state
	QVec3 alarm;
	i32 type = eatNone;
	if (!m_pActor->AIR_AlarmInFrame(alarm, type) || type < 0 || type >= eatAlarmCount) {
		return false;
	}
	const f32 distance = Distance(m_pActor->origin, alarm);
	const bool isFresh = (m_pActor->m_dwActorState & AISS_ALARM) && m_pActor->m_nAlarmType == eatReload;
	return (!(m_dwHearMode & NO_HEAR) && distance < DISTANCES[type][state] * m_fHearFactor) || (isFresh && distance < OWN_RELOAD_ALARM);
}

bool CTAIBHideToSafer::CheckReaction(State state) {
	static constexpr f32 NEAR = 6000;
	if ((m_dwHearMode & ONLY_HIDE) && state != HIDE) {
		return false;
	}
	const bool isSeen = m_pActor->AIR_LastEnemyTrue() && !IsToldBySquad();
	if (isSeen ? state != HIDE && m_pActor->AIR_DistToEnemy() > NEAR * m_fHearFactor : !HearsEnemy(state)) {
		return false;
	}
	if (m_pActor->AIR_LastEnemyTrue() && m_pActor->AIR_DistToEnemy() < 2 * m_pActor->GetCurrentWeaponValue(1)) {
		AimAhead();
	}
	SetResult(ebrEnemyDetected);
	return true;
}

// So that he fires at once.
void CTAIBHideToSafer::AimAhead() {
	static constexpr f32 AHEAD = 1000;
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	QVec3 start, aim;
	m_pActor->GetAttackStartPosition(start);
	m_pActor->GetAimDirection(aim);
	brain.m_nAimModeRequest = 2;
	brain.SetTargetPoint(start + aim * AHEAD, EntityUid::None);
	brain.Update();
}

// --- Debugging and saving

void CTAIBHideToSafer::DebugDraw(bool drawPath) {
	static constexpr QVec3 HALF = {50, 50, 50};
	CTAIBaseBehavior::DebugDraw(drawPath);
	if (gm->pRender) {
		const BBox box = {m_vExactPoint - HALF, m_vExactPoint + HALF};
		gm->pRender->DrawBox(&box, 0xFFFFFF00, nullptr, false);
	}
}

TText CTAIBHideToSafer::GetDebugInfo() {
	static constexpr const char* STATES[] = {"HIDE", "MOVE", "EXACT"};
	return MakeText("%s\n%s %s\n%s %s \n%s", CTAIBaseBehavior::GetDebugInfo().text, SEARCH_NAMES[m_eSearchMode], STATES[m_eState],
	                m_bAlarmHeard        ? "alarm"
	                : !KnowsEnemyPlace() ? "safer"
	                                     : "enemy",
	                IsToldBySquad() ? "master" : "self", m_nSide == LEFT ? "left" : "right");
}

void CTAIBHideToSafer::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_fParam6);
	media.Archive(m_bAlarmHeard);
	media.Archive(m_vExactPoint);
	media.Archive(m_vHideDir);
	media.Archive(m_vAlarmPoint);
	media.Archive(m_fExactStart);
	media.ArchiveUnsigned(m_nTactic);
	media.Archive(m_nSide);
	media.Archive(m_eSearchMode);
	media.Archive(m_eState);
	media.Archive(m_fSearchRadius);
	media.Archive(m_fMinDistance);
	media.Archive(m_fTimeLimit);
	media.ArchiveUnsigned(m_nMinCover);
	media.Archive(m_fExactTimeout);
	media.Archive(m_fHearFactor);
	media.Archive(m_dwHearMode);
	g_pGroundNodes->ArchiveNodeRef(media, m_pSafer);
	media.Require(m_nSide <= RIGHT && m_eSearchMode < SEARCH_MODE_COUNT && m_eState <= EXACT, "state of a soldier who hides");
	if (m_pSafer && (m_nTactic < 0 || m_nTactic >= m_pSafer->tacticCount)) {
		m_pSafer = nullptr;
	}
}
