#include "game/weapons/projectiles/projectile_kinds.h"

// In the order of ProjectileKind. The game itself only makes flame chunks, rockets, torpedoes, homing missiles and bodies.
const CProjectile::Kind CProjectile::s_Kinds[EPK_TOTAL] = {
	/* flame chunk */ {&CProjectile::FlyAsFlame, &CProjectile::MoveFlame, 0x4D, 0},
	/* rocket      */ {&CProjectile::FlyFalling, &CProjectile::MoveRocket, 8, PKT_PASSES_GLASS | PKT_VULNERABLE},
	/* straight    */ {&CProjectile::FlyStraight, &CProjectile::MoveShot, 0, PKT_PASSES_GLASS | PKT_UNPUSHABLE | PKT_ENDS_AT_RANGE},
	/* contact     */ {&CProjectile::FlyStraight, &CProjectile::MoveShot, 0, PKT_UNPUSHABLE | PKT_ENDS_AT_RANGE | PKT_ENDS_WHEN_SLOW},
	/* proximity   */ {&CProjectile::FlyStraight, &CProjectile::MoveProximity, 0, PKT_PASSES_GLASS | PKT_UNPUSHABLE},
	/* guided      */ {&CProjectile::FlyGuided, &CProjectile::MoveShot, 0, PKT_ENDS_AT_RANGE | PKT_ENDS_WITHOUT_HEALTH},
	/* grenade 1   */
	{&CProjectile::FlyTumbling, &CProjectile::MoveGrenade, 8, PKT_PASSES_GLASS | PKT_AGES | PKT_GONE_WHEN_ENDLESS | PKT_ENDS_SOUND},
	/* grenade 2   */
	{&CProjectile::FlyTumbling, &CProjectile::MoveGrenade, 8, PKT_PASSES_GLASS | PKT_AGES | PKT_GONE_WHEN_ENDLESS | PKT_SPIN_STOPS},
	/* grenade 3   */
	{&CProjectile::FlyTumbling, &CProjectile::MoveGrenade, 8, PKT_PASSES_GLASS | PKT_AGES | PKT_SPIN_STOPS | PKT_ENDS_SOUND},
	/* ricochet    */ {&CProjectile::FlyStraight, &CProjectile::MoveRicochet, 0, PKT_PASSES_GLASS | PKT_UNPUSHABLE},
	/* shell 1     */ {&CProjectile::FlyFallingFreely, &CProjectile::MoveShot, 0, PKT_VANISHES_AT_RANGE},
	/* shell 2     */ {&CProjectile::FlyFallingFreely, &CProjectile::MoveShot, 0, PKT_VANISHES_AT_RANGE},
	/* inert       */ {&CProjectile::FlyStraight, &CProjectile::MoveNowhere, 0, 0},
	/* torpedo     */ {&CProjectile::FlyOnLauncher, &CProjectile::MoveTorpedo, 0, PKT_PASSES_GLASS | PKT_VULNERABLE},
	/* homing      */ {&CProjectile::FlyHoming, &CProjectile::MoveHoming, 8, PKT_VULNERABLE},
	/* body        */ {&CProjectile::FlyFallingFreely, &CProjectile::MoveBody, 0, PKT_VULNERABLE | PKT_AGES},
};
