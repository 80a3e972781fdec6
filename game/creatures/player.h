// The creature that a client controls.
#pragma once

#include "game/creatures/monster.h"
#include "game/creatures/rpg_stats.h"
#include "game/world/emotion_system.h"

class CPlayer : public CMonster {
public:
	CPlayer();

	// Makes the weapon object of that id when the player lacks it; it doesn't count as carried.
	void EnsureWeapon(i32 weapon);
	// NO_ENTITY ends watching, and the player's own index makes a free spectator.
	void SetSpectatorTarget(i32 entity, bool flag);
	void DumpWeapons();

	void TraceAgainst(TraceRequest& request) override;
	// Whose eyes the client sees through; a cutscene's camera comes first.
	i32 GetCameraEntity() override;

	i32 m_nCameraEntity = NO_ENTITY;         // NO_ENTITY for the player's own
	i32 m_nSpectatorTarget = NO_ENTITY;
	TEmotionStatus m_EmotionStatus;
	CEmotionSystem m_EmotionSystem;
	CRPGStats m_RPGStats;
};
