#include <doctest/doctest.h>

#include <map>

#include "game/scripting/lua/lua_classes.h"
#include "tests/scripting/lua/script_game.h"

// What scripts find: the module's numbers, classes, functions and global properties, without the language's own.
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
		case LT_STRING:
			texts[name] = value.ToString();
			break;
		case LT_FUNCTION:
			functions++;
			break;
		default:
			if (value.IsClassTable()) {
				classes++;
				AddClass(script, value);
			}
		}
	}
	// Without what the class has from its bases.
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

static u64 HashLines(const std::map<std::string, i64>& numbers) {
	u64 hash = 0xcbf29ce484222325;
	for (const auto& [name, value] : numbers) {
		for (char letter : name + "=" + std::to_string(value) + "\n") {
			hash = (hash ^ u8(letter)) * 0x100000001b3;
		}
	}
	return hash;
}

TEST_CASE("Scripts find all names and numbers that they rely on") {
	ScriptGame game;
	const Vocabulary known(*game.script);
	CHECK(known.classes == 22);
	CHECK(known.methods == 183 - 14);                // some have several forms
	CHECK(known.properties == 86);
	CHECK(known.functions == 77);
	CHECK(known.globalProperties == 4);
	CHECK(known.texts.size() == 3);
	CHECK(known.numbers.size() == 679);
	CHECK(HashLines(known.numbers) == 0xb63287715d40bce3);
	CHECK(game.Run("return tostring(CItem.IsAwaken) .. type(CActor.IsAwaken) .. type(CItem.GetName)") == "nilfunctionfunction");
}
