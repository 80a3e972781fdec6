#include <doctest/doctest.h>

#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/level_state.h"
#include "game/entry/module.h"
#include "tests/support/test_host.h"

namespace {

// A level that begins now, without a world.
struct FrameClock : TestGame {
	FrameClock() {
		host.clock.Update(0);
		g_pSysTimer->Update(0);
		g_bLevelStarted = g_bAutosaveRequested = false;
		host.console.SetVariableInt("g_need2autosave", 0);
		ResumeGame();
	}
	bool FrameAsks(i32 milliseconds) {
		Advance(milliseconds);
		GameFrame();
		return host.console.GetVariableInt("g_need2autosave");
	}
};

} // namespace

TEST_CASE("a level asks for a save once, when it has run for more than a second") {
	FrameClock game;
	CHECK(!game.FrameAsks(1000));
	CHECK(!game.FrameAsks(1)); // the frame before reached exactly a second
	CHECK(game.FrameAsks(1));
	game.host.console.SetVariableInt("g_need2autosave", 0);
	CHECK(!game.FrameAsks(1000));
}

TEST_CASE("a host that wants no save at the start is not asked later") {
	FrameClock game;
	game.host.console.SetVariableInt("g_autosave", 0);
	game.FrameAsks(2000);
	CHECK(!game.FrameAsks(10));
	game.host.console.SetVariableInt("g_autosave", 1);
	CHECK(!game.FrameAsks(2000));
}

TEST_CASE("pauses don't move the start of a level, and the clock stands still in them") {
	FrameClock game;
	const f32 start = g_fLevelStartTime;
	game.FrameAsks(100);
	PauseGame();
	const TMoment before = GetGameTime();
	game.Advance(500);
	GameFrame();
	CHECK(GetGameTime() == before);
	ResumeGame();
	CHECK(g_fLevelStartTime == start);
	game.FrameAsks(20);
	CHECK(GetGameTime() - before < 30);
}
