// The skills of a player.
#pragma once

#include "engine/types.h"

class CMedia;
class CPlayer;

enum RPGSkill : i32 { RPG_HEALTH, RPG_ENERGY, RPG_SHIELD, RPG_SPEED, RPG_ACCURACY, RPG_EMOTION_TIME, RPG_TOTAL };

// Their names for scripts and commands.
inline constexpr const char* RPG_SKILL_NAMES[RPG_TOTAL] = {"health", "energy", "shield", "speed", "accuracy", "emotion_time"};

// Values from 0 to 1. A script converts each one to the player's properties.
class CRPGStats {
public:
	f32 Get(i32 skill) const { return skill >= 0 && skill < RPG_TOTAL ? m_Values[skill] : -1.0f; }
	void Set(i32 skill, f32 value);
	void SetAll(const f32 values[RPG_TOTAL]);
	void Archive(CMedia& media);

	f32 m_Values[RPG_TOTAL] = {};
	CPlayer* m_pOwner = nullptr;
};
