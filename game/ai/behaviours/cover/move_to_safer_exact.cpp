#include "game/ai/behaviours/cover/move_to_safer_exact.h"

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/near_tp_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/core/ai_timer.h"
#include "game/core/random.h"
#include "game/core/text/text_tools.h"
#include "game/entities/manager/entity_manager.h"

static constexpr const char* MODES[] = {"movetowallsafer", "movetoducksafer", "movetolowsafer", "reload", "movetowaiting"};

CTAIBMoveToSaferExact::CTAIBMoveToSaferExact() : m_vPlace(m_pActor->origin) {}

void CTAIBMoveToSaferExact::SetParametrs(const CVarsContainer& words) {
	ReadPlace(words, 1, *m_pActor, m_vPlace);
	ReadNumber(words, 3, m_fMinDistance, 0, 10000);
	ReadNumber(words, 4, m_fReserved, 100, 70000);
	if (words.count > 5) {
		u32 mode = 0;
		while (mode < std::size(MODES) && !EqualNoCase(words.GetString(5), MODES[mode])) {
			mode++;
		}
		if (mode < std::size(MODES)) {
			m_nMode = Mode(mode);
		} else {
			gm->Warning(0, "CTAIBMoveToSaferExact::SetParametrs - unknown mode <%s>", words.GetString(5));
		}
	}
	if (words.count > 6) {
		m_bSearchAtOnce = words.GetInt(6) != 0;
	}
}

// --- Beginning and end

bool CTAIBMoveToSaferExact::Begin() {
	static constexpr f32 ANYWHERE = 50;
	m_dwState &= ~AIBS_CHECKTARGETMOVE;
	m_pCurrent = m_pMoveGoal = m_pActor->GetFrameNode();
	if (!m_pCurrent) {
		return End(ebrResultError);
	}
	CAttackBrain& brain = *m_pActor->m_pAttackBrain;
	m_EnabledTypes.Keep(brain.m_dwEnabledTypes);
	brain.m_dwEnabledTypes &= ~(1u << EAT_GRENADE);
	ChooseWantedTactics();
	if (m_fMinDistance < ANYWHERE && IsFreeCover(*m_pCurrent)) {
		return ReachCover();
	}
	m_pMoveGoal = nullptr;
	if (!SearchCover(true) || !FindNewPath(true)) {
		return End(ebrPathNotFound);
	}
	if (PathFinished()) {
		ReleasePath();
		return ReachCover();
	}
	m_nState = MOVE_TO_SAFER;
	m_dwState |= AIBS_FACELOOKPOINT | AIBS_GLANCECROUCHOK;
	m_pActor->AIC_StandUp();
	m_nJumpRun = 0;
	UpdateJumpAllowed();
	return true;
}

void CTAIBMoveToSaferExact::Stop() {
	m_EnabledTypes.PutBack(m_pActor->m_pAttackBrain->m_dwEnabledTypes);
	CTAIBaseBehavior::Stop();
}

bool CTAIBMoveToSaferExact::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_climb, ClimbLine},
	                            {behavior_shellshock},
	                            {behavior_fleefromprojectile},
	                            {behavior_firing},
	                            {behavior_pistoluse, LOSE_WEAPON},
	                            {behavior_contactmain, ExitDistLine}});
}

// --- Which cover

void CTAIBMoveToSaferExact::ChooseWantedTactics() {
	if (m_nMode == RELOAD) {
		m_nWantedTactics = NTF_RELOAD_SAFER | NTF_WALL_SAFER | (m_pActor->AIR_CanDuck() ? NTF_DUCK_SAFER : 0u);
		return;
	}
	m_nWantedTactics = GetPossibleSafers(*m_pActor);
	m_nRefusedTactics |= GetImpossibleSafers(*m_pActor);
}

i32 CTAIBMoveToSaferExact::FindCoverTactic(const TNavNode& node) {
	const bool isAnyFree = !m_pActor->HasEnemy() || m_nMode == WAITING;
	const i32 tactic = isAnyFree ? FindFreeTactic(node, m_nWantedTactics) : m_pActor->AIR_FindNodeTactic(node, nullptr, m_nWantedTactics);
	return tactic != -1 && (node.tactics[tactic].flags & m_nRefusedTactics) ? -1 : tactic;
}

bool CTAIBMoveToSaferExact::IsFreeCover(const TNavNode& node) {
	return FindCoverTactic(node) != -1 && !m_pActor->AIR_IsNodeOccupied(node);
}

// Afterwards he looks on in the direction in which he runs already.
bool CTAIBMoveToSaferExact::SearchCover(bool isFirst) {
	if (isFirst && !m_bSearchAtOnce) {
		m_bSearchAtOnce = true;
		TNavNode* node = g_pGroundNodes->FindNode(m_vPlace);
		if (node && IsFreeCover(*node)) {
			m_pMoveGoal = node;
			if (m_nMode != RELOAD) {
				TakeModeOf(*node);
			}
			return true;
		}
		m_pMoveGoal = nullptr;
	}
	const bool looksOn = !isFirst && m_pMoveGoal;
	TNavNode* node = looksOn ? SearchOnward() : SearchNear();
	if (!node && looksOn && m_nMode == RELOAD) {
		node = SearchNear();
	}
	if (!node || !MayFightAt(node->pos)) {
		return false;
	}
	m_pMoveGoal = node;
	if (m_nMode != RELOAD && (m_nMode != WAITING || looksOn)) {
		TakeModeOf(*node);
	}
	return true;
}

