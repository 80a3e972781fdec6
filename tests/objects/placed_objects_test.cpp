#include "game/ai/navigation/search/goal_criteria.h"
#include "game/ai/navigation/search/node_path.h"
#include "game/ai/navigation/search/path_search.h"
#include "game/objects/custom.h"
#include "game/objects/switch.h"
#include "tests/objects/placed_game.h"
#include "tests/physics/world/physic_files.h"
#include "tests/physics/world/physic_game.h"

TEST_CASE("switches, customs and directors obey scripts, and can't be deleted") {
	const std::string box =
		"\nbounds -100 -100 -100  100 100 100\nanimation default\nanimation move frames 11\nkey 0 0 0 0\nkey last 500 0 0 0 30 0\n"
		"properties\n\tentity_type ";
	PlacedGame game("object lever 10\nat 1000 1000 -40000" + box + "switch\n\tswitched on\nend\n" +
	                "object solid_lever 11\nat 2000 1000 -40000" + box + "switch\n\tswitched ON\n\tsolid\nend\n" +
	                "object lift 12\nat 3000 1000 -40000" + box + "custom\nend\n" + "object notice 13\nat 4000 1000 -40000" + box +
	                "director\nend\n");
	CEntity* lever = game.Find<CEntity>("lever");
	CHECK(lever->IsActive());
	CHECK_FALSE(game.Find<CEntity>("solid_lever")->IsActive());
	CHECK(game.Printed("switch with 'solid' flag not allowed. Object 'solid_lever' in room 'hall'"));
	game.Tell(lever, ET_Active, 0);
	CHECK_FALSE(lever->IsActive());

	CCustom* lift = game.Find<CCustom>("lift");
	for (EventId step : {ET_WalkingOn, ET_WalkingOn, ET_WalkingOff}) {
		game.Tell(lift, step);
		CHECK(lift->IsCrewed());
	}
	for (i32 i = 0; i < 2; i++) {
		game.Tell(lift, ET_WalkingOff);
		CHECK_FALSE(lift->IsCrewed());
	}
	game.Tell(lift, ET_SetScriptCam, 1);
	game.Frame();
	CHECK(game.em.m_nCutsceneCamera == lift->dwNumber);
	game.Tell(lift, ET_SetScriptCam, 0);
	game.Frame();
	CHECK(game.em.m_nCutsceneCamera == NO_ENTITY);

	for (const char* name : {"lift", "notice", "lever"}) {
		CAPTURE(name);
		CEntity* entity = game.Find<CEntity>(name);
		const QVec3 before = entity->origin;
		game.Tell(entity, ET_SetAnim, "move");
		game.Run(1000);
		CHECK(entity->origin.x == doctest::Approx(before.x + 500));
	}
	for (CEntity* entity : {lever, static_cast<CEntity*>(lift)}) {
		game.Tell(entity, ET_Delete);
		CHECK_FALSE((entity->m_dwState & ESB_DELETED));
	}
}

