#include <doctest/doctest.h>

#include "tests/scripting/lua/script_game.h"

TEST_CASE("A loaded game has the scripts' values as they were") {
	ScriptGame game;
	game.Write("init.lua", R"(
		local n = 0
		function tick() n = n + 1 return n end
		function peek() return n end
		t = {a = {1, 2, 3}, b = true, s = "x"}
		t.me = t
		t.a.owner = t
		t.alias = t.a
		t[t.a] = 'key'
		string.format = nil
		starts = 0
		function OnLevelStart() starts = starts + 1 end
		numbers = {1/3, -0.5, 1/0, -1/0, 2^53}
		odd = "zero\0001 quote\" slash\\ lines\r\n end"
		keep = QVec3:new(1, 2, 3)
		-- The same names as above, and another variable.
		do local n = 100 function other() n = n + 1 return n end end
		local insert, vector, self = table.insert, QVec3
		function self_made(list) insert(list, vector:new(7).x) self = self_made return list[1] end
	)");
	CHECK(game.script->RunFile("init.lua") == LS_DONE);
	game.Run("tick() tick() tick()");
	game.script->OnLevelStart();
	game.Reload();
	game.Reload(); // a game that was loaded before
	game.script->OnLevelStart();

	static constexpr struct {
		const char* expression;
		const char* value;
	} CASES[] = {
		{"tick()", "4"},
		{"peek()", "4"},
		{"other()", "101"},
		{"peek()", "4"},
		{"starts", "1"},
		{"t.a[3]", "3"},
		{"t.me", "nil"},
		{"t.a.owner == t", "true"},
		{"t.alias == t.a", "true"},
		{"t[t.a]", "key"},
		{"string.format('%d', 5)", "5"},
		{"('x'):rep(2)", "xx"},
		{"numbers[1] == 1/3 and numbers[3] == 1/0 and numbers[4] == -1/0 and numbers[5] == 2^53", "true"},
		{"odd == 'zero\\0001 quote\" slash\\\\ lines\\r\\n end'", "true"},
		{"keep", "nil"},
		{"self_made({})", "7"},
		{"_G._G == _G", "true"},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.expression);
		CHECK(game.Run(std::string("return ") + row.expression) == row.value);
	}
}

TEST_CASE("Saving again and again changes neither the scripts nor the size of the file") {
	ScriptGame game;
	game.Run("local n = 5 function tick() n = n + 1 return n end list = {{1}, {2}, tick}");
	REQUIRE(game.script->SaveState("state.kls"));
	const size_t size = game.Read("state.kls").size();
	for (i32 i = 0; i < 50; i++) {
		REQUIRE(game.script->SaveState("state.kls"));
	}
	CHECK(game.Read("state.kls").size() == size);
	CHECK(game.Run("return tick()") == "6");
}

TEST_CASE("There is no limit to the variables that functions share, nor to the depth of tables") {
	ScriptGame game;
	game.Run(R"(
		local all, total = {}, 0
		for i = 1, 1000 do
			local own = i
			all[i] = {add = function() own = own + 1 total = total + 1 end, get = function() return own, total end}
		end
		counters = all
		deep = {}
		local at = deep
		for i = 1, 20000 do at.next = {} at = at.next end
		at.bottom = 'here'
		wide = {}
		for i = 1, 20000 do wide[i] = i + 0.5 end
	)");
	game.Reload();
	game.Run("for i = 1, 1000 do counters[i].add() end counters[1].add()");
	CHECK(game.Run("local own, total = counters[1].get() return own .. ' ' .. total") == "3 1001");
	CHECK(game.Run("local own, total = counters[999].get() return own .. ' ' .. total") == "1000 1001");
	CHECK(game.Run("local at = deep while at.next do at = at.next end return at.bottom") == "here");
	CHECK(game.Run("return wide[20000]") == "20000.5");
}

TEST_CASE("A save whose scripts can't be read fails to load") {
	ScriptGame game;
	CMedia out(false), in(false);
	REQUIRE(out.OpenForWrite("scripts", "sav"));
	game.script->Archive(out);
	out.Close();
	game.Write("saves/scripts.kls", "a = = 1");
	REQUIRE(in.OpenForRead("scripts", "sav"));
	game.script->Archive(in);
	CHECK(in.failed);
	CHECK(game.Printed("The scripts of the saved game can't be read"));
}

TEST_CASE("A save whose scripts can't be written has failed") {
	ScriptGame game;
	CMedia media(false);
	REQUIRE(media.OpenForWrite("scripts", "sav"));
	std::filesystem::create_directories(media.GetPath() + ".kls/full");
	game.script->Archive(media);
	CHECK(media.failed);
	CHECK(game.Printed("scripts.kls' can't be written"));
}
