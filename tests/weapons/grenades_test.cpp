// Weapons that are thrown, swung or used up.
#include <doctest/doctest.h>

#include "engine/client_records.h"
#include "engine/math/vector.h"
#include "game/core/bits.h"
#include "game/creatures/player/player.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/physic_grenade.h"
#include "game/weapons/kinds/grenades.h"
#include "game/weapons/kinds/medikit.h"
#include "game/weapons/kinds/melee.h"
#include "game/weapons/quick_actions.h"
#include "tests/entities/probe_entity.h"
#include "tests/weapons/gunner.h"

TEST_CASE_FIXTURE(GunnerGame, "a press throws one grenade, and the next one comes into the hand") {
	Arm<CWeaponGrenadeM39>(EWI_GRENADE_M39, 2);
	CPhysicPool& pool = *GetPhysicPool();
	Frame(UB_FIRE);
	CHECK(pool.GetUsedCount(POOL_GRENADE_M39) == 1);
	CHECK(weapon->GetClipAmmo() == 1);
	CHECK(weapon->GetYawCorrection() == -10);
	// It is the only one that isn't hidden.
	CEntity* thrown = em.m_pTypeHead[LowestSetBit(ET_PHYSICGRENADE)];
	while (thrown && (thrown->dwFlags & EF_HIDDEN)) {
		thrown = thrown->m_pTypeNext;
	}
	REQUIRE(thrown);
	const auto& grenade = static_cast<CPhysicGrenade&>(*thrown);
	CHECK(grenade.origin == QVec3{0, 1500, 0});
	REQUIRE(grenade.m_pBody);
	CHECK(physics::dBodyGetLinearVel(grenade.m_pBody)[0] == doctest::Approx(20));
	CHECK(grenade.m_dwFuseTime - grenade.m_nLocalClockBase == 4000);
	CHECK(grenade.m_Splinters.m_nNumSplinters == 20);
	CHECK(grenade.m_Splinters.m_fSplinterMinDamage == 5);
	CHECK(grenade.m_Splinters.m_fSplinterMaxDamage == 30);

	CHECK(FramesIn(UB_FIRE) == 4);
	CHECK(weapon->GetState() == EWST_RELOADING);
	SUBCASE("in time") {
		CHECK(FramesIn(UB_FIRE) == 84);
	}
	SUBCASE("or at once") {
		weapon->StopAction();
	}
	CHECK(weapon->IsReady());
	Frames(5, UB_FIRE);
	CHECK(weapon->GetClipAmmo() == 1);

	Frame(0);
	Frame(UB_FIRE);
	CHECK_FALSE(weapon->HasAmmo());
	Frames(200, 0);
	CHECK(weapon->GetState() == EWST_OUTOFAMMO);
	gunner->AddAmmo(AMMO_GRENADE_M39, 1);
	Frame(0);
	CHECK(weapon->GetState() == EWST_RELOADING);

	// Nothing is lost when nothing can fly.
	while (pool.GetInstance(POOL_GRENADE_M39)) {
	}
	weapon->Launch(EWM_PRIMARY);
	CHECK(weapon->GetClipAmmo() == 1);
}

TEST_CASE_FIXTURE(GunnerGame, "a grenade that is held ready waits for the release and its time") {
	Arm(EWI_GRENADE_STUN, 2);
	weapon->m_ShotInfo[EWM_PRIMARY].m_fChargeTime = 0.3f;
	SUBCASE("held longer") {
		Frames(20, UB_FIRE);
		CHECK(weapon->GetClipAmmo() == 2);
		CHECK(weapon->GetOwnerAnimation(0) == 16);
		Frame(0);
	}
	SUBCASE("let go early") {
		Frames(3, UB_FIRE);
		Frames(7, 0);
		CHECK(weapon->GetClipAmmo() == 2);
		Frames(2, 0);
	}
	CHECK(weapon->GetClipAmmo() == 1);
}

TEST_CASE_FIXTURE(GunnerGame, "a strike comes with the word of its animation; soldiers spare one another, and reach players") {
	struct Row {
		u32 enemyType;
		f32 distance, least, most;
	};
	const Row row = [] {
		SUBCASE("a soldier") {
			return Row{ET_ACTOR, 1000, 7, 9};
		}
		SUBCASE("a player") {
			return Row{ET_PLAYER, 1200, 35, 45};
		}
		return Row{};
	}();
	if (row.most == 0) {
		return;
	}
	Start();
	gunner = AddGunner(ET_ACTOR);
	auto* fist = g_pWeaponMgr->CreateWeapon(EWI_MELEE, gunner, false, nullptr);
	gunner->m_pWeapons[EWI_MELEE] = fist;
	CGunner* enemy = AddGunner(ET_ACTOR, {row.distance + 100, 0, 0});
	enemy->m_dwType = row.enemyType;
	gunner->enemy = enemy;
	fist->m_nTarget = enemy->GetRef();
	const auto frame = [&](u32 buttons) {
		Advance(FRAME);
		g_pSysTimer->Update(0);
		fist->OnInput(0, buttons);
	};
	fist->Activate();
	for (i32 i = 0; i < 10; i++) {
		frame(0);
	}
	REQUIRE(fist->IsReady());
	frame(UB_FIRE);
	CHECK(fist->IsFiring());
	CHECK(enemy->GetQueuedCount() == 0);
	for (i32 i = 0; i < 9; i++) {
		frame(UB_FIRE);
	}
	fist->Send(NewEvent(ET_Fire));
	frame(0);
	CHECK(fist->GetAttackDuration(1) == doctest::Approx(0.3));
	enemy->ProcessQueue(true);
	REQUIRE(enemy->damages.size() == 1);
	CHECK(enemy->damages[0] >= row.least);
	CHECK(enemy->damages[0] <= row.most);
	// The animation may bring the next one as the next swing begins.
	fist->Send(NewEvent(ET_Fire));
	frame(UB_FIRE);
	enemy->ProcessQueue(true);
	CHECK(enemy->damages.size() == 2);
	for (i32 i = 0; i < 20; i++) {
		frame(0);
	}
	CHECK(fist->IsReady());
	enemy->m_dwType = ET_ACTOR;
}

