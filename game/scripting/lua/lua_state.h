// A script state: one interpreter with the module's bindings.
#pragma once

#include "engine/types.h"

class CLuaState {
public:
	CLuaState();
	virtual ~CLuaState();
	CLuaState(const CLuaState&) = delete;
	CLuaState& operator=(const CLuaState&) = delete;

	// 0 when the file was read and has run.
	virtual i32 RunFile(const char* fileName);
	i32 DoString(const char* text);
	// "file:line: " of a level of the call stack; empty when there is none.
	const char* Where(i32 level);
};
