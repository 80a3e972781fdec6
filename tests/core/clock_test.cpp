#include <doctest/doctest.h>

#include <utility>

#include "engine/stream/media.h"
#include "engine/sys_timer.h"
#include "game/core/game_clock.h"
#include "tests/support/test_host.h"

namespace {

// A clock that follows another one, which the test moves.
struct Clocks {
	CSysTimer host;
	CSysTimer game{&host};

	void Pass(f64 milliseconds) { host.elapsed += u64(milliseconds * 1e6); }
	void Step(f64 milliseconds) {
		Pass(milliseconds);
		game.Update(0);
	}
};

} // namespace

TEST_CASE("the clock counts whole milliseconds of the host's clock") {
	Clocks clocks;
	CSysTimer& game = clocks.game;
	clocks.Step(16);
	CHECK(game.dt == 16);
	CHECK(game.t == 16);
	clocks.Step(16.9); // the fraction is dropped
	CHECK(game.t == 32);
	CHECK(game.f == doctest::Approx(0.032));
	clocks.Step(0.1); // and no update stands still
	CHECK(game.t == 33);
	CHECK(game.df == doctest::Approx(0.001));
	for (i32 length = 1; length < 200; length++) {
		clocks.Step(length);
		CHECK(game.dt == u32(length));
	}
	// With a minimum, time is collected until it is enough.
	clocks.Pass(4);
	CHECK(!game.Update(10));
	clocks.Pass(7);
	CHECK(game.Update(10));
	CHECK(game.dt == 11);
}

TEST_CASE("moments stay exact after weeks, also when the milliseconds begin anew") {
	Clocks clocks;
	CSysTimer* const before = std::exchange(g_pSysTimer, &clocks.game);
	clocks.game.t = 1000;
	const TMoment first = GetGameTime();
	clocks.game.t = 0x7FFFFFFF;
	GetGameTime();
	clocks.game.t = 0xFFFFFFF0;
	const f64 moment = GetGameMoment();
	TMoment last = GetGameTime(), next = last + 32, never = NEVER, past = first;
	clocks.game.t += 32;
	CHECK(GetGameMoment() - moment == doctest::Approx(0.032).epsilon(0.0001));
	CHECK(GetGameTime() == next);
	CHECK(first < last);

	// A game that is saved then goes on there in a process that has just begun.
	TestHost test;
	TestFolder folder;
	const f64 saved = GetGameMoment();
	for (bool saving : {true, false}) {
		CMedia media(false);
		REQUIRE((saving ? media.OpenForWrite("clock", "sav") : media.OpenForRead("clock", "sav")));
		ArchiveGameClock(media);
		for (TMoment* kept : {&last, &next, &never, &past}) {
			ArchiveGameTime(media, *kept);
		}
		ArchiveClockWraps(media);
		media.Close();
		if (saving) {
			SetGameTime(0);
		}
	}
	CHECK(GetGameMoment() == saved);
	CHECK(GetGameTime() == next);
	CHECK(next - last == 32);
	CHECK(never == NEVER);
	CHECK(last - past > 2'000'000'000);
	SetGameTime(0);
	g_pSysTimer = before;
}

TEST_CASE("time scale and fixed steps") {
	Clocks clocks;
	CSysTimer& game = clocks.game;
	game.timeScale = 2;
	clocks.Step(16);
	CHECK(game.dt == 32);
	CHECK(game.df == doctest::Approx(0.032));
	game.timeScale = 1.00005f;
	clocks.Step(20000);
	CHECK(game.dt == 20000);

	game.timeScale = 1;
	game.fixedFrameTime = 20;
	u32 before = game.t;
	for (f64 real : {0.0, 5.0, 900.0}) {
		clocks.Step(real);
	}
	CHECK(game.t == before + 60);
	clocks.host.fixedFrameTime = 50; // the longer step counts
	clocks.Step(1);
	CHECK(game.dt == 50);
}

TEST_CASE("a pause is left out, and the last interval before it counts twice") {
	Clocks clocks;
	CSysTimer& game = clocks.game;
	clocks.Step(100);
	clocks.Pass(7);
	game.Pause();
	CHECK(game.t == 107);
	clocks.Step(2000);
	game.Pause();
	CHECK(game.t == 107);
	game.Resume();
	CHECK(game.t == 114);
	game.Resume();
	clocks.Step(10);
	CHECK(game.t == 124);
}

TEST_CASE("a saved clock goes on from its time") {
	TestHost test;
	TestFolder folder;
	Clocks saved;
	saved.Step(5000);
	saved.game.Pause();
	CMedia out(false);
	REQUIRE(out.OpenForWrite("clock", "sav"));
	saved.game.Archive(out);
	out.Close();

	Clocks loaded;
	loaded.Pass(123456);
	CMedia in(false);
	REQUIRE(in.OpenForRead("clock", "sav"));
	loaded.game.Archive(in);
	in.Close();
	CHECK(!in.failed);
	CHECK(loaded.game.paused);
	loaded.Step(1000);
	CHECK(loaded.game.t == saved.game.t);
	loaded.game.Resume();
	loaded.Step(10);
	CHECK(loaded.game.t == saved.game.t + saved.game.dt + 10);
}
