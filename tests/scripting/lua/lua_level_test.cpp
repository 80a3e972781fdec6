#include <doctest/doctest.h>

#include "tests/entities/level_game.h"
#include "tests/scripting/lua/script_game.h"

static std::string Ask(const char* function) {
	CLuaValue result;
	CHECK(g_pLuaScript->Call(function, {}, &result) == LuaCall::DONE);
	return result.IsNil() ? "nil" : result.ToString();
}

TEST_CASE("A level's scripts go on after a save, a restart of the module and a load") {
	LevelGame game;
	game.Write("levels/hall/lua/init.lua", R"(
		local n = 0
		function tick() n = n + 1 return n end
		function peek() return n end
		t = {a = {1, 2, 3}, b = true, s = "x"}
		t.me = t
		string.format = nil
		starts = 0
		function OnLevelStart() starts = starts + 1 end
		function state() return string.format('%s %s %s %d', t.a[3], tostring(t.me), t.s, starts) end
	)");
	game.host.ConnectClient(0, "Visitor");
	game.Start();
	game.host.RunFrames(3);
	for (i32 i = 0; i < 3; i++) {
		Ask("tick");
	}
	game.host.Pause();
	game.host.Resume();
	REQUIRE(game.host.Save("scripts") == "");
	const size_t size = game.Read("saves/scripts.kls").size();
	REQUIRE(size > 0);
	game.Restart();
	REQUIRE(game.host.Load("scripts") == "");
	game.host.RunFrames(3);
	CHECK(Ask("tick") == "4");
	CHECK(Ask("peek") == "4");
	CHECK(Ask("state") == "3 nil x 1");
	for (i32 i = 0; i < 5; i++) {
		REQUIRE(game.host.Save("scripts") == "");
	}
	CHECK(game.Read("saves/scripts.kls").size() == size);
}
