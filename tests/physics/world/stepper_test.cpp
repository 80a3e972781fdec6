#include "tests/physics/world/physic_game.h"

#include <vector>

using namespace physics;

TEST_CASE("steps follow the game clock") {
	PhysicGame game;
	CPhysicThread& thread = game.Thread();
	thread.m_nOwedTime = 0;
	thread.m_Stats = {};

	SUBCASE("what is left of a frame is kept for the next") {
		game.Frame(35);
		CHECK(thread.m_Stats.steps == 3);
		CHECK(thread.m_nOwedTime == 5);
		// A whole step that is owed to the millisecond waits.
		game.Frame(5);
		CHECK(thread.m_Stats.steps == 3);
		CHECK(thread.m_nOwedTime == 10);
	}
	SUBCASE("a late frame drops time, and the next one saves work") {
		std::vector<std::unique_ptr<FallingBody>> bodies;
		for (i32 i = 0; i < 50; i++) {
			bodies.push_back(std::make_unique<FallingBody>(game, FallingBody::BOX, QVec3{-40000.0f + 1600 * i, 15000, 0}));
		}
		game.Frame(250);
		CHECK(thread.m_Stats.steps == 9);
		CHECK(thread.m_nUpdateDelta == 250);
		CHECK(thread.m_nOwedTime == 10);
		CHECK(thread.m_nOverloadEstimate == 125);
		CHECK(thread.m_nIterations == 10);
		game.Frame(15);
		CHECK(thread.m_nIterations == 2);
	}
	SUBCASE("the time is that of the last game frame") {
		game.host.engineClock.elapsed += 40'000'000;
		game.host.clock.Update(0);
		game.host.exports.PhysicFrame();
		CHECK(thread.m_Stats.steps == 0);
	}
	SUBCASE("single steps, and then none until the console lets it go on") {
		thread.StepCount(2);
		for (i32 i = 0; i < 4; i++) {
			game.Frame(50);
		}
		CHECK(thread.m_Stats.steps == 2);
		thread.ContinueSteps();
		game.Frame(25);
		CHECK(thread.m_Stats.steps > 2);
	}
	SUBCASE("the game's pauses are a hold of their own") {
		thread.Pause();
		thread.Pause();
		CHECK(thread.m_nPauseCount == 1);
		thread.ContinueSteps();
		game.Frame(50);
		CHECK(thread.m_Stats.steps == 0);
		thread.Continue();
		thread.Continue();
		game.Frame(50);
		CHECK(thread.m_Stats.steps > 0);

		thread.Start(false);
		CHECK(thread.m_nPauseCount == 1);
		CHECK(thread.m_nPendingSteps == 0);
	}
}

TEST_CASE("bodies come to rest on the level's floor") {
	PhysicGame game;
	struct {
		FallingBody::Shape shape;
		f32 x;
	} const cases[] = {{FallingBody::BOX, 0}, {FallingBody::SPHERE, 4000}, {FallingBody::CAPSULE, 8000}};
	for (const auto& entry : cases) {
		CAPTURE(entry.shape);
		FallingBody body(game, entry.shape, {entry.x, 1500, 0});
		for (i32 i = 0; i < 1000 && body.base.m_nHitFrame < 0; i++) {
			game.Frame(16);
		}
		CHECK(body.base.m_pHitOther == &g_PhysicWorldOwner);
		CHECK(body.base.m_fHitStrength > 0);
		for (i32 i = 0; i < 1000 && !body.IsAsleep(); i++) {
			game.Frame(16);
		}
		CHECK(body.IsAsleep());
		CHECK(body.Height() >= 490);
		CHECK(body.Height() <= 500);
		dBodyDestroy(body.body);
		dGeomDestroy(body.geom);
	}
}

TEST_CASE("settings of the stepper keep to their ranges") {
	PhysicGame game;
	CPhysicThread& thread = game.Thread();
	thread.SetContactParams(200, -5, 0);
	CHECK(thread.m_nMaxContacts == 128);
	CHECK(thread.m_fPushForce == 0);
	CHECK(thread.m_fPushForceDistance == 0.00001f);
	thread.SetStepFastParams(0, 5000, -1, 0);
	CHECK(thread.m_nUpdatesPerSecond == 1);
	CHECK(thread.m_nMaxIterations == 1000);
	CHECK(thread.m_nMinIterations == 1);
}

TEST_CASE("the world comes to rest before a level is played") {
	PhysicGame game;
	FallingBody body(game, FallingBody::BOX, {0, 1500, 0});
	SUBCASE("in its own time") {
		game.Thread().Start(true);
		CHECK(body.Height() < 501);
	}
	SUBCASE("or at once, when there is none") {
		gm->pConsole->SetVariableInt("game_physic_world_rest_frames", 0);
		game.Thread().Start(true);
		CHECK(body.Height() == doctest::Approx(1500));
	}
	CHECK(body.IsAsleep());
}

TEST_CASE("the panel shows the watched body until it is gone") {
	PhysicGame game;
	CPhysicThread& thread = game.Thread();
	FallingBody body(game, FallingBody::BOX, {100, 1500, 0});
	std::vector<DrawnShape>& drawn = game.host.recorder.drawn;
	const auto panel = [&] {
		drawn.clear();
		thread.DebugDump();
		return drawn.size() > 1 ? drawn[1].text : "";
	};
	CHECK(panel() == "");
	thread.m_pWatchedBody = body.body;
	CHECK(panel() == "position    100.00   1500.00      0.00");
	dGeomDestroy(body.geom);
	dBodyDestroy(body.body);
	CHECK(panel() == "");
	CHECK(thread.m_pWatchedBody == nullptr);
}
