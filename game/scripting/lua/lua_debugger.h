// Stops scripts at breakpoints, for the host's tools.
#pragma once

#include "engine/breakpoints.h"

class CLuaState;

// There is one, g_pLuaDebugger, beside the script state of a level.
class CLuaDebugger {
public:
	CLuaDebugger();
	~CLuaDebugger();

	void Attach(CLuaState& state);
	// Removes the breakpoint of that line, or sets one.
	void ToggleBreakpoint(i32 line, const char* file);
	void StepOn();
	void Continue();
	// The value of an expression, with the stopped function's local variables; null for none.
	const char* EvalWatch(const char* expression);
	const BreakpointList* GetBreakpoints();

	u8 m_bBroken = 0; // scripts stand still
};

extern CLuaDebugger* g_pLuaDebugger;
