// Functions that the libraries of version 5.0 had or that worked differently there, so that old scripts still run.
#include "game/scripting/lua/lua_internals.h"
#include "game/scripting/lua/old_syntax.h"

// --- Loading: every script goes through the conversion of old_syntax.h

static int ReturnLoaded(lua_State* L, LuaStatus status) {
	if (status == LS_DONE) {
		return 1;
	}
	lua_pushnil(L);
	lua_insert(L, -2);
	return 2;
}

static i32 LoadStringValue(CLuaState& state) {
	lua_State* L = state.GetThread();
	size_t length;
	const char* text = luaL_checklstring(L, 1, &length);
	return ReturnLoaded(L, state.LoadText({text, length}, luaL_optstring(L, 2, text)));
}

// Gets the text piece by piece from a function.
static i32 LoadPieces(CLuaState& state) {
	lua_State* L = state.GetThread();
	luaL_checktype(L, 1, LUA_TFUNCTION);
	std::string text;
	while (true) {
		lua_pushvalue(L, 1);
		lua_call(L, 0, 1);
		size_t length = 0;
		const char* piece = lua_tolstring(L, -1, &length);
		if (length == 0) {
			break;
		}
		text.append(piece, length);
		lua_pop(L, 1);
	}
	return ReturnLoaded(L, state.LoadText(text, luaL_optstring(L, 2, "=(load)")));
}

static i32 LoadFileValue(CLuaState& state) {
	lua_State* L = state.GetThread();
	return ReturnLoaded(L, state.LoadFileText(luaL_checkstring(L, 1)));
}

static i32 DoFile(CLuaState& state) {
	lua_State* L = state.GetThread();
	const int top = lua_gettop(L);
	if (state.LoadFileText(luaL_checkstring(L, 1)) != LS_DONE) {
		lua_error(L);
	}
	lua_call(L, 0, LUA_MULTRET);
	return lua_gettop(L) - top;
}

// Runs a file once, and returns its result at each call.
static i32 Require(CLuaState& state) {
	lua_State* L = state.GetThread();
	const std::string name = luaL_checkstring(L, 1);
	lua_settop(L, 0);
	GetRawField(L, LUA_GLOBALSINDEX, "_LOADED");
	if (!lua_istable(L, 1)) {
		lua_settop(L, 0);
		lua_newtable(L);
		lua_pushvalue(L, 1);
		SetRawField(L, LUA_GLOBALSINDEX, "_LOADED");
	}
	GetRawField(L, 1, name);
	if (lua_toboolean(L, 2)) {
		return 1;
	}
	GetRawField(L, LUA_GLOBALSINDEX, "LUA_PATH");
	const std::string path = lua_isstring(L, 3) ? lua_tostring(L, 3) : "?;?.lua";
	lua_settop(L, 1);
	LuaStatus status = LS_FILE_ERROR;
	for (size_t begin = 0; status == LS_FILE_ERROR && begin <= path.size();) {
		const size_t end = std::min(path.find(';', begin), path.size());
		std::string file;
		for (const char c : path.substr(begin, end - begin)) {
			file += c == '?' ? name : std::string(1, c);
		}
		lua_settop(L, 1);
		status = file.empty() ? LS_FILE_ERROR : state.LoadFileText(file.c_str());
		begin = end + 1;
	}
	if (status == LS_FILE_ERROR) {
		return luaL_error(L, "could not load package `%s' from path `%s'", name.c_str(), path.c_str());
	}
	if (status != LS_DONE) {
		return lua_error(L);
	}
	lua_call(L, 0, 1);
	if (lua_isnil(L, 2)) {
		lua_pushboolean(L, true);
		lua_replace(L, 2);
	}
	lua_pushvalue(L, 2);
	SetRawField(L, 1, name.c_str());
	return 1;
}

// --- Loops over tables without "pairs"

static int LoopValues(lua_State* L) {
	if (!lua_istable(L, 1)) {
		return lua_gettop(L);
	}
	lua_settop(L, 1);
	lua_pushvalue(L, lua_upvalueindex(1)); // "next"
	lua_insert(L, 1);
	return 2;
}

