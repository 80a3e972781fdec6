#include <doctest/doctest.h>

#include <map>

#include "game/ai/behaviours/universal_behavior.h"
#include "game/scripting/lua/lua_binding.h"
#include "tests/scripting/lua/script_game.h"

// Everything that scripts can use of the module: numbers, classes, functions and global properties.
struct Vocabulary {
	std::map<std::string, i64> numbers;
	std::map<std::string, std::string> texts;
	i32 classes = 0, methods = 0, properties = 0, functions = 0, globalProperties = 0;

	explicit Vocabulary(CLuaScript& script) {
		CLuaState bare;
		bare.Open();
		CLuaValue key, value;
		while (script.Next(script.globals, key, value)) {
			if (key.GetType() == LT_NUMBER) {
				globalProperties += key.ToInteger() == 3 ? CountFields(script, value) : 0;
			} else if (bare.GetGlobal(key.ToString()).IsNil()) {
				Add(script, key.ToString(), value);
			}
		}
	}

private:
	void Add(CLuaScript& script, const char* name, const CLuaValue& value) {
		switch (value.GetType()) {
		case LT_NUMBER:
			numbers[name] = i64(value.ToNumber());
			CHECK(value.ToNumber() == numbers[name]);
			break;
		case LT_STRING: texts[name] = value.ToString(); break;
		case LT_FUNCTION: functions++; break;
		default:
			if (value.IsClassTable()) {
				classes++;
				AddClass(script, value);
			}
		}
	}
	// Leaves out members that the class has inherited.
	void AddClass(CLuaScript& script, const CLuaValue& table) {
		const CLuaValue base = table.GetMetatable();
		CLuaValue name, member;
		while (script.Next(table, name, member)) {
			if (name.IsString() && member.IsFunction() && std::string_view(name.ToString()).substr(0, 2) != "__") {
				methods += !member.Equals(base.GetField(name));
			}
		}
		properties += CountFields(script, table.GetField(3));
	}
	static i32 CountFields(CLuaScript& script, const CLuaValue& table) {
		i32 count = 0;
		for (CLuaValue key, value; script.Next(table, key, value);) {
			count++;
		}
		return count;
	}
};

TEST_CASE("Scripts find all names and numbers that they rely on") {
	ScriptGame game;
	Vocabulary known(*game.script);
	// There may be more by now, but none may be missing.
	CHECK(known.classes >= 22);
	CHECK(known.methods >= 169);
	CHECK(known.properties >= 86);
	CHECK(known.functions >= 77);
	CHECK(known.globalProperties >= 4);
	CHECK(known.texts.size() >= 3);
	CHECK(known.numbers.size() >= 677);
	// Most of them end a list, so they change when anything before them is removed or moved.
	static constexpr std::pair<const char*, i64> NUMBERS[] = {
		{"ET_TeamSide", 270},
		{"ET_MONSTER", 0x806},
		{"EFX_VYRNFX", 215},
		{"EWI_BIGGUN_GRENADE", 30},
		{"MOD_FORCED_DEATH", 38},
		{"MODF_HEADSHOT", 1 << 25},
		{"ECT_REMOVE", 8},
		{"MST_SET_TIME", 4},
		{"eatOtherDamage", 8},
		{"easmHideArmor", 8},
		{"eAttSlotFirstForOther", 10},
		{"ebrDangerestProjectile", 1 << 25},
		{"EET_SNIPER_WELCOME", 5},
		{"EMT_GODMODE", 3},
		{"ECLB_GEOM_ALL", 511},
		{"INVALID_ENTITY_INDEX", 4095},
	};
	for (const auto& [name, number] : NUMBERS) {
		CAPTURE(name);
		CHECK(known.numbers[name] == number);
	}
	CHECK(game.Run("return tostring(CItem.IsAwaken) .. type(CActor.IsAwaken) .. type(CItem.GetName)") == "nilfunctionfunction");
}

TEST_CASE("Records that scripts make") {
	ScriptGame game;
	static constexpr struct {
		const char* expression;
		const char* result;
	} CASES[] = {
		{"CLuaEventInfo:new().self_ID", "-1"}, {"CLuaEventInfo:new().scr_name", "nil"}, {"CLuaEventInfo:new().pBehavior", "nil"},
		{"CLuaSMEvent:new().ent_id", "4095"},  {"CLuaSMEvent:new().type", "nil"},       {"words:NumArgs()", "3"},
		{"words:GetVector(2).z", "3"},         {"words:GetBoolean(0)", "false"},        {"words:GetBoolean(1)", "true"},
		{"words:GetString(16)", ""},           {"words:GetInteger(-1)", "0"},
	};
	game.Run("words = CVarsContainer:new() words:Tokenize('no, 5 (1 2 3)')");
	for (const auto& row : CASES) {
		CAPTURE(row.expression);
		CHECK(game.Run(std::string("return (") + row.expression + ")") == row.result);
	}
}

struct ScriptedBehavior : CTAIBUniversal {
	std::string added;

	std::string CallHandler(const CLuaHandlers&, SMHandler, const CLuaSMEvent*) override { return {}; }
	void SetDescription(const char*) override {}
	void AddScriptState(const char* kind, const char* animation, f32 value, const char* hudText, i32 entity) override {
		added = std::string(kind) + animation + std::to_string(value) + (hudText ? hudText : "-") + std::to_string(entity);
	}
};

TEST_CASE("Scripts steer behaviours while they last") {
	ScriptGame game;
	{
		ScriptedBehavior behavior;
		CLuaUBInfo info;
		info.pBeh = info.beh_info.pBehavior = behavior.GetScriptRef();
		info.ev = CLuaSMEvent{"call", 7, "text", 8};
		game.script->globals.SetField("info", info);
		game.Run("b = info.pBeh b:DenyStop() b:SetBehavior(string.rep('go', 100)) b:SetTimer(5)");
		CHECK(!behavior.m_bMayStop);
		CHECK(behavior.m_PendingCommand.length == 127);
		CHECK(behavior.m_bTimerRunning);
		game.Run("b:DenyStop(false) b:StopTimer() b:SetVar('a', 1) info.beh_res = 4.9");
		CHECK(behavior.m_bMayStop);
		CHECK(!behavior.m_bTimerRunning);
		game.Run("b:DenyStop(0)");
		CHECK(!behavior.m_bMayStop);
		game.Run("info.beh_info.pBehavior:AddScriptState('sit', 'sit_down', '2.5', nil, {})");
		CHECK(behavior.added == "sitsit_down2.500000-4095");
		CHECK(game.Run("return cast_type(info.beh_info.pBehavior, 'CTAIBUniversal'):GetVar('A') .. info.beh_res .. info.ev.string") ==
		      "14text");
	}
	CHECK(game.Run("b:DenyStop() return tostring((b:GetVar('a'))) .. tostring(info.pBeh)") == "nilnil");
}
