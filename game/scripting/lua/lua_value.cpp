#include "game/scripting/lua/lua_value.h"

#include "game/scripting/lua/lua_internals.h"

i32 LuaNumberToInteger(f64 number) {
	constexpr f64 LIMIT = 9223372036854775808.0; // 2 to the 63rd
	return number > -LIMIT && number < LIMIT ? i32(u32(u64(i64(number)))) : 0;
}

// --- Holding a value

CLuaValue::CLuaValue(const CLuaValue& source) : type(source.type), number(source.number), anchor(source.anchor) {
	if (anchor) {
		anchor->users++;
	}
}

void CLuaValue::Release() {
	if (--anchor->users > 0) {
		return;
	}
	if (anchor->state) {
		anchor->state->ReleaseAnchor(anchor);
	} else {
		delete anchor;
	}
}

CLuaValue::CLuaValue(CLuaState& state, lua_State* L, i32 index) {
	const int found = lua_type(L, index);
	switch (found) {
	case LUA_TNONE:
	case LUA_TNIL: return;
	case LUA_TBOOLEAN: number = lua_toboolean(L, index); break;
	case LUA_TNUMBER: number = lua_tonumber(L, index); break;
	default: lua_pushvalue(L, index); anchor = state.TakeAnchor();
	}
	type = LuaType(found);
}

void CLuaValue::PushTo(lua_State* L, const CLuaState& state) const {
	switch (type) {
	case LT_NIL: return lua_pushnil(L);
	case LT_BOOLEAN: return lua_pushboolean(L, number != 0);
	case LT_NUMBER: return lua_pushnumber(L, number);
	default: anchor->state == &state ? lua_rawgeti(L, LUA_REGISTRYINDEX, anchor->slot) : lua_pushnil(L);
	}
}

LuaType CLuaValue::GetType() const {
	return anchor && !anchor->state ? LT_NIL : type;
}

// --- Reading values that the interpreter keeps

// Runs the work with the value on top of the stack, if the interpreter keeps it.
template <class Work>
static void WithValue(const CLuaValue& value, CLuaState* state, Work work) {
	if (state) {
		RunGuarded(*state, [&](lua_State* L) {
			value.PushTo(L, *state);
			work(L);
		});
	}
}

const char* CLuaValue::TypeName() const {
	static constexpr const char* NAMES[] = {
		"nil", "boolean", "userdata", "number", "string", "table", "function", "userdata", "thread",
	};
	return NAMES[GetType()];
}

bool CLuaValue::IsNumber() const {
	bool isNumber = type == LT_NUMBER;
	if (IsString()) {
		WithValue(*this, anchor->state, [&](lua_State* L) { isNumber = lua_isnumber(L, -1); });
	}
	return isNumber;
}

bool CLuaValue::Equals(const CLuaValue& other) const {
	if (GetType() != other.GetType()) {
		return false;
	}
	if (!anchor || IsNil()) {
		return IsNil() || number == other.number;
	}
	bool equal = false;
	WithValue(*this, anchor->state, [&](lua_State* L) {
		other.PushTo(L, *anchor->state);
		equal = lua_equal(L, -1, -2);
	});
	return equal;
}

f64 CLuaValue::ToNumber() const {
	f64 result = type == LT_NUMBER ? number : 0.0;
	if (IsString()) {
		WithValue(*this, anchor->state, [&](lua_State* L) { result = lua_tonumber(L, -1); });
	}
	return result;
}

const char* CLuaValue::ToString() const {
	if (!anchor) {
		return type == LT_NIL ? nullptr : type == LT_NUMBER ? NumberToText(number) : number != 0 ? "true" : "false";
	}
	const char* text = nullptr;
	WithValue(*this, anchor->state, [&](lua_State* L) { text = ToText(L, -1); });
	return text;
}

// --- Objects

LuaObject* CLuaValue::GetLuaObject() const {
	LuaObject* object = nullptr;
	if (GetType() == LT_USERDATA) {
		WithValue(*this, anchor->state, [&](lua_State* L) { object = ToLuaObject(L, -1); });
	}
	return object;
}

void* CLuaValue::ToUserPointer() const {
	void* address = nullptr;
	if (GetType() == LT_USERDATA || GetType() == LT_LIGHT_USERDATA) {
		WithValue(*this, anchor->state, [&](lua_State* L) { address = ToAddress(L, -1); });
	}
	return address;
}

bool CLuaValue::IsUserTypeNamed(const char* className) const {
	bool result = false;
	if (GetType() == LT_USERDATA) {
		WithValue(*this, anchor->state, [&](lua_State* L) { result = IsObjectOfClass(L, -1, className); });
	}
	return result;
}

bool CLuaValue::IsUserTypeId(i32 classId) const {
	bool result = false;
	if (GetType() == LT_USERDATA) {
		WithValue(*this, anchor->state, [&](lua_State* L) { result = IsObjectOfClass(L, -1, classId); });
	}
	return result;
}

bool CLuaValue::IsClassTable() const {
	return GetField(CLASS_NAME).IsString();
}

bool CLuaValue::IsClassTableNamed(const char* className) const {
	bool result = false;
	WithTable([&](lua_State* L) { result = IsClass(L, -1, className); });
	return result;
}

bool CLuaValue::IsClassTableId(i32 classId) const {
	bool result = false;
	WithTable([&](lua_State* L) { result = IsClass(L, -1, classId); });
	return result;
}

// --- Tables

template <class Work>
void CLuaValue::WithTable(Work work) const {
	if (IsTable()) {
		WithValue(*this, anchor->state, work);
	}
}

