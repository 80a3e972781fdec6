// How guns fire, load, scatter and zoom.
#include <doctest/doctest.h>

#include <algorithm>

#include "engine/client_records.h"
#include "game/core/alarm_types.h"
#include "game/core/random.h"
#include "tests/weapons/gunner.h"

TEST_CASE_FIXTURE(GunnerGame, "a held trigger empties the clip, loads, and goes on") {
	constexpr i32 LENGTH = 16; // milliseconds
	Arm(EWI_MP40, 100);
	std::vector<i32> volleys, expected;
	i32 reload = 0, loaded = 0, next = 0;
	for (i32 time = 0; next == 0 && time < 10000; time += LENGTH) {
		Frame(UB_FIRE, LENGTH);
		if (CountShots() > 0 && reload == 0) {
			CHECK(CountShots() == 1);
			volleys.push_back(time);
		} else if (CountShots() > 0) {
			next = time;
		} else if (reload == 0 && weapon->IsReloading()) {
			reload = time;
		} else if (loaded == 0 && reload != 0 && !weapon->IsReloading()) {
			loaded = time;
			CHECK(weapon->GetAmmo() == 32);
			CHECK(weapon->GetClipAmmo() == 68);
		}
	}
	for (i32 i = 0; i < 32; i++) {
		expected.push_back(i * 112);
	}
	CHECK(volleys == expected);
	CHECK(reload == 3584);
	CHECK(loaded == 5600);
	CHECK(next == 5616);
}

TEST_CASE_FIXTURE(GunnerGame, "a gun fires as often in long frames as in short ones") {
	Arm(EWI_MP40, 0);
	for (const f32 shotTime : {0.06f, 0.1f, 0.11f, 0.16f}) {
		weapon->m_ShotInfo[EWM_PRIMARY].m_fShotTime = shotTime;
		std::vector<i32> counts;
		for (const i32 length : {16, 30, 50, 100}) {
			weapon->SetClipAmmo(1000);
			Frame(0, 1000);
			for (i32 time = 0; time < 6000; time += length) {
				Frame(UB_FIRE, length);
			}
			counts.push_back(1000 - weapon->GetAmmo());
			CAPTURE(shotTime);
			CAPTURE(length);
			CHECK(counts.back() == doctest::Approx(counts.front()).epsilon(0.1));
		}
	}
}

TEST_CASE_FIXTURE(GunnerGame, "soldiers hear shots and reloads; a long frame fires what it has missed") {
	Arm(EWI_MP40, 100);
	CGunner* listener = AddGunner(ET_ACTOR, {5000, 0, 5000});
	Frame(UB_FIRE);
	REQUIRE(CountShots() == 1);
	Frame(UB_FIRE, 400);
	CHECK(CountShots() == 4);
	CHECK(weapon->GetAmmo() == 27);
	Frames(20, 0);
	Frame(UB_RELOAD);
	CHECK(weapon->IsReloading());
	listener->ProcessQueue(true);
	CHECK(listener->noises == std::vector<i32>{eatShots, eatShots, eatReload});

	// Shots from long ago don't count, and neither do infinite times.
	Frame(UB_KNIFE);
	CHECK(weapon->GetAmmo() == 27);
	Frames(100, 0);
	Frame(UB_FIRE);
	CHECK(CountShots() == 1);
	Frames(10, 0);
	weapon->m_ShotInfo[EWM_PRIMARY].m_fShotTime = 0;
	Frame(UB_FIRE);
	Frame(UB_FIRE, 400);
	CHECK(CountShots() == 1);
	weapon->m_ShotInfo[EWM_PRIMARY].m_fShotTime = 4000000;
	Frame(UB_FIRE, 400);
	CHECK(weapon->GetNextActionTime() - GetGameTime() > 2000000000);
}

TEST_CASE_FIXTURE(GunnerGame, "each bullet widens the spread, less while the shooter ducks") {
	Arm(EWI_MP40, 100);
	Frame(0);
	CHECK(weapon->GetSpread() == 1);
	Frame(UB_FIRE);
	CHECK(weapon->GetSpread() == doctest::Approx(3.94));
	Frames(200, 0);
	CHECK(weapon->GetSpread() == doctest::Approx(1));
	gunner->movement = 1;
	Frames(30, 0);
	CHECK(weapon->GetSpread() == 0.5f);
	weapon->Fire(EWM_PRIMARY);
	CHECK(weapon->GetSpread() == 2.5f);
}

