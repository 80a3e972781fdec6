// The characters that the AI drives.
#include "game/ai/actor/actor.h"
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

void RegisterActorClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"SetEuler", Unbuilt},
		{"AIT_EvalVisibility", Unbuilt},
		{"AIT_BehaviorExist", Unbuilt},
		{"AIT_SetBehavior", Unbuilt},
		{"AIT_EndBehavior", Unbuilt},
		{"AIT_IsScripted", Unbuilt},
		{"AIC_PreferredWeapon", Bind<&CActor::AIC_PreferredWeapon>},
		{"AIR_CheckDangerestProjectile", Unbuilt},
		{"AIR_LastEnemyTrue", Unbuilt},
		{"AIR_LastEnemyNoDoubt", Unbuilt},
		{"AIR_IsAttackBlockedBySomeThings", Unbuilt},
		{"AIR_DistToEnemy", Unbuilt},
		{"AIR_ProcessAttacking", Unbuilt},
		{"AIR_ProcessReloading", Unbuilt},
		{"AIR_RotateLegComplete", Unbuilt},
		{"AIR_IsMoved", Unbuilt},
		{"Damaged", Unbuilt},
		{"Turn", Unbuilt},
		{"SetDummy", Unbuilt},
		{"GetBehaviorName", Unbuilt},
		{"ClearAlarm", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CActor>, "CActor", "CMonster"), METHODS);
}
