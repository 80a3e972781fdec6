// What flies by itself: rockets, torpedoes, flame chunks, and bodies that lie on the floor.
#pragma once

#include "game/ai/actor/turn_angle.h"
#include "game/ai/ai_projectile_info.h"
#include "game/entities/entity.h"

enum ProjectileKind : i32 {
	EPK_FLAME_CHUNK = 0,
	EPK_ROCKET = 1,
	EPK_TORPEDO = 13,
	EPK_HOMING = 14,
	EPK_BODY = 15
};

// At most 32 exist at a time.
class CProjectile : public CEntity {
public:
	CProjectile();

	static void* operator new(size_t size) noexcept;
	static void operator delete(void* memory);
	// Frees the whole pool, after a flush has destroyed the entities.
	static void InitPool();

	CAIProjectileInfo* GetProjectileInfo() override { return &m_Info; }

	struct Info final : CAIProjectileInfo {
		explicit Info(CProjectile* owner) : m_pOwner(owner) {}
		f32 GetParam(i32 number) override { return 0; }
		CEntity* GetEntity() override { return m_pOwner; }
		CProjectile* m_pOwner;
	};

	Info m_Info{this};
	i32 m_nHitEntity = NO_ENTITY;
	f32 m_fDamage = 0; // of a direct hit
	f32 m_fSplashDamage = 0;
	f32 m_fImpactForce = 0;
	f32 m_fSplashPush = 0; // below 0 the force decides
	u32 m_dwKindParam = 0; // what it means depends on the kind; may be a float's bits
	f32 m_fMaxRange = 0;
	f32 m_fTimer = 0;
	i32 m_nTarget = NO_ENTITY;
	f32 m_fAcceleration = 0; // only kept
	f32 m_fGravityFactor = 0;
	i32 m_nDamageMod = 0; // MOD_
	i32 m_nSplashMod = 0;
	i32 m_nExplosionEffect = -1;
	bool m_bCompasMark = false;
	TTurnAngle m_tYaw{.speed = 200}; // a homing missile's way round
	TTurnAngle m_tPitch{.speed = 200};
};
