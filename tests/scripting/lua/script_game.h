// The game with a script state of its own, without a level.
#pragma once

#include "game/core/tagged_memory.h"
#include "game/scripting/lua/lua_script.h"
#include "tests/support/test_host.h"

struct ScriptGame : TestFolder, TestGame {
	CLuaScript& script = *Make();

	~ScriptGame() { DeleteObject(g_pLuaScript); }

	// Runs the text as a function and gives what it returns, as a text.
	std::string Run(const std::string& text) {
		CLuaValue result;
		const LuaStatus status = script.DoBuffer("function test() " + text + "\nend", "test");
		REQUIRE_MESSAGE(status == LS_DONE, Lines());
		REQUIRE_MESSAGE(script.Call("test", {}, &result) == LuaCall::DONE, Lines());
		return result.IsNil() ? "nil" : result.ToString();
	}

private:
	static CLuaScript* Make() {
		g_pLuaScript = MakeObject<CLuaScript>(TAG_LEVEL);
		g_pLuaScript->Init();
		return g_pLuaScript;
	}
};
