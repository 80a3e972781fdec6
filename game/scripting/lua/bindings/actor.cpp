// The characters that the AI drives.
#include <cmath>

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

static bool SetBehavior(CActor& self, i32 type, LuaText line) {
	return self.AIT_SetBehavior(type, line.text);
}

static const char* GetBehaviorName(CActor& self) {
	return self.m_pRootBehavior ? self.m_pRootBehavior->GetName() : nullptr;
}

static bool IsScripted(CActor& self) {
	return g_pAIManager && self.m_nMonsterType != -1 && self.m_nMonsterType == g_pAIManager->m_Brain.GetScriptedType();
}

static bool IsLegsTurnComplete(CActor& self) {
	return std::fabs(self.m_LegsYaw.current - self.m_LegsYaw.target) < 0.0001f;
}

void RegisterActorClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"SetEuler", Bind<[](CActor& self, QEuler angles) { self.SetEuler(angles); }>},
		{"AIT_EvalVisibility", Bind<[](CActor& self, CEntity& target) { return self.AIT_EvalVisibility(&target); }>},
		{"AIT_BehaviorExist", Bind<[](CActor& self) { return self.HasBehavior(); }>},
		{"AIT_SetBehavior", Bind<SetBehavior>},
		{"AIT_EndBehavior", Bind<&CActor::AIT_EndBehavior>},
		{"AIT_IsScripted", Bind<IsScripted>},
		{"AIC_PreferredWeapon", Bind<&CActor::AIC_PreferredWeapon>},
		{"AIR_CheckDangerestProjectile", Bind<&CActor::AIR_CheckDangerestProjectile>},
		{"AIR_LastEnemyTrue", Bind<[](CActor& self) { return self.AIR_LastEnemyTrue(); }>},
		{"AIR_LastEnemyNoDoubt", Bind<[](CActor& self) { return self.AIR_LastEnemyNoDoubt(); }>},
		{"AIR_IsAttackBlockedBySomeThings", Bind<&CActor::AIR_IsAttackBlockedBySomeThings>},
		{"AIR_DistToEnemy", Bind<&CActor::AIR_DistToEnemy>},
		{"AIR_ProcessAttacking", Bind<&CActor::AIR_ProcessAttacking>},
		{"AIR_ProcessReloading", Bind<&CActor::AIR_ProcessReloading>},
		{"AIR_RotateLegComplete", Bind<IsLegsTurnComplete>},
		{"AIR_IsMoved", Bind<[](CActor& self) { return self.AIR_IsMoved(); }>},
		{"Damaged", Bind<&CActor::Damaged>},
		{"Turn", Bind<&CActor::Turn>},
		{"SetDummy", Bind<&CActor::SetDummy>},
		{"GetBehaviorName", Bind<GetBehaviorName>},
		{"ClearAlarm", Bind<&CActor::ClearAlarm>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CActor>, "CActor", "CMonster"), METHODS);
}