TEST_CASE_FIXTURE(GunnerGame, "an ampule heals once, by its animation or by time") {
	Start();
	gunner = AddGunner(ET_TECHNICS);
	gunner->m_fMaxHealth = 100;
	gunner->m_fHealth = 40;
	gunner->m_nAmmo[AMMO_AMPULES] = 1;
	CWeaponMedikit medikit(gunner);
	medikit.Initialize(nullptr);
	medikit.Activate();
	u32 previous = 0;
	const auto frames = [&](i32 count, u32 buttons) {
		for (i32 i = 0; i < count; i++) {
			Advance(FRAME);
			g_pSysTimer->Update(0);
			medikit.OnInput(previous, buttons);
			previous = buttons;
		}
	};
	frames(5, 0);
	REQUIRE(medikit.IsReady());
	frames(10, UB_FIRE);
	CHECK(gunner->m_fHealth == 40);
	SUBCASE("by its animation") {
		medikit.Send(NewEvent(ET_Fire));
		frames(1, UB_FIRE);
		CHECK(gunner->m_fHealth == 61);
		frames(81, 0);
	}
	SUBCASE("by time") {
		frames(81, 0);
		CHECK(gunner->m_fHealth == 40);
		frames(1, 0);
	}
	CHECK(gunner->m_fHealth == 61);
	CHECK(medikit.GetAmmo() == 0);
	CHECK(medikit.GetState() == EWST_RECHARGING);
	frames(41, 0);
	CHECK(medikit.GetState() == EWST_OUTOFAMMO);
}

TEST_CASE_FIXTURE(GunnerGame, "a knife is drawn, stabs for as long as the button is held, and is put away") {
	Write("models/knife.mif",
	      "animation default\nanimation up down frames 4\nanimation attack_loop1 attack_loop2 frames 11\nserver 5 fire\ninitserver\n");
	Write("scripts/player/weapons/knife.prm", "v_damage 0 max_dist 2000 kicks 5");
	Start();
	auto* player = static_cast<CPlayer*>(em.Create(ET_PLAYER));
	player->SetOrigin({0, 1000, 0});
	player->room = 0;
	em.LinkToRooms(player);
	CGunner* target = AddGunner(ET_ACTOR, {1500, 0, 0});
	recorder.Clear();
	QuickKnifeAction knife;
	knife.m_pOwner = player;
	knife.ReadParameters("knife.mif");
	CHECK(Printed("knife.prm error, type UnknowKeyWord; keyword kicks"));
	CHECK(knife.m_Parameters.max_dist == 2000);

	PlayerStateRecord view = {};
	const auto frames = [&](i32 count, u32 pressed) {
		for (i32 i = 0; i < count; i++) {
			Advance(FRAME);
			g_pSysTimer->Update(0);
			knife.SetInput(pressed);
			knife.Update();
		}
		view = {.fov = 90};
		view.weapon.model = 7;
		knife.FillView(view);
	};
	frames(7, UB_KNIFE);
	CHECK(view.weapon.quickModel == -1);
	CHECK(view.weapon.viewOffset.y == doctest::Approx(-550 * 0.18 / 0.2));
	frames(1, UB_KNIFE);
	CHECK(view.weapon.quickModel != -1);
	CHECK(view.weapon.model == -1);
	CHECK(view.fov == 60);
	frames(50, UB_KNIFE);
	target->ProcessQueue(true);
	CHECK(target->damages.size() >= 3);
	CHECK(target->damages.size() <= 5);
	CHECK(target->damages[0] == 100);
	auto* crate = new CProbe(ET_SIMPLEPHYSIC);
	Place(crate, {800, 0, 0});
	frames(20, UB_KNIFE);
	crate->ProcessQueue(true);
	REQUIRE(!crate->events.empty());
	CHECK(crate->events[0].id == ET_PushPhysics);
	CHECK_MESSAGE(crate->events[0].words.ends_with(" 12"), crate->events[0].words);
	frames(30, 0);
	CHECK_FALSE(knife.IsActive());
	CHECK(view.weapon.model == 7);
}
