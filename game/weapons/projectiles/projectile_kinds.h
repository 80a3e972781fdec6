// What makes one kind of projectile differ from another; for the files of CProjectile only.
#pragma once

#include "game/weapons/projectiles/projectile.h"

enum ProjectileTraits : u32 {
	PKT_PASSES_GLASS = 0x1, // and breaks it
	PKT_VULNERABLE = 0x2,   // can be shot down
	PKT_UNPUSHABLE = 0x4,
	PKT_AGES = 0x8, // loses health with time

	// What ends one that explodes on contact
	PKT_ENDS_AT_RANGE = 0x10,
	PKT_VANISHES_AT_RANGE = 0x20, // without an explosion
	PKT_ENDS_WHEN_SLOW = 0x40,
	PKT_ENDS_WITHOUT_HEALTH = 0x80,

	// Grenades
	PKT_GONE_WHEN_ENDLESS = 0x100, // with a velocity that is no number any more
	PKT_SPIN_STOPS = 0x200,
	PKT_ENDS_SOUND = 0x400
};

struct CProjectile::Kind {
	void (CProjectile::*fly)();
	void (CProjectile::*move)();
	i32 passedFaces; // of the level: the mask of its traces
	u32 traits;
};

inline const CProjectile::Kind& CProjectile::GetKind() const {
	return s_Kinds[m_Info.m_nKind];
}
inline bool CProjectile::Has(u32 trait) const {
	return GetKind().traits & trait;
}
