// The two emotions that slow the game: berserk after each kill with the knife, sniper while an enemy is aimed at.
#pragma once

#include "game/core/moment.h"
#include "game/creatures/player/emotion.h"

// How slow the game is. The emotions themselves are saved with the player.
void ArchiveSlowMotion(CMedia& media);

// Changes the game's speed gradually. Its length is in game time, which is slowed as well. In multiplayer games the speed
// never changes.
class CTimeScaleRamp {
public:
	enum Phase : u32 { ENTRY, EXIT, IDLE };

	~CTimeScaleRamp();

	void Start(f32 from, f32 to, f32 seconds);
	void Stop() { m_nLength = 0; }
	// False when it has reached its end, or when none is running.
	bool Step();
	void Archive(CMedia& media);

	f32 m_fFrom = 1;
	f32 m_fTo = 1;
	TMoment m_nStart;
	u32 m_nLength = 0; // milliseconds; 0 while none runs
	u32 m_nPhase = IDLE;
};

class CSlowEmotion : public CEmotion {
public:
	using CEmotion::CEmotion;

	void Begin(f32 seconds) override;
	void End() override;

protected:
	void ArchiveRamp(CMedia& media);
	void Highlight(f32 stage);

	CTimeScaleRamp m_Ramp;
};

class CEmotionBerserk final : public CSlowEmotion {
public:
	explicit CEmotionBerserk(CEmotionSystem& system) : CSlowEmotion(system, EET_BERSERK) {}

	void Update() override;
	void End() override;
	void Archive(CMedia& media) override;
	void OnKnifeKill();

private:
	void UpdateRamp();
};

class CEmotionSniper final : public CSlowEmotion {
public:
	explicit CEmotionSniper(CEmotionSystem& system) : CSlowEmotion(system, EET_SNIPER) {}

	void Begin(f32 seconds) override;
	void Update() override;
	void Archive(CMedia& media) override;

private:
	bool IsReloading() const;
	void FollowTarget(f32 scale);
	// The speed for the enemy who is nearest to the line of aim.
	f32 GetTargetTimeScale() const;

	TMoment m_nStartTime;
};
