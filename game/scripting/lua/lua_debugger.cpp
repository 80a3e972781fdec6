#include "game/scripting/lua/lua_debugger.h"

#include <cstring>
#include <optional>
#include <utility>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/sys_timer.h"
#include "engine/text.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/scripting/lua/lua_internals.h"

CLuaDebugger* g_pLuaDebugger = nullptr;

void CLuaDebugger::Attach(CLuaState& state) {
	m_pState = &state;
	SetLineHook(state.GetThread(), lua_debugger_active.Int() != 0 ? LineHook : nullptr);
}

// --- Breakpoints

i32 CLuaDebugger::FindBreakpoint(i32 line, const char* file) const {
	for (const i32 slot : m_Breakpoints) {
		if (m_Breakpoints[slot].line == line && EqualNoCase(m_Breakpoints[slot].file.text, file)) {
			return slot;
		}
	}
	return -1;
}

void CLuaDebugger::ToggleBreakpoint(i32 line, const char* file) {
	TShortString name;
	name.Set(file);
	const i32 known = FindBreakpoint(line, name.text);
	known != -1 ? RemoveBreakpoint(known) : AddBreakpoint(line, name.text);
}

void CLuaDebugger::AddBreakpoint(i32 line, const char* file) {
	if (const i32 slot = m_Breakpoints.Take(); slot != -1) {
		m_Breakpoints[slot].line = line;
		m_Breakpoints[slot].file.Set(file);
	}
}

void CLuaDebugger::RemoveBreakpoint(i32 slot) {
	if (m_Breakpoints.IsUsed(slot)) {
		m_Breakpoints.Release(slot);
	}
}

// The host's tools read the slots directly from memory.
const BreakpointList* CLuaDebugger::GetBreakpoints() const {
	static_assert(sizeof(Breakpoint) == offsetof(BreakpointNode, free));
	return reinterpret_cast<const BreakpointList*>(&m_Breakpoints);
}

// --- Stops

void CLuaDebugger::StepOn() {
	m_bStep = true;
	m_bBroken = 0;
}

void CLuaDebugger::Continue() {
	m_bStep = false;
	m_bBroken = 0;
}

bool CLuaDebugger::HasBreakpointInLine(i32 line) const {
	for (const i32 slot : m_Breakpoints) {
		if (m_Breakpoints[slot].line == line) {
			return true;
		}
	}
	return false;
}

// Compares the file only where the line fits. While a script is stopped, functions that a watch calls run through.
bool CLuaDebugger::LineHook(lua_State* L, lua_Debug* place) {
	CLuaDebugger* debugger = g_pLuaDebugger;
	if (!debugger || debugger->m_bBroken || !(debugger->m_bStep || debugger->HasBreakpointInLine(place->currentline))) {
		return false;
	}
	lua_getinfo(L, "S", place);
	// The interpreter shortens the names of files, but not their sources.
	const bool isFile = place->source[0] == '@';
	const char* name = isFile ? place->source + 1 : place->source;
	TShortString cut; // cut like the names of breakpoints
	cut.Set(name);
	if (!debugger->m_bStep && debugger->FindBreakpoint(place->currentline, cut.text) == -1) {
		return false;
	}
	debugger->Stop(L, place, isFile ? name : place->short_src);
	return true;
}

void CLuaDebugger::Stop(lua_State* L, lua_Debug* place, const char* file) {
	m_pThread = L;
	m_pPlace = place;
	m_bBroken = 1;
	HostServices& host = *gm->GetHostServices();
	host.DebuggerBreak(place->currentline, file);
	while (m_bBroken) {
		g_pSysTimer->Update(0);
		host.PumpHost(gm->pClock);
	}
	m_pThread = nullptr;
	m_pPlace = nullptr;
}

// --- Watches

static constexpr char FUNCTION[] = "LUA_DEBUGGER_WATH_EXPRESSION";

// Leaves the values of the function's local variables on the stack, and returns their names as a parameter list. The
// interpreter's own variables begin with a bracket.
static int PushLocals(lua_State* L, lua_Debug* place, std::string& names) {
	static constexpr size_t LONGEST_LIST = 254;
	int count = 0;
	for (int number = 1; const char* name = lua_getlocal(L, place, number); number++) {
		if (name[0] == '(' || names.size() + 1 + std::strlen(name) > LONGEST_LIST) {
			lua_pop(L, 1);
			continue;
		}
		names += count++ ? "," : "";
		names += name;
	}
	return count;
}

// Makes a function from the expression, with the local variables as its parameters.
void CLuaDebugger::Evaluate(lua_State* L, const char* expression) {
	static constexpr int MOST_LOCALS = 200; // limit of a function
	luaL_checkstack(L, MOST_LOCALS + PUSH_ROOM, "too many local variables");
	std::string names;
	const int count = m_pPlace ? PushLocals(L, m_pPlace, names) : 0;
	char text[1024];
	FormatText(text, sizeof text, "function %s(%s) return %s; end; ", FUNCTION, names.c_str(), expression);
	if (m_pState->LoadText(text, text) != LS_DONE) {
		lua_error(L);
	}
	lua_call(L, 0, 0);
	GetRawField(L, LUA_GLOBALSINDEX, FUNCTION);
	lua_insert(L, -1 - count);
	lua_call(L, count, 1);
	const char* value = ToText(L, -1);
	m_bHasValue = value;
	m_Value = value ? value : "";
}

const char* CLuaDebugger::EvalWatch(const char* expression) {
	if (!expression || !*expression || !m_pState) {
		return nullptr;
	}
	std::optional<LuaThreadScope> stopped;
	if (m_pThread) {
		stopped.emplace(*m_pState, m_pThread);
	}
	const bool printsMessages = std::exchange(m_pState->m_bMessages, false);
	std::string error;
	const LuaStatus status = RunProtected(
		*m_pState, [&](lua_State* L) { Evaluate(L, expression); }, &error);
	m_pState->m_bMessages = printsMessages;
	if (status != LS_DONE) {
		return "Cannot parse expression";
	}
	return m_bHasValue ? m_Value.c_str() : nullptr;
}
