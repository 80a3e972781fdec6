// The player's special states and the energy that they cost.
#include "game/scripting/lua/bindings/unbuilt.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"
#include "game/world/emotion_system.h"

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
		{"AddModifier", Unbuilt},
		{"IsActive", Unbuilt},
	};
	AddMethods(state.RegisterClass(LuaClassId<CEmotion>, "CEmotion"), EMOTION_METHODS);

	static constexpr LuaMethod SYSTEM_METHODS[] = {
		{"ActivateEmotion", Unbuilt},
		{"DeActivateEmotion", Unbuilt},
		{"IsEmotionActive", Unbuilt},
		{"GetEmotionTimeLeft", Unbuilt},
		{"AddEmotionTime", Unbuilt},
		{"SetEmotionText", Unbuilt},
		{"ClearEmotionTextSlot", Unbuilt},
		{"GetPlayer", Unbuilt},
		{"PrintExpirienceMessage", Unbuilt},
	};
	static constexpr LuaProperty SYSTEM_PROPERTIES[] = {
		{"m_fMaxTimeToIdealAttack", Unbuilt, Unbuilt},
		{"m_nMaxMonstersToIdealAttack", Unbuilt, Unbuilt},
		{"m_fFactorKick", Unbuilt, Unbuilt},
		{"m_fFactorMaxRadius", Unbuilt, Unbuilt},
		{"m_fFactorMinRadius", Unbuilt, Unbuilt},
		{"m_nPerLevelBonusPoints", Unbuilt, Unbuilt},
		{"m_nCurrentBerserkBonusPoints", Unbuilt, Unbuilt},
		{"m_nCurrentSniperBonusPoints", Unbuilt, Unbuilt},
		{"m_nEmotionMonstersKillCounter", Unbuilt, Unbuilt},
		{"m_nEmotionMonstersKillCurrent", Unbuilt, Unbuilt},
		{"m_fHealthRegenerationSpeed", Unbuilt, Unbuilt},
		{"m_fHealthRegenerationValue", Unbuilt, Unbuilt},
		{"m_fRegenerationSpeed", Unbuilt, Unbuilt},
		{"m_fShieldEnergyCost", Unbuilt, Unbuilt},
		{"m_fRunEnergyCost", Unbuilt, Unbuilt},
		{"m_fStayRegenerationMultiplier", Unbuilt, Unbuilt},
		{"m_fDuckRegenerationMultiplier", Unbuilt, Unbuilt},
		{"m_fWalkRegenerationMultiplier", Unbuilt, Unbuilt},
		{"m_fDuckWalkRegenerationMultiplier", Unbuilt, Unbuilt},
		{"m_fJumpRegenerationMultiplier", Unbuilt, Unbuilt},
		{"m_fBerserkDeathHitChance", Unbuilt, Unbuilt},
		{"m_fBerserkTime", Unbuilt, Unbuilt},
		{"m_fBerserkKillTimeScale", Unbuilt, Unbuilt},
		{"m_fBerserkKillEntryTime", Unbuilt, Unbuilt},
		{"m_fBerserkKillExitTime", Unbuilt, Unbuilt},
		{"m_fSniperTime", Unbuilt, Unbuilt},
		{"m_fSniperStartTimeScale", Unbuilt, Unbuilt},
		{"m_fSniperStartEntryTime", Unbuilt, Unbuilt},
		{"m_fSniperStartExitTime", Unbuilt, Unbuilt},
		{"m_fSniperTimeScale", Unbuilt, Unbuilt},
		{"m_fSniperInnerRadius", Unbuilt, Unbuilt},
		{"m_fSniperOuterRadius", Unbuilt, Unbuilt},
		{"m_fFireDamageToDeactivateShield", Unbuilt, Unbuilt},
		{"m_fFireDamageToEnergyMultiplier", Unbuilt, Unbuilt},
		{"m_fFireInactiveTime", Unbuilt, Unbuilt},
		{"m_fExplodeDamageToDeactivateShield", Unbuilt, Unbuilt},
		{"m_fExplodeDamageToEnergyMultiplier", Unbuilt, Unbuilt},
	};
	const CLuaValue system = state.RegisterClass(LuaClassId<CEmotionSystem>, "CEmotionSystem");
	AddProperties(system, SYSTEM_PROPERTIES);
	AddMethods(system, SYSTEM_METHODS);
}
