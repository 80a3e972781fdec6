// The variables of the console. A record keeps its address as long as the process runs.
#pragma once

#include "engine/console.h"

#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>

class Recorder;

enum class VariableKind : u8 { Int, Float, String };

struct Variable {
	std::string name;
	CVarRecord record{};
	VariableKind kind = VariableKind::String;
	CVarRecord defaults{};
	bool owned = false; // registered by host or module, not just set by a configuration line
};

class Console final : public IConsole {
public:
	// Creates the variables that belong to the host.
	explicit Console(Recorder& recorder);

	CVarRecord* RegisterInt(const char* name, i32 value, i32 flags) override;
	CVarRecord* RegisterFloat(const char* name, f32 value, i32 flags) override;
	CVarRecord* RegisterString(const char* name, const char* value, i32 flags) override;
	CVarRecord* FindVariable(const char* name) override;
	i32 GetVariableInt(const char* name) override;
	f32 GetVariableFloat(const char* name) override;
	const char* GetVariableString(const char* name) override;
	void SetVariableInt(const char* name, i32 value) override;
	void SetVariableString(const char* name, const char* value) override;
	void ResetVariable(const char* name) override;

	// The variable, if host or module have registered it and thus read it; otherwise null.
	const Variable* FindRegistered(const std::string& name);
	void SetVariableFloat(const char* name, f32 value);
	// All variables, in the order in which they were made.
	const std::deque<Variable>& Variables() const { return variables; }
	// Resets registered variables to their defaults, and all others to nothing.
	void ResetAll();

private:
	Variable* Find(const char* name);
	Variable& FindOrCreate(const char* name);
	CVarRecord* Register(const char* name, VariableKind kind, const CVarRecord& defaults, i32 flags);

	Recorder& recorder;
	std::deque<Variable> variables; // a deque, because records never move
	std::unordered_map<std::string_view, Variable*> byName;
};
