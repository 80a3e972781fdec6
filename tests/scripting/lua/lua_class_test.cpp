#include <doctest/doctest.h>

#include "game/entities/entity_manager.h"
#include "game/scripting/lua/lua_binding.h"
#include "tests/scripting/lua/script_game.h"

TEST_CASE("Vectors belong to the scripts that make them") {
	ScriptGame game;
	game.Run("keep = QVec3:new(1, 2, 3) keep.z = '7'");
	for (i32 frame = 0; frame < 100; frame++) {
		game.Run("for i = 1, 100 do local v = QVec3:new(i) end");
		game.script.Update();
	}
	CHECK(game.Run("return keep.x .. keep.y .. keep.z") == "127");
	CHECK(game.Run("local v = QVec3:new(1, 2) return v.x .. v.y .. v.z") == "121");
	CHECK(game.Run("local v = QVec3:new(1, 2, 3, 4) return v.x .. v.y .. v.z") == "000");
	CHECK(game.Run("local a = QEuler:new(10, 20, 30) return a.pitch") == "20");
	CHECK(game.Run("g_vNull.x = 5 return g_vNull.x") == "0");
	// What no property takes goes into the class.
	CHECK(game.Run("keep.note = 'n' return QVec3:new(1).note .. tostring(keep.other)") == "nnil");
	// Wrong objects, also such as a script can forge, read as null.
	CHECK(game.Run("return QVec3.__index(QEuler:new(1, 2, 3), 'x')") == "nil");
	CHECK(game.Run("local v = QVec3:new(1) v.__gc(v) v.__gc(v) return v.x") == "1");
	CHECK(game.Run("local o = newproxy() debug.setmetatable(o, QVec3) return o.x") == "nil");
}
