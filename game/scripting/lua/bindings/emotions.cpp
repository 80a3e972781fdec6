// The player's special states and the energy that they use up.
#include "game/creatures/player/emotion.h"
#include "game/creatures/player/emotion_system.h"
#include "game/creatures/player/player.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"

// The emotion is a part of its player, so the view finds it through him.
static LuaView<CEmotion> ActivateEmotion(CEmotionSystem& self, i32 type, f32 seconds) {
	self.ActivateEmotion(type, seconds);
	return ViewOf<[](CPlayer& player, i32 type) { return player.m_EmotionSystem.GetEmotion(type); }>(*self.m_pPlayer, type);
}

void RegisterEmotionClasses(CLuaState& state) {
#define STATUS_FIELD(name) Member<&TEmotionStatus::name>(#name)
	static constexpr LuaProperty STATUS_PROPERTIES[] = {
		STATUS_FIELD(m_nPsychicEnergy),
		STATUS_FIELD(m_nNumTripleHeadshots),
		STATUS_FIELD(m_nKnifeHitCounter),
		STATUS_FIELD(m_fKnifeHitTimer),
		STATUS_FIELD(m_nHeadshotCounter),
		STATUS_FIELD(m_fHeadshotTimer),
		STATUS_FIELD(m_nEnergyForReturn),
		STATUS_FIELD(m_nMaxPsychicEnergy),
		STATUS_FIELD(m_fKnifeHitTimerScale),
		STATUS_FIELD(m_fHeadshotTimerScale),
		STATUS_FIELD(m_fShieldEnergyCostMultiplier),
		STATUS_FIELD(m_fRunEnergyCostMultiplier),
		STATUS_FIELD(m_fBerserkTimeMultiplier),
		STATUS_FIELD(m_fSniperTimeMultiplier),
		STATUS_FIELD(m_nBonusPoints),
	};
#undef STATUS_FIELD
	AddProperties(state.RegisterClass(LuaClassId<TEmotionStatus>, "TEmotionStatus"), STATUS_PROPERTIES);

	static constexpr LuaMethod EMOTION_METHODS[] = {
		{"AddModifier", Bind<&CEmotion::AddModifier>},
		{"IsActive", Bind<&CEmotion::IsActive>},
	};
	AddMethods(state.RegisterClass(LuaClassId<CEmotion>, "CEmotion"), EMOTION_METHODS);

	static constexpr LuaMethod SYSTEM_METHODS[] = {
		{"ActivateEmotion", Bind<ActivateEmotion>},
		{"DeActivateEmotion", Bind<&CEmotionSystem::DeActivateEmotion>},
		{"IsEmotionActive", Bind<&CEmotionSystem::IsEmotionActive>},
		{"GetEmotionTimeLeft", Bind<&CEmotionSystem::GetEmotionTimeLeft>},
		{"AddEmotionTime", Bind<&CEmotionSystem::AddEmotionTime>},
		{"SetEmotionText", Bind<[](CEmotionSystem& self, LuaText text) { self.SetEmotionText(text.text); }>},
		{"ClearEmotionTextSlot", Bind<&CEmotionSystem::ClearEmotionTextSlot>},
		{"GetPlayer", Bind<[](CEmotionSystem& self) -> CEntity* { return self.m_pPlayer; }>},
		{"PrintExpirienceMessage", Bind<&CEmotionSystem::PrintExpirienceMessage>},
	};
#define SYSTEM_FIELD(name) Member<&CEmotionSystem::name>(#name)
	static constexpr LuaProperty SYSTEM_PROPERTIES[] = {
		SYSTEM_FIELD(m_fMaxTimeToIdealAttack),
		SYSTEM_FIELD(m_nMaxMonstersToIdealAttack),
		SYSTEM_FIELD(m_fFactorKick),
		SYSTEM_FIELD(m_fFactorMaxRadius),
		SYSTEM_FIELD(m_fFactorMinRadius),
		SYSTEM_FIELD(m_nPerLevelBonusPoints),
		SYSTEM_FIELD(m_nCurrentBerserkBonusPoints),
		SYSTEM_FIELD(m_nCurrentSniperBonusPoints),
		SYSTEM_FIELD(m_nEmotionMonstersKillCounter),
		SYSTEM_FIELD(m_nEmotionMonstersKillCurrent),
		SYSTEM_FIELD(m_fHealthRegenerationSpeed),
		SYSTEM_FIELD(m_fHealthRegenerationValue),
		SYSTEM_FIELD(m_fRegenerationSpeed),
		SYSTEM_FIELD(m_fShieldEnergyCost),
		SYSTEM_FIELD(m_fRunEnergyCost),
		SYSTEM_FIELD(m_fStayRegenerationMultiplier),
		SYSTEM_FIELD(m_fDuckRegenerationMultiplier),
		SYSTEM_FIELD(m_fWalkRegenerationMultiplier),
		SYSTEM_FIELD(m_fDuckWalkRegenerationMultiplier),
		SYSTEM_FIELD(m_fJumpRegenerationMultiplier),
		SYSTEM_FIELD(m_fBerserkDeathHitChance),
		SYSTEM_FIELD(m_fBerserkTime),
		SYSTEM_FIELD(m_fBerserkKillTimeScale),
		SYSTEM_FIELD(m_fBerserkKillEntryTime),
		SYSTEM_FIELD(m_fBerserkKillExitTime),
		SYSTEM_FIELD(m_fSniperTime),
		SYSTEM_FIELD(m_fSniperStartTimeScale),
		SYSTEM_FIELD(m_fSniperStartEntryTime),
		SYSTEM_FIELD(m_fSniperStartExitTime),
		SYSTEM_FIELD(m_fSniperTimeScale),
		SYSTEM_FIELD(m_fSniperInnerRadius),
		SYSTEM_FIELD(m_fSniperOuterRadius),
		SYSTEM_FIELD(m_fFireDamageToDeactivateShield),
		SYSTEM_FIELD(m_fFireDamageToEnergyMultiplier),
		SYSTEM_FIELD(m_fFireInactiveTime),
		SYSTEM_FIELD(m_fExplodeDamageToDeactivateShield),
		SYSTEM_FIELD(m_fExplodeDamageToEnergyMultiplier),
	};
#undef SYSTEM_FIELD
	const CLuaValue system = state.RegisterClass(LuaClassId<CEmotionSystem>, "CEmotionSystem");
	AddProperties(system, SYSTEM_PROPERTIES);
	AddMethods(system, SYSTEM_METHODS);
}
