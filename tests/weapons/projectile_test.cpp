#include <doctest/doctest.h>

#include <bit>

#include "engine/client_effects.h"
#include "engine/math/vector.h"
#include "engine/model.h"
#include "engine/stream/media.h"
#include "game/ai/ai_manager.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/means_of_death.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/monster.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/shots/launch.h"
#include "game/weapons/weapon.h"
#include "tests/entities/level_game.h"

namespace {

// Keeps the events that it gets, and never moves.
struct CWitness : CEntity {
	explicit CWitness(u32 type) { m_dwType = type; }
	bool ProcessEvent(CEvent* event, bool keep) override {
		heard.push_back(event->Clone());
		return CEntity::ProcessEvent(event, keep);
	}
	bool IsGlass() override { return isGlass; }
	std::vector<const CEvent*> Heard(i32 id) const {
		std::vector<const CEvent*> found;
		for (const EventPtr& event : heard) {
			if (event->id == id) {
				found.push_back(event.get());
			}
		}
		return found;
	}
	std::vector<EventPtr> heard;
	bool isGlass = false;
};

struct FlightGame : LevelGame {
	explicit FlightGame(const std::string& lines = "") {
		Write("scripts/effects.mesf", "effects { single { name \"rocket_explosion\" type \"grenade_explosion\" } }");
		Start(lines);
		gm->pConsole->SetVariableString("sv_level_gravity", "10000");
	}
	CWitness* Add(u32 type, const QVec3& at) {
		auto* entity = new CWitness(type);
		const i32 index = em.m_Entities.Take();
		em.m_Entities[index] = entity;
		entity->dwNumber = entity->dwSelfNumber = index;
		entity->m_nUID = EntityUid(100000 + index);
		entity->SetLocalBox({{-300, -300, -300}, {300, 300, 300}});
		entity->SetOrigin(at);
		entity->room = 0;
		em.LinkToRooms(entity);
		return entity;
	}
	CProjectile* Fire(i32 kind, const QVec3& at, const QVec3& velocity, CEntity* owner = nullptr) {
		auto* shot = static_cast<CProjectile*>(em.Create(ET_PROJECTILE));
		REQUIRE(shot);
		shot->m_Info.m_nKind = kind;
		shot->SetOrigin(at);
		shot->m_vFlight = velocity;
		shot->m_fMaxRange = 100000;
		shot->m_nGroundEntity = TEntityRef(owner);
		shot->room = 0;
		em.LinkToRooms(shot);
		shot->m_Info.UpdateOwner(shot);
		em.WakeEntity(shot, 1000);
		return shot;
	}
	void Frames(i32 count, i32 milliseconds = 50) {
		for (i32 i = 0; i < count; i++) {
			Advance(milliseconds);
			g_pSysTimer->Update(0);
			em.Think();
		}
	}
	// It may have been freed since, so the table is asked first.
	static bool IsGone(const CEntity* entity) {
		for (i32 i = g_pEM->GetFirstEntity(); i != -1; i = g_pEM->GetNextEntity(i)) {
			if (g_pEM->GetEntityAt(i) == entity) {
				return entity->m_dwState & ESB_DELETED;
			}
		}
		return true;
	}
	i32 CountEffects(i32 type) const {
		i32 count = 0;
		for (const SentEffect& effect : recorder.effects) {
			count += effect.record.type == type;
		}
		return count;
	}
};

} // namespace

