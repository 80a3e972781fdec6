// A thrown grenade.
#pragma once

#include "game/physics/objects/physic_item_base.h"
#include "game/weapons/ai_projectile_info.h"
#include "game/weapons/shots/launch.h"

// Take one from the pool with Throw. Then set m_nGroundEntity to the thrower, set the fuse, and tell the AI's description
// who the owner is. A molotov has no fuse: it explodes when it first hits something hard.
//
// Its times are on its own clock, which stands still while nobody plays.
class CPhysicGrenade : public CPhysicItemBase {
public:
	CPhysicGrenade();

	void Throw(const QVec3& start, const QVec3& velocity, CEntity* thrower);
	// Seconds from now; the splinters are copied, null means none.
	void SetFuse(f32 seconds, const TSplinterParameters* splinters);

	void ReturnToPool() override;
	void LoadModel(const char* path) override;
	void Archive(CMedia& media) override;
	i32 Update() override;
	void SetMaxHitPoints(f32 points) override { m_fMaxHitPoints = points; }
	CAIProjectileInfo* GetProjectileInfo() override { return &m_ProjectileInfo; }

	struct ProjectileInfo final : CAIProjectileInfo {
		explicit ProjectileInfo(CPhysicGrenade& grenade) : grenade(grenade) {}
		// Milliseconds until it explodes; a huge number afterwards.
		f32 GetParam(i32 number) override { return f32(u32(grenade.m_dwFuseTime - grenade.m_nLocalClockBase)); }
		CEntity* GetEntity() override { return &grenade; }

		CPhysicGrenade& grenade;
	};
	ProjectileInfo m_ProjectileInfo{*this};
	bool m_bHasSplinters = false;
	TSplinterParameters m_Splinters;
	i32 m_nExplosionEffect = -1;
	TMoment m_dwFuseTime;
	TMoment m_dwPlaceTime;
	TMoment m_dwPlayerCollideTime = NEVER; // when players are hit again
	f32 m_fMaxHitPoints = 0;

private:
	TMoment GetOwnTime() const { return m_nLocalClockBase; }
	void StopHittingPlayers();
	void HitPlayersAgain();
	bool IsDue() const;
	void BlockNodes();
	void Explode();
	void ShootSplinters();
	void ShootAtShield();
	void ShootSplinter(const QVec3& direction, f32 damage);

	static constexpr i32 MOST_BLOCKED = 128;
	TNavNode* m_pBlockedFrom = nullptr; // the node that the blocked ones surround
	i32 m_nBlocked = 0;
	i32 m_Blocked[MOST_BLOCKED];
};
