// Functions that launch projectiles.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterProjectileFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SPT_FireDart", Unbuilt},
		{"SPT_FireDornelMissile", Unbuilt},
		{"SPT_FireBrannikGlow", Unbuilt},
		{"SPT_HomingMissileCount", Unbuilt},
		{"SPT_RemoveAllHomingMissile", Unbuilt},
	};
	AddMethods(state.globals, FUNCTIONS);
}
