// The creatures of clients.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterPlayerClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"AddGameItem", Unbuilt},
		{"RemoveGameItem", Unbuilt},
		{"HasGameItem", Unbuilt},
		{"ActivateGameItem", Unbuilt},
		{"DeActivateGameItem", Unbuilt},
		{"IsGameItemActive", Unbuilt},
		{"BlockSpecialAbilities", Unbuilt},
		{"BlockManualStatis", Unbuilt},
		{"SetOrigin", Unbuilt},
		{"AIT_EvalVisibility", Unbuilt},
		{"IsShellShocked", Unbuilt},
		{"SetVyrnDamageMode", Unbuilt},
		{"GetSpeedKoef", Unbuilt},
		{"SetSpeedKoef", Unbuilt},
		{"GetEmotionSystem", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CPlayer>, "CPlayer", "CMonster"), METHODS);
}
