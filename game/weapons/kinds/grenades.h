// Grenades in the thrower's hand. A thrown one becomes a CPhysicGrenade.
#pragma once

#include "game/weapons/shots/launch.h"
#include "game/weapons/standard_weapon.h"

// These use the owner's stock directly: nothing is ever loaded.
class CWeaponGrenadeStd : public CWeaponStd {
public:
	CWeaponGrenadeStd(CMonster* owner, bool hidden, MeansOfDeath meansOfDeath, i32 poolType);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponType() override { return EWT_GRENADE; }

	const char* GetAnimationName(i32 state) override;
	void PlayAnimation(const char* name) override;
	i32 GetOwnerAnimation(i32 normal) override;

	// --- The owner's stock, including the grenade in his hand ---
	f32 GetClipFilling() override;
	i32 GetAmmo() override { return GetAmmoCount(-1); }
	i32 GetAmmoCount(i32 mode) override { return GetClipAmmo() != 0; }
	f32 GetAmmoFilling() override { return 1.0f; }
	bool HasAmmo() override { return GetClipAmmo() != 0; }
	bool CanAttack() override { return GetClipAmmo() != 0; }
	bool IsFireModeUsable(i32 mode) override { return HasAmmo() && CWeaponStd::IsFireModeUsable(mode); }
	void SetClipAmmoForMode(i32 count, i32 mode) override {}
	void SetClipAmmoOrFill(i32 count) override {}
	void FillClipFromItem(CAIItemInfo& item, CEntity* receiver, i32 part) override { GiveItemAmmo(item, receiver, part); }
	bool IsReloading() override { return false; }
	bool IsOutOfAmmo() override { return false; }

	// --- Its flight, for the AI ---
	f32 GetProjectileGravity(i32 mode) override { return 9800.0f; }
	f32 GetProjectileSpeed(i32 mode) override { return m_fSpeed; }
	f32 GetExplosionRadius() override;
	f32 GetYawCorrection() override;

	void Deactivate() override;
	void RequestAttack() override;
	void StartReload() override; // takes the next one
	void DoFire(i32 mode, i32 count) override;
	// Throws a grenade. Also used for the owner's quick grenade.
	void Launch(i32 mode) override;
	virtual const TSplinterParameters* GetSplinterParameters() const { return nullptr; }

	f32 m_fExplosionRadius = 5000; // last value from the explosion's effect
	f32 m_fSpeed = 0;              // of the throw
	f32 m_fGravityCoeff = 0;       // this and the next two are unused, but saved
	f32 m_fElasticCoeff = 0;
	f32 m_fAccel = 0;
	f32 m_fLifeTime = 0;          // seconds from the throw to the explosion
	f32 m_fYawCorrectAngle = -30; // degrees, while throwing
	i32 m_nPoolType;              // type in CPhysicPool of what flies
	bool m_bReleased = false;     // the button was released while the grenade was ready

protected:
	void UpdateState(u32 previousButtons, u32 buttons) override;
	bool NeedsFirstReload() override { return false; }
	bool CanBreakReload() override { return false; }
	bool IsCharged(u32 previousButtons, u32 buttons, bool isOver) override;
};

class CWeaponGrenadeM39 : public CWeaponGrenadeStd {
public:
	CWeaponGrenadeM39(CMonster* owner, bool hidden);
	void Archive(CMedia& media) override;
	void ProcessParameters(CWeaponParameters& parameters) override;
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_GRENADE_M39; }
	const TSplinterParameters* GetSplinterParameters() const override { return &m_SplinterParameters; }

	TSplinterParameters m_SplinterParameters;

protected:
	CWeaponGrenadeM39(CMonster* owner, bool hidden, i32 poolType) : CWeaponGrenadeStd(owner, hidden, MOD_GRENADE_M39, poolType) {}
};

class CWeaponGrenadeStun final : public CWeaponGrenadeStd {
public:
	CWeaponGrenadeStun(CMonster* owner, bool hidden);
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_GRENADE_STUN; }
};

class CWeaponMolotov final : public CWeaponGrenadeStd {
public:
	CWeaponMolotov(CMonster* owner, bool hidden);
	void ResetParameters() override;
	i32 GetWeaponId() override { return EWI_MOLOTOV; }
};

// The grenades of the big gun.
class CWeaponBigGunGrenade final : public CWeaponGrenadeM39 {
public:
	CWeaponBigGunGrenade(CMonster* owner, bool hidden);
	i32 GetWeaponId() override { return EWI_BIGGUN_GRENADE; }
};
