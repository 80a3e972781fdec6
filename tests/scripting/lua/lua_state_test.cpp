#include <doctest/doctest.h>

#include "tests/scripting/lua/script_game.h"

TEST_CASE("Scripts for version 5.0 of the language go on working") {
	ScriptGame game;
	static constexpr struct {
		const char* script;
		const char* result;
	} CASES[] = {
		{"local s = 0 for k, v in {1, 2, 3} do s = s + v end return s", "6"},
		{"local s = 0 for k, v in pairs {a = 1, b = 2} do s = s + v end return s", "3"},
		{"local t, s = {{1, 2}, {3}}, 0 for _, l in t do for _, v in l do s = s + v end end return s", "6"},
		{"local s = 0 for _, f in {function() for _, v in {4, 5} do s = s + v end end} do f() end return s", "9"},
		{"local s = '' for w in string.gfind('a b c', '%a') do s = s .. w end return s", "abc"},
		{"for i = 1, 3 do while true do break end end return [[a [[b]] c]]", "a [[b]] c"},
		{"--[[ nested [[ comment ]] for ]] return 'in do'", "in do"},
		{"return [=[ [[ ]=]", " [[ "},
		{"local t = {n = 2, 1, 2, 3} table.insert(t, 9) return table.getn(t) .. t[3]", "39"},
		{"local t = {} table.setn(t, 4) table.insert(t, 'x') return table.getn(t) .. t[5]", "5x"},
		{"local t = {3, 1, 2} table.sort(t) table.remove(t, 1) return table.concat(t, '-')", "2-3"},
		{"local function f(...) return arg.n .. select('#', unpack(arg)) end return f(1, nil, nil)", "33"},
		{"collectgarbage(0) return math.mod(7, 4)", "3"},
		{"local f = loadstring('for k, v in {7} do return v end') return f()", "7"},
		{"local t = {} setfenv(function() for _, v in {5} do x = v end end, t)() return t.x", "5"},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.script);
		CHECK(game.Run(row.script) == row.result);
	}
	game.Write("first.lua", "#! a line that is no script\nline = debug.getinfo(1, 'l').currentline");
	CHECK(game.script->RunFile("first.lua") == LS_DONE);
	CHECK(game.Run("return line") == "2");
}

TEST_CASE("A package runs once, wherever the path finds it") {
	ScriptGame game;
	game.Write("kit/tools.lua", "runs = (runs or 0) + 1 return {size = 7}");
	CHECK(game.Run("LUA_PATH = 'none/?.lua;kit/?.lua' local a = require('tools') return a.size + require('tools').size + runs") == "15");
	CHECK(game.Run("return _LOADED.tools.size") == "7");
	CHECK(game.Run("local good, text = pcall(require, 'saw') return text") ==
	      "could not load package `saw' from path `none/?.lua;kit/?.lua'");
	CHECK(game.Run("return string.find(_TRACEBACK('here'), 'here')") == "1");
}

TEST_CASE("A script without an end becomes an error that names its line") {
	ScriptGame game;
	const f32 longest = std::exchange(CLuaState::s_fLongestRun, 0.05f);
	CHECK(game.script->DoBuffer("x = 1\nwhile true do x = x + 1 end", "=loop") != LS_DONE);
	CHECK(game.Printed("loop:2: the script has run for"));
	CHECK(game.script->DoBuffer("while true do pcall(function() while true do x = x + 1 end end) end", "=caught") != LS_DONE);
	CLuaState::s_fLongestRun = longest;

	const i32 most = std::exchange(CLuaState::s_nMostMegabytes, 16);
	CHECK(game.script->DoBuffer("local t = {}\nfor i = 1, 1e9 do t[i] = {i} end", "=heap") != LS_DONE);
	CHECK(game.Printed("heap:2: the scripts take more than 16 megabytes"));
	CLuaState::s_nMostMegabytes = most;

	game.host.memory.SetTagFull(TAG_LIBRARIES, true);
	CHECK(game.script->DoString("local t = {} for i = 1, 1e5 do t[i] = {i} end") == LS_MEMORY_ERROR);
	game.host.memory.SetTagFull(TAG_LIBRARIES, false);
	CHECK(game.Run("return 1") == "1");
}

