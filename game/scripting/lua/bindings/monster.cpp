// Creatures: players, actors and vehicles.
#include "game/creatures/monster.h"
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterMonsterClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"IsAwaken", Bind<[](CMonster& self) { return self.m_nAIIndex != -1; }>},
		{"Healths", Unbuilt},
		{"IsKilled", Unbuilt},
		{"IsDucked", Unbuilt},
		{"ChangeTeam", Unbuilt},
		{"AIR_IsIgnoredFriends", Unbuilt},
		{"AIC_IgnoredFriends", Unbuilt},
		{"GetCurrentWeaponSlot", Unbuilt},
		{"AIR_LastEnemyActual", Unbuilt},
		{"AIR_LastEnemyTrue", Unbuilt},
		{"AIR_LastEnemyNoDoubt", Unbuilt},
		{"AIR_GetEnemyPtr", Unbuilt},
		{"AIR_LastEnemyPos", Unbuilt},
		{"IsPassenger", Unbuilt},
		{"GetDamageMult", Unbuilt},
		{"DisableBodySound", Unbuilt},
		{"EnableBodySound", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CMonster>, "CMonster", "CEntity"), METHODS);
}
