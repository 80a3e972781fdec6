#include "game/ai/behaviours/attack_brain/attack_brain.h"

#include <utility>

#include "engine/math/angles.h"
#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_settings.h"
#include "game/core/ai_timer.h"
#include "game/creatures/monster.h"
#include "game/weapons/weapon.h"
#include "tests/ai/navigation/nav_game.h"

struct TestGun : CWeapon {
	i32 type;
	f32 gravity = 0, speed = -1;

	explicit TestGun(i32 type) : CWeapon(nullptr, true), type(type) {}
	i32 GetWeaponType() override { return type; }
	i32 GetClipAmmo() override { return 100; }
	f32 GetClipFilling() override { return 1; }
	i32 GetAmmo() override { return 20; }
	f32 GetAmmoFilling() override { return 1; }
	i32 GetAmmoType(i32 mode) override { return 0; }
	void OnInput(u32 previousButtons, u32 buttons) override {}
	f32 GetMaxDist(i32 mode) override { return 100000; }
	f32 GetProjectileGravity(i32 mode) override { return gravity; }
	f32 GetProjectileSpeed(i32 mode) override { return speed; }
	f32 GetExplosionRadius() override { return 5000; }
};

// A creature with one weapon in its hand. The test decides what it sees and hits.
struct Shooter : CMonster {
	TestGun gun;
	CAttackBrain brain{this};
	CEntity* enemy = nullptr;
	bool seesEnemy = true, remembersEnemy = true;
	i32 hitChance = 100;
	f32 filling = 1;
	i32 attacks = 0, reloads = 0;
	u32 visibleZones = 0x7F;

	Shooter(i32 weapon, i32 weaponType, CEntity* enemy) : gun(weaponType), enemy(enemy) {
		m_nCurrentWeapon = weapon;
		m_nParty = EAP_NAZI;
		brain.AddWeaponAttacks(weapon, &gun);
	}
	CWeapon* GetWeapon(i32 weapon) override { return weapon == m_nCurrentWeapon ? &gun : nullptr; }
	CWeapon* GetCurrentWeapon() override { return &gun; }
	bool IsWeaponReady(i32 weapon, i32 fireMode) override { return weapon == m_nCurrentWeapon; }
	bool CanFireWeapon(i32 fireMode) override { return true; }
	bool IsReadyToFire() override { return true; }
	bool IsCurrentWeaponSpecial() override { return true; }
	f32 GetCurrentWeaponValue(i32 value) override { return 100000; }
	f32 GetCurrentWeaponAmmoFilling() override { return filling; }
	i32 GetCurrentWeaponState() override { return EWST_READY; }
	CEntity* AIR_GetEnemyPtr() override { return enemy; }
	bool AIR_LastEnemyTrue() override { return enemy && seesEnemy; }
	bool AIR_LastEnemyActual() override { return enemy && remembersEnemy; }
	QVec3& AIR_LastEnemyPos() override { return enemy->origin; }
	f32 AIR_LastEnemyTime() override { return g_fAITime; }
	f32 GetEnemySightTime() override { return g_fAITime; }
	i32 GetHitChanceAt(const QVec3& point, f32 radius) override { return hitChance; }
	bool IsAimPitchInLimits(const QVec3& point) override { return true; }
	bool IsPointInTopLimit(const QVec3& point) override { return true; }
	f32 GetPitchFactor(const QVec3& point) override { return 1; }
	void AIC_RequestAttack(i32 mode) override { attacks++; }
	void AIC_RequestReload() override { reloads++; }
	i32 GetSeenEntityInfo(CEntity* target, i32& visible, i32& flags) override {
		visible = i32(visibleZones);
		return 100;
	}
};

struct FightGame : NavGame {
	CEntity& enemy = *Add(ET_CUSTOM, {3000, 0, 0});

	explicit FightGame(const std::string& solids = "") : NavGame(solids) {
		g_fAIMoment = g_fAITime = 100;
		ReadAttackBrainConfig();
	}
	~FightGame() {
		for (TWeaponFireTiming& timing : g_aWeaponFireTiming) {
			timing = {};
		}
	}
	// Plays frames of a twentieth of a second, and returns for how many of them it did the same as in the first.
	i32 CountSame(Shooter& shooter, i32 atMost) {
		const bool first = Frame(shooter);
		i32 count = 1;
		while (count < atMost && Frame(shooter) == first) {
			count++;
		}
		return count;
	}
	bool Frame(Shooter& shooter) {
		g_nAIFrame++;
		g_fAIFrameTime = 0.05f;
		g_fAIMoment = g_fAITime += g_fAIFrameTime;
		return shooter.brain.Update();
	}
};

