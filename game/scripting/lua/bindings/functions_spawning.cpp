// Functions that make entities.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterSpawningFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SpawnSound", Unbuilt},
		{"SpawnTriggerSndEd", Unbuilt},
		{"SpawnEntity", Unbuilt},
		{"SPT_SpawnActor", Unbuilt},
	};
	AddMethods(state.globals, FUNCTIONS);
}