TEST_CASE("a rocket flies, strikes and explodes once") {
	FlightGame game;
	CWitness* owner = game.Add(ET_CUSTOM, {0, 5000, -5000});
	CWitness* victim = game.Add(ET_ACTOR, {5000, 5000, 0});
	CWitness* neighbour = game.Add(ET_ACTOR, {5000, 5000, 1500});
	const TRocketLaunch launch{.kind = EPK_ROCKET,
	                           .position = {0, 5000, 0},
	                           .direction = {1, 0, 0},
	                           .speed = 10000,
	                           .damage = 70,
	                           .splashDamage = 50,
	                           .splashRadius = 3000,
	                           .kick = 100,
	                           .secondKick = 100,
	                           .maxDistance = 100000,
	                           .meansOfDeath = MOD_ROCKET,
	                           .splashMeansOfDeath = MOD_ROCKET_SPLASH};
	const i32 index = CWeapon::FireRocket(owner, launch);
	auto* rocket = static_cast<CProjectile*>(game.em.GetEntityAt(index));
	REQUIRE(rocket);
	REQUIRE(rocket->m_nExplosionEffect != -1);
	game.Frames(1);
	CHECK(rocket->origin.x == doctest::Approx(500));
	game.Frames(3);
	CHECK(rocket->origin.x == doctest::Approx(2000));
	game.Frames(7);
	CHECK(FlightGame::IsGone(rocket));
	game.Frames(2); // the victim's events come with its own update
	const auto damages = victim->Heard(ET_InflictDamage);
	REQUIRE(damages.size() == 1);
	CHECK(damages[0]->args.GetInt(0) == index);
	CHECK(damages[0]->args.GetInt(1) == owner->dwNumber);
	CHECK(damages[0]->args.GetFloat(2) == 70);
	CHECK(damages[0]->args.GetInt(3) == 34);
	CHECK(victim->Heard(ET_PushPhysics).size() == 1);
	CHECK(neighbour->Heard(ET_InflictDamage).size() == 1);
	CHECK(game.CountEffects(EFX_EXPLODE_GRENADE) == 1);

	// No more than 32, until one of them has gone.
	std::vector<i32> fired;
	for (i32 i = 0; i < 31; i++) {
		fired.push_back(CWeapon::FireRocket(owner, launch));
	}
	CHECK(fired.back() != NO_ENTITY);
	CHECK(CWeapon::FireRocket(owner, launch) == NO_ENTITY);
	game.Frames(25);
	CHECK(CWeapon::FireRocket(owner, launch) != NO_ENTITY);

	// Flames leave room for rockets.
	game.Frames(50);
	for (i32 i = 0; i < 32; i++) {
		CWeapon::FireFlameChunk(owner, {.position = {0, 5000, 0}, .direction = {1, 0, 0}, .speed = 10000});
	}
	CHECK(CWeapon::FireRocket(owner, launch) != NO_ENTITY);
}

TEST_CASE("rockets break glass, can be shot down, and spare their owner") {
	FlightGame game;
	CWitness* owner = game.Add(ET_CUSTOM, {1000, 5000, 0});
	CWitness* pane = game.Add(ET_BREAKABLE, {3000, 5000, 0});
	pane->isGlass = true;
	CProjectile* rocket = game.Fire(EPK_ROCKET, {0, 5000, 0}, {20000, 0, 0}, owner);
	game.Frames(5);
	CHECK(rocket->origin.x == doctest::Approx(5000));
	CHECK(!pane->Heard(ET_CrashGlass).empty());
	CHECK(!FlightGame::IsGone(rocket));

	const auto shoot = [&](i32 attacker, i32 meansOfDeath) {
		EventPtr shot = NewEvent(ET_InflictDamage);
		shot->args.AddInt(NO_ENTITY);
		shot->args.AddInt(attacker);
		shot->args.AddFloat(100);
		shot->args.AddInt(meansOfDeath);
		rocket->Send(std::move(shot));
	};
	shoot(owner->dwNumber, MOD_MP40);
	CHECK(rocket->m_fHealth == 30);
	shoot(NO_ENTITY, MOD_MP40);
	game.Frames(1);
	CHECK(FlightGame::IsGone(rocket));

	// One that misses everything is lost beside the level. From above it can come back.
	g_pAIManager->m_WorldBounds = {{-10000, 0, -10000}, {10000, 10000, 10000}};
	CProjectile* high = game.Fire(EPK_ROCKET, {0, 9000, 0}, {0, 20000, 0});
	CProjectile* wide = game.Fire(EPK_ROCKET, {0, 9000, 0}, {-20000, 0, 0});
	game.Frames(15);
	CHECK(!FlightGame::IsGone(high));
	CHECK(FlightGame::IsGone(wide));

	// Nothing but the heaviest gun hurts a torpedo.
	rocket = game.Fire(EPK_TORPEDO, {0, 9000, 0}, {});
	shoot(NO_ENTITY, MOD_ROCKET);
	CHECK(rocket->m_fHealth == 30);
	shoot(NO_ENTITY, MOD_BIGGUN | i32(MODF_HEADSHOT));
	CHECK(rocket->m_fHealth == -70);
}

