// Creatures: players, actors and vehicles.
#include <algorithm>

#include "engine/number_text.h"
#include "game/core/bits.h"
#include "game/core/game_clock.h"
#include "game/creatures/monster.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

// Whole numbers from 0 to 100.
static i32 GetHealths(CMonster& self) {
	return FloatToInt(std::clamp(self.m_fHealth, 0.0f, 100.0f));
}

static void IgnoreFriends(CMonster& self, bool ignore) {
	SetBits(self.m_dwMonsterFlags, MNF_IGNORES_FRIENDS, ignore);
}

static CMonster* GetEnemy(CMonster& self) {
	CEntity* enemy = self.AIR_GetEnemyPtr();
	return enemy ? enemy->GetMonster() : nullptr;
}

static LuaView<QVec3> GetLastEnemyPos(CMonster& self) {
	return ViewOf<[](CMonster& owner) { return &owner.AIR_LastEnemyPos(); }>(self);
}

void RegisterMonsterClass(CLuaState& state) {
	static constexpr LuaMethod METHODS[] = {
		{"IsAwaken", Bind<[](CMonster& self) { return self.m_nAIIndex != -1; }>},
		{"Healths", Bind<GetHealths>},
		{"IsKilled", Bind<[](CMonster& self) { return (self.m_dwState & ESB_DYING) != 0; }>},
		{"IsDucked", Bind<[](CMonster& self) { return (self.m_dwMonsterFlags & MNF_DUCKED) != 0; }>},
		{"ChangeTeam", Bind<[] {}>},
		{"AIR_IsIgnoredFriends", Bind<[](CMonster& self) { return (self.m_dwMonsterFlags & MNF_IGNORES_FRIENDS) != 0; }>},
		{"AIC_IgnoredFriends", Bind<IgnoreFriends>},
		{"GetCurrentWeaponSlot", Bind<&CMonster::GetCurrentWeaponSlot>},
		{"AIR_LastEnemyActual", Bind<&CMonster::AIR_LastEnemyActual>},
		{"AIR_LastEnemyTrue", Bind<&CMonster::AIR_LastEnemyTrue>},
		{"AIR_LastEnemyNoDoubt", Bind<&CMonster::AIR_LastEnemyNoDoubt>},
		{"AIR_GetEnemyPtr", Bind<GetEnemy>},
		{"AIR_LastEnemyPos", Bind<GetLastEnemyPos>},
		{"IsPassenger", Bind<&CMonster::IsPassenger>},
		{"GetDamageMult", Bind<&CMonster::GetDamageMult>},
		{"DisableBodySound", Bind<[](CMonster& self) { self.m_nBodySoundTime = NEVER; }>},
		{"EnableBodySound", Bind<[](CMonster& self) { self.m_nBodySoundTime = GetGameTime(); }>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CMonster>, "CMonster", "CEntity"), METHODS);
}
