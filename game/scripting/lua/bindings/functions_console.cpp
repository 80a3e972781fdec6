// Functions for console variables, commands and texts.
#include "engine/console.h"
#include "engine/game_import.h"
#include "engine/host_services.h"
#include "game/console/command_tools.h"
#include "game/core/game_cvars.h"
#include "game/core/text/text_tools.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

static void SetNumberCVar(const char* name, i32 value) {
	gm->pConsole->SetVariableInt(name, value);
}

static void SetTextCVar(const char* name, const char* value) {
	gm->pConsole->SetVariableString(name, value);
}

template <ExecuteMode mode>
static void Execute(const char* line) {
	RunOwnLine(line, mode);
}

static bool IsEntryExists(const char* key) {
	i32 kind = TEXT_ENTRY;
	return gm->GetTextDatabase()->HasEntry(key, &kind);
}

static f32 GetDialogTime(const char* key) {
	if (!IsEntryExists(key) && g_developer) {
		gm->Warning(0, "Entry %s not exists or not loaded", key);
	}
	i32 kind = TEXT_ENTRY;
	return gm->GetTextDatabase()->GetNumber(key, &kind);
}

static std::string GetVectorAsString(QVec3 vector) {
	return MakeText("(%.1f %.1f %.1f)", vector.x, vector.y, vector.z).text;
}

void RegisterConsoleFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SetCVar", BindOverloads<SetNumberCVar, SetTextCVar>},
		{"GetIntCVar", Bind<[](const char* name) { return gm->pConsole->GetVariableInt(name); }>},
		{"GetStringCVar", Bind<[](const char* name) { return gm->pConsole->GetVariableString(name); }>},
		{"GetFloatCVar", Bind<[](const char* name) { return gm->pConsole->GetVariableFloat(name); }>},
		{"ExecCmd", Bind<Execute<EXEC_NOW>>},
		{"ExecCmd_Append", Bind<Execute<EXEC_APPEND>>},
		{"GetDialogTime", Bind<GetDialogTime>},
		{"IsEntryExists", Bind<IsEntryExists>},
		{"GetVectorAsString", Bind<GetVectorAsString>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
