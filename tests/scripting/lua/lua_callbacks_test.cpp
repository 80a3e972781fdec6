#include <doctest/doctest.h>

#include "game/core/game_cvars.h"
#include "game/creatures/player/player.h"
#include "game/creatures/player/statis_manager.h"
#include "game/editors/entities/entity_editor.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_binding.h"
#include "tests/scripting/lua/script_game.h"

// Every function notes its name and arguments in "log".
static constexpr char RECORDER[] = R"(
	log = ''
	for _, name in {'OnDamage', 'OnDamage_client0', 'OnDamage_box', 'OnDestroy_UNNAMED', 'OnDead', 'OnDeadCommon', 'OnDead_client0',
	                'OnPickup_box', 'OnActivate_box', 'OnLevelEnd', 'OnPlayerConnect', 'OnCrossWater_box', 'OnLevelStart'} do
		_G[name] = function(...)
			log = log .. name
			for i = 1, arg.n do log = log .. ' ' .. tostring(arg[i]) end
			log = log .. ';'
		end
	end
)";

struct CallbackGame : ScriptGame {
	CEntity* box = Make(ET_CUSTOM, "box");
	CEntity* player = Make(ET_PLAYER, "Visitor");

	CallbackGame() { Run(RECORDER); }

	static CEntity* Make(u32 type, const char* name) {
		CEntity* entity = g_pEM->Create(type);
		REQUIRE(entity);
		entity->SetName(name, false);
		return entity;
	}
	std::string TakeLog() {
		const std::string log = Run("return log");
		Run("log = ''");
		return log;
	}
};

TEST_CASE("Callbacks have the names and conditions that scripts rely on") {
	CallbackGame game;
	CLuaScript& script = *game.script;
	const i32 box = game.box->dwNumber, player = game.player->dwNumber;
	const std::string boxText = std::to_string(box), playerText = std::to_string(player);

	script.OnDamage(box, -1, -1, 2, 12.5f);
	CHECK(game.TakeLog() == ""); // hasn't asked for it
	game.box->m_dwScriptCallbacks = SCB_DAMAGE | SCB_DESTROY | SCB_PICKUP;
	game.player->m_dwScriptCallbacks = SCB_DAMAGE;
	script.OnDamage(box, -1, -1, 2, 12.5f);
	script.OnDamage(player, box, -1, 2, 1);
	CHECK(game.TakeLog() == "OnDamage_box " + boxText + " -1 -1 2 12.5;OnDamage_client0 " + playerText + " " + boxText + " -1 2 1;");
	script.OnDead(player, -1, 3);
	CHECK(game.TakeLog() == "OnDeadCommon " + playerText + " -1 3;OnDead_client0 " + playerText + " -1 3;");
	script.OnActivate(box, player, true);
	CHECK(game.TakeLog() == "OnActivate_box " + boxText + " " + playerText + " 1;");

	gm->pConsole->SetVariableInt("g_gamemode", 1);
	script.OnDamage(player, box, -1, 2, 1);
	CHECK(game.TakeLog() == "OnDamage " + playerText + " " + boxText + " -1 2 1;");
	script.OnDead(player, -1, 3);
	CHECK(game.TakeLog() == "OnDead " + playerText + " -1 3;OnDeadCommon " + playerText + " -1 3;");
	script.OnPickup(box, player, "key");
	CHECK(game.TakeLog() == ""); // players need the common function
	game.Run("function OnPickup(e, p, item) log = log .. item end");
	script.OnPickup(box, player, "key");
	CHECK(game.TakeLog() == "keyOnPickup_box " + boxText + " " + playerText + ";");
	gm->pConsole->SetVariableInt("g_gamemode", 0);

	game.box->SetName("", false);
	script.OnDestroy(box, 4095, 1);
	CHECK(game.TakeLog() == "OnDestroy_UNNAMED " + boxText + " 4095 1;");
	game.box->SetName("box", false);

	CEntityEditor editor;
	g_pEntityEditor = &editor;
	script.OnDamage(box, -1, -1, 2, 1);
	script.OnCrossWater(box);
	script.OnPlayerConnect(game.player);
	script.OnLevelEnd();
	CHECK(game.TakeLog() == "OnPlayerConnect " + playerText + ";OnLevelEnd;");
	g_pEntityEditor = nullptr;

	script.OnLevelStart();
	script.OnLevelStart();
	CHECK(game.TakeLog() == "OnLevelStart;");
	script.CreateNameTable();
	CHECK(game.Run("return NameTable.box") == boxText);
}

