// How shotguns, scoped rifles, cannons, launchers and the flamethrower differ from other guns.
#include <doctest/doctest.h>

#include <algorithm>
#include <cmath>

#include "engine/client_effects.h"
#include "engine/client_records.h"
#include "game/core/bits.h"
#include "game/effects/effects_manager.h"
#include "game/weapons/kinds/ithaca37.h"
#include "game/weapons/kinds/k98_sniper.h"
#include "game/weapons/kinds/m1918.h"
#include "game/weapons/projectiles/projectile.h"
#include "tests/entities/probe_entity.h"
#include "tests/weapons/gunner.h"

namespace {

struct KindsGame : GunnerGame {
	// The names of the animations that come while the state stays.
	std::vector<std::string> PlayOut(u32 pressed) {
		std::vector<std::string> names;
		const u32 state = weapon->m_dwState;
		for (i32 frame = 0; weapon->m_dwState == state && frame < 2000; frame++) {
			const std::string name = weapon->m_pModel->GetAnimationName(i32(weapon->m_Animation.animation));
			if (names.empty() || names.back() != name || weapon->m_Animation.played < 0.001f) {
				names.push_back(name);
			}
			Frame(pressed);
		}
		return names;
	}
	CProjectile* FindProjectile() {
		CEntity* entity = em.m_pTypeHead[LowestSetBit(ET_PROJECTILE)];
		return static_cast<CProjectile*>(entity);
	}
};

} // namespace

TEST_CASE_FIXTURE(KindsGame, "a shotgun is loaded shell by shell, and a shell is ten shots") {
	Write("models/mifs/weapons/wpn_ithaca37.mif",
	      "animation default loop\nanimation reload_start reload_bullet_in reload_end reload_break frames 10\ninitserver\n");
	auto& shotgun = Arm<CWeaponShotgun>(EWI_ITHACA37, 3);
	weapon->SetClipAmmo(0);
	Frame(UB_RELOAD);
	SUBCASE("to the last one") {
		CHECK(PlayOut(0) == std::vector<std::string>{"reload_start", "reload_bullet_in", "reload_bullet_in", "reload_end"});
		CHECK(weapon->GetAmmo() == 3);
		CHECK(weapon->GetClipAmmo() == 0);
		Frame(UB_FIRE);
		CHECK(CountShots() == 10);
		CHECK(GetShot().m_Values.damage == 25);
	}
	SUBCASE("until he fires") {
		while (weapon->GetAmmo() == 0) {
			Frame(0);
		}
		Frame(UB_FIRE);
		CHECK(PlayOut(UB_FIRE) == std::vector<std::string>{"reload_break"});
		CHECK(weapon->GetAmmo() == 1);
		CHECK(weapon->GetClipAmmo() == 2);
	}
	SUBCASE("until he has lost the others") {
		while (shotgun.m_nReloadStep != 2) {
			Frame(0);
		}
		gunner->m_nAmmo[AMMO_ITHACA37] = 0;
		CHECK(PlayOut(0).back() == "reload_break");
		CHECK(weapon->GetAmmo() == 0);
		CHECK(weapon->GetState() == EWST_OUTOFAMMO);
	}
}

TEST_CASE_FIXTURE(KindsGame, "after a shot through the scope the bolt is worked outside of it") {
	Write("models/mifs/weapons/wpn_kar98_sniper.mif", "animation default loop\nanimation alt_shot_part2 frames 30\ninitserver\n");
	auto& rifle = Arm<CWeaponK98Sniper>(EWI_K98_SNIPER, 10);
	u32 step = 3;
	SUBCASE("in the time of its animation") {}
	SUBCASE("at once without a model") {
		weapon->m_pModel = nullptr;
		step = 4;
	}
	Frame(UB_MODE);
	Frames(20, 0);
	REQUIRE(weapon->GetFireMode() == EWM_SECONDARY);
	Frame(UB_FIRE);
	CHECK(CountShots() == 1);
	Frames(30, 0);
	CHECK(weapon->GetFireMode() == EWM_PRIMARY);
	CHECK(rifle.m_nAltShotStep == step);
	Frames(50, 0);
	CHECK(weapon->GetFireMode() == EWM_SECONDARY);
	CHECK(rifle.m_nAltShotStep == 0);
	CHECK(weapon->IsReady());
}

TEST_CASE_FIXTURE(KindsGame, "the M1918 fires three, and waits") {
	auto& rifle = Arm<CWeaponM1918>(EWI_M1918, 100);
	rifle.m_ShotInfo[EWM_PRIMARY].m_nWaitForFireRequest = 0;
	std::vector<i32> shots;
	for (i32 frame = 0; frame < 60; frame++) {
		Frame(frame == 50 ? 0u : u32(UB_FIRE));
		for (i32 i = 0; i < CountShots(); i++) {
			shots.push_back(frame * FRAME);
		}
	}
	CHECK(shots == std::vector<i32>{0, 120, 240, 1260, 1380, 1500, 1620, 1740});
}

