// Script classes: tables of members that serve as the metatables of their objects.
#include "engine/game_import.h"
#include "game/core/text/text_tools.h"
#include "game/scripting/lua/lua_internals.h"

CLuaState* lua_getowner(lua_State* L) {
	lua_rawgeti(L, LUA_REGISTRYINDEX, SLOT_OWNER);
	CLuaState* owner = static_cast<CLuaState*>(lua_touserdata(L, -1));
	lua_pop(L, 1);
	return owner;
}

int lua_callthunk(lua_State* L) {
	CLuaState& owner = *static_cast<CLuaState*>(lua_touserdata(L, lua_upvalueindex(2)));
	const LuaBinding function = reinterpret_cast<LuaBinding>(lua_touserdata(L, lua_upvalueindex(1)));
	LuaThreadScope scope(owner, L);
	return function(owner);
}

void PushBinding(lua_State* L, CLuaState& owner, LuaBinding function) {
	lua_pushlightuserdata(L, reinterpret_cast<void*>(function));
	lua_pushlightuserdata(L, &owner);
	lua_pushcclosure(L, lua_callthunk, 2);
}

// --- The handlers of objects and classes

// Pushes the class of argument 1: its metatable, or itself when it is a table.
static bool PushClass(lua_State* L) {
	if (lua_istable(L, 1)) {
		lua_pushvalue(L, 1);
		return true;
	}
	return lua_getmetatable(L, 1);
}

// Pushes the getter or setter for the key, argument 2, of the class at index; false without one.
static bool PushAccessor(lua_State* L, int classTable, ClassField list) {
	lua_rawgeti(L, classTable, list);
	if (lua_istable(L, -1)) {
		lua_pushvalue(L, 2);
		lua_rawget(L, -2);
		lua_remove(L, -2);
	}
	return lua_isfunction(L, -1);
}

// Calls the accessor that lies below its arguments. Leaves one result, nil after an error.
static int CallAccessor(lua_State* L, int arguments) {
	if (lua_pcall(L, arguments, 1, 0) != 0) {
		const char* text = lua_tostring(L, -1);
		gm->DPrintf("%s", text ? text : "an error without a text");
		lua_pushnil(L);
	}
	return 1;
}

static int ReadField(lua_State* L) {
	lua_settop(L, 2);
	if (!PushClass(L)) {
		return 0;
	}
	if (PushAccessor(L, 3, CLASS_GETTERS)) {
		lua_pushvalue(L, 1);
		return CallAccessor(L, 1);
	}
	lua_pushvalue(L, 2);
	lua_rawget(L, 3);
	// The list of an array property refers to the object from which it was last read.
	if (lua_isuserdata(L, 1) && IsArrayProperty(L, -1)) {
		lua_pushvalue(L, 1);
		SetRawField(L, -2, ARRAY_OWNER);
	}
	return 1;
}

// A value without a setter goes into the class, so all its objects show it.
static int WriteField(lua_State* L) {
	lua_settop(L, 3);
	if (!PushClass(L)) {
		return 0;
	}
	if (PushAccessor(L, 4, CLASS_SETTERS)) {
		lua_pushvalue(L, 1);
		lua_pushvalue(L, 3);
		return CallAccessor(L, 2);
	}
	lua_pushvalue(L, 2);
	lua_pushvalue(L, 3);
	lua_rawset(L, 4);
	return 0;
}

// Scripts can call this themselves. A destroyed object reads as null afterwards.
static int CollectObject(lua_State* L) {
	LuaObject* object = lua_isuserdata(L, 1) ? ToLuaObject(L, 1) : nullptr;
	if (!object) {
		return 0;
	}
	const LuaObject dying = *object;
	if (dying.owner == LuaObject::RECORD && dying.destroy) {
		object->classId = 0;
		object->destroy = nullptr;
		dying.destroy(object + 1);
	} else if (dying.owner == LuaObject::COLLECTED) {
		*object = {LuaObject::RECORD, 0, 0, 0, 0, {}};
		static_cast<CLuaState*>(lua_touserdata(L, lua_upvalueindex(1)))->ReleaseCollected(dying.address);
	}
	return 0;
}

static void SetHandler(lua_State* L, CLuaState& owner, int table, const char* name, lua_CFunction handler) {
	table = AbsoluteIndex(L, table);
	lua_pushlightuserdata(L, &owner);
	lua_pushcclosure(L, handler, 1);
	SetRawField(L, table, name);
}

void SetFieldHandlers(lua_State* L, CLuaState& owner, int table) {
	SetHandler(L, owner, table, "__index", ReadField);
	SetHandler(L, owner, table, "__newindex", WriteField);
}

void SetCollectHandler(lua_State* L, CLuaState& owner, int classTable) {
	classTable = AbsoluteIndex(L, classTable);
	GetRawField(L, classTable, "__gc");
	if (lua_isnil(L, -1)) {
		SetHandler(L, owner, classTable, "__gc", CollectObject);
	}
	lua_pop(L, 1);
}

