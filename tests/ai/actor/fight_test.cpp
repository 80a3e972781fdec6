// The weapons of actors: which they carry, where they point, and when they attack.
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/core/ai_timer.h"
#include "game/weapons/weapon.h"
#include "tests/ai/actor/idle_mind.h"

TEST_CASE("The longer of two guns is the main one, and for a third there is no butt") {
	ActorGame game;
	game.Set("addweapon walter");
	CHECK(game.actor->m_nMainGunId == EWI_WALTER);
	game.Set("addweapon k98");
	CHECK(game.actor->m_nMainGunId == EWI_K98);
	CHECK(game.actor->m_nSecondGunId == EWI_WALTER);
	CHECK((game.actor->m_dwActorSettings & AIAP_MULTIWEAPON));
	CHECK(game.Count("There is more of two buttofweapons") == 0);
	game.Set("addweapon mp40");
	CHECK_MESSAGE(game.Count("There is more of two buttofweapons for Actor '") == 1, game.Lines());
	CHECK(game.actor->GetButtWeaponId() == EWI_K98);
	game.actor->RemoveWeapon(EWI_K98);
	CHECK(game.actor->m_nMainGunId == EWI_TOTAL);

	game.Set("addweapon k98");
	CHECK(game.actor->m_nMainGunId == EWI_K98);
	game.actor->Revive();
	game.Set("addweapon mp40");
	CHECK(game.actor->m_nMainGunId == EWI_MP40);
	CHECK(game.actor->m_nSecondGunId == EWI_TOTAL);
}

TEST_CASE("Requested attacks reach the weapon as buttons, and attacks that the weapon starts itself are noted") {
	ActorGame game;
	CActor& actor = *game.actor;
	game.Set("addweapon mp40");
	actor.AIC_SelectWeaponById(EWI_MP40);
	for (i32 i = 0; i < 3; i++) {
		actor.UpdateWeaponSwitch();
	}
	CWeapon* gun = actor.GetCurrentWeapon();
	REQUIRE(gun);
	const auto wish = [&](u32 control) {
		actor.m_dwActorControl = control;
		actor.AIU_UpdateAttack(true);
		return actor.m_nPrevWeaponInput;
	};
	CHECK(wish(AICS_RELOAD | AICS_ATTACK1) == 4);
	CHECK(wish(AICS_ATTACK2) == 2);
	CHECK(wish(AICS_ATTACK3) == 0x10);
	CHECK(wish(AICS_PAIN | AICS_ATTACK1) == 0);
	gun->m_dwState = EWST_RELOADING;
	wish(AICS_ATTACKING1);
	CHECK((actor.m_dwActorControl & AICS_ATTACKING) == AICS_RELOADING);

	actor.m_dwActorControl = 0;
	actor.AIC_RequestAttack(2);
	CHECK(actor.m_dwActorControl == (AICS_ATTACK2 | AICS_ATTACKING2));
	actor.AIC_RequestAttack(4);
	CHECK((actor.m_dwActorControl & AICS_ANY_ATTACKING) == 0);
	actor.AIC_CancelAttack();
	CHECK(actor.m_dwActorControl == 0);
}

TEST_CASE("Aiming turns the body first, and the legs when that isn't enough") {
	ActorGame game;
	CActor& actor = *game.actor;
	actor.m_fTopRotateLimit[0] = 30;
	actor.m_fTopRotateLimit[1] = 15;
	static constexpr struct {
		f32 yaw;
		i32 mode;
		f32 legs, body;
	} CASES[] = {{80, 0, 80, 80}, {10, 1, 0, 10}, {350, 1, 0, 350}, {80, 1, 80, 80}, {25, 2, 0, 25}, {80, 2, 0, 0}, {80, 3, 0, 0}};
	for (const auto& row : CASES) {
		CAPTURE(row.yaw);
		CAPTURE(row.mode);
		actor.SetEuler({0, 0, 0});
		actor.UpdateOrientation();
		actor.ResetSeenEntities();
		const f32 angle = row.yaw * 0.0174532925f;
		const QVec3 start = actor.GetAttackOrigin();
		actor.AIC_AimAtPoint(start + QVec3{std::cos(angle) * 9000, 0, -std::sin(angle) * 9000}, row.mode, false);
		CHECK(actor.m_LegsYaw.target == doctest::Approx(row.legs).epsilon(0.001));
		CHECK(actor.m_BodyYaw.target == doctest::Approx(row.body).epsilon(0.001));
		CHECK((actor.m_dwActorState & AISS_AIMPOINTSET));
	}
	// Steeper than it can aim: a little inside the limit.
	actor.AIC_AimAtPoint(actor.GetAttackOrigin() + QVec3{1000, 9000, 0}, 0, false);
	CHECK(actor.m_AimPitch.target == 59);
	actor.AIC_AimAtPoint(actor.GetAttackOrigin() - QVec3{-1000, 9000, 0}, 0, false);
	CHECK(actor.m_AimPitch.target == 301);
	// A rushing actor looks where he goes, unless he has stopped.
	const QVec3 aside = actor.GetAttackOrigin() + QVec3{0, 0, -9000};
	actor.m_nWishedMoveType = EMT_MOVE_RUSH;
	actor.AIC_MoveForward();
	actor.AIC_AimAtPoint(aside, 0, false);
	CHECK(actor.m_LegsYaw.target != doctest::Approx(90).epsilon(0.01));
	actor.AIC_StopMove();
	actor.AIC_AimAtPoint(aside, 0, false);
	CHECK(actor.m_LegsYaw.target == doctest::Approx(90).epsilon(0.01));
}

