// Console variables and commands.
#pragma once

#include "engine/cvar_record.h"
#include "engine/event_args.h"

class IConsole {
public:
	// Registers a variable, or returns the existing one with its present value. RegisterInt(name, 0, 0) only looks a
	// variable up: null when nobody has registered it.
	virtual CVarRecord* RegisterInt(const char* name, i32 value, i32 flags) = 0;
	virtual CVarRecord* RegisterFloat(const char* name, f32 value, i32 flags) = 0;
	virtual CVarRecord* RegisterString(const char* name, const char* value, i32 flags) = 0;
	virtual CVarRecord* FindVariable(const char* name) = 0;
	// Unknown names read as 0, 0 and null.
	virtual i32 GetVariableInt(const char* name) = 0;
	virtual f32 GetVariableFloat(const char* name) = 0;
	virtual const char* GetVariableString(const char* name) = 0;
	// Creates the variable when it is missing.
	virtual void SetVariableInt(const char* name, i32 value) = 0;
	virtual void SetVariableString(const char* name, const char* value) = 0;
	// Restores the registered default.
	virtual void ResetVariable(const char* name) = 0;
};

using CommandHandler = void (*)(CVarsContainer& words);

enum ExecuteMode : i32 {
	EXEC_APPEND = 2, // with the next frame's console lines
	EXEC_NOW = 3,
};

class ICommands {
public:
	virtual void AddCommand(const char* name, CommandHandler handler, u32 flags) = 0;
	// Runs a console line: a command with its words, or "name value" for a variable.
	virtual void ExecuteText(const char* text, i32 mode) = 0;
};
