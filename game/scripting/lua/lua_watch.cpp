// Ends scripts that would freeze or starve the server: an endless loop, or a table that grows for ever, becomes a script
// error with file and line. The interpreter has room for only one hook, so the debugger gets its lines from here too.
#include <chrono>
#include <utility>

#include "game/scripting/lua/lua_internals.h"

f32 CLuaState::s_fLongestRun = 10;
i32 CLuaState::s_nMostMegabytes = 1024;

// Instructions between two checks.
static constexpr int INTERVAL = 10000;

static LuaLineHook s_pLineHook = nullptr;

static int GetHookMask() {
	return LUA_MASKCOUNT | (s_pLineHook ? LUA_MASKLINE : 0);
}

void SetLineHook(lua_State* L, LuaLineHook hook) {
	s_pLineHook = hook;
	lua_sethook(L, lua_gethook(L), GetHookMask(), lua_gethookcount(L));
}

static f32 GetSeconds() {
	using namespace std::chrono;
	static const steady_clock::time_point start = steady_clock::now();
	return duration<f32>(steady_clock::now() - start).count();
}

// A hook has no call level of its own, so the running line is at level 0.
static void EndRun(lua_State* L, const char* format, f64 number) {
	luaL_where(L, 0);
	lua_pushfstring(L, format, number);
	lua_concat(L, 2);
	lua_error(L);
}

void CLuaState::WatchRun(lua_State* L, lua_Debug* place) {
	CLuaState& owner = *lua_getowner(L);
	if (place->event != LUA_HOOKCOUNT) {
		if (s_pLineHook && s_pLineHook(L, place)) {
			owner.m_fRunStart = -1; // the time for which the script was stopped doesn't count
		}
		return;
	}
	if (lua_gc(L, LUA_GCCOUNT, 0) / 1024 >= s_nMostMegabytes) {
		lua_gc(L, LUA_GCCOLLECT, 0);
		if (lua_gc(L, LUA_GCCOUNT, 0) / 1024 >= s_nMostMegabytes) {
			EndRun(L, "the scripts take more than %f megabytes", f64(s_nMostMegabytes));
		}
	}
	// Most runs end before the first check, and need no clock.
	if (owner.m_fRunStart < 0) {
		owner.m_fRunStart = GetSeconds();
	} else if (GetSeconds() - owner.m_fRunStart > s_fLongestRun) {
		// A script that catches its errors gets another one at once, until it has ended.
		owner.m_bEnding = true;
		lua_sethook(L, WatchRun, LUA_MASKCOUNT, 1);
		EndRun(L, "the script has run for %f seconds without an end", f64(s_fLongestRun));
	}
}

void CLuaState::StartWatch(lua_State* L) {
	m_fRunStart = -1;
	if (std::exchange(m_bEnding, false)) {
		lua_sethook(L, WatchRun, GetHookMask(), INTERVAL);
	}
}
