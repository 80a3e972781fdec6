/*
 * Carries values between the interpreter's stack and the module in both directions. Going in,
 * PushArgument chooses by kind, and objects and records pass a check that their class is
 * registered before they become userdata with a LuaObject header. Coming out, ToLuaObject finds
 * that header again, and the class checks compare names or numbers along the chain of metatables.
 * The CLuaStack methods apply these helpers to the owner's current thread, so they also work while
 * a coroutine runs.
 */
#include "game/scripting/lua/lua_stack.h"

#include <cstring>

#include "engine/text.h"
#include "game/core/text/rotating_buffers.h"
#include "game/core/text/text_tools.h"
#include "game/scripting/lua/lua_internals.h"

// CLuaStack::GetType casts the interpreter's type numbers straight to LuaType, so the two
// numberings must agree.
static_assert(LT_NIL == LUA_TNIL && LT_LIGHT_USERDATA == LUA_TLIGHTUSERDATA && LT_NUMBER == LUA_TNUMBER);
static_assert(LT_STRING == LUA_TSTRING && LT_FUNCTION == LUA_TFUNCTION && LT_THREAD == LUA_TTHREAD);

// --- Between the stack and the module

// Pushes a userdata with its class. The class is set last, once the content is complete.
static LuaObject* NewObject(lua_State* L, i32 classId, size_t recordSize) {
	LuaObject* object = static_cast<LuaObject*>(lua_newuserdata(L, sizeof(LuaObject) + recordSize));
	// Two values are left: the userdata and, above it, the class table, which the caller attaches
	// with lua_setmetatable(L, -2).
	lua_rawgeti(L, LUA_REGISTRYINDEX, classId);
	return object;
}

static void PushRecord(lua_State* L, CLuaState& owner, const LuaRecordType& type, const void* source) {
	LuaObject* object = NewObject(L, type.classId, type.size);
	*object = {LuaObject::RECORD, type.classId, 0, 0, 0, {}};
	object->destroy = type.destroy;
	// The class table is on top here, so -1 means the class and not the new userdata. This comes
	// before the copy: if it raised an error, there would be no copied record yet whose destroy is
	// missed.
	if (type.destroy) {
		SetCollectHandler(L, owner, -1);
	}
	// The record lies directly behind the header, in the type.size bytes that NewObject reserved,
	// and the interpreter frees both as one block.
	type.copy(object + 1, source);
	lua_setmetatable(L, -2);
}

// Scripts get a copy of the handle, not of the object, and pushing the same object twice makes two
// userdata. A handle without an address becomes nil.
static void PushObject(lua_State* L, CLuaState& owner, const LuaObject& source) {
	if (!source.GetAny()) {
		lua_pushnil(L);
		return;
	}
	*NewObject(L, source.classId, 0) = source;
	if (source.owner == LuaObject::COLLECTED) {
		SetCollectHandler(L, owner, -1);
		// Counts userdata, not objects: a second push of the same address raises its count to 2.
		owner.CountCollected(source.address);
	}
	lua_setmetatable(L, -2);
}

// A class number is also the registry slot of its table, so anything but a table there means that
// the class isn't registered.
static bool HasClass(lua_State* L, i32 classId) {
	lua_rawgeti(L, LUA_REGISTRYINDEX, classId);
	const bool exists = lua_istable(L, -1);
	lua_pop(L, 1);
	return exists;
}

// Leaves exactly one value in every case, nil for an unregistered class, so that callers can count
// on their number of arguments.
static void PushClassObject(lua_State* L, CLuaState& owner, const LuaArgument& value, i32 classId) {
	if (!HasClass(L, classId)) {
		owner.GetClassTable(classId); // also reports a missing class
		owner.Error(MakeText("User type '%d' not exist", classId).text);
		lua_pushnil(L);
	} else if (value.kind == LuaArgument::RECORD) {
		PushRecord(L, owner, *value.record.type, value.record.source);
	} else {
		PushObject(L, owner, value.object);
	}
}

