#include "game/ai/behaviours/move/move_to_point.h"

#include <cstring>

#include "engine/event_args.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/move/way_round_people.h"
#include "game/ai/behaviours/start_rules.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/squads/tai_master.h"
#include "game/ai/tai_debugger.h"
#include "game/core/ai_timer.h"
#include "game/core/bits.h"
#include "game/core/text/text_tools.h"

// --- Parameters

void CTAIBMoveToPoint::SetParametrs(const CVarsContainer& words) {
	static constexpr const char* FACINGS[] = {"move", "enemy", "auto"};
	static constexpr struct {
		const char* name;
		Target target;
	} TARGETS[] = {{"center", CENTER},
	               {"base", BASE},
	               {"movetoprevfriend", PREV_FRIEND},
	               {"movetonextfriend", NEXT_FRIEND},
	               {"movetomarker", MARKER},
	               {"movetoflagcarrier", FLAG_CARRIER},
	               {"movetoenemyflagcarrier", ENEMY_FLAG_CARRIER},
	               {"movetonavnode", NAVIGATOR_NODE},
	               {"movetoparentgoal", PARENT_GOAL}};
	ReadTravelGait(words, 1, *m_pActor, m_eMoveMode);
	ReadWord(words.GetString(2), FACINGS, m_eFacing);
	if (words.count <= 3) {
		return;
	}
	for (const auto& [name, target] : TARGETS) {
		if (std::strcmp(words.GetString(3), name) == 0) {
			if (target != MARKER || TakeMarker(FindNamedMarker(words, 4))) {
				m_eTarget = target;
			}
			return;
		}
	}
	TellOfBadWords(MakeText("Bad mode %s", words.GetString(3)).text);
}

bool CTAIBMoveToPoint::TakeMarker(const CEntity* marker) {
	if (marker) {
		m_Marker = TEntityRef(marker);
		m_vTarget = marker->origin;
		m_EventInfo.lastWP = marker->dwNumber;
	}
	return marker != nullptr;
}

void CTAIBMoveToPoint::FillEventInfo() {
	CTAIBaseBehavior::FillEventInfo();
	m_EventInfo.lastWP = m_Marker.GetIndex();
}

// --- Where to

bool CTAIBMoveToPoint::FindTarget() {
	const CTAIMaster* squad = m_pActor->GetMaster();
	switch (m_eTarget) {
	case BASE:
		if (squad) {
			m_vTarget = squad->m_vBase;
		}
		return squad != nullptr;
	case PARENT_GOAL: {
		const TNavNode* goal = m_pParent ? m_pParent->m_pMoveGoal : nullptr;
		if (goal) {
			m_vTarget = goal->pos;
		}
		return goal != nullptr;
	}
	default: return m_eTarget != NOWHERE && FollowTarget();
	}
}

// Some targets move. False when there is none any more.
bool CTAIBMoveToPoint::FollowTarget() {
	switch (m_eTarget) {
	case CENTER:
		m_vTarget = m_pActor->origin;
		if (CTAIMaster* squad = m_pActor->GetMaster()) {
			if (squad->m_FriendCenter.refreshTime < g_fAITime) {
				squad->UpdateFriendGroupCenter();
			}
			m_vTarget = squad->m_FriendCenter.pos;
		}
		return true;
	case PREV_FRIEND:
	case NEXT_FRIEND: {
		const CActor* other = GetFriend();
		if (other) {
			m_vTarget = other->origin;
		}
		return other != nullptr;
	}
	case MARKER: return FollowMarker();
	case NAVIGATOR_NODE: {
		const i32 count = g_pGroundNodes->nodeCount;
		const i32 node = g_nNavigatorNode >= 0 && g_nNavigatorNode < count ? g_nNavigatorNode : 0;
		if (node < count) {
			m_vTarget = g_pGroundNodes->nodes[node].pos;
		}
		return node < count;
	}
	case BASE:
	case PARENT_GOAL: return true;
	default: return false;
	}
}

