#include <doctest/doctest.h>

#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "tests/creatures/creature_game.h"

TEST_CASE_FIXTURE(CreatureGame, "armour takes two thirds of a hit while it lasts; limbs have none") {
	static constexpr struct {
		f32 armor;
		i32 mod;
		f32 armorLeft, healthLeft;
	} CASES[] = {
		{10, MOD_WALTER, 0, 80},
		{100, MOD_WALTER, 80, 90},
		{100, i32(MOD_WALTER) | MODF_LEGSSHOT, 100, 85}, // and half the damage
		{100, i32(MOD_WALTER) | MODF_HANDSHOT, 100, 70},
		{100, i32(MOD_WALTER) | MODF_NODISMEMBER, 80, 90},
		{0, MOD_MOLOTOV, 0, 70},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.mod);
		actor->m_fHealth = 100;
		actor->m_fArmor = row.armor;
		Hit(actor, 30, row.mod);
		CHECK(actor->m_fArmor == row.armorLeft);
		CHECK(actor->m_fHealth == row.healthLeft);
	}
	// Ten times as much in the head, after the armour.
	actor->m_fHealth = 1000;
	actor->m_fArmor = 4;
	Hit(actor, 30, i32(MOD_WALTER) | MODF_HEADSHOT);
	CHECK(actor->m_fHealth == 1000 - 260);
}

TEST_CASE_FIXTURE(CreatureGame, "what protects a creature, and which damage nothing protects against") {
	const auto survives = [this](f32 damage, i32 mod) {
		actor->m_fHealth = 100;
		actor->m_dwState &= ~ESB_DYING;
		Hit(actor, damage, mod);
		return !actor->IsDying();
	};
	CHECK_FALSE(survives(100, MOD_MP40));
	CHECK(survives(NAN, MOD_MP40));
	CHECK(actor->m_fHealth == 100);
	actor->m_dwMonsterFlags = MNF_UNDEAD;
	CHECK(survives(5000, MOD_MP40));
	CHECK(actor->m_fHealth == 100);
	CHECK_FALSE(survives(-1, MOD_NONE));
	CHECK_FALSE(survives(1, MOD_CRUSH));
	actor->m_dwMonsterFlags = 0;
	actor->m_dwState |= ESB_INVULNERABLE;
	CHECK(survives(5000, MOD_MP40));
	CHECK_FALSE(survives(1, MOD_FORCED_DEATH));
	CPlayer* player = AddCreature<CPlayer>(ET_PLAYER);
	player->m_dwState |= ESB_INVULNERABLE;
	Hit(player, 5000, MOD_MP40);
	CHECK(player->m_fHealth == 100);
	Hit(player, 5000, MOD_HAZARDOUS_ENVIRONMENT);
	CHECK(player->IsDying());

	// A burning creature dies of the first stab.
	actor->m_dwState = 0;
	CHECK(survives(1, MOD_KNIFE));
	actor->m_nBurnEndTime = GetGameTime() + 500;
	CHECK_FALSE(survives(1, MOD_KNIFE));
	actor->m_dwMonsterFlags = MNF_UNDEAD;
	CHECK(survives(1, MOD_KNIFE));
}

TEST_CASE_FIXTURE(CreatureGame, "a creature dies once, and scripts hear of it first") {
	Run("log = '' function OnDeadCommon(who, by, mod) log = log .. who .. ' ' .. by .. ' ' .. mod .. ';' "
	    "alive = EntityPtr(who, 'CMonster'):IsKilled() end");
	CPlayer* killer = AddCreature<CPlayer>(ET_PLAYER);
	actor->m_Link = killer->GetRef();
	actor->SetTimedEffect(PUT_SPEED_BOOST, true);
	// It has no health left but isn't marked as dead yet, so it is only pushed.
	actor->m_fHealth = 0;
	Hit(actor, 300, MOD_MP40, killer->dwNumber, {1000, 0, 0});
	CHECK_FALSE((actor->m_dwState & ESB_DYING));
	CHECK(actor->m_vVelocity.x == 100);
	actor->m_vVelocity = {};
	actor->m_fHealth = 100;
	Hit(actor, 300, MOD_MP40, killer->dwNumber);
	CHECK(Ask("log") == std::to_string(actor->dwNumber) + " " + std::to_string(killer->dwNumber) + " " + std::to_string(MOD_MP40) + ";");
	CHECK(Ask("alive") == "false");
	CHECK((actor->m_dwState & ESB_DYING));
	CHECK(actor->m_fHealth == -1);
	CHECK(actor->m_Link.IsEmpty());
	CHECK_FALSE((actor->dwFlags & EF_SPEED_BOOST));
	// The dead feel nothing, not even a push.
	Hit(actor, 300, MOD_MP40, NO_ENTITY, {1000, 0, 0});
	CHECK(actor->m_vVelocity == QVec3{});
	CHECK(Ask("#log") == std::to_string(Ask("log").size()));
	actor->Revive();
	CHECK_FALSE((actor->m_dwState & ESB_DYING));
}

TEST_CASE_FIXTURE(CreatureGame, "an actor shot from the front is shocked before it dies") {
	struct Shocked : CActor {
		i32 GetHitZoneMask(i32 zone) override { return zone; }
	};
	const auto hit = [&](CActor& target, i32 zone, f32 fromX) {
		target.m_fHealth = 50;
		target.m_nAIIndex = 0; // awake
		const QVec3 point{0, 900, 0};
		Send(&target, ET_InflictDamage,
		     {Whole(NO_ENTITY), Whole(NO_ENTITY), Number(60), Whole(MOD_MP40), Vector({}), Vector(point + QVec3{fromX, 0, 0}),
		      Vector(point), Whole(zone)});
	};
	Shocked front, back, unharmed;
	hit(front, 1, 1000);
	CHECK(front.m_fHealth == 100);
	CHECK(front.GetDeathShockState() == 1);
	hit(front, 1, 1000); // until its time has come
	CHECK(front.m_fHealth == 50);
	hit(back, 1, -1000);
	CHECK(back.IsDying());
	hit(unharmed, 0, 1000);
	CHECK(unharmed.IsDying());
}