TEST_CASE("Files that can't be run say why, and the game goes on") {
	ScriptGame game;
	CHECK(game.script->RunFile("scripts/missing.lua") == LS_FILE_ERROR);
	CHECK(game.Printed("LUA Error: can't load file 'scripts/missing.lua'"));
	CHECK(game.Printed("cannot read scripts/missing.lua: No such file"));

	game.Write("scripts/syntax.lua", "a = 1\nb = = 2");
	CHECK(game.script->RunFile("scripts/syntax.lua") == LS_SYNTAX_ERROR);
	CHECK(game.Printed("scripts/syntax.lua:2: unexpected symbol"));

	game.Write("scripts/fails.lua", "function _ALERT(message) alert = message end\nlocal a = nil + 1");
	CHECK(game.script->RunFile("scripts/fails.lua") == LS_RUN_ERROR);
	CHECK(game.Run("return alert").find("scripts/fails.lua:2: attempt to perform arithmetic") == 0);

	game.Write("scripts/part.lua", "return 1, 2");
	CHECK(game.Run("return select('#', dofile('scripts/part.lua'))") == "2");
	CHECK(game.Run("local f, message = loadfile('nowhere.lua') return message").find("cannot read nowhere.lua") == 0);
}

TEST_CASE("A damaged compiled text gets no more memory than it could fill") {
	ScriptGame game;
	// The number of instructions stands behind the header and the name of the text.
	CHECK(game.Run("local good, at = string.dump(loadstring('x = 1')), 12 + 8 + 6 + 12\n"
	               "local bad = string.sub(good, 1, at) .. '\\0\\0\\128\\0' .. string.sub(good, at + 5)\n"
	               "local _, why = loadstring(bad, 'bad') return why") == "not enough memory");
}

TEST_CASE("Held values stay alive, convert and outlive their state") {
	ScriptGame game;
	CLuaScript& script = *game.script;
	script.DoString("t = {1, 2, text = '12.5', word = 'x', yes = true, inner = {v = 1}, f = function(a) return a * 2 end} t.me = t");
	CLuaValue t = script.GetGlobal("t");
	CHECK(t.GetField("text").ToNumber() == 12.5);
	CHECK(t.GetField("word").ToNumber() == 0);
	CHECK(t.GetField(1).ToInteger() == 1);
	CHECK(t.GetField("").IsNil());
	CHECK(std::string(t.GetField("yes").ToString()) == "true");
	CHECK(LuaNumberToInteger(-3.7) == -3);
	CHECK(LuaNumberToInteger(4294967295.0) == -1);
	CHECK(LuaNumberToInteger(0.0 / 0.0) == 0);

	const CLuaValue copy = t.Clone();
	copy.GetField("inner").SetField("v", 5);
	CHECK(t.GetField("inner").GetField("v").ToInteger() == 1);
	CHECK(copy.GetField("me").Equals(copy));

	const CLuaValue function = t.GetField("f");
	script.DoString("t = nil collectgarbage()");
	CLuaValue result;
	CHECK(script.Call(function, {21}, &result) == LuaCall::DONE);
	CHECK(result.ToInteger() == 42);

	i32 fields = 0;
	for (CLuaValue key, value; script.Next(copy, key, value);) {
		fields++;
		copy.ClearField(key);
	}
	CHECK(fields == 8);
	copy.SetField(nullptr, 1);
	copy.SetField(0.0 / 0.0, 1);

	DeleteObject(g_pLuaScript);
	CHECK(copy.IsNil());
	CHECK(copy.GetField("x").IsNil());
	CHECK(copy.ToString() == nullptr);
}
