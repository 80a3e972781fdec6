// Descriptions of state machines, which scripts register as tables:
//
//     RegisterSM({
//         init = {on_entry = function(info, args) info.pSM:SetTimer(3) end, timer_end = function() return "open" end},
//         open = {...},
//         on_script_event = function(info) ... end,       -- for states that don't have this handler
//         user_data = {...}
//     }, "gate", "base")
#pragma once

#include <string>

#include "game/scripting/lua/lua_value.h"

// The functions that a state may have, under their names in its table.
#define FOR_EACH_SM_HANDLER(X) \
	X(SMH_ENTRY, "on_entry") \
	X(SMH_EXIT, "on_exit") \
	X(SMH_TIMER_END, "timer_end") \
	X(SMH_STATES, "states") \
	X(SMH_BEHAVIOR_END, "behavior_end") \
	X(SMH_ALARM, "alarm") \
	X(SMH_DETECT_ENEMY, "detectenemy") \
	X(SMH_LOST_ENEMY, "lostenemy") \
	X(SMH_EVALUATE, "evaluate") \
	X(SMH_SCRIPT_EVENT, "on_script_event")

enum SMHandler : i32 {
#define SM_HANDLER_ENUMERATOR(id, name) id,
	FOR_EACH_SM_HANDLER(SM_HANDLER_ENUMERATOR)
#undef SM_HANDLER_ENUMERATOR
		SMH_TOTAL
};

// The handlers of one state, or of a whole description.
class CLuaHandlers {
public:
	// Functions in the table replace inherited ones.
	void ReadHandlers(const CLuaValue& table);
	bool HasHandler(SMHandler handler) const { return m_Functions[handler].IsNotNil(); }
	// Returns the name of the next state; empty without a handler or a result.
	std::string Call(CLuaState& state, SMHandler handler, const LuaArgument& info, const LuaArgument& arguments) const;

private:
	CLuaValue m_Functions[SMH_TOTAL];
};

struct CLuaScriptState : CLuaHandlers {
	TShortString m_Name;
	CLuaValue m_Table; // nil for a state that is only inherited
};

// Names of states ignore case, names of descriptions don't.
class CLuaSMDesc : public CLuaHandlers {
public:
	static constexpr i32 MAX_STATES = 24;

	CLuaSMDesc(CLuaState& owner, const char* name) : m_State(owner) { m_Name.Set(name); }
	~CLuaSMDesc();
	CLuaSMDesc(const CLuaSMDesc&) = delete;
	CLuaSMDesc& operator=(const CLuaSMDesc&) = delete;

	// Takes over the states and handlers of the base, which may be null, and then those of the table. States beyond
	// MAX_STATES are left out.
	void Build(const CLuaValue& table, const CLuaSMDesc* base);
	i32 FindState(const char* name) const;            // -1 without one
	const CLuaScriptState* GetState(i32 index) const; // or null
	// An ancestor, never the description itself; or null.
	const CLuaSMDesc* FindBase(const char* name) const;

	CLuaState& m_State;
	TShortString m_Name;
	const CLuaSMDesc* m_pBase = nullptr;
	CLuaValue m_Table;
	i32 m_nEndState = -1; // a machine never leaves the state named "end"

private:
	CLuaScriptState* FindOrAddState(const char* name);
	void BuildUserData();

	CLuaScriptState* m_pStates[MAX_STATES] = {};
	i32 m_nStates = 0;
};