TEST_CASE("kinds of projectiles that no weapon fires still end correctly") {
	FlightGame game("box 10000 0 -50000  11000 20000 50000\n");
	// The wall is 10 metres ahead; half a second would lead 20 metres.
	struct {
		i32 kind;
		bool endsAtWall;
		bool endsInAir; // at a range of 5 metres
	} const CASES[] = {{EPK_ROCKET, true, true},    {EPK_STRAIGHT, true, true}, {EPK_CONTACT, true, true}, {EPK_GUIDED, true, true},
	                   {EPK_RICOCHET, false, true}, {EPK_SHELL1, true, true},   {EPK_INERT, false, false}, {EPK_HOMING, false, false}};
	for (const auto& [kind, endsAtWall, endsInAir] : CASES) {
		for (bool isNear : {false, true}) {
			CAPTURE(kind);
			CAPTURE(isNear);
			CProjectile* shot = game.Fire(kind, {0, 10000, 0}, {40000, 0, 0});
			shot->m_fDamage = 100;
			shot->m_fTimer = 1e9;
			shot->m_fMaxRange = isNear ? 5000 : 100000;
			game.Frames(10);
			CHECK(FlightGame::IsGone(shot) == (isNear ? endsInAir : endsAtWall));
			if (kind == EPK_HOMING) {
				CHECK(shot->origin.x == doctest::Approx(20000));
			}
			shot->Delete();
			game.Frames(30);
		}
	}
	// A creature sets a grenade off; without one it bounces until its health has run out.
	for (bool isMet : {true, false}) {
		if (isMet) {
			game.Add(ET_ACTOR, {3000, 10000, 0});
		}
		CProjectile* grenade = game.Fire(EPK_GRENADE1, {0, 10000, isMet ? 0.0f : 20000.0f}, {20000, 0, 0});
		grenade->m_fBounceFactor = 0.5f;
		grenade->m_fHealth = 50;
		grenade->m_dwKindParam = std::bit_cast<u32>(25.0f);
		CHECK(grenade->m_Info.GetParam(0) == doctest::Approx(2));
		game.Frames(20);
		CHECK(FlightGame::IsGone(grenade) == isMet);
		game.Frames(21);
		CHECK(FlightGame::IsGone(grenade));
	}
	// A proximity projectile stops behind its target and waits for a second.
	CWitness* owner = game.Add(ET_CUSTOM, {0, 15000, 0});
	CProjectile* mine = game.Fire(EPK_PROXIMITY, {500, 15000, 0}, {10000, 0, 0}, owner);
	mine->m_nTarget = game.Add(ET_CUSTOM, {2000, 15000, 5000})->GetRef();
	game.Frames(12);
	const QVec3 place = mine->origin;
	CHECK(mine->m_Info.GetParam(0) <= 1);
	game.Frames(15);
	CHECK(mine->origin == place);
	CHECK(!FlightGame::IsGone(mine));
	game.Frames(10);
	CHECK(FlightGame::IsGone(mine));
}

TEST_CASE("a body lies on the floor for its time") {
	FlightGame game("box -50000 -1000 -50000  50000 0 50000\n");
	const auto make = [&](const char* words) {
		auto* body = static_cast<CProjectile*>(game.em.Create(ET_PROJECTILE));
		REQUIRE(body);
		CScript settings;
		settings.LoadMemory(words, i32(std::strlen(words)));
		body->ReadPropertiesFromScript(&settings, nullptr);
		body->SetOrigin({0, 300, 0});
		body->angles = {-30, 40, 0};
		body->room = 0;
		game.em.LinkToRooms(body);
		game.em.WakeEntity(body, 1000);
		return body;
	};
	gm->pConsole->SetVariableInt("game_corpsettl", 5);
	CProjectile* body = make("projectile_type body");
	CProjectile* statue = make("projectile_type body invulnerable lifetime -1");
	game.Frames(20);
	CHECK(body->m_fHealth == doctest::Approx(16));
	CHECK(body->origin.y < 20);
	CHECK(body->angles.elevation == doctest::Approx(0));
	game.Frames(78);
	CHECK(!FlightGame::IsGone(body));
	game.Frames(3);
	CHECK(FlightGame::IsGone(body));
	game.Frames(600, 1000);
	CHECK(!FlightGame::IsGone(statue));
	CHECK(statue->m_fHealth == 20);

	// The corpse of a soldier who returns to life elsewhere looks like him.
	game.Write("models/fallen.mif", "bone Bip01_Spine2 -  0 0 0\nanimation default\nanimation lie frames 2\n");
	CMonster* soldier = game.em.Create(ET_ACTOR)->GetMonster();
	TShortString model;
	model.Set("models/fallen.mif");
	soldier->RunInitServer(model);
	soldier->SetAnim("lie", 0);
	soldier->SetOrigin({3000, 10, 0});
	soldier->room = 0;
	soldier->SpawnCorpse();
	const CProjectile* corpse = nullptr;
	for (CEntity* entity : game.Present()) {
		if (entity->m_dwType == ET_PROJECTILE && entity->origin.x == 3000) {
			corpse = static_cast<CProjectile*>(entity);
		}
	}
	REQUIRE(corpse);
	CHECK(corpse->m_pModel == soldier->m_pModel);
	CHECK(corpse->channels[0].animation == soldier->channels[0].animation);
	game.Frames(90);
	CHECK(!FlightGame::IsGone(corpse));
	CHECK(corpse->origin.x == 3000);
	game.Frames(15);
	CHECK(FlightGame::IsGone(corpse));

	game.recorder.Clear();
	make("projectile_type arrow");
	CHECK(game.recorder.Has(LogKind::Warning, "Projectiles other than 'body' are not currently supported"));
}

