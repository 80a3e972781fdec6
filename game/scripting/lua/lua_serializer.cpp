#include "game/scripting/lua/lua_serializer.h"

#include <cmath>

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/core/text/quoted_text.h"
#include "game/scripting/lua/lua_internals.h"

// The names of the saved file's own variables.
static constexpr char BEGINNING[] =
	"local G, t, f, set, load, c = _G, {}, {}, debug.setupvalue, loadstring, user_type_storage\n"
	"local function n(library, name) local v = G[library] if name then v = type(v) == 'table' and v[name] end return v end\n";

// A compiled function has limited room for constants, so the file is split into many.
static constexpr i32 ENTRIES_IN_PART = 5000;
static constexpr size_t TEXT_IN_MEMORY = 1 << 16;

// Places on the stack while values are collected and written.
enum : int { AT_OBJECTS = 1, AT_NUMBERS = 2, AT_VARIABLES = 3 };

static constexpr char NATIVE_FUNCTIONS[] = "native_functions";

LuaStateSerializer::LuaStateSerializer(CLuaState& owner)
	: m_Owner(owner), m_Objects(owner.NewTable()), m_Numbers(owner.NewTable()), m_Variables(owner.NewTable()) {}

bool LuaStateSerializer::Save(const char* fileName) {
	const auto run = [&](void (LuaStateSerializer::*step)(lua_State*)) {
		std::string error;
		const LuaStatus status = RunProtected(
			m_Owner,
			[&](lua_State* L) {
				luaL_checkstack(L, 20, "too many values");
				for (const CLuaValue* list : {&m_Objects, &m_Numbers, &m_Variables}) {
					list->PushTo(L, m_Owner);
				}
				(this->*step)(L);
			},
			&error);
		if (status != LS_DONE) {
			gm->Warning(0, "The scripts' values can't be saved in '%s': %s", fileName, error.c_str());
		}
		return status == LS_DONE;
	};
	// No script may run while the variables hold marks.
	lua_gc(m_Owner.GetThread(), LUA_GCSTOP, 0);
	const bool collected = run(&LuaStateSerializer::Collect);
	const bool restored = run(&LuaStateSerializer::RestoreVariables);
	lua_gc(m_Owner.GetThread(), LUA_GCRESTART, 0);
	return collected && restored && run(&LuaStateSerializer::Write) && m_bGood;
}

// --- Collecting: every table and function gets a number

void LuaStateSerializer::Collect(lua_State* L) {
	AddKnownObjects(L);
	lua_pushvalue(L, LUA_GLOBALSINDEX);
	CollectTable(L);
	for (i32 number = 1; number <= i32(m_Places.size()); number++) {
		lua_rawgeti(L, AT_OBJECTS, number);
		lua_istable(L, -1) ? CollectTable(L) : CollectFunction(L, m_Places[number - 1] - 1);
		lua_settop(L, AT_VARIABLES);
	}
}

// Notes how the file can find the value on top, and pops it. A value without a description is left out.
void LuaStateSerializer::Describe(lua_State* L, const char* description) {
	if (!lua_istable(L, -1) && !lua_isfunction(L, -1)) {
		lua_pop(L, 1);
		return;
	}
	if (description) {
		lua_pushstring(L, description);
	} else {
		lua_pushboolean(L, false);
	}
	lua_rawset(L, AT_NUMBERS);
}

void LuaStateSerializer::AddKnownObjects(lua_State* L) {
	GetRawField(L, LUA_REGISTRYINDEX, NATIVE_FUNCTIONS);
	lua_pushnil(L);
	while (lua_next(L, -2)) {
		lua_pushvalue(L, -2);
		Describe(L, lua_tostring(L, -2));
		lua_pop(L, 1);
	}
	lua_pop(L, 1);
	for (i32 classId = 1; classId <= MAX_LUA_CLASS; classId++) {
		lua_rawgeti(L, LUA_REGISTRYINDEX, classId);
		if (lua_istable(L, -1)) {
			for (ClassField list : {CLASS_GETTERS, CLASS_SETTERS}) {
				lua_rawgeti(L, -1, list);
				Describe(L, nullptr);
			}
		}
		Describe(L, ("c[" + std::to_string(classId) + "]").c_str());
	}
	for (ClassField list : {CLASS_GETTERS, CLASS_SETTERS}) {
		lua_rawgeti(L, LUA_GLOBALSINDEX, list);
		Describe(L, nullptr);
	}
	for (const CLuaValue* table : {&m_Owner.user_type_storage, &m_Owner.user_type_gc}) {
		table->PushTo(L, m_Owner);
		Describe(L, nullptr);
	}
	lua_pushvalue(L, LUA_GLOBALSINDEX);
	Describe(L, "G");
}

