// One value of a script, as the module holds it.
#pragma once

#include "engine/types.h"

class CLuaState;

// Reading a field that isn't there gives nil; every conversion copes with any kind of value.
class CLuaValue {
public:
	CLuaValue() = default;

	bool IsNil() const;
	bool IsNumber() const;
	bool IsString() const;
	bool IsTable() const;
	// Whether it is an object of that script class, such as "QVec3", or of one derived from it.
	bool IsUserTypeNamed(const char* className) const;

	f64 ToNumber() const;
	i32 ToInteger() const;
	bool ToBoolean() const;
	// Null for nil.
	const char* ToString() const;
	// The module's object behind a script object, or null.
	void* ToUserPointer() const;

	CLuaValue GetField(const char* name) const;
};
