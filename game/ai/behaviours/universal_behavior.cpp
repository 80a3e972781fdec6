#include "game/ai/behaviours/universal_behavior.h"

#include <utility>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/number_text.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "engine/trace_records.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/text/text_tools.h"

// --- Its life

void CTAIBUniversal::SetParametrs(const CVarsContainer& words) {
	if (words.count > 1) {
		SetDescription(words.GetString(1));
	}
	if (!m_pDesc) {
		gm->Warning(0, "CTAIBUniversal::SetParametrs: behavior <%s> not exist", words.GetString(1));
		return;
	}
	FillEventInfo();
	for (i32 i = 2; i < words.count; i++) {
		m_Arguments.Add(words.Get(i));
	}
}

bool CTAIBUniversal::Begin() {
	if (!m_pDesc) {
		return End(ebrResultError);
	}
	if (m_nState == -1) {
		SetState("init");
		m_nPreviousState = m_nState;
	}
	return !m_bFinished;
}

// After "end" it still lives until the behaviour below agrees to stop. The actor takes the result before that.
bool CTAIBUniversal::Evaluate() {
	RunHandlers();
	if (m_bFinished && EndSubBehavior(STOP_NOW, false)) {
		return false;
	}
	if (UpdateSubBehavior() && m_pSubBehavior) {
		return true;
	}
	TellBehaviorEnd();
	ClearEventBits();
	return !m_bFinished;
}

void CTAIBUniversal::Stop() {
	if (m_pDesc) {
		m_bStopping = true;
		SetState("end");
	}
}

// --- States

bool CTAIBUniversal::SetState(const char* name) {
	if (!EqualNoCase(name, "end")) {
		return CLuaSMRunner::SetState(name);
	}
	if (m_bFinished || m_bHasResult) {
		return false;
	}
	m_bFinished = true;
	SetResult(ebrReady);
	return SetState(m_pDesc ? m_pDesc->m_nEndState : -1);
}

// While it is being stopped, the behaviours below have been stopped already.
bool CTAIBUniversal::SetState(i32 index) {
	if (index == -1) {
		return false;
	}
	const bool isFree = !m_pSubBehavior || m_bStopping || (!m_bInsideChain && EndSubBehavior(STOP_NOW, false));
	if (!isFree || TestEventBit(index)) {
		m_nDeferredState = index;
		return false;
	}
	SetEventBit(index);
	m_nDeferredState = -1;
	m_bSubBehaviorEnded = false;
	return CLuaSMRunner::SetState(index);
}

void CTAIBUniversal::SetDescription(const char* name) {
	m_pDesc = g_pAIManager ? g_pAIManager->FindUBehavior(name) : nullptr;
}

// --- Asking the handlers

static i32 GetIndexOf(const CEntity* entity) {
	return entity ? entity->dwNumber : NO_ENTITY;
}

CLuaUBInfo CTAIBUniversal::MakeInfo() {
	CLuaUBInfo info;
	info.pBeh = GetScriptRef();
	info.self_id = m_pActor->dwNumber;
	return info;
}

// Handlers of the description itself get no arguments.
std::string CTAIBUniversal::Ask(const CLuaHandlers& handlers, SMHandler handler, const CLuaUBInfo& info) {
	const bool isCommon = &handlers == m_pDesc;
	return handlers.Call(m_pDesc->m_State, handler, info, isCommon ? LuaArgument() : ViewOf<&CTAIBUniversal::m_Arguments>(*this));
}

std::string CTAIBUniversal::CallHandler(const CLuaHandlers& handlers, SMHandler handler, const CLuaSMEvent* event) {
	if (!handlers.HasHandler(handler)) {
		return {};
	}
	CLuaUBInfo info = MakeInfo();
	if (event) {
		info.ev = *event;
		info.enemy_id = GetIndexOf(m_pActor->AIR_GetEnemyPtr());
	} else {
		info.beh_res = i32(m_dwEndedResult);
	}
	return Ask(handlers, handler, info);
}

bool CTAIBUniversal::Follow(const std::string& answer) {
	return !answer.empty() && SetState(answer.c_str());
}

bool CTAIBUniversal::HasHandler(SMHandler handler) const {
	const CLuaScriptState* state = GetState();
	return state && state->HasHandler(handler);
}

// A change of state ends the round.
void CTAIBUniversal::RunHandlers() {
	if (CheckTimer()) {
		return;
	}
	if (const CLuaScriptState* state = GetState()) {
		const i32 deferred = m_nDeferredState;
		if (deferred != -1 ? SetState(deferred) : Follow(CallHandler(*state, SMH_EVALUATE, nullptr))) {
			return;
		}
	}
	if (!NoticeAlarm()) {
		NoticeEnemy();
	}
}

