// Named values that scripts, console, doors and triggers share.
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"
#include "game/scripting/sm_vars.h"

template <class Value>
static void SetVar(CSMVars& self, const char* name, Value value) {
	self.SetVar(name, value);
}

void RegisterVariablesClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"AddVar", Bind<[](CSMVars& self, const char* name) { self.AddVar(name, NO_ENTITY); }>},
		{"VarExists", Bind<&CSMVars::VarExists>},
		{"GetVarN", Bind<&CSMVars::GetVarN>},
		{"GetVarF", Bind<&CSMVars::GetVarF>},
		{"SetVar", BindOverloads<SetVar<const char*>, SetVar<f32>, SetVar<i32>>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CSMVars>, "CSMVars"), METHODS);
	state.globals.AddProperty("g_pSMVars", Bind<[] { return ViewOfModule<[] { return g_pSMVars; }>(); }>);
}
