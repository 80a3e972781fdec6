// The creature that a client controls.
#pragma once

#include "game/creatures/monster.h"
#include "game/creatures/player/emotion_system.h"
#include "game/creatures/player/rpg_stats.h"

// Bits of m_dwPlayerFlags.
enum PlayerFlags : u32 {
	PLF_ABILITIES_BLOCKED = 0x40, // neither emotions nor the statis field
	PLF_SHELL_SHOCKED = 0x80,
	PLF_MANUAL_STATIS_BLOCKED = 0x1000, // the statis field doesn't start by its button
	PLF_VYRN_DAMAGE = 0x4000            // asked by the weapons
};

class CPlayer : public CMonster {
public:
	CPlayer();

	// Makes the weapon object of that id when the player lacks it; it doesn't count as carried.
	void EnsureWeapon(i32 weapon);
	// NO_ENTITY ends watching, and the player's own index makes a free spectator.
	void SetSpectatorTarget(i32 entity, bool flag);
	void DumpWeapons();
	void BlockSpecialAbilities(bool block) { SetPlayerFlag(PLF_ABILITIES_BLOCKED, block); }
	void BlockManualStatis(bool block) { SetPlayerFlag(PLF_MANUAL_STATIS_BLOCKED, block); }
	void SetPlayerFlag(u32 bit, bool set) { m_dwPlayerFlags = set ? m_dwPlayerFlags | bit : m_dwPlayerFlags & ~bit; }

	void TraceAgainst(TraceRequest& request) override;
	BBox GetTraceBounds() override;
	// Whose eyes the client sees through; a cutscene's camera comes first.
	i32 GetCameraEntity() override;

	i32 m_nCameraEntity = NO_ENTITY; // NO_ENTITY for the player's own
	i32 m_nSpectatorTarget = NO_ENTITY;
	u32 m_dwPlayerFlags = 3;
	f32 m_fSpeedKoef = 1; // on the moves that the client commands
	TEmotionStatus m_EmotionStatus;
	CEmotionSystem m_EmotionSystem;
	CRPGStats m_RPGStats;
};
