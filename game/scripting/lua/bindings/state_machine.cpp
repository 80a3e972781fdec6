// State machines of entities that scripts describe, and what their handlers are told.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterStateMachineClasses(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"SetTimer", Unbuilt},
		{"StopTimer", Unbuilt},
		{"GetVar", Unbuilt},
		{"GetStringVar", Unbuilt},
		{"SetVar", Unbuilt},
		{"GetUserTable", Unbuilt},
		{"GetStateTable", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CLuaStateMachine>, "CLuaStateMachine"), METHODS);

	static constexpr LuaProperty INFO_PROPERTIES[] = {
		{"pSM", Unbuilt},
		{"self_id", Unbuilt},
		{"ev", Unbuilt},
	};
	AddProperties(state.RegisterClass(LuaClassId<CLuaSMInfo>, "CLuaSMInfo"), INFO_PROPERTIES);
}
