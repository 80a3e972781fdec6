// Functions with which creatures shoot things that no weapon has: darts, homing missiles and glowing balls.
#include <cfloat>

#include "engine/client_effects.h"
#include "engine/math/matrix.h"
#include "game/ai/ai_manager.h"
#include "game/core/events/event.h"
#include "game/core/means_of_death.h"
#include "game/effects/effects_manager.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/lua/lua_binding.h"
#include "game/scripting/lua/lua_bindings.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/shots/launch.h"
#include "game/weapons/weapon.h"

static constexpr f32 RANGE = 1000000;

static i32 GetEffect(const char* name) {
	return g_pEffMgr ? g_pEffMgr->GetEffectId(name) : -1;
}

static CProjectile* Launch(CEntity& shooter, const TRocketLaunch& launch, const char* modelName) {
	auto* projectile = static_cast<CProjectile*>(g_pEM->GetEntityAt(CWeapon::FireRocket(&shooter, launch)));
	if (projectile) {
		g_pEM->UnlinkFromRoomLists(projectile);
		TShortString model;
		model.Set(modelName);
		projectile->RunInitServer(model);
		projectile->dwFlags &= ~EF_FX_CODE_MASK;
	}
	return projectile;
}

// --- Darts: a fan of 36 degrees, in which the first one flies straight

static void LaunchDart(CEntity& shooter, const QVec3& from, const QVec3& direction, f32 damage, f32 speed, f32 size) {
	static constexpr u32 LOOKS = 17u << EF_FX_CODE_SHIFT | EF_NO_RENDER | EF_NOT_SOLID; // clients draw it themselves
	const TRocketLaunch launch{.kind = EPK_ROCKET,
	                           .position = from,
	                           .direction = direction,
	                           .speed = speed,
	                           .damage = damage,
	                           .splashDamage = damage,
	                           .splashRadius = 100,
	                           .maxDistance = RANGE,
	                           .meansOfDeath = MOD_ROCKET,
	                           .splashMeansOfDeath = MOD_ROCKET_SPLASH};
	if (CProjectile* dart = Launch(shooter, launch, "mifs/sfx/sfx_wpn_torpedo.mif")) {
		dart->dwFlags |= LOOKS;
		dart->SetLocalBox({{-size, -size, -size}, {size, size, size}});
		dart->m_nExplosionEffect = GetEffect("marlek_dart_boom");
		g_pEM->LinkToRooms(dart);
	}
}

static void SPT_FireDart(i32 shooterIndex, f32 damage, f32 speed, i32 count, f32 size) {
	static constexpr f32 FAN = f32(0.2 * 3.14159265358979323846);
	CEntity* shooter = g_pEM->GetEntityAt(shooterIndex);
	if (!shooter || shooter->m_dwType != ET_ACTOR) {
		return;
	}
	QVec3 from, direction;
	shooter->GetAimDirection(direction);
	QMatrix4 muzzle;
	if (shooter->GetTagMatrixByName("tag_fire1", muzzle, false)) {
		const QVec3 ahead = Matrix3FromMatrix4(muzzle).rows[0];
		from = MatrixGetTranslation(muzzle);
		direction = {ahead.x, direction.y, ahead.z};
	} else {
		shooter->GetAttackStartPosition(from);
	}
	for (i32 i = 0; i < count; i++) {
		const QMatrix4 turn = MatrixRotationAxis({0, 1, 0}, FAN * f32(i) / f32(count));
		LaunchDart(*shooter, from, MatrixRotateVector(turn, direction), damage, speed, size);
	}
}

// --- What follows its target

namespace {

struct HomingKind {
	const char* tag; // of the shooter's model, where the projectile starts
	f32 splashShare; // of the damage
	f32 splashRadius;
	const char* explosion;
	const char* trail;
};

} // namespace

static i32 LaunchHoming(const HomingKind& kind, i32 shooterIndex, i32 target, f32 damage, f32 speed, f32 shieldDamage) {
	static constexpr f32 PUSH = 500, TURN_SPEED = 400;
	CEntity* shooter = g_pEM->GetEntityAt(shooterIndex);
	QMatrix4 muzzle;
	if (!shooter || !(shooter->m_dwType & ET_MONSTER) || !shooter->GetTagMatrixByName(kind.tag, muzzle, false)) {
		return NO_ENTITY;
	}
	shooter->SendEffect(ENTITY_FX_ROCKET_FIRE, -1);
	const TRocketLaunch launch{.kind = EPK_HOMING,
	                           .position = MatrixGetTranslation(muzzle),
	                           .direction = Matrix3FromMatrix4(muzzle).rows[0],
	                           .turnSpeed = TURN_SPEED,
	                           .speed = speed,
	                           .damage = damage,
	                           .splashDamage = damage * kind.splashShare,
	                           .splashRadius = kind.splashRadius,
	                           .kick = PUSH,
	                           .secondKick = PUSH,
	                           .maxDistance = RANGE,
	                           .meansOfDeath = MOD_BALL_LIGHTNING,
	                           .splashMeansOfDeath = MOD_BALL_LIGHTNING};
	CProjectile* missile = Launch(*shooter, launch, "mifs/sfx/sfx_wpn_ball_lightning.mif");
	if (!missile) {
		return NO_ENTITY;
	}
	missile->dwFlags &= ~(EF_NOT_SOLID | EF_NO_RENDER | EF_NO_CLIENT);
	missile->m_nTarget = TEntityRef::At(target);
	missile->m_nExplosionEffect = GetEffect(kind.explosion);
	missile->m_fTimer = FLT_MAX;
	missile->m_fShieldDamage = shieldDamage;
	if (const i32 trail = GetEffect(kind.trail); trail != -1) {
		g_pEffMgr->CreateEffect(trail, missile);
	}
	g_pEM->LinkToRooms(missile);
	return missile->dwNumber;
}

static i32 SPT_FireDornelMissile(i32 shooter, i32 target, f32 damage, f32 speed, f32 shieldDamage) {
	static constexpr HomingKind MISSILE = {"tag_fire_missile", 1, 3000, "dornnel_missile_explode", "dornnel_missle"};
	return LaunchHoming(MISSILE, shooter, target, damage, speed, shieldDamage);
}

static i32 SPT_FireBrannikGlow(i32 shooter, i32 target, f32 damage, f32 speed, bool isLarge, f32 shieldDamage) {
	const HomingKind ball = {"tag_weapon1", 0, 100, "lighting_boom", isLarge ? "globe_lighting_large" : "globe_lighting"};
	return LaunchHoming(ball, shooter, target, damage, speed, shieldDamage);
}

static i32 SPT_HomingMissileCount() {
	return g_pAIManager ? g_pAIManager->CountProjectiles(EPK_HOMING) : 0;
}

static void SPT_RemoveAllHomingMissile() {
	if (g_pAIManager) {
		g_pAIManager->SendEventToProjectiles(NewEvent(ET_Delete), EPK_HOMING);
	}
}

void RegisterProjectileFunctions(CLuaState& state) {
	static constexpr LuaMethod FUNCTIONS[] = {
		{"SPT_FireDart", Bind<SPT_FireDart>},
		{"SPT_FireDornelMissile", Bind<SPT_FireDornelMissile>},
		{"SPT_FireBrannikGlow", Bind<SPT_FireBrannikGlow>},
		{"SPT_HomingMissileCount", Bind<SPT_HomingMissileCount>},
		{"SPT_RemoveAllHomingMissile", Bind<SPT_RemoveAllHomingMissile>},
	};
	AddMethods(state.globals, FUNCTIONS);
}
