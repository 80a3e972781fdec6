#include "engine/client_effects.h"
#include "engine/stream/media.h"
#include "game/ai/actor/actor.h"
#include "game/core/tagged_memory.h"
#include "game/physics/forces/storm_settings.h"
#include "game/physics/forces/telekinetic_storm.h"
#include "tests/physics/world/crate.h"

namespace {

struct StormGame : CrateGame {
	StormGame() {
		g_StormSettings = {};
		owner = static_cast<CMonster*>(g_pEM->Create(ET_ACTOR));
		owner->room = 0;
		owner->m_pStorm = storm = MakeObject<CTelekineticStorm>(TAG_LEVEL, owner);
		storm->Enable(true);
	}
	~StormGame() {
		DeleteObject(owner->m_pStorm);
		g_StormSettings = {};
	}
	// The storm alone, without the frame of the others.
	void Blow(i32 milliseconds) {
		game.Advance(milliseconds);
		g_pSysTimer->Update(0);
		storm->Update();
	}
	i32 CountCarried() const { return storm->m_Pieces[storm->m_nCurList].count; }
	static u32 GetCollideBits(CPhysic* object) { return physics::dGeomGetCollideBits(object->GetGeom()); }
	static bool IsWeightless(CPhysic* object) { return object->m_pBody->Has(physics::dBODY_NO_GRAVITY); }

	CMonster* owner;
	CTelekineticStorm* storm;
};

} // namespace

TEST_CASE("a storm that carries something travels, and reaches farther and farther") {
	StormGame game;
	CTelekineticStorm& storm = *game.storm;
	game.Add({0, 250, 0});
	game.Run(1000);
	storm.TravelTo({0, 0, 0});
	game.Blow(100);
	REQUIRE(game.CountCarried() == 1);
	// From there on, 100 ms at a time.
	storm.m_fRadius = 10000;
	storm.TravelTo({40000, 0, 0});
	const f32 start = storm.m_vOrigin.x;
	for (i32 i = 1; i <= 3; i++) {
		CHECK(storm.m_fRadius == doctest::Approx(9700 + 300 * i));
		game.Blow(100);
		CHECK(storm.m_vOrigin.x - start == doctest::Approx(600 * i).epsilon(0.001));
	}
	CHECK(game.Effects(EFX_UPDATE_TELEKINETIC_STORM).back().auxpos.x == 3600);
	storm.ReleaseAll();
	game.Blow(100);
	storm.ReleaseAll();
	game.Blow(100);
	CHECK(storm.m_vOrigin.x == 40000);
}

TEST_CASE("an object that a storm releases is the same as before") {
	StormGame game;
	CTelekineticStorm& storm = *game.storm;
	CPhysic* crate = game.Add({0, 250, 0});
	CPhysic* heavy = game.Add({2000, 250, 0});
	game.Set(heavy, "nostorm");
	CPhysic* hidden = game.Add({-2000, 250, 0});
	game.Run(1000);
	hidden->dwFlags |= EF_HIDDEN;
	const u32 bits = StormGame::GetCollideBits(crate);
	storm.TravelTo({0, 0, 0});
	for (i32 i = 0; i < 5; i++) {
		game.Blow(50);
		CHECK(crate->m_pStorm == &storm);
		CHECK(heavy->m_pStorm == nullptr);
		CHECK(hidden->m_pStorm == nullptr);
		CHECK(StormGame::IsWeightless(crate));
		CHECK(StormGame::GetCollideBits(crate) == (bits & ~u32(ECLB_GEOM_STATIC | ECLB_GEOM_PLAYER)));
	}
	SUBCASE("when it ends") {
		storm.Enable(false);
		game.Blow(50);
	}
	SUBCASE("when its owner dies") {
		game.owner->m_fHealth = 0;
		game.Blow(50);
	}
	SUBCASE("when its owner falls asleep") {
		static_cast<CActor*>(game.owner)->AIC_Sleep();
	}
	SUBCASE("when it is gone") {
		DeleteObject(game.owner->m_pStorm);
	}
	CHECK(crate->m_pStorm == nullptr);
	CHECK_FALSE(StormGame::IsWeightless(crate));
	CHECK(StormGame::GetCollideBits(crate) == bits);
}

