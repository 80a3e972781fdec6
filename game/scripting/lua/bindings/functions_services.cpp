// Functions for messages, events, client effects and descriptions.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterServiceFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"con_print", Unbuilt},
		{"PostQEvent", Unbuilt},
		{"PostQEventWithFlag", Unbuilt},
		{"ProcessQEvent", Unbuilt},
		{"cast_type", Unbuilt},
		{"popup", Unbuilt},
		{"EntityPtr", Unbuilt},
		{"free", Unbuilt},
		{"ClientFX", Unbuilt},
		{"UniClientFX", Unbuilt},
		{"RegisterUBehavior", Unbuilt},
		{"RegisterSM", Unbuilt},
		{"PrecacheWeapon", Unbuilt},
		{"CreateItemGroupe", Unbuilt},
		{"ApplyGroupeToMonster", Unbuilt},
		{"SetWeaponHitChance", Unbuilt},
		{"PrecachedShadersToDD", Unbuilt},
	};
	AddMethods(state.globals, FUNCTIONS);
}
