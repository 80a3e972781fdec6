#include "game/physics/forces/force_field.h"
#include "game/physics/forces/physic_puller.h"
#include "tests/physics/world/crate.h"

using namespace physics;

static CEntity* AddZone(CrateGame& game, const char* name, const QVec3& at) {
	CEntity* zone = g_pEM->Create(ET_DUMMY);
	zone->SetName(name, false);
	zone->origin = at;
	zone->room = 0;
	zone->localBox = {{-1000, -1000, -1000}, {1000, 1000, 1000}};
	zone->m_dwState |= ESB_ACTIVE;
	g_pEM->LinkToRooms(zone);
	return zone;
}

static void Read(CrateGame& game, const char* text) {
	game.folder.Write("areas/yard/forcefield.cfg", text);
	CForceField::ReadScript();
	if (g_pForceField) {
		g_pForceField->BindEntities();
	}
}

TEST_CASE("wind blows where the included entities are, and the excluded ones aren't") {
	CrateGame game;
	AddZone(game, "gust", {0, 5000, 0});
	CEntity* off = AddZone(game, "calm", {10000, 5000, 0});
	AddZone(game, "lee", {900, 5000, 0});
	off->m_dwState &= ~ESB_ACTIVE;
	Read(game, "forcex 5 includefields { { name \"gust\" } { name \"calm\" } } excludefields { { name \"lee\" } { name \"none\" } }");
	REQUIRE(g_pForceField);
	CHECK(game.game.Printed("Error! Entity 'none' for exclude force field not found."));

	const struct {
		f32 x;
		bool blown;
	} cases[] = {{-800, true}, {0, false}, {10000, false}, {-3000, false}};
	std::vector<CPhysic*> crates;
	for (const auto& entry : cases) {
		crates.push_back(game.Add({entry.x, 5000, 0}, 200));
	}
	game.Run(64);
	for (size_t i = 0; i < std::size(cases); i++) {
		CAPTURE(cases[i].x);
		CHECK((dBodyGetLinearVel(crates[i]->m_pBody)[0] > 0) == cases[i].blown);
	}

	// Sleepers feel a wind that begins.
	CPhysic* sleeper = game.Add({10000, 100, 0}, 200);
	game.Run(4000);
	REQUIRE_FALSE(sleeper->IsEnabled());
	off->SetOrigin({10000, 500, 0});
	off->m_dwState |= ESB_ACTIVE;
	game.Run(64);
	CHECK(sleeper->IsEnabled());
	// One that sleeps in spite of the wind also sleeps in a loaded game.
	const TEntityRef ref = sleeper->GetRef();
	REQUIRE(game.host.ConnectClient(0, "Ann") == "");
	game.Run(4000);
	REQUIRE(game.host.Save("wind") == "");
	REQUIRE(game.host.Load("wind") == "");
	game.Run(64);
	CHECK_FALSE(static_cast<CPhysic*>(ref.Get())->IsEnabled());
	Read(game, "forcex oops");
	CHECK(g_pForceField == nullptr);
	CHECK(game.game.Printed("Parse physic force field script error"));
}

TEST_CASE("a current takes things along at its speed") {
	CrateGame game;
	Read(game, "velocityx 3000 holdvelocity true");
	CPhysic* crate = game.Add({0, 15000, 0});
	game.Run(1200);
	CHECK(ToGame(dBodyGetLinearVel(crate->m_pBody)[0]) == doctest::Approx(3000).epsilon(0.05));
}

TEST_CASE("a puller holds its catch as long as it is told to") {
	CrateGame game;
	dWorldSetGravity(game.Thread().m_pWorld, 0, 0, 0);
	CPhysic* crate = game.Add({2000, 5000, 0});
	game.Run(32);
	CPhysicPuller puller;
	const QVec3 eye = {0, 5000, 0};
	CHECK_FALSE(puller.CatchPhysic(nullptr, eye, {0, 5000, 3000}));
	CHECK(puller.CatchPhysic(nullptr, eye, {3000, 5000, 0}));
	CHECK(puller.GetHeld() == crate);
	for (i32 i = 0; i < 120; i++) {
		// It follows the aim, which no longer points at it.
		CHECK(puller.CatchPhysic(nullptr, eye, {2000, 7000, 0}));
		game.Frame(16);
	}
	CHECK(Distance(crate->origin, {2000, 7000, 0}) < 100);
	game.Run(48);
	CHECK_FALSE(puller.CatchPhysic(nullptr, eye, {0, 5000, 3000}));
	CHECK(puller.GetHeld() == nullptr);
}

TEST_CASE("a player holds a thing however often his commands arrive") {
	for (const i32 period : {1, 3}) {
		CAPTURE(period);
		CrateGame game;
		dWorldSetGravity(game.Thread().m_pWorld, 0, 0, 0);
		REQUIRE(game.host.ConnectClient(0, "Ann") == "");
		game.Run(320);
		Client& client = game.host.GetClient(0);
		CEntity* player = g_pEM->GetEntityAt(client.entity);
		CrateGame::Set(player, "weaponoffset (0 1650 0)");
		QVec3 eye;
		player->GetAttackStartPosition(eye);
		const CPhysic* crate = game.Add(eye + QVec3{2000, 0, 0});
		client.input.buttons = UB_PUSH;
		for (i32 frame = 1; frame <= 120; frame++) {
			client.bot = frame % period != 0; // the host sends no commands for a bot
			client.input.yaw = frame > 20 ? 90 : 0;
			game.Frame(16);
		}
		CHECK(std::fabs(crate->origin.x - eye.x) < 200);
	}
}