bool CTAIBMoveToPoint::FollowMarker() {
	const CEntity* marker = m_Marker.Get();
	if (marker) {
		m_vTarget = marker->origin;
	}
	return marker != nullptr;
}

CActor* CTAIBMoveToPoint::GetFriend() const {
	const CTAIMaster* squad = m_pActor->GetMaster();
	if (!squad || (m_eTarget != PREV_FRIEND && m_eTarget != NEXT_FRIEND)) {
		return nullptr;
	}
	const i32 self = m_pActor->m_nMasterSlot;
	return m_eTarget == PREV_FRIEND ? squad->GetPrevFriendActor(self) : squad->GetNextFriendActor(self);
}

bool CTAIBMoveToPoint::ChangeGoal() {
	m_pMoveGoal = m_eTarget == MARKER ? FindNodeAt(m_vTarget, nullptr) : g_pGroundNodes->FindNodeHeap(m_vTarget, m_pActor);
	return m_pMoveGoal != nullptr;
}

bool CTAIBMoveToPoint::FindNewPath(bool skipPassedNode) {
	TNodeSearch<TPositionMovement> search;
	return SearchOrderedPath(search, skipPassedNode, m_vTarget);
}

// --- Going there

bool CTAIBMoveToPoint::Begin() {
	static constexpr i32 GO_CRY = 20;
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	m_dwState |= AIBS_CHECKTARGETMOVE;
	if (!FindTarget()) {
		return End(ebrResultError);
	}
	m_pActor->PlayAICry(GO_CRY, -1);
	return CTAIBaseBehavior::Begin();
}

bool CTAIBMoveToPoint::Evaluate() {
	if (UpdateSubBehavior()) {
		return true;
	}
	if (!FollowTarget()) {
		return End(ebrResultError);
	}
	if (m_eMoveMode != TG_AUTO || m_pPath) {
		TakeTravelGait(*m_pActor, m_eMoveMode, m_eMoveMode == TG_AUTO ? GetAutomaticGait() : 0);
	}
	if (m_eTarget == MARKER && IsOnSamePlatform(m_vTarget)) {
		return GatherAt(m_vTarget); // the nodes stay behind a boat
	}
	if (m_eTarget == MARKER && m_pCurrent && m_pMoveGoal && !IsCarriedByLift() && MeetsOthersAt(m_pMoveGoal->pos)) {
		return GatherAt(m_pMoveGoal->pos);
	}
	StopPointApproach();
	InvalidateNodeDistance();
	const Way way = FollowPath(false);
	if (way == Way::ARRIVED) {
		return End(ebrGoalReached);
	}
	if (way != Way::GOES_ON) {
		return false;
	}
	UpdateFacing();
	return WalkAndFight();
}

bool CTAIBMoveToPoint::MeetsOthersAt(const QVec3& place) const {
	static constexpr f32 NEAR = 3000; // farther away he was on his way to a marker that has left his boat
	const CEntity* other = IsGoalTaken() ? GetOccupant(*m_pCurrent) : nullptr;
	const bool isPerson = other && (other->m_dwType & (ET_ACTOR | ET_PLAYER));
	return (IsPointApproached() && LevelDistance(m_pActor->origin, place) < NEAR) || (isPerson && CanLeavePath(place)) ||
	       IsBeforeOthers(*this, place);
}

// Several who are sent to one marker stand around the first.
bool CTAIBMoveToPoint::GatherAt(const QVec3& place) {
	static constexpr f32 AT_NODE = 550; // the first doesn't stand exactly there
	const QVec3 goal = FindFreePlace(*m_pActor, place, AT_NODE), step = PassOthers(*this, goal);
	SteerToPoint(step);
	LookStraight();
	const bool isThere = !ApplyMoveDirection(step, true) && step == goal;
	if (isThere || IsHeldUp()) {
		Halt();
		return End(ebrGoalReached);
	}
	FightOn();
	return true;
}

