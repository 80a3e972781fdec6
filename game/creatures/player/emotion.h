// A special state of a player that ends after some time.
#pragma once

#include "game/creatures/player/emotion_types.h"

class CEmotionSystem;
class CMedia;
class CPlayer;

// Text slot on the players' screens.
inline constexpr i32 EMOTION_TEXT_SLOT = 4;

// A change that lasts as long as its emotion.
struct TEmotionModifier {
	bool m_bApplied = false;
	bool m_bEnabled = false; // stays set for the next time
	f32 m_fFactor = 0;       // health in a second, or a factor on damage or armour
	f64 m_fBeginTime = 0;
};

// It begins with a text and ends when its time is up. The player's client is told about both, and about the remaining time.
class CEmotion {
public:
	CEmotion(CEmotionSystem& system, i32 type);
	virtual ~CEmotion() = default;
	CEmotion(const CEmotion&) = delete;
	CEmotion& operator=(const CEmotion&) = delete;

	virtual void Begin(f32 seconds);
	virtual void Update();
	// Tells the client even when the emotion wasn't active.
	virtual void End();
	virtual void Archive(CMedia& media);

	// Scripts call this when the emotion has already begun, so it takes effect at once.
	void AddModifier(i32 type, f32 factor);
	bool IsActive() const { return m_bActive; }
	f32 GetTimeLeft() const;

	f64 m_fEndTime = 0; // seconds of the game
	f32 m_fDuration = 0;
	bool m_bActive = false;
	TEmotionModifier m_Modifiers[EMT_TOTAL];

protected:
	CPlayer* GetPlayer() const;
	void BeginModifiers(f32 seconds);
	void UpdateModifiers();
	void EndModifiers();
	void SendBegin();
	void SendProgress();
	void SendEnd();

	CEmotionSystem& m_System;
	const i32 m_nType;

private:
	void BeginModifier(i32 type);
	void EndModifier(i32 type);
	bool IsGodModeShared() const;
};

// Names for commands, which ignore case. An unknown name gives EET_TOTAL or ESE_TOTAL. Some events have no name.
const char* GetEmotionName(i32 type);
i32 GetEmotionTypeByName(const char* name);
i32 GetEmotionEventCount();
const char* GetEmotionEventName(i32 event);
i32 GetEmotionEventByName(const char* name);

// Sends a command to the client of the emotion's player. The value NO_ENTITY means none.
void SendEmotionCommand(const CPlayer* player, i32 command, i32 value);
