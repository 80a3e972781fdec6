// The named values that scripts, console, doors and triggers share.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterVariablesClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"AddVar", Unbuilt},
		{"VarExists", Unbuilt},
		{"GetVarN", Unbuilt},
		{"GetVarF", Unbuilt},
		{"SetVar", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CSMVars>, "CSMVars"), METHODS);
	state.globals.AddProperty("g_pSMVars", Unbuilt);
}
