// Running behaviours, and what is told of them.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterBehaviorClasses(CLuaState& state) {
	static constexpr LuaMethod INFO_METHODS[] = {
		{"new", Unbuilt},
	};
	static constexpr LuaProperty INFO_PROPERTIES[] = {
		{"self_ID", Unbuilt},
		{"beh_name", Unbuilt},
		{"beh_res", Unbuilt},
		{"lastWP", Unbuilt},
		{"pBehavior", Unbuilt},
		{"scr_name", Unbuilt},
	};
	const CLuaValue info = state.RegisterClass(LuaClassId<CLuaEventInfo>, "CLuaEventInfo");
	AddProperties(info, INFO_PROPERTIES);
	AddMethods(info, INFO_METHODS);

	static constexpr LuaMethod EVENT_METHODS[] = {
		{"new", Unbuilt},
	};
	static constexpr LuaProperty EVENT_PROPERTIES[] = {
		{"type", Unbuilt},
		{"ent_id", Unbuilt},
		{"string", Unbuilt},
		{"number", Unbuilt},
	};
	const CLuaValue event = state.RegisterClass(LuaClassId<CLuaSMEvent>, "CLuaSMEvent");
	AddProperties(event, EVENT_PROPERTIES);
	AddMethods(event, EVENT_METHODS);

	static constexpr LuaMethod BEHAVIOR_METHODS[] = {
		{"AddScriptState", Unbuilt},
		{"AddCompositeState", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CBehavior>, "CBehavior"), BEHAVIOR_METHODS);
}
