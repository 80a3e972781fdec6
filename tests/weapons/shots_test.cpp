#include <doctest/doctest.h>

#include <filesystem>

#include "engine/client_effects.h"
#include "engine/math/vector.h"
#include "engine/stream/media.h"
#include "game/core/means_of_death.h"
#include "game/core/random.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/monster.h"
#include "game/scripting/lua/lua_script.h"
#include "game/weapons/projectiles/projectile.h"
#include "game/weapons/scripted_weapon.h"
#include "game/weapons/shots/hit_events.h"
#include "game/weapons/shots/launch.h"
#include "game/weapons/shots/lead_shots.h"
#include "game/weapons/shots/radius_damage.h"
#include "game/weapons/weapon.h"
#include "tests/entities/probe_entity.h"

namespace {

// Shoots from where it stands.
struct CShooter : CProbe {
	CShooter() : CProbe(ET_CUSTOM) {}
	void GetAttackStartPosition(QVec3& out) override { out = origin; }
	void GetAimDirection(QVec3& out) override { out = aim; }
	i32 Update() override {
		if (shotsLeft > 0) {
			shotsLeft--;
			TLeadShot shot;
			shot.Init(this, origin, aim, values);
			CWeapon::AddLeadShot(shot);
		}
		return CProbe::Update();
	}

	QVec3 aim{1, 0, 0};
	TShotValues values{.damage = 25, .force = 250, .hitEffect = EFX_BULLET_HIT, .range = 100000, .meansOfDeath = MOD_MP40};
	i32 shotsLeft = 0;
};

// One wide room.
struct ShotGame {
	TestFolder folder;
	EntityGame game;
	CEntityManager& em = game.em;

	explicit ShotGame(const std::string& solids = "") {
		folder.Write("test.map", "room hall\nvolume -50000 -50000 -50000  50000 50000 50000\n" + solids);
		REQUIRE(game.host.world->Load("test.map") == "");
	}
	~ShotGame() {
		FlushEntities();
		game.host.world->Clear();
	}

	template <class Entity>
	Entity* Place(Entity* entity, const QVec3& at) {
		const i32 index = em.m_Entities.Take();
		em.m_Entities[index] = entity;
		entity->dwNumber = entity->dwSelfNumber = index;
		entity->m_nUID = EntityUid(1000 + index);
		entity->SetOrigin(at);
		entity->room = 0;
		em.LinkToRooms(entity);
		return entity;
	}
	CProbe* Add(u32 type, const QVec3& at) { return Place(new CProbe(type), at); }
	void Run() {
		game.Advance(100);
		g_pSysTimer->Update(0);
		em.Think();
	}
	std::vector<SentEffect>& Effects() { return game.recorder.effects; }
};

bool IsNear(const QVec3& a, const QVec3& b) {
	return Distance(a, b) < 1;
}

} // namespace

TEST_CASE("a scripted weapon's bullet glances off metal, and hits it straight") {
	ShotGame game("box -50000 -500 -50000  50000 0 50000 surface 0\n");
	g_pLuaScript = MakeObject<CLuaScript>(TAG_LEVEL);
	g_pLuaScript->Init();
	REQUIRE(g_pLuaScript->DoBuffer("shots = '' function OnShoting_gun(who, mod, damage) shots = shots .. mod .. ' ' .. damage .. ';' end "
	                               "function Shots() return shots end",
	                               "test") == LS_DONE);
	CShooter* shooter = game.Place(new CShooter, {0, 600, 0});
	shooter->SetName("gun", false);
	shooter->m_dwScriptCallbacks |= SCB_SHOT;
	CWeaponScripted weapon(shooter, EWI_MP40);
	game.game.recorder.Clear();

	SeedRandom(4113);
	shooter->aim = {0.8f, -0.6f, 0};
	weapon.Update();
	const auto& sent = game.Effects();
	REQUIRE(sent.size() == 4);
	CHECK(sent[0].record.type == EFX_PISTOL_EJECTBRASS);
	CHECK(sent[0].record.originator == shooter->dwNumber);
	CHECK(sent[1].record.type == EFX_BULLET_RICOCHET);
	CHECK(sent[1].record.flags == 0x417);
	CHECK(IsNear(sent[1].record.origin, {800, 0, 0}));
	CHECK(sent[1].record.extra[1] == 1);
	CHECK(sent[2].record.type == EFX_BULLET_TRACER);
	CHECK(sent[2].record.originator == NO_ENTITY);
	CHECK(IsNear(sent[2].record.auxpos, {800, 0, 0}));
	CHECK(IsNear(sent[2].record.origin, {20600, 14850, 0}));
	CHECK(sent[3].record.type == EFX_BULLET_TRACER);
	CHECK(sent[3].record.originator == shooter->dwNumber);
	CHECK(IsNear(sent[3].record.auxpos, {0, 600, 0}));
	CHECK(IsNear(sent[3].record.origin, {800, 0, 0}));
	CLuaValue shots;
	REQUIRE(g_pLuaScript->Call("Shots", {}, &shots) == LuaCall::DONE);
	CHECK(std::string(shots.ToString()) == "25 100;25 100;");

	game.game.recorder.Clear();
	shooter->aim = {0.6f, -0.8f, 0};
	weapon.Update();
	REQUIRE(sent.size() == 3);
	CHECK(sent[1].record.type == EFX_BULLET_HIT);
	CHECK(sent[2].record.type == EFX_BULLET_TRACER);
	DeleteObject(g_pLuaScript);
}

