// The game with a script state of its own, without a level.
#pragma once

#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_script.h"
#include "tests/support/test_host.h"

struct ScriptGame : TestFolder, TestGame {
	CLuaScript* script = Make();

	~ScriptGame() { DeleteObject(g_pLuaScript); }

	// Runs the text as a function and returns its result as a text.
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

// Keeps the events that it gets.
struct Listener : CEntity {
	std::vector<EventPtr> heard;
	bool takes = true;

	bool ProcessEvent(CEvent* event, bool keep) override {
		if (takes) {
			heard.emplace_back(event);
		}
		return takes;
	}
};

// For tests of the functions that scripts can call.
struct FunctionGame : ScriptGame {
	FunctionGame() { gm->pConsole->SetVariableInt("lua_script_log", 1); }

	// One wide room with the given lines behind it; its scripts are those that Run uses then.
	void StartLevel(const std::string& lines = "") {
		Write("levels/hall/hall.map", "room hall\nvolume -50000 0 -50000  50000 100000 50000\n" + lines);
		const std::string error = host.StartLevel("hall");
		REQUIRE(error == "");
		script = g_pLuaScript;
		recorder.Clear();
	}
	CEntity* Add(u32 type, i32 count = 1) {
		CEntity* entity = nullptr;
		while (count-- > 0) {
			entity = g_pEM->Create(type);
			REQUIRE(entity);
		}
		return entity;
	}
	// Replaces an entity from then on.
	Listener* AddListener(const char* name) {
		Listener* listener = new Listener;
		listener->m_dwType = ET_DUMMY;
		listener->dwNumber = Add(ET_DUMMY)->dwNumber;
		delete g_pEM->ReplaceEntity(listener->dwNumber, listener);
		listener->SetName(name, false);
		return listener;
	}
	// The effects that the call has sent to clients.
	std::vector<SentEffect> Send(const std::string& call) {
		recorder.Clear();
		Run(call);
		return recorder.effects;
	}
	// The value of the expression as a text.
	std::string Ask(const std::string& expression) { return Run("return " + expression); }
	bool Warns(const std::string& call, const char* words) {
		recorder.Clear();
		Run(call);
		return recorder.Has(LogKind::Warning, words);
	}
};