// A missing name reads as nil and names no field.
static void PushKey(lua_State* L, CLuaState& state, const LuaArgument& key) {
	const bool isEmpty = key.kind == LuaArgument::TEXT && key.text.empty();
	PushArgument(L, state, isEmpty ? LuaArgument() : key);
}

CLuaValue CLuaValue::GetField(const LuaArgument& key) const {
	CLuaValue result;
	WithTable([&](lua_State* L) {
		PushKey(L, *anchor->state, key);
		lua_rawget(L, -2);
		result = CLuaValue(*anchor->state, L, -1);
	});
	return result;
}

// Nil and NaN can't be keys.
static bool CanBeKey(lua_State* L, int index) {
	return !lua_isnil(L, index) && (lua_type(L, index) != LUA_TNUMBER || lua_tonumber(L, index) == lua_tonumber(L, index));
}

void CLuaValue::SetField(const LuaArgument& key, const LuaArgument& value) const {
	WithTable([&](lua_State* L) {
		PushKey(L, *anchor->state, key);
		PushArgument(L, *anchor->state, value);
		if (CanBeKey(L, -2)) {
			lua_rawset(L, -3);
		}
	});
}

CLuaValue CLuaValue::CreateTable(const LuaArgument& key, i32 arraySize, i32 hashSize) const {
	CLuaValue table;
	if (IsTable()) {
		table = anchor->state->NewTable(arraySize, hashSize);
		SetField(key, table);
	}
	return table;
}

// Replaces the table on top of the stack by a copy. The table at "copies" leads from each original to its copy, so that
// references between tables are the same in the copies.
static void CloneTable(lua_State* L, int copies) {
	luaL_checkstack(L, 8, "tables are nested too deeply");
	const int source = lua_gettop(L);
	lua_pushvalue(L, source);
	lua_rawget(L, copies);
	if (lua_isnil(L, -1)) {
		lua_pop(L, 1);
		lua_createtable(L, int(lua_objlen(L, source)), 0);
		lua_pushvalue(L, source);
		lua_pushvalue(L, -2);
		lua_rawset(L, copies);
		lua_pushnil(L);
		while (lua_next(L, source)) {
			lua_pushvalue(L, -2);
			lua_insert(L, -2);
			if (lua_istable(L, -1)) {
				CloneTable(L, copies);
			}
			lua_rawset(L, source + 1);
		}
		if (lua_getmetatable(L, source)) {
			lua_setmetatable(L, source + 1);
		}
	}
	lua_replace(L, source);
}

CLuaValue CLuaValue::Clone() const {
	CLuaValue copy = *this;
	WithTable([&](lua_State* L) {
		lua_newtable(L);
		lua_insert(L, -2);
		CloneTable(L, lua_gettop(L) - 1);
		copy = CLuaValue(*anchor->state, L, -1);
	});
	return copy;
}

CLuaValue CLuaValue::GetMetatable() const {
	CLuaValue metatable;
	if (IsTable() || GetType() == LT_USERDATA) {
		WithValue(*this, anchor->state, [&](lua_State* L) {
			if (lua_getmetatable(L, -1)) {
				metatable = CLuaValue(*anchor->state, L, -1);
			}
		});
	}
	return metatable;
}

void CLuaValue::SetMetatable(const CLuaValue& metatable) const {
	if (IsTable() || GetType() == LT_USERDATA) {
		WithValue(*this, anchor->state, [&](lua_State* L) {
			metatable.PushTo(L, *anchor->state);
			if (lua_istable(L, -1) || lua_isnil(L, -1)) {
				lua_setmetatable(L, -2);
			}
		});
	}
}

// --- Members of classes

void CLuaValue::AddMethod(const char* name, LuaBinding function) const {
	WithTable([&](lua_State* L) {
		PushBinding(L, *anchor->state, function);
		SetRawField(L, -2, name);
	});
}

// Adds the function to one of the class's accessor tables, which is made when it is missing.
static void AddAccessor(lua_State* L, CLuaState& state, ClassField list, const char* name, LuaBinding function) {
	lua_rawgeti(L, -1, list);
	if (!lua_istable(L, -1)) {
		lua_pop(L, 1);
		lua_newtable(L);
		lua_pushvalue(L, -1);
		lua_rawseti(L, -3, list);
	}
	if (function) {
		PushBinding(L, state, function);
		SetRawField(L, -2, name);
	}
	lua_pop(L, 1);
}

void CLuaValue::AddProperty(const char* name, LuaBinding getter, LuaBinding setter) const {
	WithTable([&](lua_State* L) {
		AddAccessor(L, *anchor->state, CLASS_GETTERS, name, getter);
		AddAccessor(L, *anchor->state, CLASS_SETTERS, name, setter);
	});
}

static i32 RefuseElement(CLuaState& state) {
	state.Error("Value of const array cannot be changed");
	return 0;
}

void CLuaValue::AddArrayProperty(const char* name, LuaBinding getter, LuaBinding setter) const {
	WithTable([&](lua_State* L) {
		AddAccessor(L, *anchor->state, CLASS_GETTERS, name, nullptr);
		lua_newtable(L);
		PushBinding(L, *anchor->state, getter);
		SetRawField(L, -2, "__index");
		PushBinding(L, *anchor->state, setter ? setter : RefuseElement);
		SetRawField(L, -2, "__newindex");
		lua_pushvalue(L, -1);
		lua_setmetatable(L, -2);
		SetRawField(L, -2, name);
	});
}