TEST_CASE("queued shots are traced when everything has moved") {
	ShotGame game;
	CShooter* shooter = game.Place(new CShooter, {});
	CProbe* target = game.Add(ET_ACTOR, {3000, 0, 0});
	CProbe* runner = game.Add(ET_ACTOR, {2000, 0, 5000});
	const auto run = [&] {
		for (CEntity* entity : {static_cast<CEntity*>(shooter), static_cast<CEntity*>(target), static_cast<CEntity*>(runner)}) {
			game.em.WakeEntity(entity, 1000);
		}
		game.Run();
	};
	run();
	shooter->shotsLeft = 1;
	run();
	CHECK(g_pLeadShots->GetCount() == 0);
	CHECK(target->events.empty());
	CHECK(target->GetQueuedCount() == 1);
	run();
	REQUIRE(target->events.size() == 1);
	const std::string start = std::to_string(NO_ENTITY) + " " + std::to_string(shooter->dwNumber) + " 25.000000 25 ";
	CHECK(target->events[0].id == ET_InflictDamage);
	CHECK_MESSAGE(target->events[0].words.starts_with(start), target->events[0].words);

	runner->way = {0, 0, -5000};
	shooter->shotsLeft = 1;
	run();
	runner->way = {};
	run();
	CHECK(target->events.size() == 1);
	CHECK(runner->events.size() == 1);
}

TEST_CASE("a pane lets a shot through without making it stronger; a creature by chance") {
	struct CPane : CProbe {
		CPane() : CProbe(ET_BREAKABLE) {}
		bool IsGlass() override { return true; }
	};
	ShotGame game;
	CShooter* shooter = game.Place(new CShooter, {});
	CPane* panes[] = {game.Place(new CPane, {1000, 0, 0}), game.Place(new CPane, {2000, 0, 0})};
	CProbe* target = game.Add(ET_ACTOR, {3000, 0, 0});
	QVec3 hit;
	CHECK(CWeapon::TraceShot(shooter, {}, {2, 0, 0}, shooter->values, &hit));
	CHECK(hit.x == doctest::Approx(2990).epsilon(0.001));
	for (CProbe* struck : {static_cast<CProbe*>(panes[0]), static_cast<CProbe*>(panes[1]), target}) {
		CHECK(struck->GetQueuedCount() == 1);
		struck->ProcessQueue(true);
		CHECK(struck->events.at(0).words.find(" 25.000000 25 ") != std::string::npos);
	}
	CHECK_FALSE(CWeapon::TraceShot(shooter, {}, {-1, 0, 0}, shooter->values));
	CHECK_FALSE(CWeapon::TraceShot(nullptr, {}, {1, 0, 0}, shooter->values));
}

TEST_CASE("a blast hurts by distance and cover") {
	ShotGame game;
	CProbe* breakable = game.Add(ET_BREAKABLE, {3910, 0, 0});
	CProbe* scripted = game.Add(ET_SCRIPTEDACTOR, {0, 1000, 0});
	CProbe* monster = game.Add(ET_ACTOR, {0, 0, 2000});
	CProbe* far = game.Add(ET_ACTOR, {0, 0, -5010});
	CProbe* item = game.Add(ET_PHYSICITEM, {0, -1000, 0});
	CProbe* farItem = game.Add(ET_PHYSICITEM, {-3000, 0, 0});
	RadiusDamage({}, 4000, 200, 1000, MOD_ROCKET_SPLASH, NO_ENTITY, NO_ENTITY, NO_ENTITY, -1, -1, -1);

	const auto heard = [](CProbe* entity) {
		entity->ProcessQueue(true);
		std::string all;
		for (const CProbe::Seen& seen : entity->events) {
			const size_t third = seen.words.find(' ', seen.words.find(' ') + 1);
			const std::string number = seen.id == ET_InflictDamage ? seen.words.substr(third + 1, 5) : seen.words.substr(0, 10);
			all += std::to_string(seen.id) + ":" + number + ";";
		}
		return all;
	};
	CHECK(heard(breakable) == "156:100.0;");
	CHECK(heard(scripted) == "156:150.0;");
	CHECK(heard(monster) == "156:141.4;188:4095 500.0;");
	CHECK(heard(far) == "162:;");
	CHECK(heard(item) == "188:4095 750.0;156:150.0;");
	CHECK(item->events.at(0).words.ends_with(" 18"));
	CHECK(heard(farItem) == "");

	// Under a wall it only reaches the feet, which are slightly below the floor.
	ShotGame hall("box -9000 -1000 -9000  9000 0 9000\nbox 900 150 -9000  1000 4000 9000\n");
	monster = hall.Add(ET_ACTOR, {2000, -3, 0});
	monster->localBox = {{-300, 0, -300}, {300, 1800, 300}};
	hall.em.LinkToRooms(monster);
	RadiusDamage({0, 100, 0}, 4000, 200, 1000, MOD_ROCKET_SPLASH, NO_ENTITY, NO_ENTITY, NO_ENTITY, -1, -1, -1);
	CHECK(heard(monster) == "156:141.3;188:4095 499.3;");
}

