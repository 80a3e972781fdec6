#include "engine/math/matrix.h"
#include "game/physics/objects/base/physic_link_pool.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/physics/objects/physic_item_base.h"
#include "tests/physics/world/crate.h"

static constexpr i32 MEDIKIT = 35, SCRAP = 38;

TEST_CASE("debris is made ahead sparingly") {
	CrateGame game;
	const struct { i32 wanted, made; } cases[] = {{12, 12}, {30, 10}, {200, 50}};
	for (const auto& entry : cases) {
		CAPTURE(entry.wanted);
		CPhysicPool pool;
		pool.AllocateEntities();
		const i32 before = g_pEM->GetEntityCount();
		for (i32 i = 0; i < entry.wanted; i++) {
			pool.CheckPool(SCRAP);
		}
		pool.InitializePools();
		CHECK(g_pEM->GetEntityCount() - before == entry.made);
		CHECK(pool.GetUsedCount(SCRAP) == 0);
		pool.CheckPool(SCRAP);
		CHECK(pool.GetType(SCRAP).requested == entry.made);
	}
	// A factor that is no factor counts as 1.
	gm->pConsole->FindVariable("game_physic_fetish_prealloc_size_decrease_factor")->SetFloat(0);
	CPhysicPool pool;
	pool.AllocateEntities();
	for (i32 i = 0; i < 40; i++) {
		pool.CheckPool(SCRAP);
	}
	pool.InitializePools();
	CHECK(pool.GetType(SCRAP).requested == 40);
}

TEST_CASE("pooled objects are handed out again") {
	CrateGame game;
	CPhysicPool& pool = *GetPhysicPool();
	CHECK(pool.GetType(MEDIKIT).m_nPoolSize == 600);
	CHECK(pool.GetInstance(NO_PHYSIC_POOL) == nullptr);
	CHECK(pool.GetInstance(0) == nullptr);

	// The five that there are, in their order; then a new one.
	std::vector<CPhysic*> objects;
	const i32 before = g_pEM->GetEntityCount();
	for (i32 i = 0; i < 6; i++) {
		objects.push_back(pool.GetInstance(MEDIKIT));
		REQUIRE(objects[size_t(i)]);
		CHECK(static_cast<CPhysicItemBase*>(objects[size_t(i)])->m_nPoolSlot == i);
		CHECK(objects[size_t(i)]->m_dwType == ET_PHYSICITEM);
	}
	CHECK(g_pEM->GetEntityCount() == before + 1);
	pool.GiveBack(MEDIKIT, 2);
	pool.GiveBack(MEDIKIT, 4);
	pool.GiveBack(MEDIKIT, 4);
	CHECK(pool.GetUsedCount(MEDIKIT) == 4);
	CHECK(pool.GetInstance(MEDIKIT) == objects[4]);

	// A slot outlives its entity, also when another entity has taken its place in the table.
	const i32 index = objects[2]->dwNumber;
	g_pEM->Destroy(objects[2]);
	CPhysicItemBase* stranger = static_cast<CPhysicItemBase*>(g_pEM->Create(ET_PHYSICITEM));
	CHECK(stranger->dwNumber == index);
	stranger->m_nPoolType = MEDIKIT + 1;
	stranger->m_nPoolSlot = 2;
	CPhysic* fresh = pool.GetInstance(MEDIKIT);
	REQUIRE(fresh);
	CHECK(fresh->dwNumber != index);
	CHECK(static_cast<CPhysicItemBase*>(fresh)->m_nPoolSlot == 2);
}

TEST_CASE("a placed object doesn't pass through the space in between") {
	CrateGame game(PhysicGame::SURFACES, "object pond 120\nat 3000 1000 0\nbounds -1000 -1000 -5000  1000 5000 5000\nwater 13\n",
	               {{"models/mifs/health/health_medikit_medium.mif", "bounds -50 -50 -50  50 50 50\ninitserver loadphysicfile kit\n"},
	                {"kit.cph", ShapesText(1, BoxText({}, {100, 100, 100}))}});
	CPhysic* medikit = GetPhysicPool()->GetInstance(MEDIKIT);
	REQUIRE(medikit);
	medikit->SetTransform({9000, 2000, 0}, IDENTITY_MATRIX3.rows, 0);
	CHECK(medikit->origin == QVec3{9000, 2000, 0});
	game.Frame(16);
	CHECK_FALSE((medikit->m_dwState2 & ESB2_IN_WATER));
	CHECK(medikit->localBox.max == QVec3{50, 50, 50});
}

TEST_CASE("a save is good whatever the sizes of the pools") {
	CrateGame game;
	for (const char* size : {"-1", "1000000"}) {
		CAPTURE(size);
		game.host.console.SetVariableString("game_physic_item_pool_size", size);
		REQUIRE(game.host.StartLevel("yard") == "");
		game.host.ConnectClient(0, "Ann");
		game.Run(32);
		REQUIRE(game.host.Save("test") == "");
		CHECK(game.host.Load("test") == "");
	}
}

TEST_CASE("link records go back with the whole chain behind them") {
	CrateGame game;
	std::vector<CPhysicLink*> links;
	while (CPhysicLink* link = CPhysicLink::Alloc()) {
		link->next = links.empty() ? nullptr : links.back();
		links.push_back(link);
	}
	CHECK(links.size() == CPhysicLinkPool::CAPACITY);
	CPhysicLink::Delete(links[9], false);
	CHECK(g_PhysicLinks.GetUsedCount() == 512 - 9);
	CHECK(links[9]->next == nullptr);
	CPhysicLink::Delete(links.back(), true);
	CHECK(g_PhysicLinks.GetUsedCount() == 0);
}