void CTAIBMoveToSaferExact::SetBounds(TNearTPMovement& search, f32 factor) {
	search.SetActor(*m_pActor, factor);
	search.m_nTacticMask = m_nWantedTactics;
	search.m_nForbiddenTactics = m_nRefusedTactics;
}

TNavNode* CTAIBMoveToSaferExact::SearchNear() {
	TNodeSearch<TNearTPMovement> search;
	if (m_nMode == RELOAD || m_pActor->HasEnemy()) {
		SetBounds(search, m_nMode == RELOAD ? 2 : 1);
	} else {
		const f32 farthest = search.m_fMaxTravel;
		SetBounds(search, 1);
		search.m_fMaxTravel = farthest;
		search.m_bNoGeometry = true;
	}
	search.m_fMinTravel = m_fMinDistance;
	return search.SearchNode();
}

TNavNode* CTAIBMoveToSaferExact::SearchOnward() {
	static constexpr f32 LEAST_WAY = 3000, CONE = 45;
	TNodeSearch<TDirectionNearTPMovement> search;
	SetBounds(search, 1);
	search.m_fMinTravel = LEAST_WAY;
	search.m_vSearchDir = m_pMoveGoal->pos - m_pActor->origin;
	search.m_fConeAngle = CONE;
	return search.SearchNode();
}

void CTAIBMoveToSaferExact::TakeModeOf(const TNavNode& node) {
	const i32 tactic = m_pActor->AIR_FindNodeTactic(node, nullptr, NTF_SAFERS);
	const u32 flags = tactic != -1 ? node.tactics[tactic].flags : 0;
	if (flags & NTF_WALL_SAFER) {
		m_nMode = WALL;
	} else if (flags & NTF_DUCK_SAFER) {
		m_nMode = DUCK;
	} else if (flags & NTF_LOW_SAFER) {
		m_nMode = LOW;
	}
}

// --- The way there

bool CTAIBMoveToSaferExact::FindNewPath(bool skipPassedNode) {
	static constexpr f32 CLAIM = 0.5f;
	TNodeSearch<TCommonMovement> search;
	if (!SearchPath(search, skipPassedNode, {})) {
		return false;
	}
	g_pGroundNodes->states[m_pMoveGoal->id].SetOccupant(m_pActor->dwNumber, CLAIM);
	ChooseMoveType();
	return true;
}

void CTAIBMoveToSaferExact::ChooseMoveType() {
	static constexpr f32 SLOWER = 0.6f; // seconds that he needs longer
	if (IsLongRun()) {
		m_pActor->AIC_MoveType(m_nMode == RELOAD ? EMT_MOVE_RUSHNOHACK : EMT_MOVE_RUSH);
		return;
	}
	m_flNodeTime += m_pActor->m_nMoveType != EMT_MOVE_RERUN ? SLOWER : 0;
	m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
}

// The node nearest to him may be behind a wall, and after a load there may be none.
bool CTAIBMoveToSaferExact::ReachCover() {
	if (!m_pMoveGoal || IsWallBefore(m_pMoveGoal->pos)) {
		return End(ebrPathNotFound);
	}
	m_nState = EXACT_MOVE;
	m_fStateTime = g_fAITime;
	return true;
}

bool CTAIBMoveToSaferExact::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	if (m_pMoveGoal && m_pActor->AIR_IsNodeOccupied(*m_pMoveGoal)) {
		if (!SearchCover(false)) {
			return End(ebrNodeNotSafe);
		}
		m_dwState |= AIBS_PATHNOTACTUAL;
	}
	if (m_pMoveGoal) {
		g_pGroundNodes->OccupyNodes(m_pMoveGoal, m_nMode == WALL ? 1000 : 500, m_pActor, true);
	}
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	return m_nState == EXACT_MOVE ? StepOntoCover() : KeepCover() && MoveToCoverStep();
}

// Cover that doesn't help any more is exchanged for other cover, or given up after a moment.
bool CTAIBMoveToSaferExact::KeepCover() {
	if (m_pMoveGoal && FindCoverTactic(*m_pMoveGoal) != -1) {
		m_fGiveUpTime = -1;
		return true;
	}
	const bool isFound = SearchCover(false);
	m_dwState |= isFound ? u32(AIBS_PATHNOTACTUAL) : 0u;
	const bool isUrgent = KnowsEnemyPlace() && m_nMode != RELOAD;
	if (isFound || !isUrgent) {
		if (!isFound) {
			m_fGiveUpTime = -1;
		}
	} else if (m_fGiveUpTime < 0) {
		m_fGiveUpTime = g_fAITime + 0.5f + RandomShare();
	} else if (g_fAITime > m_fGiveUpTime) {
		return End(ebrNodeNotSafe);
	}
	return true;
}