TEST_CASE("a strike reaches creatures that lie on the ground") {
	ShotGame game;
	CShooter* fighter = game.Place(new CShooter, {});
	CProbe* lying = game.Add(ET_ACTOR, {800, -400, 0});
	TMeleeStrike strike{
		.direction = {1, 0, 0}, .damage = 40, .kickForce = 1500, .reach = 1000, .meansOfDeath = MOD_MELEE, .effect = EFX_MELEE_HIT};
	game.game.recorder.Clear();
	CWeapon::FireMeleeTrace(fighter, strike);
	CHECK(lying->GetQueuedCount() == 1);
	REQUIRE(game.Effects().size() == 1);
	CHECK(game.Effects()[0].record.type == EFX_MELEE_HIT);
	strike.reach = 300;
	CWeapon::FireMeleeTrace(fighter, strike);
	CHECK(lying->GetQueuedCount() == 1);
	CHECK(game.Effects().size() == 1);
}

TEST_CASE("a strong shooter's rocket does twice the harm, twice as far") {
	ShotGame game;
	CMonster* shooter = game.em.Create(ET_ACTOR)->GetMonster();
	shooter->room = 0;
	TRocketLaunch rocket{.kind = EPK_ROCKET,
	                     .position = {100, 200, 300},
	                     .direction = {0, 0, -1},
	                     .speed = 36000,
	                     .damage = 25,
	                     .splashDamage = 115,
	                     .splashRadius = 5000};
	const auto fire = [&] { return dynamic_cast<CProjectile*>(game.em.GetEntityAt(CWeapon::FireRocket(shooter, rocket))); };
	CProjectile* fired = fire();
	REQUIRE(fired);
	CHECK(fired->m_fSplashDamage == 115);
	CHECK(fired->m_Info.m_fRadius == 5000);
	CHECK(fired->m_vFlight.z == -36000);
	CHECK(fired->m_nGroundEntity == shooter->GetRef());
	CHECK(fired->m_tYaw.current == doctest::Approx(90));
	shooter->m_dwMonsterFlags |= MNF_DAMAGE_BOOST;
	shooter->m_fDamageMult = 3;
	fired = fire();
	REQUIRE(fired);
	CHECK(fired->m_fDamage == 150);
	CHECK(fired->m_fSplashDamage == 690);
	CHECK(fired->m_Info.m_fRadius == 10000);

	CWeapon::FireFlameChunk(shooter, {.position = {0, 500, 0}, .direction = {1, 0, 0}, .speed = 20000, .damage = 5});
	const auto* chunk = dynamic_cast<CProjectile*>(game.em.GetEntityAt(fired->dwNumber + 1));
	REQUIRE(chunk);
	CHECK(chunk->m_Info.m_nKind == EPK_FLAME_CHUNK);
	CHECK(chunk->origin.x == 1000);
	CHECK(chunk->m_fDamage == 30);
}

TEST_CASE("waiting shots are saved with their places") {
	ShotGame game;
	CShooter* shooter = game.Place(new CShooter, {});
	std::filesystem::create_directories("saves");
	const auto archive = [](bool saving) {
		CMedia media(false);
		REQUIRE((saving ? media.OpenForWrite("shots", "sav") : media.OpenForRead("shots", "sav")));
		CWeapon::GlobalArchive(media);
		media.Close();
		return !media.failed;
	};
	TLeadShot shot;
	shot.Init(shooter, {1, 2, 3}, {0, 1, 0}, shooter->values);
	for (i32 slot : {5, 2}) {
		REQUIRE(g_pLeadShots->TakeAt(slot));
		shot.m_nShotId = slot;
		(*g_pLeadShots)[slot] = shot;
	}
	REQUIRE(archive(true));
	CWeapon::ClearFireLead();
	// An impact that was heard a moment ago is heard again when the game from before it is loaded.
	CEntity* gunner = game.em.Create(ET_ACTOR);
	CHECK(ReportShotImpact(gunner, {}, 0));
	CHECK(!ReportShotImpact(gunner, {}, 0));
	REQUIRE(archive(false));
	CHECK(ReportShotImpact(gunner, {}, 0));
	CHECK(g_pLeadShots->GetFirst() == 2);
	CHECK(g_pLeadShots->GetNext(2) == 5);
	CHECK(CWeapon::FindLeadShot(5)->m_vOrigin.z == 3);
	CHECK(CWeapon::FindLeadShot(5)->m_Values.damage == 25);
	CWeapon::AddLeadShot(shot);
	CHECK(CWeapon::FindLeadShot(4));

	CWeapon::ClearFireLead();
	for (i32 i = 0; i < 1100; i++) {
		CWeapon::AddLeadShot(shot);
	}
	CHECK(g_pLeadShots->GetCount() == 1023);
	CWeapon::ClearFireLead();
}
