#include "tests/physics/world/physic_game.h"

#include <fstream>
#include <sstream>

#include "engine/stream/media.h"
#include "game/entities/manager/entity_manager.h"

using namespace physics;

static constexpr const char* SAVE = "saves/test.sav";

// The two parts as a saved game holds them, with a body and a room's space between them.
static bool Archive(bool saving, dxBody*& body, dxSpace*& space) {
	std::filesystem::create_directories("saves");
	CMedia media(true);
	REQUIRE((saving ? media.OpenForWrite("test", "sav") : media.OpenForRead("test", "sav")));
	CPhysicThread::LoadStage1(media);
	PhysicArchiveBodyPtr(body, media);
	PhysicArchiveSpacePtr(space, media);
	if (!saving) {
		g_pEM->m_nRooms = 1;
		g_pEM->m_Rooms[0].m_pSpace = space;
	}
	if (g_pPhysicThread) {
		g_pPhysicThread->Archive(media);
	}
	media.Close();
	return !media.failed;
}

TEST_CASE("a saved world goes on where it was") {
	PhysicGame game;
	FallingBody falling(game, FallingBody::BOX, {0, 6000, 0});
	CRoom& room = g_pEM->m_Rooms[0];
	room.AddRef(true);
	game.Frame(100);
	// The state after a mistake or from a damaged file.
	CPhysicThread& before = game.Thread();
	before.m_pWatchedBody = falling.body;
	before.m_nUpdatesPerSecond = 0;
	before.m_nMaxContacts = 5000;
	before.m_nMaxIterations = 0;
	before.m_nStepper = 77;
	const f32 height = falling.Height();
	dxBody* body = falling.body;
	dxSpace* space = room.m_pSpace;
	REQUIRE(Archive(true, body, space));

	REQUIRE(Archive(false, body, space));
	CPhysicThread& thread = game.Thread();
	CHECK(thread.m_nUpdatesPerSecond == 1);
	CHECK(thread.m_nMaxContacts == 128);
	CHECK(thread.m_nMaxIterations == 1);
	CHECK(thread.m_bStopped);
	CHECK(thread.m_pWatchedBody == body);
	CHECK(dGeomGetData(thread.m_pLandscape) == &g_PhysicWorldOwner);
	CHECK(dGeomGetData(space) == static_cast<CPhysicBase*>(&room));
	CHECK(dBodyGetPosition(body)[1] == doctest::Approx(ToPhysic(height)));

	thread.SetStepFastParams(100, 10, 2, 0);
	thread.Start(false);
	thread.Continue();
	for (i32 i = 0; i < 600 && dBodyIsEnabled(body); i++) {
		game.Frame(16);
	}
	CHECK_FALSE(dBodyIsEnabled(body));
	CHECK(dBodyGetPosition(body)[1] == doctest::Approx(0.495).epsilon(0.02));
}

TEST_CASE("a damaged save leaves a stepper without a world, and the game runs on") {
	PhysicGame game;
	FallingBody falling(game, FallingBody::BOX, {0, 6000, 0});
	g_pEM->m_Rooms[0].AddRef(true);
	dxBody* body = falling.body;
	dxSpace* space = g_pEM->m_Rooms[0].m_pSpace;
	REQUIRE(Archive(true, body, space));
	std::ostringstream content;
	content << std::ifstream(SAVE, std::ios::binary).rdbuf();
	const std::string good = content.str();

	for (size_t place : {good.size() / 8, good.size() / 2, good.size() - 40}) {
		CAPTURE(place);
		std::string bad = good.substr(0, place) + std::string(20, '\xFF') + good.substr(place + 20);
		std::ofstream(SAVE, std::ios::binary) << bad;
		CHECK_FALSE(Archive(false, body, space));
		REQUIRE(g_pPhysicThread);
		g_pPhysicThread->Start(true);
		g_pPhysicThread->Continue();
		g_pPhysicThread->DebugRender();
		game.Frame(50);
	}
}
