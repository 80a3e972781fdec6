// The game with a script state of its own, without a level.
#pragma once

#include "game/core/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/scripting/lua/lua_script.h"
#include "tests/support/test_host.h"

struct ScriptGame : TestFolder, TestGame {
	CLuaScript* script = Make();

	~ScriptGame() { DeleteObject(g_pLuaScript); }

	// Runs the text as a function and gives what it returns, as a text.
	std::string Run(const std::string& text) {
		CLuaValue result;
		const LuaStatus status = script->DoBuffer("function test() " + text + "\nend", "test");
		REQUIRE_MESSAGE(status == LS_DONE, Lines());
		REQUIRE_MESSAGE(script->Call("test", {}, &result) == LuaCall::DONE, Lines());
		return result.IsNil() ? "nil" : result.ToString();
	}

	// Saves the scripts' values, and goes on with a new state that has loaded them.
	void Reload() {
		for (bool saving : {true, false}) {
			CMedia media(false);
			REQUIRE((saving ? media.OpenForWrite("scripts", "sav") : media.OpenForRead("scripts", "sav")));
			script->Archive(media);
			REQUIRE_MESSAGE(!media.failed, Lines());
			if (saving) {
				script = Make();
			}
		}
	}

private:
	static CLuaScript* Make() {
		DeleteObject(g_pLuaScript);
		g_pLuaScript = MakeObject<CLuaScript>(TAG_LEVEL);
		g_pLuaScript->Init();
		return g_pLuaScript;
	}
};