void PushArgument(lua_State* L, CLuaState& owner, const LuaArgument& value) {
	switch (value.kind) {
	case LuaArgument::NIL: return lua_pushnil(L);
	case LuaArgument::BOOLEAN: return lua_pushboolean(L, value.boolean);
	case LuaArgument::NUMBER: return lua_pushnumber(L, value.number);
	// The length is passed along, so a text may contain zero bytes and needs no terminator.
	case LuaArgument::TEXT: return lua_pushlstring(L, value.text.data(), value.text.size());
	case LuaArgument::VALUE: return value.value->PushTo(L, owner);
	case LuaArgument::OBJECT: return PushClassObject(L, owner, value, value.object.classId);
	case LuaArgument::RECORD: return PushClassObject(L, owner, value, value.record.type->classId);
	}
}

// An array property is recognised by being a table that is its own metatable.
bool IsArrayProperty(lua_State* L, int index) {
	if (!lua_istable(L, index) || !lua_getmetatable(L, index)) {
		return false;
	}
	// The metatable now lies on top, so an index counted from the top has moved by one: -1 has
	// become -2.
	const bool isOwnMetatable = lua_rawequal(L, -1, index < 0 ? index - 1 : index);
	lua_pop(L, 1);
	return isOwnMetatable;
}

LuaObject* ToLuaObject(lua_State* L, int index) {
	if (IsArrayProperty(L, index)) {
		// The table stands for the object that it belongs to. The recursion goes one level deep,
		// since only a userdata is followed.
		GetRawField(L, index, ARRAY_OWNER);
		LuaObject* object = lua_isuserdata(L, -1) ? ToLuaObject(L, -1) : nullptr;
		lua_pop(L, 1);
		return object;
	}
	// Scripts can make empty userdata themselves.
	if (lua_type(L, index) != LUA_TUSERDATA || lua_objlen(L, index) < sizeof(LuaObject)) {
		// A light userdata is refused too: it is a bare address with no header behind it.
		return nullptr;
	}
	return static_cast<LuaObject*>(lua_touserdata(L, index));
}

// Without a header this falls back to the address that the interpreter has: that of a light
// userdata, or null for values such as numbers.
void* ToAddress(lua_State* L, int index) {
	LuaObject* object = ToLuaObject(L, index);
	return object ? object->GetAny() : lua_touserdata(L, index);
}

// What isn't a string in the script itself is written here. Whoever asks uses it at once.
static const char* Keep(const TText& text) {
	// The buffers are used in turn, so a text lasts only until later calls come round to its
	// buffer again.
	static RotatingBuffers<char, 16, 64> buffers;
	auto& buffer = buffers.Next();
	CopyText(buffer, text.text);
	return buffer;
}

const char* NumberToText(f64 number) {
	// Fourteen digits hide rounding noise: 0.1 gives "0.1", 3 gives "3", and 1e15 gives "1e+15".
	return Keep(MakeText("%.14g", number));
}

const char* ToText(lua_State* L, int index) {
	switch (lua_type(L, index)) {
	case LUA_TBOOLEAN: return lua_toboolean(L, index) ? "true" : "false";
	// lua_tostring would turn the number on the stack into a string in place, which would confuse
	// lua_next if it were a key.
	case LUA_TNUMBER: return NumberToText(lua_tonumber(L, index));
	case LUA_TSTRING: return lua_tostring(L, index);
	case LUA_TTABLE:
	case LUA_TFUNCTION:
	case LUA_TTHREAD: return Keep(MakeText("%s: %p", luaL_typename(L, index), lua_topointer(L, index)));
	case LUA_TUSERDATA:
	// Shows the address of the module's object where there is one, so several userdata of one
	// object read the same.
	case LUA_TLIGHTUSERDATA: return Keep(MakeText("userdata: %p", ToAddress(L, index)));
	default: return nullptr;
	}
}