TEST_CASE("A callback that fails counts as missing, and says where") {
	ScriptGame game;
	CHECK(game.script->IsSavingAllowed());
	game.Run("function IsSavingAllowed() return nil end");
	CHECK(!game.script->IsSavingAllowed());
	game.Write("check.lua", "function IsSavingAllowed()\n\tlocal a = missing.field\nend\nfunction ApplySkill_armor(v) error('no') end");
	game.script->RunFile("check.lua");
	game.recorder.Clear();
	CHECK(game.script->IsSavingAllowed());
	CHECK(game.recorder.Has(LogKind::Developer, "check.lua:2: attempt to index global 'missing'"));
	// The interpreter itself gives no line for this one.
	game.Run("function IsSavingAllowed() coroutine.yield() end");
	CHECK(game.script->IsSavingAllowed());
	CHECK(game.recorder.Has(LogKind::Developer, ":1: attempt to yield"));
	f32 armor = 5;
	CHECK(!game.script->ApplySkill("armor", 1, &armor));
	CHECK(armor == 5);
	game.Run("function ApplySkill_armor(v) return v * 2 end");
	CHECK(game.script->ApplySkill("armor", 1.5f, &armor));
	CHECK(armor == 3);
}

// --- What the module gives

static i32 s_nAlive = 0;

struct Guard {
	Guard() { s_nAlive++; }
	~Guard() { s_nAlive--; }
};

// Calls itself through the callback, and fails at the deepest level.
static i32 Descend(CLuaState& state) {
	Guard guard;
	const i32 level = state.stack.GetInteger(1);
	const i32 top = state.stack.GetTop();
	CLuaValue result;
	const LuaCall call = state.Call("visit", {level - 1}, &result);
	CHECK(state.stack.GetTop() == top);
	if (call == LuaCall::FAILED) {
		state.Error("stopped");
		state.stack.Push(level);
		return 1;
	}
	state.stack.Push(result);
	return 1;
}

TEST_CASE("Callbacks run inside callbacks, errors unwind the module's functions, and reports name the line") {
	ScriptGame game;
	game.script->globals.AddMethod("descend", Descend);
	game.Write("a.lua", "function visit(level)\n\tif level == 0 then error('bottom') end\n\n\n\n\n\n\n\n\n\n\treturn descend(level)\nend");
	game.script->RunFile("a.lua");
	game.recorder.Clear();
	CHECK(game.Run("return visit(10)") == "1");
	CHECK(s_nAlive == 0);
	CHECK(game.recorder.Has(LogKind::Developer, "a.lua:2: bottom"));
	CHECK(game.recorder.Has(LogKind::Warning, "a.lua:12: : stopped"));
	// A coroutine has a stack of its own.
	CHECK(game.Run("local f = coroutine.wrap(function(l) coroutine.yield(visit(l)) return visit(2) end) return f(3) + f()") == "2");
	// Too many levels end in an error, not in a crash.
	game.Run("function visit(level) return descend(level) end");
	game.Run("return visit(1)");
	CHECK(s_nAlive == 0);
}

TEST_CASE("Objects of the module read as null once they are gone") {
	CallbackGame game;
	static constexpr LuaMethod METHODS[] = {
		{"GetOrigin", Bind<[](CEntity& self) { return ViewOf<&CEntity::origin>(self); }>},
		{"GetDistanceTo",
	     BindOverloads<[](CEntity& self, i32 other) { return "number"; }, [](CEntity& self, QVec3 point) { return "point"; },
	                   [](CEntity& self, CEntity& other) { return "entity"; }>},
		{"SetActive", Bind<[](CEntity& self, std::optional<bool> on) { return on.value_or(true); }>},
	};
	CLuaScript& script = *game.script;
	AddMethods(script.GetClassTable("CEntity"), METHODS);
	script.globals.SetField("box", game.box);
	script.globals.SetField("player", static_cast<CPlayer*>(game.player));
	game.Run("origin = box:GetOrigin() origin.x = 5 function OnPlayerBirth(s) status = s s.m_nBonusPoints = 7.9 end");
	script.OnPlayerBirth(*static_cast<CPlayer*>(game.player));

	static constexpr struct {
		const char* expression;
		const char* before;
		const char* after; // both entities are gone, and others have their places
	} CASES[] = {
		{"box:GetName()", "box", "nil"},
		{"player:GetName()", "Visitor", "nil"},
		{"player.IsAwaken(player)", "false", "nil"},
		{"player.IsAwaken(box)", "nil", "nil"}, // no monster
		{"origin.x", "5", "nil"},
		{"status.m_nBonusPoints", "7", "nil"},
		{"box:GetDistanceTo(5)", "number", "nil"},
		{"box:GetDistanceTo('5', nil)", "number", "nil"},
		{"box:GetDistanceTo(QVec3:new(1))", "point", "nil"},
		{"box:GetDistanceTo(player)", "entity", "nil"},
		{"box:GetDistanceTo(5, 1)", "nil", "nil"},
		{"box:SetActive(false)", "false", "nil"},
		{"box:SetActive('false')", "true", "nil"},
		{"box.GetName(5)", "nil", "nil"},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.expression);
		CHECK(game.Run(std::string("return (") + row.expression + ")") == row.before);
	}
	for (CEntity* entity : {game.box, game.player}) {
		g_pEM->Destroy(entity);
	}
	REQUIRE(game.Make(ET_PLAYER, "next")->dwNumber <= 1);
	REQUIRE(game.Make(ET_PLAYER, "next")->dwNumber <= 1);
	for (const auto& row : CASES) {
		CAPTURE(row.expression);
		CHECK(game.Run(std::string("return (") + row.expression + ")") == row.after);
	}
}
