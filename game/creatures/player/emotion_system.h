// The special states of a player, and the energy that they use.
#pragma once

#include "game/creatures/player/emotion_types.h"

class CEmotion;
class CMedia;
class CPlayer;

// The player's energy and skill points. Scripts know every field by its name.
struct TEmotionStatus {
	f32 m_nPsychicEnergy = 0;
	i32 m_nNumTripleHeadshots = 0;
	i32 m_nKnifeHitCounter = 0;
	f32 m_fKnifeHitTimer = -1;
	i32 m_nHeadshotCounter = 0;
	f32 m_fHeadshotTimer = -1;
	i32 m_nEnergyForReturn = 5;
	f32 m_nMaxPsychicEnergy = 20;
	f32 m_fKnifeHitTimerScale = 1;
	f32 m_fHeadshotTimerScale = 1;
	f32 m_fShieldEnergyCostMultiplier = 1;
	f32 m_fRunEnergyCostMultiplier = 1;
	f32 m_fBerserkTimeMultiplier = 1;
	f32 m_fSniperTimeMultiplier = 1;
	i32 m_nBonusPoints = 0; // skill points that haven't been spent
};

// Each player has one. Types run from EET_CONFIDENCE to EET_SNIPER_WELCOME; with any other type the functions do nothing,
// and return null, false or 0. Scripts adjust its values when it starts.
class CEmotionSystem {
public:
	CEmotionSystem();
	~CEmotionSystem();
	CEmotionSystem(const CEmotionSystem&) = delete;
	CEmotionSystem& operator=(const CEmotionSystem&) = delete;

	void Reset();
	// Called in every frame while the player lives and may use his abilities.
	void Update();
	void Archive(CMedia& media);
	// Reports the damage that fire has done to the player's health.
	void OnFireDamage(f32 damage);
	void OnExplodeDamage(f32 damage);
	// Handles an EmotionEvent. Scripts answer it by starting emotions.
	void ProcessEmotionEvent(i32 event);
	// Returns the emotion of that type. If it isn't active, it begins and lasts that many seconds.
	CEmotion* ActivateEmotion(i32 type, f32 seconds);
	void DeActivateEmotion(i32 type);
	void EndAllEmotions();
	CEmotion* GetEmotion(i32 type) { return type >= 0 && type < EET_TOTAL ? m_pEmotions[type] : nullptr; }
	bool IsEmotionActive(i32 type);
	f32 GetEmotionTimeLeft(i32 type);
	void AddEmotionTime(i32 type, f32 seconds);

	// The text about emotions on the players' screens.
	void SetEmotionText(const char* text);
	void ClearEmotionTextSlot();
	// Tells the player how many points he has got; only in single player.
	void PrintExpirienceMessage(i32 points);

	CPlayer* m_pPlayer = nullptr;
	// Up to that number of kills within that time count as one attack.
	f32 m_fMaxTimeToIdealAttack = 2;
	i32 m_nMaxMonstersToIdealAttack = 2;
	// For the player's statis field.
	f32 m_fFactorKick = 1;
	f32 m_fFactorMaxRadius = 1;
	f32 m_fFactorMinRadius = 1;
	// Points for skills, and for emotions that begin.
	i32 m_nPerLevelBonusPoints = 0;
	i32 m_nCurrentBerserkBonusPoints = 5;
	i32 m_nCurrentSniperBonusPoints = 5;
	i32 m_nEmotionMonstersKillCounter = 1;
	i32 m_nEmotionMonstersKillCurrent = 0;
	// Health returns up to a limit. Energy always returns, at a rate that depends on how the player moves.
	f32 m_fHealthRegenerationSpeed = 3;
	f32 m_fHealthRegenerationValue = 30;
	f32 m_fRegenerationSpeed = 5;
	f32 m_fShieldEnergyCost = 10;
	f32 m_fRunEnergyCost = 10;
	f32 m_fStayRegenerationMultiplier = 1;
	f32 m_fDuckRegenerationMultiplier = 1;
	f32 m_fWalkRegenerationMultiplier = 1;
	f32 m_fDuckWalkRegenerationMultiplier = 1;
	f32 m_fJumpRegenerationMultiplier = 1;
	// How much the emotions slow the game down, and how many seconds the changes take.
	f32 m_fBerserkDeathHitChance = 100;
	f32 m_fBerserkTime = 30;
	f32 m_fBerserkKillTimeScale = 0.2f;
	f32 m_fBerserkKillEntryTime = 0.2f;
	f32 m_fBerserkKillExitTime = 1;
	f32 m_fSniperTime = 10;
	f32 m_fSniperStartTimeScale = 0.25f;
	f32 m_fSniperStartEntryTime = 0.5f;
	f32 m_fSniperStartExitTime = 1;
	f32 m_fSniperTimeScale = 0.5f;
	f32 m_fSniperInnerRadius = 1000; // distance of an enemy from the line of aim
	f32 m_fSniperOuterRadius = 3000;
	// The effects of damage on the statis field and on the energy.
	f32 m_fFireDamageToDeactivateShield = 20;
	f32 m_fFireDamageToEnergyMultiplier = 2;
	f32 m_fFireInactiveTime = 0.5f;
	f32 m_fExplodeDamageToDeactivateShield = 20;
	f32 m_fExplodeDamageToEnergyMultiplier = 2;

private:
	static constexpr i32 MOST_KILLS = 32;

	bool HoldsField() const;
	f32 GetRegenerationMultiplier(i32 movement) const;
	void UpdateEnergy();
	void NoteKill();
	void ArchiveTuning(CMedia& media);

	CEmotion* m_pEmotions[EET_TOTAL] = {};
	f32 m_fKillTimes[MOST_KILLS] = {}; // times of the present attack
	i32 m_nKills = 0;
	f32 m_fFireDamage = 0; // total damage of the present fire
	f64 m_fLastFireTime = 0;
};