i32 CTAIBMoveToPoint::GetAutomaticGait() const {
	if (!IsNearPathEnd(*m_pPath)) {
		return m_pActor->HasEnemy() ? EMT_MOVE_RUNCROOKED : EMT_MOVE_RUN;
	}
	if (CActor* other = GetFriend()) {
		return other->CalcMoveType();
	}
	return m_pActor->HasEnemy() ? EMT_MOVE_WARY : EMT_MOVE_WALK;
}

// Somebody else stands there, or so close that there is no way past him.
bool CTAIBMoveToPoint::IsGoalTaken() const {
	static constexpr f32 BESIDE = 1500;
	return PathFinished() && GetOccupant(*m_pCurrent) && Distance(m_pActor->origin, m_pCurrent->pos) < BESIDE;
}

CTAIBMoveToPoint::Way CTAIBMoveToPoint::FollowPath(bool isPrecise) {
	const auto fail = [this](u32 result) {
		SetResult(result);
		return Way::FAILED;
	};
	if (m_pCurrent) {
		if (!PassNode() && !isPrecise && IsGoalTaken()) {
			ApplyPathStep();
		}
		if (!m_pCurrent || (isPrecise && PathFinished() && CanLeavePath(m_vTarget))) {
			return Way::ARRIVED;
		}
	}
	if (!PathNotActual(m_vTarget)) {
		return Way::GOES_ON;
	}
	if (!ChangeGoal()) {
		return fail(ebrResultError);
	}
	m_pCurrent = m_pActor->GetFrameNode();
	if (m_pCurrent == m_pMoveGoal) {
		if (isPrecise || (m_eTarget == MARKER && !IsCarriedByLift())) {
			return Way::ARRIVED;
		}
		m_pCurrent = nullptr; // a friend may still move away
		return Way::GOES_ON;
	}
	if (!m_pCurrent) {
		return Way::GOES_ON;
	}
	if (!FindNewPath(true)) {
		return fail(ebrPathNotFound);
	}
	if (m_pPath->m_nCount < 2 || (isPrecise && PathFinished() && CanLeavePath(m_vTarget))) {
		ReleasePath();
		return Way::ARRIVED;
	}
	return Way::GOES_ON;
}

void CTAIBMoveToPoint::UpdateFacing() {
	if (m_eFacing == FACE_AUTO) {
		UpdateMovement();
		return;
	}
	SetBits(m_dwState, AIBS_FACELOOKPOINT, m_eFacing == FACE_ENEMY);
	UpdateLookPoint();
}

bool CTAIBMoveToPoint::WalkAndFight() {
	if (!WalkOn()) {
		return false;
	}
	FightOn();
	return true;
}

void CTAIBMoveToPoint::FightOn() {
	m_pActor->m_pAttackBrain->m_dwFlags |= ABF_NO_RELOAD;
	UpdateAttack(2);
}

bool CTAIBMoveToPoint::CheckSubBehaviors() {
	return StartByRules(*this, {{behavior_deathshock},
	                            {behavior_climb, ClimbLine},
	                            {behavior_shellshock},
	                            {behavior_fleefromprojectile},
	                            {behavior_throwgrenade},
	                            {behavior_firing},
	                            {behavior_pistoluse, LOSE_WEAPON},
	                            {behavior_contactmain, ExitDistLine},
	                            {behavior_reloading, "-1 60"}});
}

void CTAIBMoveToPoint::Archive(CMedia& media) {
	CTAIBaseBehavior::Archive(media);
	ArchiveUidFirst(m_Marker, media);
	media.Archive(m_vTarget);
	media.Archive(m_eTarget);
	media.Archive(m_eMoveMode);
	media.Archive(m_eFacing);
	media.Require(m_eMoveMode < TG_COUNT, "gait of a behaviour");
}
