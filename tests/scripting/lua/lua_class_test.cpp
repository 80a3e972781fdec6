#include <doctest/doctest.h>

#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_binding.h"
#include "tests/scripting/lua/script_game.h"

TEST_CASE("Vectors belong to the scripts that make them") {
	ScriptGame game;
	game.Run("keep = QVec3:new(1, 2, 3) keep.z = '7'");
	for (i32 frame = 0; frame < 100; frame++) {
		game.Run("for i = 1, 100 do local v = QVec3:new(i) end");
		game.script->Update();
	}
	CHECK(game.Run("return keep.x .. keep.y .. keep.z") == "127");
	CHECK(game.Run("local v = QVec3:new(1, 2) return v.x .. v.y .. v.z") == "121");
	CHECK(game.Run("local v = QVec3:new(1, 2, 3, 4) return v.x .. v.y .. v.z") == "000");
	CHECK(game.Run("local a = QEuler:new(10, 20, 30) return a.pitch") == "20");
	CHECK(game.Run("g_vNull.x = 5 return g_vNull.x") == "0");
	// A value without a property goes into the class.
	CHECK(game.Run("keep.note = 'n' return QVec3:new(1).note .. tostring(keep.other)") == "nnil");
	// Wrong objects, also such as a script can forge, read as null.
	CHECK(game.Run("return QVec3.__index(QEuler:new(1, 2, 3), 'x')") == "nil");
	CHECK(game.Run("local o = newproxy() debug.setmetatable(o, QVec3) return o.x") == "nil");
}

TEST_CASE("Records of the scripts are destroyed once") {
	ScriptGame game;
	const u32 slots = game.host.strings.InUse();
	const CLuaValue words = game.script->RegisterClass(LuaClassId<CVarsContainer>, "CVarsContainer");
	words.AddMethod("new", Bind<[](LuaClass<CVarsContainer>, const char* text) {
						CVarsContainer made;
						made.Tokenize(text);
						return made;
					}>);
	words.AddMethod("NumArgs", Bind<[](CVarsContainer& self) { return self.count; }>);
	CHECK(game.Run("w = CVarsContainer:new('a b c') return w:NumArgs()") == "3");
	CHECK(game.Run("for i = 1, 1000 do CVarsContainer:new('a b') end collectgarbage() collectgarbage() return w:NumArgs()") == "3");
	CHECK(game.host.strings.InUse() == slots + 3);
	CHECK(game.Run("w.__gc(w) w.__gc(w) return w:NumArgs()") == "nil");
	CHECK(game.host.strings.InUse() == slots);
}

static std::vector<QVec3*> s_Collected;

static i32 Collect(CLuaState& state) {
	s_Collected.push_back(static_cast<QVec3*>(state.stack.GetArg(1).ToUserPointer()));
	return 0;
}

TEST_CASE("An object that scripts alone hold is collected after its last value") {
	ScriptGame game;
	CLuaScript& script = *game.script;
	QVec3 first{1, 2, 3}, second;
	s_Collected.clear();
	script.globals.SetField("a", script.CloneToCollect(&first, Collect));
	game.recorder.Clear();
	script.globals.SetField("b", script.CloneToCollect(&first, Collect));
	CHECK(game.Printed("exist!!!"));
	CHECK(game.Run("a = nil collectgarbage() return b.y") == "2");
	CHECK(s_Collected.empty());
	game.Run("b = nil collectgarbage() collectgarbage()");
	CHECK(s_Collected == std::vector<QVec3*>{&first});
	script.globals.SetField("a", script.CloneToCollect(&first, Collect));
	script.CloneToCollect(&second, Collect);
	DeleteObject(g_pLuaScript);
	CHECK(s_Collected.size() == 3);
}

TEST_CASE("Classes have copies of their bases' members, and share their properties") {
	ScriptGame game;
	CLuaScript& script = *game.script;
	const CLuaValue base = script.RegisterClass(40, "Base");
	base.AddMethod("Who", Bind<[] { return "base"; }>);
	base.AddMethod("Both", Bind<[] { return "both"; }>);
	base.AddProperty("p", Bind<[] { return 1; }>);
	const CLuaValue derived = script.RegisterClass(41, "Derived", "Base");
	derived.AddMethod("Who", Bind<[] { return "derived"; }>);
	derived.AddProperty("q", Bind<[] { return 2; }>);
	base.AddMethod("Late", Bind<[] { return "late"; }>);
	CHECK(game.Run("return Base.Who() .. Derived.Who() .. tostring(rawget(Derived, 'Both') == Base.Both)") == "basederivedtrue");
	CHECK(game.Run("return rawget(Base, 3).q()") == "2");
	CHECK(game.Run("return tostring(rawget(Derived, 'Late'))") == "nil");
	CHECK(derived.IsClassTableNamed("const Derived"));
	CHECK(!derived.IsClassTableId(40));
	CHECK(script.GetClassTable(39).IsNil());
	CHECK(game.Printed("User type '39' not exist"));
	CHECK(script.RegisterClass(64, "TooMany").IsNil());
}

TEST_CASE("Checks of arguments and their reports") {
	ScriptGame game;
	game.script->globals.AddMethod("check", [](CLuaState& state) {
		LuaArgError error;
		const bool fits = state.stack.IsNumber(1, error) && state.stack.IsString(2, error) && state.stack.IsNoObject(3, error);
		if (!fits) {
			state.ReportError("#fcheck", error);
		}
		state.stack.Push(fits);
		return 1;
	});
	CHECK(game.Run("return check('5', 'text')") == "true");
	CHECK(game.Run("return check(5, 6)") == "false");
	CHECK(game.Printed("check\n     argument #2 is 'number'; 'string' expected.\n"));
	CHECK(game.Run("return check(5, 'text', 1)") == "false");
	CHECK(game.Printed("argument #3 is 'number'; '[no object]' expected."));
}

TEST_CASE("The elements of an array property belong to the object from which it was read") {
	ScriptGame game;
	const CLuaValue vector = game.script->GetClassTable("QVec3");
	vector.AddArrayProperty("at", Bind<[](QVec3& self, i32 index) { return (&self.x)[index % 3]; }>);
	CHECK(game.Run("local v = QVec3:new(1, 2, 3) return v.at[2] .. v.at[5]") == "33");
	CHECK(game.Run("local v = QVec3:new(1, 2, 3) v.at[2] = 5 return v.z") == "3");
	CHECK(game.Printed("Value of const array cannot be changed"));
	// A list that a script keeps in the class stays whole.
	CHECK(game.Run("local v = QVec3:new(1) v.list = {1, 2, 3, 4, 5} return v.list[5]") == "5");
}
