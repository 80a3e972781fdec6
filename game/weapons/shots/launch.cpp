// Sends off rockets, flame chunks and grenades. From then on they fly, hit and explode in their own updates.
#include "game/weapons/shots/launch.h"

#include <bit>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/matrix.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/core/game_cvars.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/physic_grenade.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/weapon.h"

void ArchiveSplinterParameters(TSplinterParameters& splinters, CMedia& media) {
	media.ArchiveUnsigned(splinters.m_nNumSplinters);
	media.Archive(splinters.m_fSplinterMinDamage);
	media.Archive(splinters.m_fSplinterMaxDamage);
	media.Archive(splinters.m_fFakeSplinterChance);
	media.ArchiveUnsigned(splinters.m_nMaxFakeSplinters);
	media.Archive(splinters.m_fFakeSplintersMaxDistance);
	const bool isGood = splinters.m_nNumSplinters >= 0 && splinters.m_nNumSplinters <= MOST_SPLINTERS &&
	                    splinters.m_nMaxFakeSplinters >= 0 && splinters.m_nMaxFakeSplinters <= MOST_SPLINTERS;
	if (!media.Require(isGood, "number of splinters")) {
		splinters = {};
	}
}

// --- Projectiles

// A strong shooter's projectiles also have a longer range.
static void SetStrength(CProjectile& projectile, CEntity& owner, f32 damage, f32 splashDamage, f32 splashRadius) {
	const f32 boost = IsDoubleDamageShooter(&owner) ? 2.0f : 1.0f;
	const f32 factor = boost * GetShooterDamageFactor(&owner);
	projectile.m_fDamage = damage * factor;
	projectile.m_fSplashDamage = splashDamage * factor;
	projectile.m_Info.m_fRadius = splashRadius * boost;
}

static void SetFxCode(CEntity& entity, u32 code) {
	entity.dwFlags = (entity.dwFlags & ~u32(EF_FX_CODE_MASK)) | (code << EF_FX_CODE_SHIFT & EF_FX_CODE_MASK);
}

// The rocket lies along its direction.
static QEuler GetRocketAngles(const QVec3& direction) {
	return Matrix3ToAngles(Matrix3Multiply(AxesFromAngles({0, -90, 0}), AxesFromAngles(VectorToAngles(direction))));
}

// It must also fly on where nobody sees it.
static constexpr i32 WAKE_TIME = 1000;

i32 CWeapon::FireRocket(CEntity* owner, const TRocketLaunch& launch) {
	CProjectile* rocket = static_cast<CProjectile*>(g_pEM->Create(ET_PROJECTILE));
	if (!rocket) {
		return NO_ENTITY;
	}
	SetStrength(*rocket, *owner, launch.damage, launch.splashDamage, launch.splashRadius);
	rocket->m_nGroundEntity = owner->GetRef();
	rocket->m_fHealth = 100;
	rocket->m_fImpactForce = launch.kick;
	rocket->m_fSplashPush = launch.secondKick;
	rocket->SetOrigin(launch.position);
	rocket->angles = GetRocketAngles(launch.direction);
	rocket->m_Info.m_nKind = launch.kind;
	rocket->m_tYaw.speed = rocket->m_tPitch.speed = launch.turnSpeed;
	rocket->m_tYaw.current = WrapDegrees(VectorYaw(launch.direction));
	rocket->m_tPitch.current = WrapDegrees(VectorPitch(launch.direction));
	rocket->m_vFlight = launch.direction * launch.speed;

	TShortString model;
	model.Set(launch.torpedo ? "mifs/sfx/sfx_wpn_torpedo.mif" : "mifs/sfx/sfx_wpn_rocket.mif");
	rocket->RunInitServer(model);
	rocket->m_fMaxRange = launch.maxDistance;
	rocket->m_nDamageMod = launch.meansOfDeath;
	rocket->m_nSplashMod = launch.splashMeansOfDeath;
	rocket->m_fAcceleration = launch.acceleration;
	rocket->m_fGravityFactor = launch.gravityFactor;
	rocket->m_nExplosionEffect = g_pEffMgr && !launch.torpedo ? g_pEffMgr->GetEffectId("rocket_explosion") : -1;
	SetFxCode(*rocket, launch.torpedo ? 2 : 1);
	rocket->room = owner->room;
	g_pEM->LinkToRooms(rocket);
	rocket->m_Info.UpdateOwner(rocket);
	g_pEM->WakeEntity(rocket, WAKE_TIME);
	return rocket->dwNumber;
}

void CWeapon::FireFlameChunk(CEntity* owner, const TFlameLaunch& launch) {
	static constexpr f32 AHEAD = 1000;
	static constexpr f32 LIFETIME = 0.8f, FIRST_BURN = 0.95f; // seconds left
	// Four flamethrowers would fill the pool. A missing flame is hardly noticed, but a missing rocket has cost its shell.
	static constexpr i32 KEPT_FOR_ROCKETS = 6;
	const bool hasRoom = CProjectile::CountFree() > KEPT_FOR_ROCKETS;
	CProjectile* chunk = hasRoom ? static_cast<CProjectile*>(g_pEM->Create(ET_PROJECTILE)) : nullptr;
	if (!chunk) {
		if (g_developer) {
			gm->Printf("CWeapon::FireFlameChunk, can not create projectile");
		}
		return;
	}
	SetStrength(*chunk, *owner, launch.damage, launch.splashDamage, launch.splashRadius);
	chunk->m_Info.m_nKind = EPK_FLAME_CHUNK;
	chunk->m_nGroundEntity = owner->GetRef();
	chunk->m_fImpactForce = launch.kick;
	chunk->SetOrigin(launch.position + launch.direction * AHEAD);
	chunk->m_vFlight = launch.direction;
	chunk->m_dwKindParam = std::bit_cast<u32>(launch.speed);
	chunk->m_nDamageMod = launch.meansOfDeath;
	chunk->m_nSplashMod = launch.splashMeansOfDeath;
	chunk->m_fMaxRange = FIRST_BURN;
	chunk->m_fTimer = LIFETIME;
	SetFxCode(*chunk, u32(launch.kind));
	chunk->m_nExplosionEffect = -1;
	chunk->SetLocalBox({{-200, -200, -200}, {200, 200, 200}});
	chunk->room = owner->room;
	g_pEM->LinkToRooms(chunk);
	chunk->m_Info.UpdateOwner(chunk);
	g_pEM->WakeEntity(chunk, WAKE_TIME);
}

// --- Grenades

i32 CWeapon::LaunchGrenade(CEntity* owner, const TGrenadeThrow& launch) {
	CPhysicPool* pool = GetPhysicPool();
	CPhysic* pooled = pool ? pool->GetInstance(launch.poolType) : nullptr;
	CPhysicGrenade* grenade = dynamic_cast<CPhysicGrenade*>(pooled);
	if (!grenade) {
		return NO_ENTITY;
	}
	grenade->Throw(launch.position, launch.direction * launch.speed, owner);
	grenade->m_nGroundEntity = owner->GetRef();
	grenade->SetFuse(launch.lifeTime, launch.splinters);
	if (CAIProjectileInfo* info = grenade->GetProjectileInfo()) {
		info->UpdateOwner(grenade);
	}
	CLuaScript::OnShoting(owner->dwNumber, launch.weapon, 0);
	return grenade->dwNumber;
}