bool CTAIBMoveToSaferExact::MoveToCoverStep() {
	StopPointApproach();
	if (!m_pPath) {
		return ReachCover();
	}
	PassNode();
	if (!m_pCurrent) {
		return ReachCover();
	}
	const bool isEmpty = m_pActor->IsCurrentWeaponOutOfAmmo();
	if (m_nMode == RELOAD) {
		const bool isUnseen = isEmpty || !m_pActor->AIR_LastEnemyNoDoubt();
		m_pActor->AIC_MoveType(isUnseen ? EMT_MOVE_RUNWARY : IsLongRun() ? EMT_MOVE_RUSHNOHACK : EMT_MOVE_RERUN);
	} else if (m_nMode == WAITING) {
		m_pActor->AIC_MoveType(isEmpty ? EMT_MOVE_RUNWARY : EMT_MOVE_RERUN);
	}
	if (PathNotActual({})) {
		if (!PlanAgain()) {
			return false;
		}
		if (m_nState == EXACT_MOVE) {
			return true;
		}
	}
	UpdateMovementOfGait();
	return WalkAndShoot();
}

// When he finds no other cover, he keeps his own.
bool CTAIBMoveToSaferExact::PlanAgain() {
	m_pCurrent = m_pActor->GetFrameNode();
	if (!SearchCover(false) && !(m_pMoveGoal && IsFreeCover(*m_pMoveGoal))) {
		return End(ebrPathNotFound);
	}
	if (!m_pCurrent) {
		return true;
	}
	if (m_pCurrent == m_pMoveGoal) {
		return ReachCover();
	}
	if (!FindNewPath(true)) {
		return End(ebrPathNotFound);
	}
	if (PathFinished()) {
		ReleasePath();
		return ReachCover();
	}
	return true;
}

// --- The last steps

bool CTAIBMoveToSaferExact::StepOntoCover() {
	static constexpr f32 LONGEST = 5;
	m_pActor->AIC_MoveType(EMT_MOVE_RERUN);
	UpdateMovement();
	SteerToPoint(m_pMoveGoal->pos);
	if (ApplyMoveDirection(m_pMoveGoal->pos, true) && g_fAITime - m_fStateTime <= LONGEST) {
		m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
		UpdateAttack(2);
		return true;
	}
	TakePosture();
	m_pActor->AIC_StopMove();
	if (m_pActor->HasEnemy()) {
		m_pActor->AIC_LegsYawToEnemy();
	} else if (const TNavTactic* cover = m_pMoveGoal->GetTactic(FindCoverTactic(*m_pMoveGoal))) {
		m_pActor->AIC_SetLegsYaw(WrapDegrees(VectorYaw(cover->dir)), 0);
	}
	StopPointApproach();
	return End(ebrGoalReached);
}

void CTAIBMoveToSaferExact::TakePosture() {
	static constexpr u32 WANTED[] = {NTF_WALL_SAFER, NTF_DUCK, NTF_LOW_SAFER, NTF_WALL_SAFER, 0}; // indexed by mode
	const i32 tactic = WANTED[m_nMode] ? m_pActor->AIR_FindNodeTactic(*m_pMoveGoal, nullptr, WANTED[m_nMode]) : -1;
	if (tactic == -1) {
		return;
	}
	const bool isDucked = m_pMoveGoal->tactics[tactic].flags & NTF_DUCK;
	switch (m_nMode) {
	case DUCK: m_pActor->AIC_MoveType(EMT_MOVE_DUCKTRICK); break;
	case LOW: m_pActor->AIC_MoveType(EMT_MOVE_DUCKED); break;
	default: m_pActor->AIC_MoveType(isDucked ? EMT_MOVE_DUCKED : EMT_MOVE_WALLATTACK); break;
	}
}

// --- Debugging and saving

TText CTAIBMoveToSaferExact::GetDebugInfo() {
	static constexpr const char* STATES[] = {"MoveToSafer", "ExactMove"};
	static constexpr const char* NAMES[] = {"Wall", "Duck", "Low", "Reload", "Waiting"};
	return MakeText("%s\n%s MoveGoal #%d %s", CTAIBaseBehavior::GetDebugInfo().text, STATES[m_nState], m_pMoveGoal ? m_pMoveGoal->id : -1,
	                NAMES[m_nMode]);
}

void CTAIBMoveToSaferExact::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	media.Archive(m_vPlace);
	media.Archive(m_nState);
	media.Archive(m_fReserved);
	media.Archive(m_bSearchAtOnce);
	media.Archive(m_fStateTime);
	media.Archive(m_fMinDistance);
	media.Archive(m_nMode);
	m_EnabledTypes.Archive(media, *this, &CMedia::ArchiveSigned);
	media.ArchiveSigned(m_nWantedTactics);
	media.ArchiveSigned(m_nRefusedTactics);
	media.Archive(m_fGiveUpTime);
	media.Require(m_nState <= EXACT_MOVE && m_nMode <= WAITING, "mode of a way to cover");
	if (m_nState == EXACT_MOVE && !m_pMoveGoal) {
		m_nState = MOVE_TO_SAFER;
	}
}