TEST_CASE("a loaded storm restores the state of each object, even if one of them is gone") {
	StormGame game;
	CTelekineticStorm& storm = *game.storm;
	game.Add({2000, 250, 0});
	CPhysic* crate = game.Add({0, 250, 0});
	game.Run(1000);
	storm.TravelTo({0, 0, 0});
	game.Blow(50);
	REQUIRE(game.CountCarried() == 2);
	CTelekineticStorm::PieceList& list = storm.m_Pieces[storm.m_nCurList];
	REQUIRE(list.pieces[1].Get() == crate);
	list.pieces[0] = {};
	for (const bool saves : {true, false}) {
		CMedia media(false);
		REQUIRE((saves ? media.OpenForWrite("storm", "tst") : media.OpenForRead("storm", "tst")));
		storm.Archive(media);
		media.Close();
		CHECK_FALSE(media.failed);
	}
	CHECK(list.count == 2);
	CHECK(list.pieces[1].Get() == crate);
}

TEST_CASE("the nearest objects come first") {
	StormGame game;
	g_StormSettings.maxphysics = 3;
	std::vector<CPhysic*> crates;
	for (i32 i = 0; i < 8; i++) {
		crates.push_back(game.Add({f32(1000 * (i % 2 ? i : 9 - i)), 250, 0}));
	}
	game.Run(500);
	game.storm->TravelTo({0, 0, 0});
	game.Blow(50);
	CHECK(game.CountCarried() == 3);
	for (CPhysic* crate : crates) {
		CHECK((crate->m_pStorm != nullptr) == (crate->origin.x < 3500));
	}
}

TEST_CASE("a chase ends when the enemy is lost, or before a wall, and the owner hears of it once") {
	StormGame game;
	CTelekineticStorm& storm = *game.storm;
	const auto countStops = [&] { return game.owner->GetQueuedCount(); };
	SUBCASE("lost") {
		storm.SetEnemyPosition({-20000, 0, 0});
		storm.Chase({1, 0, 0}, {0, 300, 0}, 0);
		CHECK((storm.m_fSpeed >= 18000 && storm.m_fSpeed <= 28000));
		for (i32 i = 0; i < 11; i++) {
			game.Blow(100);
		}
		CHECK(countStops() == 0);
		game.Blow(100);
		game.Blow(100);
		game.Blow(100);
		CHECK(countStops() == 1);
		const QVec3 end = storm.m_vOrigin;
		game.Blow(100);
		CHECK(countStops() == 1);
		CHECK(storm.m_vOrigin.x == end.x);
	}
	SUBCASE("blocked") {
		storm.SetEnemyPosition({60000, 0, 0});
		storm.Chase({0, -1, 0}, {0, 0, 0}, 0);
		storm.m_vHeading = {1, 0, 0};
		storm.m_vOrigin = {0, -500, 0}; // in the floor
		game.Blow(100);
		CHECK(countStops() == 1);
	}
}

TEST_CASE("the settings file changes the values that it names, up to its first mistake") {
	StormGame game;
	game.folder.Write("scripts/stormsettings.cfg", "maxphysics 8 minradius 500 m_CameraKickInfo.m_fKickFreq 0.5");
	CTelekineticStorm::ReadSettings();
	CHECK(g_StormSettings.maxphysics == 8);
	CHECK(g_StormSettings.m_CameraKickInfo.m_fKickFreq == 0.5f);
	CHECK(g_StormSettings.chunkttlmax == 7000);
	game.folder.Write("scripts/stormsettings.cfg", "maxphysics 9 speed 1 minradius 700");
	CTelekineticStorm::ReadSettings();
	CHECK(g_StormSettings.maxphysics == 9);
	CHECK(g_StormSettings.minradius == 500);
	CHECK(game.game.Printed("Parse storm setting script error, type UnknowKeyWord; keyword speed"));
}
