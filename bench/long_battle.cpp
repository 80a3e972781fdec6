// Plays the battle for minutes or hours of game time, while players leave and join. With a single player, the game is saved and loaded now
// and then instead. Each line prints the quantities that would grow if the game leaked anything.
//
//     build/bench_long_battle [MINUTES [PLAYERS [MINUTES FROM SAVE TO SAVE]]]
#include "bench/battle.h"
#include "game/core/events/event.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr i32 MINUTE = 60000, FRAME = 33;

void PrintState(battle::Battle& battle, i32 minute) {
	size_t bytes = 0, blocks = 0;
	for (const TagReport& tag : battle.host.memory.Report()) {
		bytes += tag.bytes;
		blocks += tag.blocks;
	}
	std::printf("%4d min %5d entities %3d soldiers %4d crates %3d ragdolls awake %4d events %8zu KB in %6zu blocks %6.2f ms\n", minute,
	            g_pEM->GetEntityCount(), battle.CountSoldiers(), battle.CountAwake(ET_SIMPLEPHYSIC), battle.CountAwake(ET_RAGDOLL),
	            g_EventPool.GetUsedCount(), bytes / 1024, blocks,
	            battle.host.frameTimes.total * 1000 / f64(std::max<u64>(battle.host.frameTimes.frames, 1)));
	battle.PrintLog();
	std::fflush(stdout);
	battle.host.frameTimes = {};
}

} // namespace

int main(int count, char** words) {
	const auto read = [&](i32 place, i32 usual) { return count > place ? std::atoi(words[place]) : usual; };
	const i32 minutes = read(1, 2), players = read(2, battle::PLAYERS), minutesToSave = read(3, 10);
	battle::Battle battle(players);
	Host& host = battle.host;
	host.frameMilliseconds = FRAME;
	battle.JoinAll();
	for (i32 minute = 1; minute <= minutes; minute++) {
		for (i32 time = 0; time < MINUTE; time += FRAME) {
			battle.Frame();
		}
		if (players > 1) {
			const i32 client = 1 + minute % (players - 1);
			host.DisconnectClient(client);
			battle.Frame();
			battle.Join(client);
		} else if (minute % minutesToSave == 0) {
			battle.Run("save long");
			battle.Frame();
			battle.Run("load long");
		}
		PrintState(battle, minute);
	}
	return 0;
}
