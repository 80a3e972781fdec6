// Functions that ask the navigation graph.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterNodeFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"GetNode", Unbuilt},
		{"FindSaferNode", Unbuilt},
		{"SPT_MarkNodeUseAsGoal", Unbuilt},
		{"SPT_UnMarkNodeUseAsGoal", Unbuilt},
		{"SPT_KickMonsterToDownfall", Unbuilt},
		{"SPT_FindStrafeNode", Unbuilt},
		{"SPT_CheckPathToPosition", Unbuilt},
	};
	AddMethods(state.globals, FUNCTIONS);
}
