// One value of a script, as the module holds it.
#pragma once

#include <utility>

#include "game/scripting/lua/lua_argument.h"

struct lua_Debug;
struct lua_State;
class CLuaState;
struct LuaAnchor;

// A function of the module that scripts call: it finds its arguments on the state's stack, pushes its
// results and answers their number. lua_binding.h makes them from ordinary functions.
using LuaBinding = i32 (*)(CLuaState& state);

// The kinds of script values, with the interpreter's own numbers.
enum LuaType : i32 {
	LT_NIL = 0,
	LT_BOOLEAN = 1,
	LT_LIGHT_USERDATA = 2,
	LT_NUMBER = 3,
	LT_STRING = 4,
	LT_TABLE = 5,
	LT_FUNCTION = 6,
	LT_USERDATA = 7,
	LT_THREAD = 8
};

// Truncated toward zero into 64 bits, of which the low 32 are kept: masks such as 4294967295 come out as
// they are meant. What is no number or too large gives 0.
i32 LuaNumberToInteger(f64 number);

// The interpreter keeps what a value stands for as long as the value or a copy of it lives. When the
// state is closed, the values that are left read as nil.
//
// Reading a field that isn't there gives nil, and so does reading from something that is no table;
// writing to that does nothing. Fields are read and written directly: no metatable is asked. Keys are
// names, numbers or values.
class CLuaValue {
public:
	CLuaValue() = default;
	CLuaValue(const CLuaValue& source);
	CLuaValue(CLuaValue&& source) noexcept { Swap(source); }
	CLuaValue& operator=(CLuaValue source) noexcept {
		Swap(source);
		return *this;
	}
	~CLuaValue() {
		if (anchor) {
			Release();
		}
	}

	LuaType GetType() const;
	const char* TypeName() const;
	bool IsNil() const { return GetType() == LT_NIL; }
	bool IsNotNil() const { return !IsNil(); }
	bool IsNumber() const; // or a text that reads as one
	bool IsString() const { return GetType() == LT_STRING; }
	bool IsTable() const { return GetType() == LT_TABLE; }
	bool IsFunction() const { return GetType() == LT_FUNCTION; }
	// As the script's == does.
	bool Equals(const CLuaValue& other) const;

	// --- Objects ---
	// Whether it is an object of that script class, or of one derived from it.
	bool IsUserTypeNamed(const char* className) const;
	bool IsUserTypeId(i32 classId) const;
	// Whether it is a class itself, and that one.
	bool IsClassTable() const;
	bool IsClassTableNamed(const char* className) const;
	bool IsClassTableId(i32 classId) const;
	// The module's object; null when it is gone, or of another type.
	template <class T>
	T* GetObject() const {
		LuaObject* object = GetLuaObject();
		return object ? object->Get<T>() : nullptr;
	}
	LuaObject* GetLuaObject() const;
	void* ToUserPointer() const; // its address, to tell objects apart

	// --- Conversions ---
	f64 ToNumber() const; // 0 for what is no number
	i32 ToInteger() const { return LuaNumberToInteger(ToNumber()); }
	bool ToBoolean() const; // false only for nil and false
	// Null for nil. The text of a string lives as long as the string, others until 16 more were made.
	const char* ToString() const;

	// --- Tables ---
	CLuaValue GetField(const LuaArgument& key) const;
	void SetField(const LuaArgument& key, const LuaArgument& value) const;
	void ClearField(const LuaArgument& key) const { SetField(key, nullptr); }
	// An empty table in that field. The sizes are what it shall have room for.
	CLuaValue CreateTable(const LuaArgument& key, i32 arraySize = 0, i32 hashSize = 0) const;
	// A copy with copies of all tables in it; other values are returned as they are.
	CLuaValue Clone() const;
	CLuaValue GetMetatable() const; // nil without one
	void SetMetatable(const CLuaValue& metatable) const;

	// --- Members of script classes; for the global table: global functions and properties ---
	void AddMethod(const char* name, LuaBinding function) const;
	// Without a setter, a write makes an ordinary field, which the getter hides.
	void AddProperty(const char* name, LuaBinding getter, LuaBinding setter = nullptr) const;
	// Elements are read and written by getter(list, index) and setter(list, index, value), whose first
	// argument reads as the object. Without a setter, a write is an error.
	void AddArrayProperty(const char* name, LuaBinding getter, LuaBinding setter = nullptr) const;

	// --- For the binding itself ---
	// From the place on the interpreter's stack, and to its top.
	CLuaValue(CLuaState& state, lua_State* L, i32 index);
	void PushTo(lua_State* L, const CLuaState& state) const;

private:
	void Swap(CLuaValue& other) noexcept {
		std::swap(type, other.type);
		std::swap(number, other.number);
		std::swap(anchor, other.anchor);
	}
	void Release();
	template <class Work>
	void WithTable(Work work) const;

	LuaType type = LT_NIL;
	f64 number = 0;              // of a number or boolean
	LuaAnchor* anchor = nullptr; // of everything else
};