TEST_CASE("The weapon in his hands is raised with his aim") {
	static constexpr f32 A_LITTLE_UP = 8; // from 10 degrees on the direction of the aim is used instead of the weapon's
	static constexpr f32 WALL = 5000;
	IdleMindGame game("addweapon k98", "box -9000 0 5000  9000 2500 5050\nbox -9000 0 -5050  9000 2500 -5000\n");
	CActor& actor = *game.actor;
	actor.AIC_SelectWeaponById(EWI_K98);
	game.host.RunFrames(60);
	actor.PlayBothChannels("stay_war", false);
	actor.m_AimPitch.current = A_LITTLE_UP;
	actor.UpdateOrientation();
	actor.PreUpdate();
	actor.ResetSeenEntities();
	QVec3 direction;
	actor.GetAimDirection(direction);
	CHECK(VectorPitch(direction) == doctest::Approx(A_LITTLE_UP).epsilon(0.01));
	// Who touches him stands beside the muzzle, and is a target all the same.
	static constexpr QVec3 CHEST = {600, 1300, 0};
	CHECK(actor.IsPointInTopLimit(actor.origin + CHEST));

	// Close beside a thin wall his shots don't begin on its other side.
	static constexpr f32 AT_HIS_SIDE = 50;
	const f32 aside = actor.GetAttackOrigin().z - actor.origin.z;
	REQUIRE(std::fabs(aside) > AT_HIS_SIDE);
	actor.SetOrigin({0, actor.origin.y, std::copysign(WALL - AT_HIS_SIDE, aside)});
	actor.ResetSeenEntities();
	CHECK(std::fabs(actor.GetAttackOrigin().z) < WALL);
}

TEST_CASE("An attack's animation depends on weapon, gait and stance, and the attack ends with it") {
	IdleMindGame game("addweapon k98");
	CActor& actor = *game.actor;
	actor.AIC_SelectWeaponById(EWI_K98);
	game.host.RunFrames(60);
	REQUIRE(actor.m_nCurrentWeapon == EWI_K98);
	const auto attack = [&](i32 gait, u32 control) {
		g_fAITime += 1;
		actor.m_nMoveType = gait;
		actor.m_dwActorControl = control | AICS_ATTACKING1;
		actor.AIU_UpdateAnimation();
		return std::string(actor.GetHiAnimationName());
	};
	CHECK(attack(EMT_MOVE_WARY, 0) == "attack1");
	CHECK((actor.m_dwActorControl & AICS_ATTACKING1));
	CHECK(attack(EMT_MOVE_WALLATTACK, AICS_MIRRORAIM) == "attack_wall_left");
	CHECK(attack(EMT_MOVE_WALK, 0) == "stay"); // a strolling actor doesn't shoot
	CHECK(actor.m_dwActorControl == 0);
	CHECK(attack(EMT_MOVE_RERUN, AICS_FORWARD) == "rerun_forward");

	attack(EMT_MOVE_WARY, 0);
	for (i32 i = 0; i < 60 && actor.m_dwActorControl; i++) {
		game.host.RunFrames(1);
		actor.AIU_UpdateAnimation();
	}
	CHECK(actor.m_dwActorControl == 0);
	CHECK(game.Playing() == "stay_war");
}

TEST_CASE("An actor turns to its target, raises its gun, hits, and reloads when the gun is empty") {
	IdleMindGame game("addweapon mp40");
	CActor& actor = *game.actor;
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	game.host.RunFrames(20);
	CEntity* victim = g_pEM->GetLocalPlayer();
	REQUIRE(victim);
	victim->SetPosition(actor.origin + QVec3{3000, 0, 6000}, {}, actor.room);
	game.host.console.SetVariableFloat("ai_disable", 0);
	actor.AIC_MoveType(EMT_MOVE_WARY); // a strolling actor doesn't shoot
	const i32 stock = actor.GetWeapon(EWI_MP40)->GetClipAmmo();
	bool hasReloaded = false;
	for (i32 i = 0; i < 1000 && !hasReloaded; i++) {
		if (!(actor.m_pAttackBrain->m_dwFlags & ABF_POINT_SET)) {
			QVec3 centre;
			victim->GetCenter(centre);
			actor.m_pAttackBrain->SetTargetPoint(centre, victim->m_nUID);
		}
		game.host.RunFrames(1);
		hasReloaded = actor.GetWeapon(EWI_MP40)->GetClipAmmo() < stock;
	}
	CHECK(victim->IsDying());
	CHECK(hasReloaded);
}
