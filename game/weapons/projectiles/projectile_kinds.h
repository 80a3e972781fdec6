// The differences between the kinds of projectiles; only for the files of CProjectile.
#pragma once

#include "game/weapons/projectiles/projectile.h"

enum ProjectileTraits : u32 {
	PKT_PASSES_GLASS = 0x1, // and breaks it
	PKT_VULNERABLE = 0x2,   // can be shot down
	PKT_UNPUSHABLE = 0x4,
	PKT_AGES = 0x8, // loses health over time

	// The ends of a projectile that explodes on contact
	PKT_ENDS_AT_RANGE = 0x10,
	PKT_VANISHES_AT_RANGE = 0x20, // without exploding
	PKT_ENDS_WHEN_SLOW = 0x40,
	PKT_ENDS_WITHOUT_HEALTH = 0x80,

	// Grenades
	PKT_GONE_WHEN_ENDLESS = 0x100, // when its velocity is no longer a number
	PKT_SPIN_STOPS = 0x200,
	PKT_ENDS_SOUND = 0x400
};

struct CProjectile::Kind {
	void (CProjectile::*fly)();
	void (CProjectile::*move)();
	i32 passedFaces; // mask of the level's faces that its traces ignore
	u32 traits;
};

inline const CProjectile::Kind& CProjectile::GetKind() const {
	return s_Kinds[m_Info.m_nKind];
}
inline bool CProjectile::Has(u32 trait) const {
	return GetKind().traits & trait;
}
