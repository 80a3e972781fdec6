// Functions that give numbers.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterRandomFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"RandInt", Unbuilt},
		{"RandDouble", Unbuilt},
		{"frand", Unbuilt},
		{"sfrand", Unbuilt},
		{"randnorm", Unbuilt},
		{"RandFloat", Unbuilt},
		{"NoiseFloat", Unbuilt},
		{"RandPercent", Unbuilt},
		{"RandBool", Unbuilt},
		{"BitNumber", Unbuilt},
	};
	AddMethods(state.globals, FUNCTIONS);
}
