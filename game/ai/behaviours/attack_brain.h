// Decides when and how a creature of the AI attacks.
#pragma once

#include "game/ai/attack_types.h"
#include "game/weapons/weapon_ids.h"

class CMedia;
class CMonster;

enum AttackBrainFlags : u32 {
	ABF_HOLD_FIRE = 0x10,
	ABF_AIM_VALID = 0x80,  // there is a point to aim at in this frame
	ABF_DISABLED = 0x20000 // nothing is attacked
};

enum AttackRecordFlags : u32 {
	ARF_MODE1 = 0x1, // the fire modes that the attack uses; the lowest counts
	ARF_MODE2 = 0x2,
	ARF_MODE3 = 0x4,
	ARF_INITIALIZED = 0x8
};

// One way of using one of the creature's weapons.
struct CAttackTypeInfo {
	f32 m_fShotDelay = 0; // seconds between two shots at least
	i32 m_nWeaponId = EWI_TOTAL;
	u32 m_dwRecordFlags = 0; // AttackRecordFlags
};

class CAttackBrain {
public:
	explicit CAttackBrain(CMonster* owner) : m_pOwner(owner) {}

	void Archive(CMedia& media) {}

	CMonster* m_pOwner;
	CAttackTypeInfo m_aAttackTypes[EAT_COUNT];
	QVec3 m_vAimPoint;
	u32 m_dwFlags = 0;                 // AttackBrainFlags
	u32 m_dwEnabledTypes = 0xFFFFFFFF; // one bit for each attack type
};
