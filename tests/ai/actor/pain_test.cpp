// The effects of hits on actors apart from the wound.
#include "engine/math/angles.h"
#include "game/core/ai_timer.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/creatures/damage_event.h"
#include "game/creatures/hit_zones.h"
#include "tests/ai/actor/idle_mind.h"

namespace {

struct PainGame : IdleMindGame {
	PainGame() : IdleMindGame("shellshockparameters 3 50 0 0.5 20 0 0") {
		attacker = static_cast<CMonster*>(g_pEM->Create(ET_ACTOR));
		attacker->m_nParty = EAP_REBEL;
		attacker->origin = actor->origin + QVec3{4000, 0, 0}; // too far away to be taken for an enemy at once
		actor->m_dwAnimAvailability |= AIAA_HASSHELLSHOCK | AIAA_HASDOWNUP;
		actor->m_fShellShockAllowedTime = -1;
		actor->m_fMaxHealth = actor->m_fHealth = 1000;
	}
	void Hit(f32 damage, i32 mod) {
		actor->m_nShellShockKind = 0;
		actor->m_fPainLevel = 0;
		actor->Send(NewDamage(attacker->dwNumber, attacker->dwNumber, damage, mod, {}, attacker->origin, actor->origin));
	}

	CMonster* attacker;
};

} // namespace

TEST_CASE("The heavier the pain, the heavier the shock, and blasts throw down") {
	PainGame game;
	CActor& actor = *game.actor;
	const struct {
		f32 damage;
		i32 mod, kind;
		bool isInPain;
	} CASES[] = {
		{10, MOD_MP40, 0, false},         // a scratch
		{30, MOD_MP40, 0, true},          // above the pain threshold
		{100, MOD_MP40, 2, true},         // above the shock's
		{10, MOD_GRENADE_M39, 3, false},  // dazed
		{100, MOD_GRENADE_M39, 1, false}, // thrown down
		{100, MOD_FLAMETHROWER, 0, false},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.damage);
		CAPTURE(row.mod);
		actor.m_nBurnEndTime = {};
		actor.m_dwActorState &= ~AISS_INPAIN;
		actor.m_fHealth = 1000;
		game.Hit(row.damage, row.mod);
		CHECK(actor.m_fHealth < 1000);
		CHECK(actor.m_nShellShockKind == row.kind);
		CHECK(bool(actor.m_dwActorState & AISS_INPAIN) == row.isInPain);
	}
	actor.m_nBurnEndTime = GetGameTime() + 1000; // a burning actor shows no other reaction
	game.Hit(100, MOD_GRENADE_M39);
	CHECK(actor.m_nShellShockKind == 0);
}

TEST_CASE("Friends can't hurt him by a blow, or not at all if the settings say so; an enemy's hit alarms him") {
	PainGame game;
	CActor& actor = *game.actor;
	game.host.console.SetVariableFloat("ai_disable", 0);
	game.Hit(10, MOD_MP40);
	CHECK(actor.m_nAlarmType == eatDamage);
	CHECK(bool(actor.m_dwActorState & AISS_DAMAGED));

	actor.ClearAlarm();
	game.attacker->m_nParty = actor.m_nParty;
	const f32 health = actor.m_fHealth;
	game.Hit(10, MOD_MELEE);
	CHECK(actor.m_fHealth == health);
	CHECK(actor.m_nAlarmType == eatNone);
	actor.m_dwActorSettings |= AIAP_NOFRIENDLYFIRE;
	game.Hit(10, MOD_MP40);
	CHECK(actor.m_fHealth == health);
	game.Hit(10, MOD_CRUSH);
	CHECK(actor.m_fHealth < health);
}

TEST_CASE("A heavy hit makes him go on wounded, and slower") {
	PainGame game;
	CActor& actor = *game.actor;
	actor.m_dwAnimAvailability |= AIAA_HASWOUNDED;
	const f32 turn = actor.m_LegsYaw.speed;
	game.Hit(300, MOD_MP40);
	CHECK(actor.m_nWishedMoveType != EMT_MOVE_WOUNDED);
	game.Hit(450, MOD_MP40);
	CHECK(actor.m_nWishedMoveType == EMT_MOVE_WOUNDED);
	CHECK(actor.m_LegsYaw.speed == turn / 2);

	// Whom a script puts on a rope, or gives a gait of its own, turns as before, and the next wound is no heavier.
	g_pEM->Create(ET_DUMMY)->SetName("rope", false);
	actor.m_dwAnimAvailability |= AIAA_HASROPE;
	for (const i32 isCustom : {0, 1}) {
		actor.Send(isCustom ? MakeEvent(ET_SetCustomMode, 1) : MakeEvent(ET_SetMoveMode, "rope", "rope"));
		CHECK(actor.m_LegsYaw.speed == turn);
		actor.Send(isCustom ? MakeEvent(ET_SetCustomMode, 0) : MakeEvent(ET_SetMoveMode, "normal"));
		game.Hit(50, MOD_MP40);
		CHECK(actor.m_nWishedMoveType == EMT_MOVE_WOUNDED);
		CHECK(actor.m_LegsYaw.speed == turn / 2);
	}
}

TEST_CASE("He flinches where he is hit, unless from behind, and a second hit there prolongs it") {
	PainGame game;
	CActor& actor = *game.actor;
	REQUIRE(actor.m_pHitZones);
	const auto hit = [&](i32 type, f32 ahead) {
		i32 zone = 0;
		while (zone < actor.m_pHitZones->m_nZones && actor.m_pHitZones->m_pZones[zone].nType != type) {
			zone++;
		}
		const QVec3 from = actor.origin + AngleForward({0, actor.m_LegsYaw.current, 0}) * ahead;
		EventPtr damage = NewDamage(game.attacker->dwNumber, game.attacker->dwNumber, 1, MOD_MP40, {}, from, actor.origin);
		damage->args.AddInt(zone);
		actor.Send(std::move(damage));
	};
	hit(HZT_HEAD, -4000);
	CHECK(actor.m_nPainWobbleAnim == -1);
	hit(HZT_HEAD, 4000);
	CHECK(actor.m_nPainWobbleAnim != -1);
	CHECK(actor.m_nPainWobbleAnimSet == HZT_HEAD);
	// Of the 0.4 seconds that it takes are 0.1 left, and then 0.3 again.
	const f32 start = g_pSysTimer->f;
	actor.m_fPainWobbleStart = start - 0.3f;
	hit(HZT_LEFT_LEG, 4000);
	CHECK(actor.m_fPainWobbleStart == start - 0.3f);
	hit(HZT_HEAD, 4000);
	CHECK(actor.m_fPainWobbleStart == doctest::Approx(start - 0.1f));
}