// --- Classes

const char* SkipConst(const char* className) {
	// The result points into the given text: "const CEntity" gives its part "CEntity". The array
	// counts its final zero, hence length 6 and not 7.
	static constexpr char QUALIFIER[] = "const ";
	const size_t length = sizeof QUALIFIER - 1;
	return std::strncmp(className, QUALIFIER, length) == 0 ? className + length : className;
}

// Whether field 1 of the table on top is that name, or field 2 that number.
static bool IsThisClass(lua_State* L, const char* name) {
	// Raw access reads only the table's own field and runs no handlers.
	lua_rawgeti(L, -1, CLASS_NAME);
	const bool same = lua_type(L, -1) == LUA_TSTRING && std::strcmp(lua_tostring(L, -1), name) == 0;
	lua_pop(L, 1);
	return same;
}

static bool IsThisClass(lua_State* L, i32 classId) {
	lua_rawgeti(L, -1, CLASS_ID);
	const bool same = lua_isnumber(L, -1) && lua_tonumber(L, -1) == classId;
	lua_pop(L, 1);
	return same;
}

// Climbs from the userdata to its metatable, which is its class, and on to that table's metatable,
// the base. The type of "wanted" selects the comparison by name or by number.
template <class Class>
static bool SearchBases(lua_State* L, int index, Class wanted) {
	if (lua_type(L, index) != LUA_TUSERDATA) {
		return false;
	}
	const int top = lua_gettop(L);
	bool found = false;
	lua_pushvalue(L, index);
	// Scripts could have linked the chain into a ring.
	for (i32 depth = 0; depth <= MAX_LUA_CLASS && !found && lua_getmetatable(L, -1); depth++) {
		// Drops the value just left behind, so the walk holds one stack slot however long the
		// chain is.
		lua_remove(L, -2);
		found = IsThisClass(L, wanted);
	}
	lua_settop(L, top);
	return found;
}

bool IsObjectOfClass(lua_State* L, int index, i32 classId) {
	return SearchBases(L, index, classId);
}

bool IsObjectOfClass(lua_State* L, int index, const char* className) {
	return SearchBases(L, index, SkipConst(className));
}

// Unlike SearchBases, this looks at the given table alone and doesn't climb to its bases.
template <class Class>
static bool IsClassItself(lua_State* L, int index, Class wanted) {
	if (!lua_istable(L, index)) {
		return false;
	}
	lua_pushvalue(L, index);
	const bool same = IsThisClass(L, wanted);
	lua_pop(L, 1);
	return same;
}

bool IsClass(lua_State* L, int index, i32 classId) {
	return IsClassItself(L, index, classId);
}

bool IsClass(lua_State* L, int index, const char* className) {
	return IsClassItself(L, index, SkipConst(className));
}

// --- The module's view

i32 CLuaStack::GetTop() const {
	return lua_gettop(m_pOwner->GetThread());
}

void CLuaStack::Pop(i32 count) const {
	lua_pop(m_pOwner->GetThread(), count);
}

CLuaValue CLuaStack::GetArg(i32 index) const {
	return {*m_pOwner, m_pOwner->GetThread(), index};
}

LuaType CLuaStack::GetType(i32 index) const {
	const int type = lua_type(m_pOwner->GetThread(), index);
	// Beyond the top lua_type gives LUA_TNONE, which is -1 and has to be replaced before the cast.
	return type == LUA_TNONE ? LT_NIL : LuaType(type);
}

f64 CLuaStack::GetNumber(i32 index) const {
	// A text that reads as a number is converted, "12" to 12; everything else that isn't a number
	// gives 0.
	return lua_tonumber(m_pOwner->GetThread(), index);
}

bool CLuaStack::GetBoolean(i32 index) const {
	// Only nil, false and a missing argument are false; 0 and an empty text count as true.
	return lua_toboolean(m_pOwner->GetThread(), index);
}

