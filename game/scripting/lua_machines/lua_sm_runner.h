// A state machine at work.
#pragma once

#include <string>

#include "engine/event_args.h"
#include "game/scripting/lua_machines/lua_sm_desc.h"

class CMedia;
class CScriptVars;
struct CLuaSMEvent;

// The machines of entities and the universal behaviours of actors are runners. A handler answers with the
// name of the state to go to: "prev_state" goes back, "end" ends the machine, and a name that the
// description lacks changes nothing. Entering a state stops the timer.
class CLuaSMRunner {
public:
	CLuaSMRunner() = default;
	virtual ~CLuaSMRunner();
	CLuaSMRunner(const CLuaSMRunner&) = delete;
	CLuaSMRunner& operator=(const CLuaSMRunner&) = delete;

	// Leave the present state and enter the other one, and go on where its "on_entry" leads. Answer whether
	// the state has changed.
	virtual bool SetState(i32 index);
	virtual bool SetState(const char* name);
	// Offers the event to the present state, or else to the description.
	virtual bool OnScriptEvent(const CLuaSMEvent& event);
	// Calls a handler of the description or of one of its states with what this kind of runner tells its
	// handlers. Those of the description itself get no arguments.
	virtual std::string CallHandler(const CLuaHandlers& handlers, SMHandler handler, const CLuaSMEvent* event = nullptr) = 0;
	virtual void SetDescription(const char* name) = 0;

	const CLuaScriptState* GetState() const { return m_pDesc ? m_pDesc->GetState(m_nState) : nullptr; }
	// Some of the seconds may have passed already.
	void SetTimer(f32 duration, f32 passed = 0);
	void StopTimer();
	// Calls "timer_end" once the time is over.
	bool CheckTimer();

	// --- Named variables; see CScriptVars ---
	i32 GetVar(const char* name) const;
	const char* GetStringVar(const char* name) const; // or null
	void SetVar(const char* name, i32 value);
	void SetVar(const char* name, const char* value);

	// --- Marks for the states that a universal behaviour has entered within a frame; 32 states apart share one ---
	void SetEventBit(i32 state) { m_dwEventBits |= 1u << (state & 31); }
	bool TestEventBit(i32 state) const { return m_dwEventBits & (1u << (state & 31)); }
	void ClearEventBits() { m_dwEventBits = 0; }

	void Archive(CMedia& media);

	CScriptVars* m_pVars = nullptr;
	i32 m_nSlot = -1;
	const CLuaSMDesc* m_pDesc = nullptr;
	bool m_bFinished = false; // has gone to "end"
	bool m_bTimerRunning = false;
	f32 m_fTimerDuration = 0; // seconds
	f32 m_fTimerStart = 0;    // on the clock of the AI
	i32 m_nPreviousState = -1;
	i32 m_nState = -1;
	CVarsContainer m_Arguments; // for every handler
	u32 m_dwEventBits = 0;

private:
	bool FollowEntry(const std::string& answer);

	i32 m_nChanges = 0; // caused by one another
};
