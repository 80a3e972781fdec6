// The frames in which a player joins a multiplayer game, or comes back to life, compared with an ordinary one.
//
// The players come from the tests. They contain checks, which only work inside a test case.
#define DOCTEST_CONFIG_IMPLEMENT_WITH_MAIN
#include <doctest/doctest.h>

#include <chrono>
#include <cstdio>

#include "tests/creatures/player_game.h"

template <class Work>
static f64 Measure(const Work& work) {
	const auto start = std::chrono::steady_clock::now();
	work();
	return std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count();
}

TEST_CASE("players") {
	static constexpr i32 PLAYERS = 16, FRAMES = 1000;
	PlayerGame game(1);
	gm->pConsole->SetVariableInt("sv_maxclients", PLAYERS);
	game.host.RunFrames(10);
	const auto join = [&game](i32 client) {
		game.host.ConnectClient(client, "Ann" + std::to_string(client));
		game.host.RunFrames(1);
	};
	std::printf("the first one joins    %7.3f ms: the files of all weapons are read\n", Measure([&] { join(0); }));
	f64 joins = 0, revivals = 0;
	for (i32 client = 1; client < PLAYERS; client++) {
		joins += Measure([&] { join(client); });
	}
	std::printf("another one joins      %7.3f ms\n", joins / (PLAYERS - 1));
	for (i32 client = 0; client < PLAYERS; client++) {
		CPlayer* player = game.GetPlayer(client);
		player->SetSpectatorTarget(NO_ENTITY, false);
		revivals += Measure([&] {
			player->Revive();
			game.host.RunFrames(1);
		});
		player->SetOrigin({f32(client % 4) * 5000, 10, f32(client / 4) * 5000});
	}
	std::printf("one comes back to life %7.3f ms\n", revivals / PLAYERS);
	std::printf("a frame of 16 players  %7.3f ms\n", Measure([&] { game.host.RunFrames(FRAMES); }) / FRAMES);
}