TEST_CASE("an object on a lift moves up with it, and falls when its support breaks") {
	PhysicGame game(PhysicGame::SURFACES,
	                "object lift 20\nat 0 500 0\nbounds -1000 -500 -1000  1000 500 1000\nanimation default\nanimation up frames 31\n"
	                "key 0  0 0 0\nkey last  0 1000 0\nproperties\n\tentity_type custom\nend\n"
	                "object plank 22\nat 5000 1000 0\nbounds -500 -100 -500  500 100 500\n"
	                "properties\n\tentity_type breakable\n\tsolid\n\tdisappear\nend\n"
	                "object cabin 23\nat 0 500 5000\nbounds -500 -500 -500  500 500 500\nparent 20\n"
	                "properties\n\tentity_type breakable\n\tsolid\nend\n"
	                "object door 24\nat 0 500 8000\nbounds -500 -500 -500  500 500 500\nparent 20\n"
	                "properties\n\tentity_type door\nend\n"
	                "object box 21\nat 0 1300 0\nproperties\n\tentity_type simplephysic\n\tname 'box'\n\tmodel 'crate'\nend\n",
	                {{"models/crate", "bounds -250 -250 -250  250 250 250\ninitserver loadphysicfile crate\n"},
	                 {"crate.cph", ShapesText(20, BoxText({0, 0, 0}, {500, 500, 500}))}});
	REQUIRE(game.host.ConnectClient(0, "Ann") == "");
	CEntity* lift = g_pEM->FindEntityByName("lift");
	CEntity* box = g_pEM->FindEntityByName("box");
	game.host.RunFrames(100);
	CHECK(box->origin.y == doctest::Approx(1250).epsilon(0.01));
	CHECK_FALSE(lift->IsPhysicTouched());

	PlacedGame::Tell(box, ET_SetPosition, 0, 2000, 0);
	PlacedGame::Tell(box, ET_EnablePhysic);
	game.host.RunFrames(40);
	CHECK(lift->IsPhysicTouched());

	CEntity* ann = g_pEM->GetLocalPlayer();
	ann->SetOrigin({700, 1010, 700});
	game.host.RunFrames(300); // both sleep
	PlacedGame::Tell(lift, ET_SetAnim, "up");
	game.host.RunFrames(100);
	CHECK(box->origin.y == doctest::Approx(2250).epsilon(0.01));
	CHECK(ann->origin.y == doctest::Approx(2000).epsilon(0.01));
	CHECK(lift->IsCrewed());
	CHECK(g_pEM->FindEntityByName("cabin")->origin.y == doctest::Approx(1500).epsilon(0.01));
	PlacedGame::Tell(g_pEM->FindEntityByName("door"), ET_Delete); // it stays, as a part of the lift
	for (f32 z : {5000, 8000}) {
		ann->SetOrigin({0, 2010, z}); // on the lift's cabin, and on its door
		game.host.RunFrames(60);
		CHECK(ann->origin.y == doctest::Approx(2000).epsilon(0.01));
	}

	CEntity* plank = g_pEM->FindEntityByName("plank");
	for (i32 hide : {1, 0}) {
		PlacedGame::Tell(plank, ET_Hide, "", hide);
		game.host.RunFrames(2);
	}
	ann->SetOrigin({5000, 1110, 0}); // it holds her again
	game.host.RunFrames(300);
	CHECK(ann->origin.y == doctest::Approx(1100).epsilon(0.01));
	plank->SetTriggered(nullptr, true);
	game.host.RunFrames(60);
	CHECK(ann->origin.y < 100);

	PlacedGame::Tell(lift, ET_Hide, "", 1);
	game.host.RunFrames(100);
	CHECK(box->origin.y < 300);
	PlacedGame::Tell(lift, ET_Hide, "", 0);

	ann->SetOrigin({700, 2100, 700});
	game.host.RunFrames(60);
	CHECK(lift->IsCrewed());
	game.host.DisconnectClient(0);
	CHECK_FALSE(lift->IsCrewed());
}

namespace {

// The ways of the sample level, from the hall through the passage to the yard.
struct WayGame : SampleCopy, TestGame {
	WayGame() {
		REQUIRE(host.StartLevel("sample") == "");
		REQUIRE(host.ConnectClient(0, "Ann") == "");
		host.RunFrames(2);
	}
	static bool IsWay() {
		static constexpr i32 HALL = 0, YARD = 7;
		TNodeSearch<TCommonMovement> search;
		search.m_pStorage = g_pGroundNodes;
		search.m_pStartNode = &g_pGroundNodes->nodes[HALL];
		search.m_pGoalNode = &g_pGroundNodes->nodes[YARD];
		CNodePath* path = search.Search(nullptr);
		if (path) {
			ReleasePath(path);
		}
		return path;
	}
	void Lock(i32 opens) {
		EventPtr event = NewEvent(ET_LockUnlockNodes);
		event->args.AddInt(opens);
		g_pEM->FindEntityByName("barrier")->Post(std::move(event));
		host.RunFrames(2);
	}
};

} // namespace

TEST_CASE("a dummy closes the only way, also in a loaded game, until it gives it back") {
	WayGame game;
	CEntity* dummy = g_pEM->Create(ET_DUMMY);
	dummy->SetName("barrier", false);
	dummy->SetLocalBox({{-300, -300, -1000}, {300, 2000, 1000}});
	dummy->SetOrigin({13000, 300, 5000});
	dummy->room = 1;
	g_pEM->LinkToRooms(dummy);
	CHECK(game.IsWay());
	game.Lock(0);
	CHECK_FALSE(game.IsWay());
	REQUIRE(game.host.Save("closed") == "");
	game.Lock(1);
	CHECK(game.IsWay());
	REQUIRE(game.host.Load("closed") == "");
	game.host.RunFrames(2);
	CHECK_FALSE(game.IsWay());
	game.Lock(0);
	game.Lock(1);
	CHECK(game.IsWay());
}
