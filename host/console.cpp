#include "host/console.h"

#include "host/recorder.h"

#include <cstring>

// The values of the host's own variables before any configuration is read.
struct IntDefault {
	const char* name;
	i32 value;
};
struct FloatDefault {
	const char* name;
	f32 value;
};

static constexpr IntDefault intDefaults[] = {
	{"sv_maxclients", 1},
	{"sv_localhost", 1},
	{"sv_dedicated", 0},
	{"sv_cheats", 0},
	{"sv_levelresult", 0},
	{"g_gamemode", 0},
	{"g_developer", 0},
	{"g_noclip", 0},
	{"g_paused", 0},
	{"g_sptimer", 0},
	{"g_stickyclient", 1},
	{"g_autosave", 1},
	{"g_need2autosave", 0},
	{"g_checkpoint_autosave", 0},
	{"g_level_start_video", 0},
	{"g_spectators_only", 0},
	{"g_desable_toggle_menu", 0},
	{"g_trace_logs", 0},
	{"r_bulletfx", 1},
	{"cl_fx_weather", 0},
};

static constexpr FloatDefault floatDefaults[] = {
	{"g_crossblendtime", 0.2f},      {"sv_level_gravity", 9800},         {"sv_level_accel", 10},
	{"sv_level_airaccel", 1},        {"sv_level_friction", 6},           {"sv_level_upstep", 350},
	{"sv_level_minnormal", 0.7f},    {"sv_level_maxspeed_normal", 4800}, {"sv_level_maxspeed_ducked", 2000},
	{"sv_level_maxspeed_air", 4800}, {"sv_level_jumpstrength", 4000},    {"cl_upmove", 0},
};

static constexpr const char* textDefaults[] = {"sv_rejmsg", "g_game_cur_rules", "g_startscene", "g_loadmap", "sv_level_comp_reason"};

// The host's variables have a flag, so that registering them is never mistaken for an import.
static constexpr i32 HOST_VARIABLE = 1;

Console::Console(Recorder& recorder) : recorder(recorder) {
	for (const IntDefault& entry : intDefaults) {
		RegisterInt(entry.name, entry.value, HOST_VARIABLE);
	}
	for (const FloatDefault& entry : floatDefaults) {
		RegisterFloat(entry.name, entry.value, HOST_VARIABLE);
	}
	for (const char* name : textDefaults) {
		RegisterString(name, "", HOST_VARIABLE);
	}
}

Variable* Console::Find(const char* name) {
	auto found = name ? byName.find(name) : byName.end();
	return found == byName.end() ? nullptr : found->second;
}

Variable& Console::FindOrCreate(const char* name) {
	if (Variable* found = Find(name)) {
		return *found;
	}
	Variable& created = variables.emplace_back();
	created.name = name ? name : "";
	created.record.id = i32(variables.size()) - 1;
	byName.emplace(created.name, &created);
	return created;
}

// Copies everything but the id and the flags.
static void CopyValue(CVarRecord& to, const CVarRecord& from) {
	std::memcpy(to.text, from.text, sizeof to.text);
	to.value = from.value;
	to.integer = from.integer;
}

CVarRecord* Console::Register(const char* name, VariableKind kind, const CVarRecord& defaults, i32 flags) {
	bool isNew = !Find(name);
	Variable& variable = FindOrCreate(name);
	// A value that a configuration line has already set stays.
	if (isNew) {
		CopyValue(variable.record, defaults);
	}
	if (!variable.owned) {
		variable.owned = true;
		variable.kind = kind;
		variable.defaults = defaults;
		variable.record.flags = flags;
	}
	return &variable.record;
}

CVarRecord* Console::RegisterInt(const char* name, i32 value, i32 flags) {
	if (value == 0 && flags == 0) {
		Variable* found = Find(name);
		return recorder.Answer("IConsole::RegisterInt", found && found->owned ? &found->record : nullptr, name, value, flags);
	}
	CVarRecord defaults{};
	defaults.SetInt(value);
	return recorder.Answer("IConsole::RegisterInt", Register(name, VariableKind::Int, defaults, flags), name, value, flags);
}

CVarRecord* Console::RegisterFloat(const char* name, f32 value, i32 flags) {
	CVarRecord defaults{};
	defaults.SetFloat(value);
	return recorder.Answer("IConsole::RegisterFloat", Register(name, VariableKind::Float, defaults, flags), name, value, flags);
}

CVarRecord* Console::RegisterString(const char* name, const char* value, i32 flags) {
	CVarRecord defaults{};
	defaults.SetString(value ? value : "");
	return recorder.Answer("IConsole::RegisterString", Register(name, VariableKind::String, defaults, flags), name, value, flags);
}

CVarRecord* Console::FindVariable(const char* name) {
	Variable* found = Find(name);
	return recorder.Answer("IConsole::FindVariable", found ? &found->record : nullptr, name);
}

i32 Console::GetVariableInt(const char* name) {
	Variable* found = Find(name);
	return recorder.Answer("IConsole::GetVariableInt", found ? found->record.integer : 0, name);
}

f32 Console::GetVariableFloat(const char* name) {
	Variable* found = Find(name);
	return recorder.Answer("IConsole::GetVariableFloat", found ? found->record.value : 0.0f, name);
}

const char* Console::GetVariableString(const char* name) {
	Variable* found = Find(name);
	return recorder.Answer("IConsole::GetVariableString", found ? (const char*)found->record.text : nullptr, name);
}

void Console::SetVariableInt(const char* name, i32 value) {
	recorder.Call("IConsole::SetVariableInt", name, value);
	FindOrCreate(name).record.SetInt(value);
}

const Variable* Console::FindRegistered(const std::string& name) {
	const Variable* found = Find(name.c_str());
	return found && found->owned ? found : nullptr;
}

void Console::SetVariableFloat(const char* name, f32 value) {
	FindOrCreate(name).record.SetFloat(value);
}

void Console::SetVariableString(const char* name, const char* value) {
	recorder.Call("IConsole::SetVariableString", name, value);
	FindOrCreate(name).record.SetString(value ? value : "");
}

void Console::ResetVariable(const char* name) {
	recorder.Call("IConsole::ResetVariable", name);
	if (Variable* found = Find(name)) {
		CopyValue(found->record, found->defaults);
	}
}

void Console::ResetAll() {
	for (Variable& variable : variables) {
		CopyValue(variable.record, variable.defaults);
	}
}