// --- Classes

// Copies the members of the table on top that the class at the index doesn't have.
static void CopyMissingMembers(lua_State* L, int classTable) {
	const int source = lua_gettop(L);
	lua_pushnil(L);
	while (lua_next(L, source)) {
		lua_pushvalue(L, -2);
		lua_rawget(L, classTable);
		const bool isMissing = lua_isnil(L, -1);
		lua_pop(L, 1);
		if (isMissing) {
			lua_pushvalue(L, -2);
			lua_insert(L, -2);
			lua_rawset(L, classTable);
		} else {
			lua_pop(L, 1);
		}
	}
}

static bool HasClassName(lua_State* L) {
	if (!lua_istable(L, -1)) {
		return false;
	}
	lua_rawgeti(L, -1, CLASS_NAME);
	const bool isText = lua_type(L, -1) == LUA_TSTRING;
	lua_pop(L, 1);
	return isText;
}

static void InheritMembers(lua_State* L, int classTable, const char* baseName) {
	GetRawField(L, LUA_GLOBALSINDEX, baseName);
	lua_pushvalue(L, -1);
	for (i32 depth = 0; depth <= MAX_LUA_CLASS && HasClassName(L); depth++) {
		CopyMissingMembers(L, classTable);
		if (!lua_getmetatable(L, -1)) {
			break;
		}
		lua_remove(L, -2);
	}
	lua_pop(L, 1);
	lua_setmetatable(L, classTable);
}

// Registering a class again, as after loading, keeps its table, because loaded scripts may refer to it.
CLuaValue CLuaState::RegisterClass(i32 classId, const char* name, const char* baseName) {
	CLuaValue result;
	if (classId < 1 || classId > MAX_LUA_CLASS) {
		Error(MakeText("User type '%s' has the wrong number %d", name, classId).text);
		return result;
	}
	const bool hasBase = baseName && GetClassTable(baseName).IsNotNil();
	RunGuarded(*this, [&](lua_State* L) {
		lua_rawgeti(L, LUA_REGISTRYINDEX, classId);
		if (!lua_istable(L, -1)) {
			lua_pop(L, 1);
			lua_newtable(L);
			lua_pushvalue(L, -1);
			lua_rawseti(L, LUA_REGISTRYINDEX, classId);
		}
		const int classTable = lua_gettop(L);
		lua_pushstring(L, name);
		lua_rawseti(L, classTable, CLASS_NAME);
		lua_pushinteger(L, classId);
		lua_rawseti(L, classTable, CLASS_ID);
		if (hasBase) {
			InheritMembers(L, classTable, baseName);
		} else {
			user_type_storage.PushTo(L, *this);
			lua_setmetatable(L, classTable);
		}
		SetFieldHandlers(L, *this, classTable);
		result = CLuaValue(*this, L, classTable);
	});
	globals.SetField(name, result);
	user_type_storage.SetField(classId, result);
	return result;
}

CLuaValue CLuaState::GetClassTable(const char* name) {
	const CLuaValue found = globals.GetField(SkipConst(name));
	if (!found.IsClassTable()) {
		Error(MakeText("User type '%s' not exist", name).text);
		return {};
	}
	return found;
}

CLuaValue CLuaState::GetClassTable(i32 classId) {
	const CLuaValue found = user_type_storage.GetField(classId);
	if (found.IsNil()) {
		Error(MakeText("User type '%d' not exist", classId).text);
	}
	return found;
}

const char* CLuaState::GetClassName(i32 classId) {
	const CLuaValue name = user_type_storage.GetField(classId).GetField(CLASS_NAME);
	return name.IsString() ? name.ToString() : nullptr;
}

// --- Objects that belong to scripts alone

static TText MakeCollectorKey(const void* object) {
	return MakeText("%llu", static_cast<unsigned long long>(reinterpret_cast<uintptr_t>(object)));
}

void CLuaState::RegisterCollector(void* object, LuaBinding collector) {
	const TText key = MakeCollectorKey(object);
	if (user_type_gc.GetField(key.text).IsNotNil()) {
		Error(MakeText("CLuaState::CloneToCollect value %p exist!!!", object).text);
		return;
	}
	user_type_gc.AddMethod(key.text, collector);
	m_Collected[object] = 0;
}

void CLuaState::ReleaseCollected(void* object) {
	const auto found = m_Collected.find(object);
	if (found != m_Collected.end() && --found->second == 0) {
		RunCollector(object);
	}
}

void CLuaState::RunCollector(void* object) {
	m_Collected.erase(object);
	::RunProtected(*this, [&](lua_State* L) {
		user_type_gc.PushTo(L, *this);
		GetRawField(L, 1, MakeCollectorKey(object).text);
		lua_pushnil(L);
		SetRawField(L, 1, MakeCollectorKey(object).text);
		if (lua_isfunction(L, 2)) {
			lua_pushlightuserdata(L, object);
			lua_call(L, 1, 0);
		}
	});
}
