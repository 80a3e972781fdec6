// 24 sentries who wait for an enemy at places without cover, compared with 24 soldiers who walk through the same level.
#include <algorithm>
#include <chrono>
#include <cstdio>

#include "bench/large_soldiers.h"
#include "bench/large_ways.h"
#include "game/ai/squads/tai_master.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 SIDE = 10, SOLDIERS = 24, FRAMES = 1800;

// Gives each soldier the order with his own marker.
void Measure(Host& host, const std::vector<CActor*>& actors, const char* what, const char* order, const char* rest) {
	for (size_t i = 0; i < actors.size(); i++) {
		actors[i]->AIT_SetBehavior(-1, (order + std::to_string(i) + rest).c_str());
	}
	host.RunFrames(30);
	std::vector<f64> times;
	for (i32 frame = 0; frame < FRAMES; frame++) {
		const auto start = std::chrono::steady_clock::now();
		host.RunFrames(1);
		times.push_back(std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count());
	}
	std::sort(times.begin(), times.end());
	std::printf("%-14s %8.3f %8.3f %8.3f   the first does: %s\n", what, times[FRAMES / 2], times[FRAMES * 99 / 100], times.back(),
	            actors[0]->GetBehaviorDebugName());
}

} // namespace

int main() {
	SampleCopy sample;
	TestGame game;
	std::string level = large_level::MakeRooms(SIDE);
	for (i32 i = 0; i < SOLDIERS; i++) {
		level += large_level::MakeSoldier(i, SIDE, "nazi");
	}
	sample.folder.Write("levels/post/post.map", level);
	if (const std::string error = game.host.StartLevel("post"); !error.empty()) {
		std::puts(error.c_str());
		return 1;
	}
	game.host.renders = false;
	large_level::DrawWays(*g_pGroundNodes, SIDE);
	const std::vector<CActor*> actors = large_level::WakeSoldiers();
	for (size_t i = 0; i < actors.size(); i++) {
		CEntity* marker = g_pEM->Create(ET_CUSTOM);
		marker->SetName(("post" + std::to_string(i)).c_str(), false);
		marker->origin = {large_level::ROOM * SIDE - 5000, 0, large_level::ROOM * SIDE - 5000};
		actors[i]->AddWeapon(EWI_MP40);
		actors[i]->m_dwActorSettings |= AIAP_MANUALSLEEP;
		actors[i]->Post(NewEvent(ET_ForceWakeUp));
	}
	game.host.RunFrames(60);
	for (CActor* actor : actors) {
		actor->m_pMaster->Suspend();
	}
	std::printf("%zu soldiers, %d nodes; milliseconds of a whole frame\n%-14s %8s %8s %8s\n", actors.size(), g_pGroundNodes->nodeCount, "",
	            "median", "99%", "worst");
	Measure(game.host, actors, "holdposition", "holdposition post", " 40000 20 def");
	Measure(game.host, actors, "movetopoint", "movetopoint run move movetomarker post", "");
	return 0;
}
