// Functions for the players' screens and for the preparation of a level.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterLevelFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"GetPlayer", Unbuilt},
		{"FadeIn", Unbuilt},
		{"FadeOut", Unbuilt},
		{"SetAllMonstersItem", Unbuilt},
		{"SetCompasTarget", Unbuilt},
		{"DeleteCompasTarget", Unbuilt},
		{"Break", Unbuilt},
		{"PrecacheSound", Unbuilt},
		{"QTable", Unbuilt},
		{"RegisterAIDefence", Unbuilt},
		{"RegisterAIOffence", Unbuilt},
	};
	AddMethods(state.globals, FUNCTIONS);
}
