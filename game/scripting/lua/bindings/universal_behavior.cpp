// Behaviours of actors that scripts describe, and what their handlers are told.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterUniversalBehaviorClasses(CLuaState& state) {
	static constexpr LuaProperty INFO_PROPERTIES[] = {
		{"pBeh", Unbuilt},
		{"beh_info", Unbuilt},
		{"alarm", Unbuilt},
		{"dist", Unbuilt},
		{"enemy_id", Unbuilt},
		{"self_id", Unbuilt},
		{"beh_res", Unbuilt, Unbuilt},
		{"ev", Unbuilt},
	};
	AddProperties(state.RegisterClass(LuaClassId<CLuaUBInfo>, "CLuaUBInfo"), INFO_PROPERTIES);

	static constexpr LuaMethod METHODS[] = {
		{"SetTimer", Unbuilt},
		{"SetBehavior", Unbuilt},
		{"DenyStop", Unbuilt},
		{"StopTimer", Unbuilt},
		{"GetVar", Unbuilt},
		{"GetStringVar", Unbuilt},
		{"SetVar", Unbuilt},
		{"GetUserTable", Unbuilt},
		{"GetStateTable", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CTAIBUniversal>, "CTAIBUniversal"), METHODS);
}
