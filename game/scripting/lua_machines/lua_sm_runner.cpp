#include "game/scripting/lua_machines/lua_sm_runner.h"

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "engine/text.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/tagged_memory.h"
#include "game/entities/script_vars.h"
#include "game/scripting/lua_machines/lua_sm_event.h"

CLuaSMRunner::~CLuaSMRunner() {
	DeleteObject(m_pVars);
}

// --- States

bool CLuaSMRunner::SetState(i32 index) {
	if (index == -1 || !m_pDesc) {
		return false;
	}
	m_bTimerRunning = false;
	if (m_nState != -1 && m_nState == m_pDesc->m_nEndState) {
		return false;
	}
	m_nPreviousState = m_nState;
	m_nState = index;
	if (const CLuaScriptState* left = m_pDesc->GetState(m_nPreviousState)) {
		CallHandler(*left, SMH_EXIT);
	}
	const CLuaScriptState* entered = m_pDesc->GetState(index);
	const std::string answer = entered ? CallHandler(*entered, SMH_ENTRY) : std::string();
	return answer.empty() || FollowEntry(answer);
}

// Scripts may send a machine round in circles, so the number of changes is limited.
bool CLuaSMRunner::FollowEntry(const std::string& answer) {
	static constexpr i32 MOST_CHANGES = 100;
	if (m_nChanges + 1 >= MOST_CHANGES) {
		gm->Warning(0, "Lua state machine '%s' changes its state without end; it stays in '%s'", m_pDesc->m_Name.text,
		            GetState()->m_Name.text);
		return true;
	}
	m_nChanges++;
	const bool changed = SetState(answer.c_str());
	m_nChanges--;
	return changed;
}

bool CLuaSMRunner::SetState(const char* name) {
	if (EqualNoCase(name, "prev_state")) {
		return SetState(m_nPreviousState);
	}
	if (EqualNoCase(name, "end")) {
		m_bFinished = true;
		return SetState(m_pDesc ? m_pDesc->m_nEndState : -1);
	}
	const i32 state = m_pDesc ? m_pDesc->FindState(name) : -1;
	if (m_pDesc && state == -1 && !m_bMissesState) {
		m_bMissesState = true;
		gm->Warning(0, "Lua state machine '%s' has no state '%s'", m_pDesc->m_Name.text, name);
	}
	return SetState(state);
}

bool CLuaSMRunner::OnScriptEvent(const CLuaSMEvent& event) {
	const CLuaScriptState* state = GetState();
	if (!state) {
		return false;
	}
	const CLuaHandlers& handlers = state->HasHandler(SMH_SCRIPT_EVENT) ? static_cast<const CLuaHandlers&>(*state) : *m_pDesc;
	const std::string answer = CallHandler(handlers, SMH_SCRIPT_EVENT, &event);
	return !answer.empty() && SetState(answer.c_str());
}

// --- Timer

// The clock of the AI, which scripts can hold, too. A pause of a game of several players doesn't hold it: a timer may end the pause.
static f64 GetTimerClock() {
	return g_fAIMoment + f64(g_nPausedTime) * 0.001;
}

void CLuaSMRunner::SetTimer(f32 duration, f32 passed) {
	m_fTimerDuration = duration;
	m_fTimerStart = GetTimerClock() - passed;
	m_bTimerRunning = true;
}

void CLuaSMRunner::StopTimer() {
	m_fTimerDuration = 0;
	m_fTimerStart = 0;
	m_bTimerRunning = false;
}

bool CLuaSMRunner::CheckTimer() {
	const CLuaScriptState* state = GetState();
	if (!state || !state->HasHandler(SMH_TIMER_END) || !m_bTimerRunning || GetTimerClock() - m_fTimerStart <= m_fTimerDuration) {
		return false;
	}
	m_bTimerRunning = false;
	const std::string answer = CallHandler(*state, SMH_TIMER_END);
	return !answer.empty() && SetState(answer.c_str());
}

// --- Variables

i32 CLuaSMRunner::GetVar(const char* name) const {
	return CScriptVars::GetInteger(m_pVars, name);
}

const char* CLuaSMRunner::GetStringVar(const char* name) const {
	return CScriptVars::GetText(m_pVars, name);
}

void CLuaSMRunner::SetVar(const char* name, i32 value) {
	CScriptVars::SetInteger(m_pVars, name, value);
}

void CLuaSMRunner::SetVar(const char* name, const char* value) {
	CScriptVars::SetText(m_pVars, name, value);
}

// --- Saving

// States are saved by name, because their numbers depend on the order in which the scripts' table is iterated.
void CLuaSMRunner::Archive(CMedia& media) {
	const auto nameOf = [this](i32 index) {
		const CLuaScriptState* state = m_pDesc ? m_pDesc->GetState(index) : nullptr;
		return state ? state->m_Name : TShortString();
	};
	TShortString previous = nameOf(m_nPreviousState);
	TShortString present = nameOf(m_nState);
	TShortString description = m_pDesc ? m_pDesc->m_Name : TShortString();
	media.Archive(previous);
	media.Archive(present);
	media.ArchiveUnsigned(m_nPreviousState);
	media.ArchiveUnsigned(m_nState);
	ArchiveGameSeconds(media, m_fTimerStart);
	media.Archive(m_fTimerDuration);
	media.Archive(m_bTimerRunning);
	media.ArchiveSigned(m_dwEventBits);
	media.ArchiveUnsigned(m_nSlot);
	if (!media.saving) {
		m_Arguments.Clear();
	}
	media.Archive(m_Arguments);
	media.Archive(m_bFinished);
	media.Archive(description);
	if (!media.saving) {
		SetDescription(description.text);
		m_nPreviousState = m_pDesc ? m_pDesc->FindState(previous.text) : -1;
		m_nState = m_pDesc ? m_pDesc->FindState(present.text) : -1;
	}
	CScriptVars::Archive(media, m_pVars);
}