TEST_CASE("a flame slows down, and burns nearby objects in its last moments") {
	FlightGame game;
	CWitness* owner = game.Add(ET_CUSTOM, {0, 5000, -5000});
	CWitness* near = game.Add(ET_ACTOR, {6000, 5000, 600});
	CWeapon::FireFlameChunk(owner, {.position = {-1000, 5000, 0}, .direction = {1, 0, 0}, .speed = 10000, .damage = 10});
	game.Frames(20);
	f32 damage = 0;
	for (const CEvent* burn : near->Heard(ET_InflictDamage)) {
		damage += burn->args.GetFloat(2);
	}
	CHECK(damage > 2);
	CHECK(damage < 9.5);
}

TEST_CASE("a torpedo rides its launcher, and leaves when it is told") {
	FlightGame game;
	game.Write("models/boat.mif", "bounds -100 0 -100  100 1000 100\nbone root -  0 0 0\ntag tube root  2000 0 0\n");
	CWitness* boat = game.Add(ET_SCRIPTEDACTOR, {0, 5000, 0}); // has no shape
	TShortString model;
	model.Set("models/boat.mif");
	boat->RunInitServer(model);
	CWitness* ship = game.Add(ET_CUSTOM, {12000, 5000, 0});
	ship->SetName("ship", false);
	CProjectile* torpedo = game.Fire(EPK_TORPEDO, {}, {}, boat);
	torpedo->m_dwKindParam = u32(boat->m_pModel->FindTag("tube"));
	torpedo->m_fTimer = 3;
	torpedo->SetCompasMark(1);
	boat->SetOrigin({0, 5000, 100});
	game.Frames(100);
	CHECK(Distance(torpedo->origin, {2000, 5000, 100}) < 1);

	EventPtr launch = NewEvent(ET_ForceMove);
	launch->args.AddString("ship");
	torpedo->Send(std::move(launch));
	CHECK(VectorLength(torpedo->m_vFlight) == doctest::Approx(30000));
	game.recorder.Clear();
	game.Frames(10);
	CHECK(FlightGame::IsGone(torpedo));
	game.Frames(1);
	CHECK(ship->Heard(ET_InflictDamage).size() == 1);
	CHECK(game.CountEffects(EFX_UPDATE_COMPAS_DATA) == 1);

	// Without its launcher it disappears too.
	torpedo = game.Fire(EPK_TORPEDO, {}, {}, boat);
	torpedo->m_dwKindParam = 0;
	torpedo->m_fTimer = 1;
	boat->Delete();
	game.Frames(60);
	CHECK(FlightGame::IsGone(torpedo));
}

TEST_CASE("a homing missile finds its target") {
	FlightGame game;
	CWitness* target = game.Add(ET_CUSTOM, {5000, 5000, 8000});
	CProjectile* missile = game.Fire(EPK_HOMING, {0, 5000, 0}, {6000, 0, 0});
	missile->m_nTarget = target->GetRef();
	game.Frames(200, 30);
	CHECK(FlightGame::IsGone(missile));
	CHECK(target->Heard(ET_InflictDamage).size() == 1);

	// Without a target it leaves the level.
	missile = game.Fire(EPK_HOMING, {0, 5000, 0}, {60000, 0, 0});
	missile->m_fTimer = 1e9;
	game.Frames(200);
	CHECK(FlightGame::IsGone(missile));
}
