#include "game/scripting/lua/lua_state.h"

CLuaState::CLuaState() {}
CLuaState::~CLuaState() {}

i32 CLuaState::RunFile(const char* fileName) {
	return -1;
}

i32 CLuaState::DoString(const char* text) {
	return -1;
}

const char* CLuaState::Where(i32 level) {
	return "";
}