TEST_CASE_FIXTURE(KindsGame, "a cannon's shell explodes as the ground wants") {
	struct Row {
		const char* surface;
		const char* effect; // null for none
	};
	const Row row = [] {
		SUBCASE("sand") {
			return Row{"1", "tank_rocket_explosion_on_earth"};
		}
		SUBCASE("wood") {
			return Row{"2", "tank_rocket_explosion_on_concrete"};
		}
		SUBCASE("water") {
			return Row{"15", nullptr};
		}
		return Row{};
	}();
	if (!row.surface) {
		return;
	}
	static constexpr const char* EFFECTS[] = {"tank_rocket_explosion_on_earth", "tank_rocket_explosion_on_concrete"};
	std::string script = "effects { ";
	for (const std::string name : EFFECTS) {
		script += "single { name \"" + name + "\" type \"" + name + "\" } ";
	}
	Write("scripts/effects.mesf", script + "}");
	level = std::string("box 9000 0 -9000  10000 9000 9000 surface ") + row.surface + "\n";
	Arm(EWI_CANNON, 2);
	const auto countSent = [&](const char* name) {
		return std::count_if(recorder.effects.begin(), recorder.effects.end(), [&](const SentEffect& effect) {
			return effect.record.type == CEffectsManager::GetClientFXType(name) && std::fabs(effect.record.origin.x - 9000) < 20;
		});
	};
	recorder.Clear();
	Frame(UB_FIRE);
	for (const char* name : EFFECTS) {
		CAPTURE(name);
		CHECK(countSent(name) == (row.effect && std::string(row.effect) == name));
	}
	CHECK(weapon->GetState() == EWST_FIRING);
	Frames(34, 0);
	CHECK(weapon->GetAmmo() == 0);
	Frames(3, 0);
	CHECK(weapon->IsReady());
	CHECK(weapon->GetClipAmmo() == 1);

	auto* pane = new CProbe(ET_BREAKABLE);
	Place(pane, {3000, 0, 0});
	Frame(UB_FIRE);
	pane->ProcessQueue(true);
	REQUIRE(pane->events.size() >= 1);
	CHECK_MESSAGE(pane->events[0].words.find(" 250.000000 34 ") != std::string::npos, pane->events[0].words);
}

TEST_CASE_FIXTURE(KindsGame, "a rocket launcher holds one rocket") {
	Arm(EWI_PANZERSHREK, 2);
	Frame(UB_FIRE);
	const CProjectile* rocket = FindProjectile();
	REQUIRE(rocket);
	CHECK(rocket->m_vFlight.x == 36000);
	CHECK(rocket->m_fDamage == 25);
	CHECK(rocket->m_fSplashDamage == 115);
	CHECK(rocket->m_Info.m_fRadius == 5000);
	CHECK(weapon->GetState() == EWST_FIRING);
	CHECK(FramesIn(0) == 4);
	CHECK(weapon->GetState() == EWST_OUTOFAMMO);
	CHECK(FramesIn(0) == 1);
	CHECK(weapon->GetState() == EWST_RELOADING);
	CHECK(FramesIn(0) == 67);
	CHECK(weapon->IsReady());
	CHECK(weapon->GetClipAmmo() == 1);
}

TEST_CASE_FIXTURE(KindsGame, "ball lightnings turn towards their target") {
	Arm(EWI_BALLLIGHTNING, 2);
	weapon->m_nTarget = AddGunner(ET_ACTOR, {9000, 0, 9000})->GetRef();
	Frame(UB_FIRE);
	const CProjectile* ball = FindProjectile();
	REQUIRE(ball);
	CHECK(ball->m_Info.m_nKind == EPK_HOMING);
	CHECK(ball->m_nTarget == weapon->m_nTarget);
	CHECK(ball->m_tYaw.speed == 150);
	CHECK(ball->m_nDamageMod == MOD_BALL_LIGHTNING);
}

TEST_CASE_FIXTURE(KindsGame, "a flamethrower burns what its owner carries") {
	Arm(EWI_PHENIX, 100);
	Frame(UB_FIRE);
	const CProjectile* first = FindProjectile();
	REQUIRE(first);
	CHECK(first->m_Info.m_nKind == EPK_FLAME_CHUNK);
	CHECK(first->origin.x == 1000);
	CHECK(weapon->GetClipAmmo() == 99);
	Frame(UB_FIRE, 420);
	CHECK(weapon->GetClipAmmo() == 95);
	REQUIRE(first->m_pTypeNext);
	CHECK(first->m_pTypeNext->m_pTypeNext == nullptr);

	CHECK(weapon->IsFireModeUsable(1));
	gunner->m_nAmmo[AMMO_PHENIX_FUEL] = 2;
	Frames(20, UB_FIRE);
	CHECK(weapon->GetClipAmmo() == 0);
	CHECK_FALSE(weapon->HasAmmo());
	CHECK(weapon->IsReady());
	CHECK_FALSE(weapon->IsFireModeUsable(1)); // soldiers take another weapon
}
