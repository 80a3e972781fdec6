// Things to pick up.
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"
#include "game/world/item.h"

void RegisterItemClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"GetPowerUpType", Bind<[](CItem& self) { return self.m_Info.GetName(); }>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CItem>, "CItem", "CEntity"), METHODS);
}
