// Functions for console variables, commands and texts.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterConsoleFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SetCVar", Unbuilt},
		{"GetIntCVar", Unbuilt},
		{"GetStringCVar", Unbuilt},
		{"GetFloatCVar", Unbuilt},
		{"ExecCmd", Unbuilt},
		{"ExecCmd_Append", Unbuilt},
		{"GetDialogTime", Unbuilt},
		{"IsEntryExists", Unbuilt},
		{"GetVectorAsString", Unbuilt},
	};
	AddMethods(state.globals, FUNCTIONS);
}
