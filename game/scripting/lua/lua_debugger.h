// Stops scripts at breakpoints, for the host's tools.
#pragma once

#include <string>

#include "engine/breakpoints.h"
#include "game/core/index_list.h"

class CLuaState;
struct lua_Debug;
struct lua_State;

// There is one, g_pLuaDebugger, beside the script state of a level. It works only when lua_debugger_active was set when the
// level began. A stopped script waits within its line, and the host's tools are served from there.
class CLuaDebugger {
public:
	void Attach(CLuaState& state);
	// Removes the breakpoint in that line, or sets one. The file's name ignores case.
	void ToggleBreakpoint(i32 line, const char* file);
	void AddBreakpoint(i32 line, const char* file); // while there is room
	void RemoveBreakpoint(i32 slot);
	void StepOn(); // to the next line
	void Continue();
	// The value of an expression, which may use the stopped function's local variables; null for nil.
	const char* EvalWatch(const char* expression);
	const BreakpointList* GetBreakpoints() const;

	u8 m_bBroken = 0; // a script is stopped

private:
	static constexpr i32 MAX_BREAKPOINTS = 32;

	struct Breakpoint {
		i32 line = 0;
		TShortString file;
	};

	static bool LineHook(lua_State* L, lua_Debug* place);
	bool HasBreakpointInLine(i32 line) const;
	i32 FindBreakpoint(i32 line, const char* file) const; // -1 without one
	void Stop(lua_State* L, lua_Debug* place, const char* file);
	void Evaluate(lua_State* L, const char* expression);

	CLuaState* m_pState = nullptr;
	TIndexList<Breakpoint> m_Breakpoints{MAX_BREAKPOINTS, TAG_LEVEL};
	bool m_bStep = false;          // stops in every line
	lua_Debug* m_pPlace = nullptr; // where a script is stopped, and in which thread
	lua_State* m_pThread = nullptr;
	bool m_bHasValue = false; // of the last watch
	std::string m_Value;
};

extern CLuaDebugger* g_pLuaDebugger;
