// Things to pick up.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterItemClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"GetPowerUpType", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CItem>, "CItem", "CEntity"), METHODS);
}
