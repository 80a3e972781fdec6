// A running state machine.
#pragma once

#include <string>

#include "engine/event_args.h"
#include "game/scripting/lua_machines/lua_sm_desc.h"

class CMedia;
class CScriptVars;
struct CLuaSMEvent;

// Machines of entities and universal behaviours of actors are runners. A handler returns the name of the next state:
// "prev_state" goes back, "end" ends the machine, and a name that the description doesn't have changes nothing. Entering a
// state stops the timer.
class CLuaSMRunner {
public:
	CLuaSMRunner() = default;
	virtual ~CLuaSMRunner();
	CLuaSMRunner(const CLuaSMRunner&) = delete;
	CLuaSMRunner& operator=(const CLuaSMRunner&) = delete;

	// Leaves the present state, enters the other one, and continues wherever its "on_entry" leads. Returns whether the
	// state has changed.
	virtual bool SetState(i32 index);
	virtual bool SetState(const char* name);
	// Offers the event to the present state, and then to the description.
	virtual bool OnScriptEvent(const CLuaSMEvent& event);
	// Calls a handler of the description or of one of its states. The kind of runner decides what the handler is told.
	// Handlers of the description itself get no arguments.
	virtual std::string CallHandler(const CLuaHandlers& handlers, SMHandler handler, const CLuaSMEvent* event = nullptr) = 0;
	virtual void SetDescription(const char* name) = 0;

	const CLuaScriptState* GetState() const { return m_pDesc ? m_pDesc->GetState(m_nState) : nullptr; }
	// Some of that time may have passed already.
	void SetTimer(f32 duration, f32 passed = 0);
	void StopTimer();
	// Calls "timer_end" when the time is up.
	bool CheckTimer();

	// --- Named variables; see CScriptVars ---
	i32 GetVar(const char* name) const;
	const char* GetStringVar(const char* name) const; // or null
	void SetVar(const char* name, i32 value);
	void SetVar(const char* name, const char* value);

	// --- Marks for the states that a universal behaviour has entered in this frame; every 32nd state shares a mark ---
	void SetEventBit(i32 state) { m_dwEventBits |= 1u << (state & 31); }
	bool TestEventBit(i32 state) const { return m_dwEventBits & (1u << (state & 31)); }
	void ClearEventBits() { m_dwEventBits = 0; }

	void Archive(CMedia& media);

	CScriptVars* m_pVars = nullptr;
	i32 m_nSlot = -1;
	const CLuaSMDesc* m_pDesc = nullptr;
	bool m_bFinished = false; // has reached "end"
	bool m_bTimerRunning = false;
	f32 m_fTimerDuration = 0; // seconds
	f64 m_fTimerStart = 0;    // on the clock of the AI
	i32 m_nPreviousState = -1;
	i32 m_nState = -1;
	CVarsContainer m_Arguments; // passed to every handler
	u32 m_dwEventBits = 0;

private:
	bool FollowEntry(const std::string& answer);

	i32 m_nChanges = 0;          // chain of changes that caused one another
	bool m_bMissesState = false; // has warned of a state that doesn't exist; a handler may name it in each frame
};