TEST_CASE_FIXTURE(FightGame, "Bursts and pauses of automatic fire last as the settings say") {
	Write("scripts/attackbrain.cfg", "mp40_firemin 2 mp40_firemax 2\nmp40_pausemin 1 mp40_pausemax 1 mp40_firemin 9\n");
	f32 leastBurst = 2, leastPause = 1;
	f32 longestBurst = 2, longestPause = 1;
	SUBCASE("of the file") {
		ReadAttackBrainConfig();
	}
	SUBCASE("without a file") {
		leastBurst = 0.9f, longestBurst = 1.5f;
		leastPause = 0.6f, longestPause = 1.1f;
	}
	Shooter shooter(EWI_MP40, EWT_MGUN, &enemy);
	REQUIRE((Frame(shooter) || Frame(shooter)));
	const f32 burst = f32(1 + CountSame(shooter, 100)) / 20;
	const f32 pause = f32(1 + CountSame(shooter, 100)) / 20;
	CHECK(burst >= leastBurst - 0.01f);
	CHECK(burst <= longestBurst + 0.11f);
	CHECK(pause >= leastPause - 0.11f);
	CHECK(pause <= longestPause + 0.11f);
}

TEST_CASE("A friend in the line of fire stops the shooting until he leaves it") {
	FightGame game;
	Shooter shooter(EWI_LUGER, EWT_PISTOL, &game.enemy);
	CHECK(game.CountSame(shooter, 20) == 20);
	CHECK(shooter.attacks == 20);
	CEntity& other = *game.Add(ET_CUSTOM, {1500, 0, 0});
	CHECK(!game.Frame(shooter));
	CHECK((shooter.brain.m_dwFlags & ABF_BLOCKED));
	game.Remove(other.dwNumber);
	CHECK(game.Frame(shooter));
	CHECK(!(shooter.brain.m_dwFlags & ABF_BLOCKED));
}

TEST_CASE_FIXTURE(FightGame, "Nobody shoots while his weapon still has to swing past a friend") {
	Shooter shooter(EWI_LUGER, EWT_PISTOL, &enemy), other(EWI_LUGER, EWT_PISTOL, nullptr);
	CAIManager ai;
	ai.m_Monsters[ai.m_Monsters.Take()] = &other;
	CAIManager* before = std::exchange(g_pAIManager, &ai);
	struct {
		QVec3 place;
		f32 heading; // of the weapon; the enemy is at 0
		bool shoots;
	} const cases[] = {
		{{1000, 0, -1000}, 0, true},  {{1000, 0, -1000}, 45, false}, {{1200, 0, -500}, 0, true},
		{{1200, 0, -500}, 45, false}, {{1200, 0, 500}, 45, true},
	};
	for (const auto& c : cases) {
		CAPTURE(c.place.x);
		CAPTURE(c.heading);
		other.PutAt(c.place, {}, {{-300, -900, -300}, {300, 900, 300}});
		shooter.m_vForward = AngleForward({0, c.heading, 0});
		CHECK(Frame(shooter) == c.shoots);
	}
	ai.m_Monsters.Reset();
	g_pAIManager = before;
}

TEST_CASE_FIXTURE(FightGame, "Requests of behaviours") {
	Shooter shooter(EWI_LUGER, EWT_PISTOL, &enemy);
	CHECK(Frame(shooter));
	shooter.brain.m_dwFlags |= ABF_HOLD_FIRE;
	CHECK(!Frame(shooter));
	CHECK((shooter.brain.m_dwFlags & ABF_AIM_VALID));
	shooter.brain.m_dwFlags &= ~ABF_HOLD_FIRE;
	shooter.brain.m_dwEnabledTypes &= ~(1u << EAT_PISTOL);
	Frame(shooter);
	CHECK(!Frame(shooter));
	CHECK(shooter.brain.m_nAttackType == EAT_UNDEFINED);
	CHECK(!shooter.brain.IsWeaponEnabled(EWI_LUGER));
	shooter.brain.m_dwEnabledTypes = u32(-1);

	// The attack on a point ends with its shot.
	shooter.enemy = nullptr;
	CHECK(!Frame(shooter));
	shooter.brain.SetTargetPoint({0, 0, 5000}, EntityUid::None);
	CHECK(Frame(shooter));
	CHECK(shooter.brain.m_vAimPoint.z == 5000);
	CHECK(!Frame(shooter));
}