// Pops the value on top.
void LuaStateSerializer::AddObject(lua_State* L) {
	const bool isObject = lua_istable(L, -1) || (lua_isfunction(L, -1) && !lua_iscfunction(L, -1));
	lua_pushvalue(L, -1);
	lua_rawget(L, AT_NUMBERS);
	if (isObject && lua_isnil(L, -1)) {
		const bool isTable = lua_istable(L, -2);
		m_Places.push_back(isTable ? ++m_nTables : i32(m_Closures.functions.size()) + 1);
		if (!isTable) {
			m_Closures.functions.emplace_back();
			m_FunctionNumbers.push_back(i32(m_Places.size()));
		}
		lua_pushvalue(L, -2);
		lua_rawseti(L, AT_OBJECTS, int(m_Places.size()));
		lua_pushvalue(L, -2);
		lua_pushinteger(L, lua_Integer(m_Places.size()));
		lua_rawset(L, AT_NUMBERS);
	}
	lua_pop(L, 2);
}

void LuaStateSerializer::CollectTable(lua_State* L) {
	lua_pushnil(L);
	while (lua_next(L, -2)) {
		AddObject(L);
		lua_pushvalue(L, -1);
		AddObject(L);
	}
}

static int AppendCode(lua_State*, const void* data, size_t size, void* out) {
	static_cast<std::string*>(out)->append(static_cast<const char*>(data), size);
	return 0;
}

// The interpreter doesn't tell whether two functions share a variable. So each variable is replaced by a mark when it is
// first met: its number, as an address. The next function that shares the variable shows that mark.
void LuaStateSerializer::CollectFunction(lua_State* L, i32 function) {
	lua_Debug info;
	lua_pushvalue(L, -1);
	lua_getinfo(L, ">u", &info);
	for (i32 place = 1; place <= info.nups; place++) {
		const bool isReadable = lua_getupvalue(L, -1, place);
		const size_t mark = isReadable && lua_islightuserdata(L, -1) ? size_t(lua_touserdata(L, -1)) : 0;
		if (mark > 0 && mark <= m_Closures.variables.size()) {
			m_Closures.functions[function].variables.push_back(i32(mark) - 1);
			lua_pop(L, 1);
			continue;
		}
		m_Closures.functions[function].variables.push_back(i32(m_Closures.variables.size()));
		if (isReadable) {
			lua_pushvalue(L, -1);
			lua_rawseti(L, AT_VARIABLES, int(m_Closures.variables.size()) + 1);
		}
		m_Closures.variables.push_back({function, place});
		if (isReadable) {
			AddObject(L);
			lua_pushlightuserdata(L, reinterpret_cast<void*>(m_Closures.variables.size()));
			lua_setupvalue(L, -2, place);
		}
	}
}

void LuaStateSerializer::RestoreVariables(lua_State* L) {
	for (size_t i = 0; i < m_Closures.variables.size(); i++) {
		const LuaClosures::Variable& variable = m_Closures.variables[i];
		lua_rawgeti(L, AT_OBJECTS, m_FunctionNumbers[variable.function]);
		lua_rawgeti(L, AT_VARIABLES, int(i) + 1);
		lua_setupvalue(L, -2, variable.place);
		lua_settop(L, AT_VARIABLES);
	}
}

// --- Writing: first makes all tables and functions, then fills them

void LuaStateSerializer::Write(lua_State* L) {
	m_Text = BEGINNING;
	WriteFunctions(L);
	m_Text += "for i = 1, " + std::to_string(m_nTables) + " do t[i] = {} end\n";
	WriteVariables(L);
	for (size_t number = 1; number <= m_Places.size(); number++) {
		lua_rawgeti(L, AT_OBJECTS, int(number));
		if (lua_istable(L, -1)) {
			WriteTable(L, "t[" + std::to_string(m_Places[number - 1]) + "]");
		}
		lua_settop(L, AT_VARIABLES);
	}
	lua_pushvalue(L, LUA_GLOBALSINDEX);
	WriteTable(L, "G");
	EndPart();
	m_bGood = m_bGood && m_Owner.WriteFile(m_Text.data(), m_Text.size());
}

void LuaStateSerializer::WriteFunctions(lua_State* L) {
	for (size_t i = 0; i < m_FunctionNumbers.size(); i++) {
		lua_rawgeti(L, AT_OBJECTS, m_FunctionNumbers[i]);
		lua_dump(L, AppendCode, &m_Closures.functions[i].code);
		lua_pop(L, 1);
	}
	if (m_FunctionNumbers.empty()) {
		return;
	}
	const std::string code = m_Closures.Compile();
	if (code.empty()) {
		luaL_error(L, "functions capture too many variables");
	}
	m_Text += "assert(load(" + QuoteForScript(code) + "))(f)\n";
}

