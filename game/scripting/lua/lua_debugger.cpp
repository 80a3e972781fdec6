#include "game/scripting/lua/lua_debugger.h"

CLuaDebugger* g_pLuaDebugger = nullptr;

CLuaDebugger::CLuaDebugger() {}
CLuaDebugger::~CLuaDebugger() {}
void CLuaDebugger::Attach(CLuaState& state) {}
void CLuaDebugger::ToggleBreakpoint(i32 line, const char* file) {}
void CLuaDebugger::StepOn() {}
void CLuaDebugger::Continue() {}

const char* CLuaDebugger::EvalWatch(const char* expression) {
	return nullptr;
}

const BreakpointList* CLuaDebugger::GetBreakpoints() {
	return nullptr;
}