// --- Sizes of lists: a field "n" or a size from "setn" overrides the number of elements. All these functions share a table
// of the sizes as their first upvalue.

static int GetSize(lua_State* L, int list) {
	luaL_checktype(L, list, LUA_TTABLE);
	GetRawField(L, list, "n");
	if (lua_type(L, -1) != LUA_TNUMBER) {
		lua_pop(L, 1);
		lua_pushvalue(L, list);
		lua_rawget(L, lua_upvalueindex(1));
	}
	const int size = lua_type(L, -1) == LUA_TNUMBER ? int(lua_tointeger(L, -1)) : int(lua_objlen(L, list));
	lua_pop(L, 1);
	return size;
}

static void SetSize(lua_State* L, int list, int size, bool always) {
	GetRawField(L, list, "n");
	const bool hasField = lua_type(L, -1) == LUA_TNUMBER;
	lua_pushvalue(L, list);
	lua_rawget(L, lua_upvalueindex(1));
	const bool wasSet = !lua_isnil(L, -1);
	lua_pop(L, 2);
	lua_pushinteger(L, size);
	if (hasField) {
		SetRawField(L, list, "n");
	} else if (wasSet || always) {
		lua_pushvalue(L, list);
		lua_insert(L, -2);
		lua_rawset(L, lua_upvalueindex(1));
	} else {
		lua_pop(L, 1);
	}
}

static int TableGetSize(lua_State* L) {
	lua_pushinteger(L, GetSize(L, 1));
	return 1;
}

static int TableSetSize(lua_State* L) {
	luaL_checktype(L, 1, LUA_TTABLE);
	SetSize(L, 1, luaL_checkint(L, 2), true);
	return 0;
}

static int TableInsert(lua_State* L) {
	int size = GetSize(L, 1) + 1;
	int place = size;
	if (lua_gettop(L) > 2) {
		place = luaL_checkint(L, 2);
		if (place > size) {
			size = place;
		}
		for (int i = size; i > place; i--) {
			lua_rawgeti(L, 1, i - 1);
			lua_rawseti(L, 1, i);
		}
		lua_settop(L, 3);
	} else {
		luaL_checkany(L, 2);
	}
	lua_rawseti(L, 1, place);
	SetSize(L, 1, size, false);
	return 0;
}

static int TableRemove(lua_State* L) {
	const int size = GetSize(L, 1);
	const int place = luaL_optint(L, 2, size);
	if (place < 1 || place > size) {
		return 0;
	}
	lua_rawgeti(L, 1, place);
	for (int i = place; i < size; i++) {
		lua_rawgeti(L, 1, i + 1);
		lua_rawseti(L, 1, i);
	}
	lua_pushnil(L);
	lua_rawseti(L, 1, size);
	SetSize(L, 1, size - 1, false);
	return 1;
}

static int TableForEachIndex(lua_State* L) {
	const int size = GetSize(L, 1);
	luaL_checktype(L, 2, LUA_TFUNCTION);
	for (int i = 1; i <= size; i++) {
		lua_pushvalue(L, 2);
		lua_pushinteger(L, i);
		lua_rawgeti(L, 1, i);
		lua_call(L, 2, 1);
		if (!lua_isnil(L, -1)) {
			return 1;
		}
		lua_pop(L, 1);
	}
	return 0;
}

// Calls the interpreter's own function, the second upvalue, and passes the size as the missing last argument.
template <int first, int last>
static int WithSize(lua_State* L) {
	const int size = GetSize(L, 1);
	lua_settop(L, last);
	if (lua_isnil(L, last)) {
		lua_pushinteger(L, size);
		lua_replace(L, last);
	}
	if (lua_isnil(L, first)) {
		lua_pushinteger(L, 1);
		lua_replace(L, first);
	}
	lua_pushvalue(L, lua_upvalueindex(2));
	lua_insert(L, 1);
	lua_call(L, last, LUA_MULTRET);
	return lua_gettop(L);
}

static int TableConcat(lua_State* L) {
	lua_settop(L, 4);
	if (lua_isnil(L, 2)) {
		lua_pushliteral(L, "");
		lua_replace(L, 2);
	}
	return WithSize<3, 4>(L);
}