TEST_CASE_FIXTURE(FightGame, "A clip is filled up when there is time for it") {
	static constexpr struct {
		const char* when;
		bool remembers, sees, holds;
		u32 flags;
		f32 keeps, reloads; // fillings
	} CASES[] = {
		{"without an enemy in mind", false, false, false, 0, 0.95f, 0.9f},
		{"while he hides", true, false, false, 0, 0.25f, 0.2f},
		{"while he can be shot", true, true, true, 0, 0.15f, 0.1f},
		{"early", true, true, true, ABF_RELOAD_EARLY, 0.55f, 0.5f},
	};
	for (const auto& row : CASES) {
		CAPTURE(std::string(row.when));
		Shooter shooter(EWI_LUGER, EWT_PISTOL, &enemy);
		Frame(shooter);
		shooter.remembersEnemy = row.remembers;
		shooter.seesEnemy = row.sees;
		shooter.brain.m_dwFlags |= row.holds ? u32(ABF_HOLD_FIRE) : 0;
		shooter.reloads = 0;
		shooter.filling = row.keeps;
		shooter.brain.m_dwFlags |= row.flags;
		Frame(shooter);
		CHECK(shooter.reloads == 0);
		shooter.filling = row.reloads;
		shooter.brain.m_dwFlags |= row.flags | ABF_NO_RELOAD;
		Frame(shooter);
		CHECK(shooter.reloads == 0);
		shooter.brain.m_dwFlags |= row.flags;
		Frame(shooter);
		CHECK(shooter.reloads == 1);
	}
}

TEST_CASE_FIXTURE(FightGame, "One grenade of a party is enough for a while") {
	struct Torso : CEntity {
		void NextTargetPoint(i32* iterator) override { *iterator = *iterator == -1 ? 2 : -1; }
	};
	Torso enemy;
	enemy.origin = {15000, 0, 0};
	Shooter shooter(EWI_GRENADE_M39, EWT_GRENADE, &enemy);
	shooter.gun.gravity = 20000;
	shooter.gun.speed = 22000;
	REQUIRE(Frame(shooter));
	const f32 locked = g_afPartyGrenadeTime[EAP_NAZI] - g_fAITime;
	CHECK(locked >= 4);
	CHECK(locked <= 10);
	CHECK(g_afPartyGrenadeTime[EAP_REBEL] == 0);
	ReadAttackBrainConfig();
	CHECK(g_afPartyGrenadeTime[EAP_NAZI] == 0);

	// A grenade thrown like this comes down at the target.
	const QVec3 start = shooter.GetAttackOrigin(), speed = shooter.brain.m_vAimPoint - start;
	const f32 time = (enemy.origin.x - start.x) / speed.x;
	CHECK(start.y + speed.y * time - shooter.gun.gravity * time * time / 2 == doctest::Approx(enemy.origin.y).epsilon(0.01));
	CHECK(VectorLength(speed) == doctest::Approx(shooter.gun.speed).epsilon(0.01));
}

TEST_CASE_FIXTURE(FightGame, "Blows alternate") {
	struct Fighter : Shooter {
		using Shooter::Shooter;
		bool HasMeleeAnimations(i32 weapon, i32 variant) override { return variant < 2; }
	};
	Fighter fighter(EWI_MELEE, EWT_MELEE, &enemy);
	fighter.brain.AddWeaponAttacks(EWI_MELEE, &fighter.gun);
	CHECK(fighter.brain.IsTypeReady(EAT_MELEE));
	CHECK(fighter.brain.IsTypeReady(EAT_POWERMELEE));
	CHECK(fighter.brain.m_aAttackTypes[EAT_POWERMELEE].GetAttackMode() == 2);
	i32 changes = 0, last = EAT_UNDEFINED;
	for (i32 i = 0; i < 10; i++) {
		Frame(fighter);
		fighter.brain.m_aAttackTypes[fighter.brain.m_nAttackType].m_nShotsSinceSelect++;
		changes += std::exchange(last, fighter.brain.m_nAttackType) != fighter.brain.m_nAttackType;
	}
	CHECK(changes == 10);
}

TEST_CASE_FIXTURE(FightGame, "A saved brain is the same, and a damaged one fails") {
	Shooter shooter(EWI_MP40, EWT_MGUN, &enemy);
	Frame(shooter);
	const auto archive = [](CAttackBrain& brain, bool saving) {
		CMedia media(true);
		REQUIRE((saving ? media.OpenForWrite("brain", "sav") : media.OpenForRead("brain", "sav")));
		brain.Archive(media);
		media.Close();
		return !media.failed;
	};
	REQUIRE(archive(shooter.brain, true));
	Shooter other(EWI_LUGER, EWT_PISTOL, nullptr);
	CHECK(archive(other.brain, false));
	CHECK(other.brain.m_nAttackType == EAT_SUBMACHINE);
	CHECK(other.brain.m_aAttackTypes[EAT_SUBMACHINE].m_nShots == 1);
	CHECK(other.brain.m_fNextShotTime == shooter.brain.m_fNextShotTime);
	shooter.brain.m_nAttackType = 77;
	archive(shooter.brain, true);
	CHECK(!archive(other.brain, false));
}
