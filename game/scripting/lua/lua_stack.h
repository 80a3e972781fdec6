// Arguments and results of the module's functions that scripts call.
#pragma once

#include "game/scripting/lua/lua_value.h"

// Filled by an argument check that fails; see CLuaState::ReportError.
struct LuaArgError {
	i32 index = 0;
	bool isArray = false;
	const char* expected = nullptr; // null means the name of the class
	i32 classId = 0;
};

// How a called function sees the interpreter's stack. Arguments count from 1, and a missing one reads as nil. Negative
// numbers count from the top.
class CLuaStack {
public:
	explicit CLuaStack(CLuaState& owner) : m_pOwner(&owner) {}

	i32 GetTop() const;
	void Pop(i32 count) const;

	// --- Arguments ---
	CLuaValue GetArg(i32 index) const;
	LuaType GetType(i32 index) const;
	f64 GetNumber(i32 index) const;
	i32 GetInteger(i32 index) const { return LuaNumberToInteger(GetNumber(index)); }
	bool GetBoolean(i32 index) const;
	const char* GetText(i32 index) const; // as CLuaValue::ToString
	// The module's object; null when it is gone, or of another type.
	template <class T>
	T* GetObject(i32 index) const {
		LuaObject* object = GetLuaObject(index);
		return object ? object->Get<T>() : nullptr;
	}
	LuaObject* GetLuaObject(i32 index) const;

	// --- Checks with which overloaded functions choose a form; they report nothing ---
	bool IsNoObject(i32 index, LuaArgError& error) const; // not given, or nil
	bool IsNumber(i32 index, LuaArgError& error) const;   // or a text that reads as one
	bool IsString(i32 index, LuaArgError& error) const;
	bool IsBoolean(i32 index, LuaArgError& error) const;
	bool IsUserType(i32 index, const char* className, LuaArgError& error) const;
	bool IsUserTypeId(i32 index, i32 classId, LuaArgError& error) const;
	bool IsClassTable(i32 index, const char* className, LuaArgError& error) const;
	bool IsClassTableId(i32 index, i32 classId, LuaArgError& error) const;

	// --- Results ---
	void Push(const LuaArgument& value) const;
	// Pushes an object under a class other than that of its type. Pushes nil when the object isn't of that class. Also nil,
	// with a report, when the class isn't registered.
	void PushUserObject(const LuaArgument& object, i32 classId) const;
	void PushUserObject(const LuaArgument& object, const char* className) const;

	// Calls the function that lies below its arguments, and leaves the results or the text of an error. Returns whether the
	// call succeeded. CLuaState::Call is simpler when nothing is on the stack yet.
	bool PCall(i32 arguments, i32 results) const;

private:
	CLuaState* m_pOwner;
};