TEST_CASE_FIXTURE(CreatureGame, "fire burns on when a creature has had enough of it") {
	actor->m_fFlameDamageLimit = 25;
	Hit(actor, 20, MOD_FLAMETHROWER);
	CHECK(actor->m_nBurnEndTime == TMoment());
	Hit(actor, 20, MOD_FLAMETHROWER);
	CHECK(actor->m_nBurnEndTime == GetGameTime() + 1000);
	// The damage by fire on the ground is limited for each frame.
	actor->m_fFrameFlameDamage = game_cfg_fire_physic_flame_max_damage.Float() * g_pSysTimer->df;
	const f32 health = actor->m_fHealth;
	Hit(actor, 5, MOD_PASSIVE_FLAME);
	CHECK(actor->m_fHealth == health);
	actor->m_dwState |= ESB_NO_FLAME_DAMAGE;
	actor->m_fFrameFlameDamage = -1;
	Hit(actor, 5, MOD_ACTIVE_FLAME);
	CHECK(actor->m_fHealth == health);
}

TEST_CASE_FIXTURE(CreatureGame, "a push moves the creature, less when it ducks or is hit in a limb") {
	static constexpr struct {
		i32 flags;
		u32 monsterFlags;
		f32 speed;
	} CASES[] = {{0, 0, 100}, {MODF_LEGSSHOT, 0, 25}, {MODF_HEADSHOT, 0, 0}, {MODF_NOKNOCKBACK, 0, 0}, {0, MNF_DUCKED, 25}};
	for (const auto& row : CASES) {
		CAPTURE(row.flags);
		actor->m_vVelocity = {};
		actor->m_dwMonsterFlags = row.monsterFlags;
		actor->m_fHealth = 1000;
		Hit(actor, 1, MOD_MP40 | row.flags, NO_ENTITY, {1000, 0, 0});
		CHECK(actor->m_vVelocity.x == row.speed);
	}
	Hit(actor, 1, MOD_MP40, NO_ENTITY, {NAN, 0, 0});
	CHECK(actor->m_vVelocity.x == 25); // as before
}

TEST_CASE_FIXTURE(CreatureGame, "scripts make a creature weaker or stronger for a while") {
	g_fAITime = 10;
	Send(actor, ET_SetDamageFactor, {Number(1), Number(-1)});
	CHECK(actor->GetDamageFactorVal() == 1);
	g_fAITime = 10.5f;
	CHECK(actor->GetDamageFactorVal() == 0.5f);
	g_fAITime = 11.1f; // it never heals
	CHECK(actor->GetDamageFactorVal() == 0.5f);
	Send(actor, ET_SetDamageFactor, {Number(3), Number(0), Number(2)});
	Hit(actor, 10, MOD_MP40);
	CHECK(actor->m_fHealth == 70);
	Hit(actor, 10, i32(MOD_MP40) | MODF_HANDSHOT); // the zone's factor replaces it
	CHECK(actor->m_fHealth == 60);
	g_fAITime = 13.2f;
	Hit(actor, 10, MOD_MP40);
	CHECK(actor->m_fHealth == 50);
	Send(actor, ET_ScriptedDamage, {Whole(actor->dwNumber), Number(10), "legsshot nonsense", Number(100)});
	CHECK(actor->m_fHealth == 45);
	g_fAITime = 0;
}

TEST_CASE_FIXTURE(CreatureGame, "factors follow the means of death, the height of the hit and the parties") {
	actor->m_dwMonsterFlags = MNF_LYING | MNF_HALF_FLAME_DAMAGE;
	CHECK(actor->GetDamageFactor(MOD_FLAMETHROWER) == 0.3f);
	CHECK(actor->GetDamageFactor(i32(MOD_ROCKET) | MODF_NOKNOCKBACK) == 0.3f);
	CHECK(actor->GetDamageFactor(MOD_GRENADE_STUN) == 1);

	CAIManager manager;
	CAIManager* const before = std::exchange(g_pAIManager, &manager);
	actor->m_nParty = EAP_NAZI;
	manager.m_Difficulty[EAP_NAZI].fDamageTaken[MOD_MP40] = 2;
	manager.m_Difficulty[EAP_PLAYER].fDamageDealt[MOD_MP40] = 3;
	manager.m_Difficulty[EAP_NAZI].fDamageTaken[MOD_FALL] = 5;
	CPlayer* player = AddCreature<CPlayer>(ET_PLAYER);
	CHECK(actor->GetModDamage(i32(MOD_MP40) | MODF_LEGSSHOT, player) == 6);
	CHECK(actor->GetModDamage(MOD_FALL, player) == 1);
	CHECK(player->GetModDamage(MOD_FLAMETHROWER, nullptr) == 3);
	g_pAIManager = before;

	const auto flagsAt = [&](f32 height) { return actor->CMonster::GetHitZoneModFlags(actor->origin + QVec3{0, height, 0}, 0); };
	actor->m_dwMonsterFlags = 0;
	CHECK(flagsAt(269) == MODF_LEGSSHOT);
	CHECK(flagsAt(271) == 0);
	CHECK(flagsAt(1441) == MODF_HEADSHOT);
	actor->m_dwMonsterFlags = MNF_IGNORES_HEAD_SHOTS;
	CHECK(flagsAt(1441) == 0);
}