TEST_CASE_FIXTURE(GunnerGame, "whether a soldier hits is rolled for each bullet") {
	Arm(EWI_MP40, 100, ET_ACTOR);
	weapon->m_nTarget = AddGunner(ET_ACTOR, {10000, 0, 0})->GetRef();
	f32& chance = g_pWeaponMgr->m_HitChances[EAP_NAZI][EWI_MP40];
	SeedRandom(11);
	const auto countHits = [&](i32 secondsSinceNotice) {
		gunner->noticed = GetGameTime() - secondsSinceNotice * 1000;
		CWeapon::ClearFireLead();
		weapon->DoFire(EWM_PRIMARY, 300);
		REQUIRE(CountShots() == 300);
		i32 hits = 0;
		for (i32 slot : *g_pLeadShots) {
			const TShotValues& shot = (*g_pLeadShots)[slot].m_Values;
			hits += shot.horizontalSpread == 0 && !(shot.flags & ESF_NEAR_MISS);
		}
		return hits;
	};
	Frames(140, 0);
	chance = 0;
	CHECK(countHits(4) == 0);
	chance = 100;
	CHECK(countHits(4) == 300);
	const i32 third = countHits(1);
	CHECK(third > 75);
	CHECK(third < 125);
}

TEST_CASE_FIXTURE(GunnerGame, "a friend doesn't feel a bullet that was turned aside from an enemy") {
	Arm(EWI_MP40, 100, ET_ACTOR);
	CGunner* other = AddGunner(ET_ACTOR, {5000, 0, 0});
	const auto isFelt = [&](f32 damage) {
		const i32 before = other->GetQueuedCount();
		CWeapon::TraceShot(gunner, {0, 1000, 0}, {1, 0, 0}, {.damage = damage, .range = 100000, .meansOfDeath = MOD_MP40});
		return other->GetQueuedCount() > before;
	};
	CHECK(isFelt(25));
	CHECK_FALSE(isFelt(0));
	other->m_nParty = EAP_PLAYER;
	CHECK(isFelt(0));
}

TEST_CASE_FIXTURE(GunnerGame, "the screen tells why a soldier misses, and how much a hit hurts") {
	Arm(EWI_MP40, 100, ET_ACTOR);
	gunner->m_fDamageMult = 2;
	CGunner* target = AddGunner(ET_ACTOR, {10000, 0, 0});
	target->m_fArmorMult = 5;
	weapon->m_nTarget = target->GetRef();
	Frames(140, 0);
	gunner->noticed = GetGameTime() - 1000;
	weapon->DoFire(EWM_PRIMARY, 1);
	recorder.Clear();
	weapon->DumpStatistics();
	const auto count = [this](const std::string& start) {
		return std::ranges::count_if(recorder.drawn, [&](const auto& drawn) { return drawn.text.starts_with(start); });
	};
	for (const std::string line :
	     {"DistanceToEnemy           : 10000.00", "ResultChance              : 33", "CalculatedDamage          : 10.00"}) {
		CAPTURE(line);
		CHECK(count(line) == 1);
	}
	CHECK(count("TimeToShotInCenter") == 0); // in 46 days
}

TEST_CASE_FIXTURE(GunnerGame, "the second button zooms, and reloading leaves the zoom first") {
	Arm(EWI_K98, 20);
	weapon->m_fZoomFOV = 30;
	weapon->SetClipAmmo(3);
	Frame(UB_MODE);
	CHECK(CountShots() == 0);
	CHECK(weapon->GetState() == EWST_MODE_CHANGING);
	Frames(8, UB_MODE);
	CHECK(weapon->m_fFov == doctest::Approx(90 - 60 * 0.24 / 0.5));
	Frames(9, 0);
	CHECK(weapon->GetFireMode() == EWM_SECONDARY);
	CHECK(weapon->m_fFov == 30);

	Frame(UB_RELOAD);
	CHECK(weapon->GetState() == EWST_MODE_CHANGING);
	CHECK(FramesIn(0) == 17);
	CHECK(weapon->GetState() == EWST_RELOADING);
	CHECK(weapon->m_fFov == 90);
	SUBCASE("to the end") {
		CHECK(FramesIn(0) == 84);
		CHECK(weapon->GetAmmo() == 5);
		CHECK(weapon->GetClipAmmo() == 18);
	}
	SUBCASE("or until he draws his knife") {
		Frame(UB_KNIFE);
		CHECK(weapon->IsReady());
		CHECK(weapon->GetAmmo() == 3);
	}
	SUBCASE("or is stopped, which loads at once") {
		weapon->StopAction();
		CHECK(weapon->GetAmmo() == 5);
	}
	SUBCASE("or forgets it when he takes another weapon before") {
		Frame(UB_KNIFE);
		for (const bool isPutAway : {true, false}) {
			Frame(UB_MODE);
			Frames(17, 0);
			REQUIRE(weapon->GetFireMode() == EWM_SECONDARY);
			CHECK(weapon->IsReady());
			if (isPutAway) {
				Frame(UB_RELOAD);
				weapon->Deactivate();
				weapon->Activate();
				Frames(40, 0);
			}
		}
	}
}