const char* CLuaStack::GetText(i32 index) const {
	return ToText(m_pOwner->GetThread(), index);
}

LuaObject* CLuaStack::GetLuaObject(i32 index) const {
	return ToLuaObject(m_pOwner->GetThread(), index);
}

// Touches the index, isArray and expected only on failure, and keeps the pointer "expected"
// without copying the text.
static bool Check(bool passed, i32 index, const char* expected, LuaArgError& error) {
	if (!passed) {
		error.index = index;
		error.isArray = false;
		error.expected = expected;
	}
	return passed;
}

bool CLuaStack::IsNoObject(i32 index, LuaArgError& error) const {
	return Check(lua_isnoneornil(m_pOwner->GetThread(), index), index, "[no object]", error);
}

bool CLuaStack::IsNumber(i32 index, LuaArgError& error) const {
	return Check(lua_isnumber(m_pOwner->GetThread(), index), index, "number", error);
}

bool CLuaStack::IsString(i32 index, LuaArgError& error) const {
	// lua_isstring would accept numbers as well, and then a form taking a text could catch a call
	// meant for one taking a number.
	return Check(GetType(index) == LT_STRING, index, "string", error);
}

bool CLuaStack::IsBoolean(i32 index, LuaArgError& error) const {
	return Check(GetType(index) == LT_BOOLEAN, index, "boolean", error);
}

bool CLuaStack::IsUserType(i32 index, const char* className, LuaArgError& error) const {
	return Check(IsObjectOfClass(m_pOwner->GetThread(), index, className), index, "userdata", error);
}

bool CLuaStack::IsUserTypeId(i32 index, i32 classId, LuaArgError& error) const {
	error.classId = classId;
	return Check(IsObjectOfClass(m_pOwner->GetThread(), index, classId), index, "userdata", error);
}

bool CLuaStack::IsClassTable(i32 index, const char* className, LuaArgError& error) const {
	return Check(IsClass(m_pOwner->GetThread(), index, className), index, className, error);
}

bool CLuaStack::IsClassTableId(i32 index, i32 classId, LuaArgError& error) const {
	error.classId = classId;
	// Passes the present "expected" through. In a fresh error it is null, which makes ReportError
	// look up the name by classId.
	return Check(IsClass(m_pOwner->GetThread(), index, classId), index, error.expected, error);
}

void CLuaStack::Push(const LuaArgument& value) const {
	lua_State* L = m_pOwner->GetThread();
	// Raises a script error when the stack can't grow, so this must run inside a protected call.
	luaL_checkstack(L, PUSH_ROOM, "too many values");
	PushArgument(L, *m_pOwner, value);
}

void CLuaStack::PushUserObject(const LuaArgument& object, i32 classId) const {
	lua_State* L = m_pOwner->GetThread();
	// An unregistered class skips the comparison on purpose: Push then gets as far as
	// PushClassObject, which reports it.
	if (object.kind != LuaArgument::OBJECT || (HasClass(L, classId) && !object.object.IsOfClass(classId))) {
		Push(nullptr);
		return;
	}
	// Only the copy gets the other class number; Push picks the metatable by it, while the address
	// stays the same.
	LuaArgument labelled = object;
	labelled.object.classId = classId;
	Push(labelled);
}

void CLuaStack::PushUserObject(const LuaArgument& object, const char* className) const {
	const CLuaValue classTable = m_pOwner->GetClassTable(className);
	if (classTable.IsNil()) {
		m_pOwner->Error(MakeText("User type '%s' not exist", className).text);
		Push(nullptr);
		return;
	}
	PushUserObject(object, classTable.GetField(CLASS_ID).ToInteger());
}

bool CLuaStack::PCall(i32 arguments, i32 results) const {
	// The function and its arguments are popped either way. A failure leaves one message whatever
	// "results" says, and with handler 0 AddPosition doesn't add a place to it.
	return lua_pcall(m_pOwner->GetThread(), arguments, results, 0) == 0;
}