// The alarm must be in view, or hidden only by something close to it.
bool CTAIBUniversal::NoticeAlarm() {
	static constexpr f32 LEAST_WAY = 0.3f;
	QVec3 place;
	i32 type;
	if (!HasHandler(SMH_ALARM) || !m_pActor->AIR_AlarmInFrame(place, type)) {
		return false;
	}
	const TraceResult view = NavTrace(m_pActor->GetEyePosition(), place, {}, SIGHT_MASK);
	if (view.startSolid || view.fraction < LEAST_WAY) {
		return false;
	}
	CLuaUBInfo info = MakeInfo();
	info.alarm = type;
	info.enemy_id = GetIndexOf(m_pActor->GetLinkedEntity());
	return Follow(Ask(*GetState(), SMH_ALARM, info));
}

// "detectenemy" comes in every frame in which the enemy is seen, "lostenemy" once afterwards.
void CTAIBUniversal::NoticeEnemy() {
	const bool wasSeen = std::exchange(m_bEnemySeen, m_pActor->AIR_LastEnemyTrue());
	const SMHandler handler = m_bEnemySeen ? SMH_DETECT_ENEMY : SMH_LOST_ENEMY;
	const CEntity* enemy = m_pActor->AIR_GetEnemyPtr();
	if (!HasHandler(handler) || !(m_bEnemySeen ? enemy != nullptr : wasSeen)) {
		return;
	}
	CLuaUBInfo info = MakeInfo();
	info.enemy_id = GetIndexOf(enemy);
	info.dist = m_bEnemySeen ? FloatToInt(m_pActor->AIR_DistToEnemy()) : 0;
	Follow(Ask(*GetState(), handler, info));
}

// The event may come out of the behaviour below, which must not be deleted then.
bool CTAIBUniversal::ProcessScriptEvent(const CLuaSMEvent& event) {
	const bool before = std::exchange(m_bInsideChain, m_pActor->m_nChainCalls > 1);
	const bool changed = OnScriptEvent(event);
	m_bInsideChain = before;
	return changed;
}

// --- The behaviour below

void CTAIBUniversal::SetBehavior(const char* command) {
	m_PendingCommand.Set(command);
	m_bCommandPending = true;
}

// Making the new one may call scripts, which may ask for the next.
bool CTAIBUniversal::CheckSubBehaviors() {
	if (std::exchange(m_bCommandPending, false)) {
		const TShortString command = m_PendingCommand;
		SetSubBehaviorByString(command.text);
	}
	return m_pSubBehavior != nullptr;
}

void CTAIBUniversal::RestoreAfterSubBehavior() {
	if (m_pSubBehavior->m_bHasResult && !(m_pSubBehavior->m_dwResult & (ebrForcedEnd | ebrForcedEndWithIgnore))) {
		m_bSubBehaviorEnded = true;
		m_dwEndedResult = m_pSubBehavior->m_dwResult;
	}
}

// Behaviours that the next state starts begin in the same frame.
void CTAIBUniversal::TellBehaviorEnd() {
	const CLuaScriptState* state = GetState();
	if (std::exchange(m_bSubBehaviorEnded, false) && state && Follow(CallHandler(*state, SMH_BEHAVIOR_END, nullptr))) {
		UpdateSubBehavior();
	}
}

// --- What others ask

static const char* GetNameOf(const CLuaScriptState* state, const char* none) {
	return state ? state->m_Name.text : none;
}

const char* CTAIBUniversal::GetName() {
	static constexpr char UNKNOWN[] = "<unknown>";
	if (!m_pDesc) {
		return UNKNOWN;
	}
	m_DebugName = MakeText("%s: %s - %s", CBehavior::GetName(), m_pDesc->m_Name.text, GetNameOf(GetState(), UNKNOWN)).text;
	return m_DebugName.c_str();
}

TText CTAIBUniversal::GetDebugInfo() {
	return MakeText("Current state - %s", GetNameOf(GetState(), "<NULL>"));
}

void CTAIBUniversal::FillEventInfo() {
	CBehavior::FillEventInfo();
	if (m_pDesc) {
		m_EventInfo.scr_name = m_pDesc->m_Name.text;
	}
}

// --- Saving

void CTAIBUniversal::Archive(CMedia& media) {
	CBehavior::Archive(media);
	CLuaSMRunner::Archive(media);
	media.Archive(m_PendingCommand);
	media.Archive(m_bSubBehaviorEnded);
	media.Archive(m_bCommandPending);
	media.Archive(m_bEnemySeen);
	media.Archive(m_dwEndedResult);
	media.Archive(m_bStopping);
	media.Archive(m_bMayStop);
	const CLuaScriptState* state = m_pDesc ? m_pDesc->GetState(m_nDeferredState) : nullptr;
	TShortString deferred = state ? state->m_Name : TShortString();
	media.Archive(deferred);
	if (!media.saving) {
		m_nDeferredState = m_pDesc ? m_pDesc->FindState(deferred.text) : -1;
		FillEventInfo();
	}
}
