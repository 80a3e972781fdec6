#include "engine/client_effects.h"
#include "game/creatures/player/player.h"
#include "game/effects/effects_manager.h"
#include "game/effects/sound_channels.h"
#include "game/physics/objects/physic_fetish.h"
#include "game/physics/objects/physic_grenade.h"
#include "game/physics/objects/physic_item.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_ids.h"
#include "tests/physics/world/crate.h"

namespace {

const char KIT[] = "bounds -50 -50 -50  50 50 50\ninitserver loadphysicfile kit\n";

struct PoolGame : CrateGame {
	// Without a player the entities' own time stands still, and debris is left alone.
	explicit PoolGame(bool withPlayer = true, const std::string& solids = "")
		: CrateGame("surfaces { { name \"own\" hiteffectname \"beton\" } } pairs { }\n"
	                "contact_types { { name \"loud\" mu 0.8 soft_erp 0.5 soft_cfm 0.0001 sound_name \"waves/knock\" } }\n",
	                solids,
	                {{"models/mifs/health/health_medikit_medium.mif", KIT},
	                 {"models/mifs/weapons/wpn_grenade_m39_full.mif", KIT},
	                 {"models/mifs/weapons/wpn_molotov_full.mif", KIT},
	                 {"models/mifs/weapons/wpn_mp40_full.mif", KIT},
	                 {"models/mifs/physic/shared/storm_piece1.mif", KIT},
	                 {"kit.cph", ShapesText(1, BoxText({}, {100, 100, 100}))},
	                 {"scripts/effects.mesf", R"(effects
		{
			explode { name "grenade_explode" effects { single { type "explode_grenade_he" } } damage { radius 3000 damage 100 } }
			explode { name "explode_molotov" effects { single { type "explode_fuel" } } }
		})"}}) {
		if (withPlayer) {
			host.ConnectClient(0, "Ann");
		}
		Frame(16);
		host.recorder.Clear();
	}

	template <class Object>
	Object* Take(i32 pool) {
		return static_cast<Object*>(GetPhysicPool()->GetInstance(pool));
	}
	CPhysicGrenade* Throw(i32 pool, const QVec3& at, const QVec3& velocity, CEntity& thrower) {
		CPhysicGrenade* grenade = Take<CPhysicGrenade>(pool);
		REQUIRE(grenade);
		grenade->Throw(at, velocity, &thrower);
		return grenade;
	}
	CEntity* AddEntity(u32 type, const QVec3& at = {}) {
		CEntity* entity = g_pEM->Create(type);
		entity->SetOrigin(at);
		entity->room = 0;
		g_pEM->LinkToRooms(entity);
		return entity;
	}
	static bool IsParked(CPhysic& object) {
		return object.IsRemoved() && object.room == -1 && (object.dwFlags & EF_HIDDEN) && !object.IsEnabled() && object.m_nWakeRecord == -1;
	}
	size_t Shown(i32 type) { return Effects(type).size(); }
};

} // namespace

TEST_CASE("a medikit falls, lies there, and its slot comes back when its time is over") {
	PoolGame game;
	CPhysicItem* medikit = game.Take<CPhysicItem>(POOL_MEDIKIT);
	REQUIRE(medikit);
	const i32 used = GetPhysicPool()->GetUsedCount(POOL_MEDIKIT);
	medikit->Place({2000, 1000, 0}, IDENTITY_MATRIX3.rows, 0);
	medikit->m_ItemInfo.SetValue(3);
	const TEntityRef thisOne = medikit->GetRef();
	CHECK(medikit->origin == QVec3{2000, 1000, 0});
	game.Run(3000);
	CHECK(medikit->origin.y == doctest::Approx(50).epsilon(0.05));
	CHECK_FALSE(medikit->IsEnabled());

	const TMoment start = GetGameTime();
	EventPtr event = NewEvent(ET_DeleteTimer);
	event->args.AddInt(5000);
	medikit->Post(std::move(event));
	while (!medikit->IsRemoved()) {
		REQUIRE(GetGameTime() - start < 5100);
		game.Frame(16);
	}
	CHECK(GetGameTime() - start > 5000);
	CHECK(PoolGame::IsParked(*medikit));
	CHECK_FALSE((medikit->m_dwState & ESB_ACTIVE)); // nor can it be taken any more
	CHECK(GetPhysicPool()->GetUsedCount(POOL_MEDIKIT) == used - 1);
	medikit->Destroy();
	CHECK(GetPhysicPool()->GetUsedCount(POOL_MEDIKIT) == used - 1);
	CHECK(game.Take<CPhysicItem>(POOL_MEDIKIT) == medikit);
	CHECK(medikit->m_ItemInfo.m_nValue == medikit->m_ItemInfo.m_nInitialValue);
	CHECK_FALSE(thisOne.Get()); // for those who knew it, this is another thing
}

TEST_CASE("a destroyed part is forgotten, and the parts on top of it fall") {
	PoolGame game;
	CPhysicItem* medikit = game.Take<CPhysicItem>(POOL_MEDIKIT);
	medikit->SetMaxHitPoints(30);
	medikit->Place({0, 50, 0}, IDENTITY_MATRIX3.rows, 0);
	CPhysic* crate = game.Add({0, 350, 0});
	game.Run(5000);
	REQUIRE_FALSE(crate->IsEnabled());
	const f32 height = crate->origin.y;
	medikit->m_fHealth = 0;
	medikit->m_dwBurnEnd = {1};
	medikit->OnPickedUp(crate);
	CHECK(PoolGame::IsParked(*medikit));
	game.Run(1000);
	CHECK(crate->origin.y < height - 50);

	REQUIRE(game.Take<CPhysicItem>(POOL_MEDIKIT) == medikit);
	medikit->Place({3000, 50, 0}, IDENTITY_MATRIX3.rows, 0);
	CHECK(medikit->m_fHealth == 30);
	CHECK(medikit->m_dwBurnEnd == NEVER);
	CHECK(medikit->IsEnabled());
	CHECK_FALSE(medikit->IsDying());
}

TEST_CASE("of many fallen weapons the one goes that lies farthest behind the player") {
	PoolGame game;
	game.host.console.SetVariableInt("game_physic_item_pool_size", 20); // four may lie about, and ten in any case
	REQUIRE(game.host.StartLevel("yard") == "");
	CEntity* player = g_pEM->GetLocalPlayer();
	REQUIRE(player);
	QVec3 forward;
	player->GetForward(forward);
	const auto drop = [&](f32 distance) {
		CPhysicItem* weapon = game.Take<CPhysicItem>(EWI_MP40);
		REQUIRE(weapon);
		weapon->Place(player->origin + forward * distance + QVec3{0, 100, 0}, IDENTITY_MATRIX3.rows, 0);
		return weapon;
	};
	CPhysicItem *behind = drop(-20000), *farBehind = drop(-30000), *near = drop(-2000), *ahead = drop(30000), *scripted = drop(-40000);
	scripted->SetName("prize", false);
	CHECK_FALSE(farBehind->IsRemoved());
	CHECK(drop(0) == farBehind);
	CHECK(drop(0) == behind);
	for (CPhysicItem* kept : {near, ahead, scripted}) {
		CHECK_FALSE(kept->IsRemoved());
	}
	while (GetPhysicPool()->GetUsedCount(EWI_MP40) <= 10) {
		CHECK_FALSE(ahead->IsRemoved());
		drop(0);
	}
	CHECK(drop(0) == ahead);
}

TEST_CASE("clients hear of each jump out of the pool") {
	PoolGame game;
	for (i32 life = 0; life < 2; life++) {
		CPhysicItem* medikit = game.Take<CPhysicItem>(POOL_MEDIKIT);
		medikit->Place({0, 1000, 0}, IDENTITY_MATRIX3.rows, 0);
		game.Frame(30);
		CHECK((medikit->dwFlags & EF_TELEPORTED));
		game.Frame(30);
		CHECK_FALSE((medikit->dwFlags & EF_TELEPORTED));
		medikit->Destroy();
	}
}

TEST_CASE("the box in which an item is found is larger than the one in which it is taken") {
	PoolGame game;
	CPhysicItem* medikit = game.Take<CPhysicItem>(POOL_MEDIKIT);
	medikit->Place({0, 50, 0}, IDENTITY_MATRIX3.rows, 0);
	medikit->m_LocalPickupBox = {{-10, -10, -10}, {10, 10, 10}};
	game.Frame(16);
	CHECK(medikit->m_WorldPickupBox.max.x == doctest::Approx(medikit->origin.x + 10));
	CHECK(medikit->GetWorldBox()->max.x == doctest::Approx(medikit->origin.x + 250).epsilon(0.01));
}

TEST_CASE("a grenade explodes once when its time is over") {
	PoolGame game;
	CEntity* thrower = game.AddEntity(ET_ACTOR);
	CPhysicGrenade* grenade = game.Throw(POOL_GRENADE_M39, {0, 1000, 0}, {3000, 0, 0}, *thrower);
	CHECK(grenade->GetProjectileInfo()->m_fRadius == 3000);
	// For a creature that isn't a player it starts ahead of him, and rotates across its way.
	CHECK(ToGame(physics::dBodyGetPosition(grenade->m_pBody)[0]) == doctest::Approx(1000));
	CHECK(physics::dBodyGetAngularVel(grenade->m_pBody)[2] == doctest::Approx(-10));
	const TMoment start = GetGameTime();
	grenade->m_dwFuseTime = start - 1;
	CHECK(grenade->GetProjectileInfo()->GetParam(0) > 4e9f); // soldiers flee from it all the same
	grenade->SetFuse(2.5f, nullptr);
	CHECK(grenade->GetProjectileInfo()->GetParam(0) == 2500);
	game.Run(2496);
	CHECK(game.Shown(EFX_EXPLODE_GRENADE_HE) == 0);
	while (!grenade->IsRemoved()) {
		REQUIRE(GetGameTime() - start < 2560);
		game.Frame(16);
	}
	CHECK(game.Shown(EFX_EXPLODE_GRENADE_HE) == 1);
	CHECK(PoolGame::IsParked(*grenade));
	game.Run(500);
	CHECK(game.Shown(EFX_EXPLODE_GRENADE_HE) == 1);
}

TEST_CASE("a molotov explodes where it hits, and a grenade that is taken away doesn't") {
	PoolGame game;
	CEntity* thrower = game.AddEntity(ET_ACTOR);
	CPhysicGrenade* molotov = game.Throw(POOL_MOLOTOV, {0, 2500, 0}, {0, -2000, 1}, *thrower);
	CPhysicGrenade* gone = game.Throw(POOL_GRENADE_M39, {5000, 1000, 0}, {1, 0, 0}, *thrower);
	gone->SetFuse(1, nullptr);
	gone->Destroy();
	game.Run(1500);
	CHECK(molotov->IsRemoved());
	CHECK(game.Shown(EFX_EXPLODE_FUEL) == 1);
	CHECK(game.Shown(EFX_EXPLODE_GRENADE_HE) == 0);
}

TEST_CASE("no grenade is so fast that it comes through a wall, and each hits it") {
	PoolGame game(true, "box 2000 0 -5000  2200 5000 5000 surface 3\n");
	CEntity* thrower = game.AddEntity(ET_PLAYER);
	for (i32 speed = 15000; speed <= 54000; speed += 3000) {
		CAPTURE(speed);
		CPhysicGrenade* grenade = game.Throw(POOL_GRENADE_M39, {0, 1000, 0}, {f32(speed), 1000, 0}, *thrower);
		game.Run(160);
		CHECK(grenade->origin.x < 2000);
		CHECK((grenade->m_dwPhysicFlags2 & EPHF2_HARDCONTACT));
		grenade->Destroy();
	}
}

TEST_CASE("a player's grenade passes players at first, and the next one of a soldier doesn't") {
	PoolGame game;
	CEntity* player = game.AddEntity(ET_PLAYER);
	CEntity* soldier = game.AddEntity(ET_ACTOR);
	const auto hitsPlayers = [](CPhysicGrenade* grenade) {
		return bool(physics::dGeomGetCollideBits(grenade->m_pSpace) & ECLB_GEOM_PLAYER);
	};
	gm->pConsole->FindVariable("g_gamemode")->SetInt(1);
	CPhysicGrenade* grenade = game.Throw(POOL_GRENADE_M39, {0, 5000, 0}, {1, 3000, 0}, *player);
	CHECK_FALSE(hitsPlayers(grenade));
	game.Run(368);
	CHECK_FALSE(hitsPlayers(grenade));
	game.Run(64);
	CHECK(hitsPlayers(grenade));
	grenade->Destroy();
	gm->pConsole->FindVariable("g_gamemode")->SetInt(0);
	REQUIRE(game.Throw(POOL_GRENADE_M39, {0, 5000, 0}, {1, 3000, 0}, *player) == grenade);
	game.Run(1000);
	CHECK_FALSE(hitsPlayers(grenade));
	grenade->Destroy();
	REQUIRE(game.Throw(POOL_GRENADE_M39, {0, 5000, 0}, {1, 3000, 0}, *soldier) == grenade);
	CHECK(hitsPlayers(grenade));
}

TEST_CASE("debris goes when nobody has looked for a while") {
	PoolGame game(false);
	CPhysicFetish* piece = game.Take<CPhysicFetish>(FIRST_SCRAP_POOL);
	REQUIRE(piece);
	piece->Place({-20000, 50, 0}, IDENTITY_MATRIX3.rows, 0);
	CEntity* viewer = game.AddEntity(ET_SOUND);
	game.Run(10100, 100);
	SUBCASE("behind the viewer") {
		CHECK_FALSE(piece->PoolUpdate(viewer, false));
		game.Run(5000, 100);
		CHECK_FALSE(piece->PoolUpdate(viewer, false));
		game.Run(100, 100);
		CHECK(piece->PoolUpdate(viewer, false));
		game.Run(200, 100);
		CHECK(PoolGame::IsParked(*piece));
	}
	SUBCASE("in front of him only when it must") {
		viewer->angles = {0, 180, 0};
		for (i32 i = 0; i < 2; i++) {
			CHECK_FALSE(piece->PoolUpdate(viewer, false));
			game.Run(6000, 100);
		}
		CHECK_FALSE(piece->PoolUpdate(viewer, true));
		game.Run(5100, 100);
		CHECK(piece->PoolUpdate(viewer, true));
	}
	SUBCASE("near him never") {
		viewer->SetOrigin({-12000, 0, 0});
		CHECK_FALSE(piece->PoolUpdate(viewer, true));
		game.Run(6000, 100);
		CHECK_FALSE(piece->PoolUpdate(viewer, true));
	}
	SUBCASE("also when nobody plays at the server's machine") {
		gm->pConsole->FindVariable("g_gamemode")->SetInt(1);
		gm->pConsole->SetVariableString("game_physic_fetish_clean_factor", "0");
		game.host.ConnectClient(1, "Ann");
		game.Run(6000, 100);
		CHECK(PoolGame::IsParked(*piece));
	}
	SUBCASE("or when its time is over") {
		viewer->SetOrigin({-20000, 0, 0});
		piece->SetLifeTime(12000);
		CHECK_FALSE(piece->PoolUpdate(viewer, true));
		game.Run(2000, 100);
		CHECK(piece->PoolUpdate(viewer, false));
	}
}
