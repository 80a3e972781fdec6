// A script value that the module holds.
#pragma once

#include <utility>

#include "game/scripting/lua/lua_argument.h"

struct lua_Debug;
struct lua_State;
class CLuaState;
struct LuaAnchor;

// A function of the module that scripts can call. It finds its arguments on the state's stack, pushes its results and
// returns their number. lua_binding.h makes such functions from ordinary ones.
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

// Truncates toward zero to 64 bits and keeps the low 32, so masks such as 4294967295 keep their meaning. NaN and numbers
// that are too large give 0.
i32 LuaNumberToInteger(f64 number);

// The interpreter keeps the content of a value as long as the value or a copy of it exists. When the state is closed, the
// remaining values read as nil.
//
// Reading a missing field gives nil, and so does reading from a value that isn't a table; writing to such a value does
// nothing. Fields are read and written directly, without metatables. Keys are names, numbers or values.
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
	// Compares like == in a script.
	bool Equals(const CLuaValue& other) const;

	// --- Objects ---
	// Whether it is an object of that script class or a derived one.
	bool IsUserTypeNamed(const char* className) const;
	bool IsUserTypeId(i32 classId) const;
	// Whether it is that class itself.
	bool IsClassTable() const;
	bool IsClassTableNamed(const char* className) const;
	bool IsClassTableId(i32 classId) const;
	// The module's object; null when it no longer exists or has another type.
	template <class T>
	T* GetObject() const {
		LuaObject* object = GetLuaObject();
		return object ? object->Get<T>() : nullptr;
	}
	LuaObject* GetLuaObject() const;
	void* ToUserPointer() const; // the object's address, to compare objects

	// --- Conversions ---
	f64 ToNumber() const; // 0 for anything else
	i32 ToInteger() const { return LuaNumberToInteger(ToNumber()); }
	bool ToBoolean() const { return type == LT_BOOLEAN ? number != 0 : IsNotNil(); } // false only for nil and false
	// Null for nil. The text of a string is valid as long as the string, other texts until 16 more have been made.
	const char* ToString() const;

	// --- Tables ---
	CLuaValue GetField(const LuaArgument& key) const;
	void SetField(const LuaArgument& key, const LuaArgument& value) const;
	void ClearField(const LuaArgument& key) const { SetField(key, nullptr); }
	// Makes an empty table in that field, with room for that many entries.
	CLuaValue CreateTable(const LuaArgument& key, i32 arraySize = 0, i32 hashSize = 0) const;
	// A copy in which all nested tables are copies too. Other values are returned unchanged.
	CLuaValue Clone() const;
	CLuaValue GetMetatable() const; // nil without one
	void SetMetatable(const CLuaValue& metatable) const;

	// --- Members of script classes. The global table has global functions and properties in the same way ---
	void AddMethod(const char* name, LuaBinding function) const;
	// Without a setter, writing makes an ordinary field, but the getter hides it.
	void AddProperty(const char* name, LuaBinding getter, LuaBinding setter = nullptr) const;
	// Elements are read and written by getter(list, index) and setter(list, index, value). The list reads as the object
	// itself. Without a setter, writing is an error.
	void AddArrayProperty(const char* name, LuaBinding getter, LuaBinding setter = nullptr) const;

	// --- For the binding itself ---
	// Made from a place on the interpreter's stack, and pushed to its top.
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