TEST_CASE_FIXTURE(GunnerGame, "a rifle fires once for each press, an empty one clicks") {
	Arm(EWI_K98, 0);
	weapon->SetClipAmmo(2);
	Frame(UB_FIRE);
	CHECK(CountShots() == 1);
	Frames(20, UB_FIRE);
	CHECK(weapon->GetAmmo() == 1);
	Frame(0);
	Frame(UB_FIRE);
	CHECK(weapon->GetAmmo() == 0);
	Frames(20, 0);
	CHECK(weapon->GetState() == EWST_OUTOFAMMO);
	recorder.Clear();
	Frame(UB_FIRE);
	CHECK(weapon->GetState() == EWST_OUTOFAMMO);
	CHECK(Count(LogKind::Sound, "sel_none") == 1);
}

TEST_CASE_FIXTURE(GunnerGame, "a weapon is raised and lowered in its time, and loads itself when it is taken up empty") {
	Arm(EWI_MP40, 10);
	weapon->SetClipAmmo(0);
	weapon->Activate();
	Frames(16, 0);
	CHECK(weapon->m_vViewOffset.y == doctest::Approx(-520));
	CHECK(FramesIn(0) == 18);
	CHECK(weapon->GetState() == EWST_OUTOFAMMO);
	Frame(0);
	CHECK(weapon->IsReloading());
	CHECK(FramesIn(0) == 67);
	CHECK(weapon->GetAmmo() == 10);
	weapon->Deactivate();
	CHECK(FramesIn(0) == 34);
	CHECK(weapon->GetState() == EWST_DEACTIVATED);

	weapon->m_fActivatingTime = 0;
	weapon->Activate();
	Frame(0);
	CHECK(weapon->IsReady());
}

TEST_CASE_FIXTURE(GunnerGame, "a charge ends by time or by its animation's word") {
	Arm(EWI_MP40, 100);
	weapon->m_ShotInfo[EWM_PRIMARY].m_fChargeTime = 1;
	weapon->Send(NewEvent(ET_Fire));
	Frame(UB_FIRE);
	CHECK(weapon->GetState() == EWST_CHARGING);
	Frames(5, UB_FIRE);
	CHECK(weapon->GetAmmo() == 32);
	weapon->Send(NewEvent(ET_Fire));
	Frame(UB_FIRE);
	CHECK(weapon->GetAmmo() == 31);
}

TEST_CASE_FIXTURE(GunnerGame, "a jam costs the volley and some time") {
	Arm(EWI_MP40, 100);
	weapon->m_fJamChance = 1;
	Frame(UB_FIRE);
	CHECK(CountShots() == 0);
	CHECK(weapon->IsJammed());
	CHECK(weapon->GetAmmo() == 31);
	CHECK(FramesIn(0) == 167);
	CHECK(weapon->IsReady());
}

TEST_CASE_FIXTURE(GunnerGame, "a parameter file gets its built-in values again") {
	static constexpr const char* FILE = "scripts/nazi/weapons/mp40.prm";
	Write(FILE, "m_fDamage 99");
	Arm(EWI_MP40, 0);
	CHECK(weapon->GetDamage() == 99);
	CHECK(weapon->ResetParameterFile());
	CHECK(weapon->GetDamage() == 25);
	CHECK(Read(FILE).find("m_fDamage") != std::string::npos);
}
