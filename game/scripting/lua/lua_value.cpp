#include "game/scripting/lua/lua_value.h"

bool CLuaValue::IsNil() const {
	return true;
}

bool CLuaValue::IsNumber() const {
	return false;
}

bool CLuaValue::IsString() const {
	return false;
}

bool CLuaValue::IsTable() const {
	return false;
}

bool CLuaValue::IsUserTypeNamed(const char* className) const {
	return false;
}

f64 CLuaValue::ToNumber() const {
	return 0.0;
}

i32 CLuaValue::ToInteger() const {
	return 0;
}

bool CLuaValue::ToBoolean() const {
	return false;
}

const char* CLuaValue::ToString() const {
	return nullptr;
}

void* CLuaValue::ToUserPointer() const {
	return nullptr;
}

CLuaValue CLuaValue::GetField(const char* name) const {
	return {};
}