void LuaStateSerializer::WriteVariables(lua_State* L) {
	for (size_t i = 0; i < m_Closures.variables.size(); i++) {
		lua_rawgeti(L, AT_VARIABLES, int(i) + 1);
		if (const std::string value = GetText(L, true); !value.empty()) {
			BeginEntry();
			const LuaClosures::Variable& variable = m_Closures.variables[i];
			m_Text += "set(f[" + std::to_string(variable.function + 1) + "]," + std::to_string(variable.place) + "," + value + ")\n";
		}
		lua_pop(L, 1);
	}
}

void LuaStateSerializer::WriteTable(lua_State* L, const std::string& name) {
	const int table = lua_gettop(L);
	bool isNamed = false;
	lua_pushnil(L);
	while (lua_next(L, table)) {
		const std::string value = lua_rawequal(L, -1, table) ? "" : GetText(L, false);
		lua_pop(L, 1);
		const std::string key = value.empty() ? "" : GetText(L, false);
		if (key.empty()) {
			continue;
		}
		BeginEntry();
		if (!isNamed || m_nEntries == 1) {
			m_Text += "x=" + name + " ";
			isNamed = true;
		}
		m_Text += "x[" + key + "]=" + value + "\n";
	}
}

static std::string NumberText(f64 number) {
	if (std::isnan(number)) {
		return "0/0";
	}
	if (std::isinf(number)) {
		return number > 0 ? "1/0" : "-1/0";
	}
	char text[64];
	FormatText(text, sizeof text, "%.17g", number);
	return text;
}

std::string LuaStateSerializer::GetText(lua_State* L, bool isCaptured) {
	switch (lua_type(L, -1)) {
	case LUA_TBOOLEAN: return lua_toboolean(L, -1) ? "true" : "false";
	case LUA_TNUMBER: return NumberText(lua_tonumber(L, -1));
	case LUA_TSTRING: return QuoteForScript({lua_tostring(L, -1), lua_objlen(L, -1)});
	case LUA_TTABLE:
	case LUA_TFUNCTION: break;
	default: return "";
	}
	std::string text;
	lua_pushvalue(L, -1);
	lua_rawget(L, AT_NUMBERS);
	if (lua_type(L, -1) == LUA_TNUMBER) {
		const i32 place = m_Places[size_t(lua_tointeger(L, -1)) - 1];
		text = (lua_istable(L, -2) ? "t[" : "f[") + std::to_string(place) + "]";
	} else if (lua_type(L, -1) == LUA_TSTRING && (isCaptured || lua_rawequal(L, -2, LUA_GLOBALSINDEX))) {
		text = lua_tostring(L, -1);
	}
	lua_pop(L, 1);
	return text;
}

void LuaStateSerializer::BeginEntry() {
	if (m_nEntries == ENTRIES_IN_PART) {
		EndPart();
	}
	if (m_nEntries++ == 0) {
		m_Text += "(function() local x\n";
	}
}

void LuaStateSerializer::EndPart() {
	if (m_nEntries > 0) {
		m_Text += "end)();\n";
		m_nEntries = 0;
	}
	if (m_Text.size() >= TEXT_IN_MEMORY) {
		m_bGood = m_bGood && m_Owner.WriteFile(m_Text.data(), m_Text.size());
		m_Text.clear();
	}
}

// --- Native functions

static void NoteFunctions(lua_State* L, int table, int names, const std::string& library) {
	lua_pushnil(L);
	while (lua_next(L, table)) {
		if (lua_iscfunction(L, -1) && lua_type(L, -2) == LUA_TSTRING) {
			lua_pushstring(L, ("n(" + library + QuoteForScript(lua_tostring(L, -2)) + ")").c_str());
			lua_rawset(L, names);
		} else {
			lua_pop(L, 1);
		}
	}
}

void RememberNativeFunctions(CLuaState& state) {
	RunGuarded(state, [](lua_State* L) {
		// Loading registers them anew, while loaded scripts have captured the earlier ones.
		GetRawField(L, LUA_REGISTRYINDEX, NATIVE_FUNCTIONS);
		if (!lua_istable(L, -1)) {
			lua_newtable(L);
		}
		const int names = lua_gettop(L);
		lua_pushvalue(L, LUA_GLOBALSINDEX);
		const int globals = lua_gettop(L);
		NoteFunctions(L, globals, names, "");
		lua_pushnil(L);
		while (lua_next(L, globals)) {
			if (lua_istable(L, -1) && lua_type(L, -2) == LUA_TSTRING && !lua_rawequal(L, -1, globals)) {
				NoteFunctions(L, lua_gettop(L), names, QuoteForScript(lua_tostring(L, -2)) + ",");
			}
			lua_pop(L, 1);
		}
		lua_pop(L, 1);
		SetRawField(L, LUA_REGISTRYINDEX, NATIVE_FUNCTIONS);
	});
}
