// Things to pick up.
#include "game/objects/items/item.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterItemClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"GetPowerUpType", Bind<[](CItem& self) { return self.GetName(); }>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CItem>, "CItem", "CEntity"), METHODS);
}
