// Shared by the files of the binding. Only they use the interpreter's own interface.
#pragma once

#include <lua.hpp>

#include "game/scripting/lua/lua_state.h"

// Places in the interpreter's registry. A class has the place of its number.
enum RegistrySlot : i32 { SLOT_OWNER = MAX_LUA_CLASS + 1, SLOT_PROTECTED_CALL, SLOT_ERROR_HANDLER, SLOT_FIRST_VALUE };

// The numbered fields of a class.
enum ClassField : i32 {
	CLASS_NAME = 1,
	CLASS_ID = 2,
	CLASS_GETTERS = 3, // name -> function
	CLASS_SETTERS = 4
};

// The field in which an array property's list keeps its object. It isn't a number, because numbers are the elements.
inline constexpr char ARRAY_OWNER[] = "owner";

// Shared by all copies that the module holds of one script value. May outlive the state.
struct LuaAnchor {
	CLuaState* state; // null once the state is closed
	i32 slot;
	i32 users;
	LuaAnchor* previous;
	LuaAnchor* next;
};

// While this exists, the state works on the coroutine that has called the module.
class LuaThreadScope {
public:
	LuaThreadScope(CLuaState& owner, lua_State* L) : owner(owner), before(owner.m_pThread) {
		owner.m_pThread = L;
		owner.m_nProtected++;
	}
	~LuaThreadScope() {
		owner.m_pThread = before;
		owner.m_nProtected--;
	}
	LuaThreadScope(const LuaThreadScope&) = delete;

private:
	CLuaState& owner;
	lua_State* before;
};

// Called for each line that scripts run; returns whether they were stopped there. Only the debugger uses it. It applies to
// the thread and to coroutines that begin later, until it is replaced by another hook or null.
using LuaLineHook = bool (*)(lua_State* L, lua_Debug* place);
void SetLineHook(lua_State* L, LuaLineHook hook);

template <class Work>
LuaStatus RunProtected(CLuaState& state, Work work, std::string* error = nullptr) {
	return state.RunProtected([](void* context, lua_State* L) { (*static_cast<Work*>(context))(L); }, &work, error);
}

// Runs the work so that its errors can't end the process, and leaves the stack unchanged.
template <class Work>
void RunGuarded(CLuaState& state, Work work) {
	if (!state.IsProtected()) {
		RunProtected(state, work);
		return;
	}
	lua_State* L = state.GetThread();
	const int top = lua_gettop(L);
	luaL_checkstack(L, 10, "too many values");
	work(L);
	lua_settop(L, top);
}

inline int AbsoluteIndex(lua_State* L, int index) {
	return index > 0 || index <= LUA_REGISTRYINDEX ? index : lua_gettop(L) + index + 1;
}

// Stores the value on top under that name in the table at the index, without using a metatable.
inline void SetRawField(lua_State* L, int table, const char* name) {
	table = AbsoluteIndex(L, table);
	lua_pushstring(L, name);
	lua_insert(L, -2);
	lua_rawset(L, table);
}

// Pushes the field with that name, without using a metatable.
inline void GetRawField(lua_State* L, int table, std::string_view name) {
	table = AbsoluteIndex(L, table);
	lua_pushlstring(L, name.data(), name.size());
	lua_rawget(L, table);
}

// --- Native functions behind script functions (lua_class.cpp)
CLuaState* lua_getowner(lua_State* L);
// The one function behind every binding. It finds the module's function and calls it with the state.
int lua_callthunk(lua_State* L);
void PushBinding(lua_State* L, CLuaState& owner, LuaBinding function);
// The read and write handlers of classes. The global table has them too.
void SetFieldHandlers(lua_State* L, CLuaState& owner, int table);
// Only for classes whose objects have something to release, because it makes each of them half as expensive again for the
// interpreter.
void SetCollectHandler(lua_State* L, CLuaState& owner, int classTable);

// --- Values on the stack (lua_stack.cpp)
// How many free places a push needs.
inline constexpr int PUSH_ROOM = 4;
void PushArgument(lua_State* L, CLuaState& owner, const LuaArgument& value);
LuaObject* ToLuaObject(lua_State* L, int index);
// Whether the table is the list of an array property.
bool IsArrayProperty(lua_State* L, int index);
// The address of an object or a light userdata.
void* ToAddress(lua_State* L, int index);
const char* ToText(lua_State* L, int index);
const char* NumberToText(f64 number);
// Whether the object at the index is of that class or a derived one.
bool IsObjectOfClass(lua_State* L, int index, i32 classId);
bool IsObjectOfClass(lua_State* L, int index, const char* className);
bool IsClass(lua_State* L, int index, i32 classId);
bool IsClass(lua_State* L, int index, const char* className);
const char* SkipConst(const char* className);

// --- The libraries of version 5.0 (old_library.cpp)
void AddOldLibrary(lua_State* L, CLuaState& owner);
