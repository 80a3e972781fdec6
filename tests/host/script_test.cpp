#include <doctest/doctest.h>

#include "engine/math/angles.h"
#include "host/script.h"
#include "tests/support/test_host.h"

#include <cstring>
#include <sstream>

TEST_CASE("A wrong step tells what it expected, and changes nothing") {
	SampleFolder folder;
	TestGame game;
	ScriptRunner runner(game.host, [](const std::string&) {});
	const auto fails = [&](const char* line, const char* words) {
		CAPTURE(line);
		const std::string error = runner.RunLine(line);
		CHECK(error.find(words) != std::string::npos);
	};
	fails("frames 5", "no level is running");
	fails("end", "no level is running");
	fails("lua x = 1", "no level is running");
	REQUIRE(runner.RunLine("level sample") == "");
	REQUIRE(runner.RunLine("connect 0 Visitor") == "");
	REQUIRE(runner.RunLine("input 0 fire run yaw=90 forward=4800 buttons=0x200") == "");
	const UserCmd before = game.host.GetClient(0).input;
	CHECK(before.buttons == (UB_FIRE | UB_RUN | UB_DUCK));

	fails("frames five", "\"five\"");
	fails("frames 5 long", "\"long\"");
	fails("repeat often", "\"often\"");
	fails("set sv_maxclietns 4", "sv_maxclietns");
	fails("set sv_maxclients many", "many");
	fails("> sv_maxclietns 4", "sv_maxclietns");
	fails("connect 1 Guest", "sv_maxclients is 1");
	fails("input 0 use pitch=abc", "pitch=abc");
	fails("input 0 jump", "\"jump\"");
	fails("input 1 use", "\"1\" is not connected");
	fails("look 0 nobody", "\"nobody\"");
	fails("walk 0 3000", "x z");
	fails("choose 1", "no menu is open");
	fails("key", "code");
	fails("resume", "not paused");
	fails("admin 0 off", "keeps his rights");
	fails("debug stop", "break FILE LINE");
	fails("lua x = = 1", "x = = 1");
	fails("show", "nothing to show");
	CHECK(std::memcmp(&game.host.GetClient(0).input, &before, sizeof before) == 0);

	// A player's input continues from the previous line.
	REQUIRE(runner.RunLine("input 0 use") == "");
	CHECK(game.host.GetClient(0).input.yaw == 90);
	REQUIRE(runner.RunLine("look 0 lamp_switch") == "");
	const UserCmd& eyes = game.host.GetClient(0).input;
	const QVec3 ahead = AngleForward({-eyes.pitch, -eyes.yaw, 0});
	const QVec3 from = game.host.exports.pEntityManager->GetEntityState(game.host.GetClient(0).entity)->origin;
	const QVec3 way = QVec3{300, 0, 4000} - QVec3{from.x, 0, from.z};
	CHECK(Dot({ahead.x, 0, ahead.z}, way) == doctest::Approx(VectorLength({ahead.x, 0, ahead.z}) * VectorLength(way)));
	// A client's line may be meant for the level's scripts.
	CHECK(runner.RunLine("0> hello") == "");

	// The refusal says why.
	REQUIRE(runner.RunLine("set sv_maxclients 2") == "");
	REQUIRE(runner.RunLine("connect 1 Guest") == "");
	fails("save two", "can't be saved now: more than 1 client");

	std::istringstream script("show rooms\nexpect portal=1 rooms=hall,passage open=\nset sv_maxclietns 4\nend");
	std::string said;
	CHECK_FALSE(ScriptRunner(game.host, [&](const std::string& text) { said += text; }).Run(script, "a"));
	CHECK(said.ends_with("\na:3: there is no variable \"sv_maxclietns\"\n"));
	CHECK(said.find("expected") == std::string::npos);
	CHECK(game.host.IsLevelRunning());
}