static void CopyElements(lua_State* L, int from, int to, int count) {
	for (int i = 1; i <= count; i++) {
		lua_rawgeti(L, from, i);
		lua_rawseti(L, to, i);
	}
}

// When the size isn't the number of elements, the interpreter's function sorts a copy of that part.
static int TableSort(lua_State* L) {
	const int size = GetSize(L, 1);
	lua_settop(L, 2);
	const bool isWhole = size == int(lua_objlen(L, 1));
	lua_newtable(L);
	if (!isWhole) {
		CopyElements(L, 1, 3, size);
	}
	lua_pushvalue(L, lua_upvalueindex(2));
	lua_pushvalue(L, isWhole ? 1 : 3);
	lua_pushvalue(L, 2);
	lua_call(L, 2, 0);
	if (!isWhole) {
		CopyElements(L, 3, 1, size);
	}
	return 0;
}

// --- Collector: a number is the size in kilobytes below which it has nothing to do

static int CollectGarbage(lua_State* L) {
	if (lua_type(L, 1) != LUA_TNUMBER) {
		lua_pushvalue(L, lua_upvalueindex(1));
		lua_insert(L, 1);
		lua_call(L, lua_gettop(L) - 1, LUA_MULTRET);
		return lua_gettop(L);
	}
	if (lua_gc(L, LUA_GCCOUNT, 0) >= lua_tonumber(L, 1)) {
		lua_gc(L, LUA_GCCOLLECT, 0);
	}
	return 0;
}

// --- Registration

// Replaces the function in the table on top. The old one becomes the last upvalue.
static void Replace(lua_State* L, const char* name, lua_CFunction function, bool usesSizes) {
	const int library = lua_gettop(L);
	if (usesSizes) {
		lua_pushvalue(L, library - 1);
	}
	GetRawField(L, library, name);
	lua_pushcclosure(L, function, usesSizes ? 2 : 1);
	SetRawField(L, library, name);
}

static void ReplaceLoading(lua_State* L, CLuaState& owner) {
	static constexpr struct {
		const char* name;
		LuaBinding function;
	} FUNCTIONS[] = {
		{"loadstring", LoadStringValue}, {"load", LoadPieces}, {"loadfile", LoadFileValue}, {"dofile", DoFile}, {"require", Require},
	};
	for (const auto& row : FUNCTIONS) {
		PushBinding(L, owner, row.function);
		SetRawField(L, -2, row.name);
	}
}

void AddOldLibrary(lua_State* L, CLuaState& owner) {
	static constexpr struct {
		const char* name;
		lua_CFunction function;
	} TABLE_FUNCTIONS[] = {
		{"getn", TableGetSize},          {"setn", TableSetSize},  {"insert", TableInsert}, {"remove", TableRemove},
		{"foreachi", TableForEachIndex}, {"concat", TableConcat}, {"sort", TableSort},
	};
	const int top = lua_gettop(L);
	lua_newtable(L); // the sizes; the weak keys don't keep lists alive
	lua_newtable(L);
	lua_pushliteral(L, "k");
	SetRawField(L, -2, "__mode");
	lua_setmetatable(L, -2);

	lua_pushvalue(L, LUA_GLOBALSINDEX);
	ReplaceLoading(L, owner);
	Replace(L, "unpack", WithSize<2, 3>, true);
	Replace(L, "collectgarbage", CollectGarbage, false);
	GetRawField(L, LUA_GLOBALSINDEX, "debug");
	GetRawField(L, -1, "traceback");
	SetRawField(L, LUA_GLOBALSINDEX, "_TRACEBACK");
	lua_pop(L, 2);

	GetRawField(L, LUA_GLOBALSINDEX, "table");
	for (const auto& row : TABLE_FUNCTIONS) {
		Replace(L, row.name, row.function, true);
	}
	lua_pop(L, 1);

	GetRawField(L, LUA_GLOBALSINDEX, "string");
	GetRawField(L, LUA_GLOBALSINDEX, "next");
	lua_pushcclosure(L, LoopValues, 1);
	SetRawField(L, -2, LOOP_FUNCTION);
	lua_settop(L, top);
}
