// How an actor changes and runs his behaviours.
//
// Behaviours call scripts, and scripts may set or end the actor's behaviour while it is running. A running behaviour must
// not be deleted, so such a request is only stored, and carried out when the outermost call has returned. The last request
// counts.
#include <algorithm>
#include <utility>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/behaviours/companions/follow.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_cvars.h"
#include "game/scripting/lua/lua_script.h"

// --- Making one

// With ai_forcebehavior everybody gets that behaviour. If the running root is of that kind already, returns the root.
CBehavior* CActor::CreateBehaviorFromString(i32 row, const char* line) {
	CVarsContainer forced, words;
	forced.Tokenize(ai_forcebehavior.Text());
	const i32 forcedRow = forced.count > 0 ? FindBehaviorType(forced.Get(0).GetString()) : -1;
	if (forcedRow != -1) {
		CBehavior* root = GetRunningBehavior();
		if (root && root->GetType() == forcedRow) {
			gm->Printf("Forced behavior is ignored - already started");
			return root;
		}
		words = forced;
		row = forcedRow;
	} else {
		words.Tokenize(line);
		if (row == -1) {
			row = FindBehaviorType(words.Get(0).GetString());
		}
	}
	CBehavior* behavior = CreateBehavior(row, this);
	if (behavior) {
		behavior->SetParametrs(words);
	} else {
		gm->Warning(0, "Set behavior failed - cant create behavior by name \"%s\"", words.Get(0).GetString());
	}
	return behavior;
}

// --- Whom he follows

const CEntity* CActor::FindLeaderOf(const CEntity& who) {
	const CBehavior* behavior = who.m_dwType == ET_ACTOR ? static_cast<const CActor&>(who).GetRunningBehavior() : nullptr;
	return behavior && behavior->GetType() == behavior_follow ? static_cast<const CTAIBFollow*>(behavior)->GetLeader() : nullptr;
}

static bool IsFollowing(const CEntity& who, const CEntity& leader) {
	static constexpr i32 LONGEST_COLUMN = 8; // two may follow each other
	const CEntity* next = CActor::FindLeaderOf(who);
	for (i32 i = 0; i < LONGEST_COLUMN && next && next != &leader; i++) {
		next = CActor::FindLeaderOf(*next);
	}
	return next == &leader;
}

bool CActor::ComesAlong(const CEntity& who, const CEntity& other) {
	const CEntity* leader = FindLeaderOf(other);
	return &who != &other && (IsFollowing(who, other) || (leader && IsFollowing(who, *leader)));
}

// --- Changing it

bool CActor::AIT_SetBehavior(i32 type, const char* line) {
	if ((!m_pMaster && !IsScriptDriven()) || (m_dwState & ESB_DYING)) {
		return false;
	}
	const bool takesPostponed = type == -1 && (!line || !*line);
	CBehavior* root = GetRunningBehavior();
	const bool mustWait = IsScriptDriven() || (root && !root->CanBeInterrupted(STOP_NOW)); // in a scene he has no squad to obey
	if (mustWait) {
		CBehavior* behavior = takesPostponed ? nullptr : CreateBehaviorFromString(type, line);
		if (behavior && behavior == root) {
			return true;
		}
		if (!takesPostponed) {
			DeleteBehavior(std::exchange(m_pPostponedBehavior, behavior));
		}
		return false;
	}
	AllowSubBehaviors();
	CBehavior* behavior = std::exchange(m_pPostponedBehavior, nullptr);
	if (!takesPostponed) {
		DeleteBehavior(behavior);
		behavior = CreateBehaviorFromString(type, line);
		if (behavior && behavior == root) {
			return true;
		}
	}
	return behavior && InstallBehavior(behavior);
}

void CActor::AllowSubBehaviors() {
	if (m_pSubBehaviorEnabled) {
		std::fill_n(m_pSubBehaviorEnabled, i32(BEHAVIOR_TYPE_COUNT), 1);
	}
}

// False when the behaviour refuses to start, or when ending the old one has already led to another one.
bool CActor::InstallBehavior(CBehavior* behavior) {
	AIT_EndBehavior();
	const bool isRunning = m_nChainCalls > 0;
	if (!isRunning && m_pRootBehavior) {
		DeleteBehavior(behavior);
		return false;
	}
	m_dwActorState &= ~AISS_BEHAVIORDONE;
	if (!behavior->CanStart()) {
		DeleteBehavior(behavior);
		return false;
	}
	if (isRunning) {
		m_pNextBehavior = behavior;
	} else {
		m_pRootBehavior = behavior;
		m_dwActorState |= AISS_NEWBEHAVIOR;
	}
	return true;
}

