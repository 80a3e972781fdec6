// The timed special states of a player, and the energy that they cost.
#pragma once

#include "game/creatures/player/emotion_types.h"

class CEmotion;
class CMedia;
class CPlayer;

// The player's energy and skill bookkeeping. Scripts know every field by its name.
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
	i32 m_nBonusPoints = 0; // skill points still to be given out
};

// Each player owns one. Types are EET_CONFIDENCE to EET_SNIPER_WELCOME; others do nothing, and answer null,
// false or 0. Scripts tune it when it starts.
class CEmotionSystem {
public:
	CEmotionSystem();
	~CEmotionSystem();
	CEmotionSystem(const CEmotionSystem&) = delete;
	CEmotionSystem& operator=(const CEmotionSystem&) = delete;

	void Reset();
	// Every frame of a player who lives and may use his abilities.
	void Update();
	void Archive(CMedia& media);
	// What the damage took from the player's health.
	void OnFireDamage(f32 damage);
	void OnExplodeDamage(f32 damage);
	// An EmotionEvent, which scripts answer with emotions.
	void ProcessEmotionEvent(i32 event);
	// The emotion of that type, begun for so many seconds unless it is active already.
	CEmotion* ActivateEmotion(i32 type, f32 seconds);
	void DeActivateEmotion(i32 type);
	void EndAllEmotions();
	CEmotion* GetEmotion(i32 type) { return type >= 0 && type < EET_TOTAL ? m_pEmotions[type] : nullptr; }
	bool IsEmotionActive(i32 type);
	f32 GetEmotionTimeLeft(i32 type);
	void AddEmotionTime(i32 type, f32 seconds);

	// The text of the emotions on the players' screens.
	void SetEmotionText(const char* text);
	void ClearEmotionTextSlot();
	// Tells the player of the points that he has got; only in single player.
	void PrintExpirienceMessage(i32 points);

	CPlayer* m_pPlayer = nullptr;
	// Kills within that time count as one attack, up to that number.
	f32 m_fMaxTimeToIdealAttack = 2;
	i32 m_nMaxMonstersToIdealAttack = 2;
	// Of the player's statis field.
	f32 m_fFactorKick = 1;
	f32 m_fFactorMaxRadius = 1;
	f32 m_fFactorMinRadius = 1;
	// Points for skills, and for the emotions that begin.
	i32 m_nPerLevelBonusPoints = 0;
	i32 m_nCurrentBerserkBonusPoints = 5;
	i32 m_nCurrentSniperBonusPoints = 5;
	i32 m_nEmotionMonstersKillCounter = 1;
	i32 m_nEmotionMonstersKillCurrent = 0;
	// Health comes back below a value; energy always, in the measure of how the player moves.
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
	// The speeds of the game in which the emotions show themselves, and the seconds that changes take.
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
	f32 m_fSniperInnerRadius = 1000; // of an enemy from the line of aim
	f32 m_fSniperOuterRadius = 3000;
	// What damage does to the statis field and to the energy.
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
	f32 m_fKillTimes[MOST_KILLS] = {}; // of the present attack
	i32 m_nKills = 0;
	f32 m_fFireDamage = 0; // of one fire
	f64 m_fLastFireTime = 0;
};