void CActor::AIT_EndBehavior() {
	m_dwActorState &= ~AISS_NEWBEHAVIOR;
	if (m_nChainCalls > 0) {
		m_bEndWished = true;
		m_dwActorState |= AISS_BEHAVIORDONE;
		DeleteBehavior(std::exchange(m_pNextBehavior, nullptr));
	} else if (m_pRootBehavior) {
		FinishBehavior();
	}
}

void CActor::ForgetBehaviors() {
	AIT_EndBehavior();
	DeleteBehavior(std::exchange(m_pPostponedBehavior, nullptr));
}

// Stopping the behaviour may call scripts, which may in turn choose the next one.
void CActor::FinishBehavior() {
	m_nChainCalls++;
	m_pRootBehavior->StopChain();
	m_nChainCalls--;
	DeleteBehavior(std::exchange(m_pRootBehavior, nullptr));
	// He would keep his pose at a wall, or the one with a pistol, for ever.
	static constexpr u32 POSES =
		1u << EMT_MOVE_DUCKTRICK | 1u << EMT_MOVE_WALLATTACK | 1u << EMT_MOVE_WALLARMATTACK | 1u << EMT_MOVE_ALTERNATIVE;
	if (POSES & 1u << m_nWishedMoveType) {
		m_nWishedMoveType = EMT_MOVE_WARY;
	}
	m_bEndWished = false;
	m_dwActorState |= AISS_BEHAVIORDONE;
	if (m_pNextBehavior) {
		m_pRootBehavior = std::exchange(m_pNextBehavior, nullptr);
		m_dwActorState = (m_dwActorState & ~AISS_BEHAVIORDONE) | AISS_NEWBEHAVIOR;
	}
}

CActor::ChainCall::~ChainCall() {
	if (--m_Actor.m_nChainCalls == 0 && m_Actor.m_bEndWished && m_Actor.m_pRootBehavior) {
		m_Actor.FinishBehavior();
	}
}

// --- Running it

// Close combat and reloading never let themselves be interrupted, but end on their own. The root is asked only when another
// behaviour waits, because some begin to leave their place as soon as they are asked.
void CActor::TakePostponedBehavior() {
	if (!m_pPostponedBehavior || !m_pMaster || (m_dwState & ESB_DYING)) {
		return;
	}
	if (!m_pRootBehavior || m_pRootBehavior->CanBeInterrupted(STOP_NOW)) {
		AllowSubBehaviors();
		InstallBehavior(std::exchange(m_pPostponedBehavior, nullptr));
	}
}

void CActor::RunBehavior() {
	CBehavior* root = m_pRootBehavior;
	if (!root) {
		return;
	}
	SetSelfStopped(true);
	const bool begins = m_dwActorState & AISS_NEWBEHAVIOR;
	m_dwActorState &= ~AISS_NEWBEHAVIOR;
	if (begins) {
		root->LeavePose();
	}
	const bool isOver = StepRootBehavior(begins);
	if (isOver && m_pRootBehavior == root) {
		EndOwnBehavior();
		if (begins && !m_pRootBehavior) {
			StandIdle(); // a script may give him the same order again and again, and he would turn his back on his enemy for ever
		}
	}
}

// True when it is over. An actor that was stopped from outside doesn't run the end of his own behaviour.
bool CActor::StepRootBehavior(bool begins) {
	CBehavior& root = *m_pRootBehavior;
	ChainCall call(*this);
	const bool goesOn = begins ? root.Begin() : root.Evaluate();
	const bool isOver = !goesOn && !m_bEndWished;
	if (isOver) {
		root.WarnOfIdleSubBehavior("root");
	}
	if (m_pMaster && !m_bEndWished && (isOver || root.m_bHasResult)) {
		m_pMaster->SignalRole(m_nMasterSlot, root.TakeResult());
	}
	return isOver;
}

void CActor::EndOwnBehavior() {
	const CLuaEventInfo info = m_pRootBehavior->m_EventInfo;
	if (m_pRootBehavior->m_dwResult & (ebrResultError | ebrPathNotFound)) {
		AIC_StopMove(); // a script may give him the same order again and again, and he would walk on for ever
	}
	AIT_EndBehavior();
	const i32 scripted = g_pAIManager ? g_pAIManager->m_Brain.GetScriptedType() : -1;
	// The first order may end before his squad has left him to the scripts.
	const bool becomesScripted = m_pMaster && m_pMaster->m_Friends[m_nMasterSlot].m_nRequestedType == scripted;
	if (g_pAIManager && (m_nMonsterType == scripted || becomesScripted)) {
		CLuaScript::OnBehaviorEnd(info);
	}
	TakePostponedBehavior(); // before his squad finds him idle and gives him something else to do
}

void CActor::SendBehaviorEvent(const CLuaSMEvent& event) {
	ChainCall call(*this);
	for (CBehavior* behavior = m_pRootBehavior; behavior && !behavior->ProcessScriptEvent(event); behavior = behavior->m_pSubBehavior) {
	}
}
