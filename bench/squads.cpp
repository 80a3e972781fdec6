// The decisions of 60 awake squads that know eight enemies each, compared with the same frames while the AI is paused.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "bench/large_soldiers.h"
#include "bench/large_ways.h"
#include "engine/event_args.h"
#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "tests/support/test_host.h"
#include "tools/brain_writer.h"

namespace {

constexpr i32 SIDE = 10, SOLDIERS = 60, ENEMIES = 8, FRAMES = 3000;
constexpr f32 FRAME_TIME = 1.0f / 60;

// Reads the facts that take longest to measure: the covers around the squad, and the ways to its enemies.
constexpr char BRAIN[] = R"(
description costly
template fight
	command attack checkalarm
	role fighter mandatory
		suits RoleSafers:3 plus 1
		prefers average ( EnemyRoleReachment EnemySafers:2 EnemyRoleDist times 0.001 )
		behavior attack
			variant open attack time 3
	step attack time 2
		plays fighter attack
condition known
	weight average ( SafersForGC:3 AvgDist times 0.001 Morale )
group all
	choice fight known
type soldier all
)";

void Measure(const char* what) {
	std::vector<f64> times;
	for (i32 frame = 0; frame < FRAMES; frame++) {
		g_fAITime += FRAME_TIME;
		g_nAIFrame++;
		const auto start = std::chrono::steady_clock::now();
		UpdateAllMasters();
		times.push_back(std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count());
	}
	f64 sum = 0;
	for (f64 time : times) {
		sum += time;
	}
	const f64 first = times[0];
	std::sort(times.begin(), times.end());
	std::printf("%-10s %8.3f %8.3f %8.3f %8.3f\n", what, sum / FRAMES, times[FRAMES * 99 / 100], times.back(), first);
}

// The most expensive question of a single soldier: where he finds cover, when none protects him. These covers have no open side.
void MeasureHiding(const std::vector<CActor*>& actors) {
	CVarsContainer words;
	words.Tokenize("hidetosafer 1000 70000 aroundself");
	f64 sum = 0, worst = 0;
	for (i32 i = 0; i < SOLDIERS; i++) {
		CBehavior* hiding = CreateBehavior(behavior_hidetosafer, actors[size_t(i)]);
		hiding->SetParametrs(words);
		const auto start = std::chrono::steady_clock::now();
		const bool hides = hiding->Begin();
		const f64 time = std::chrono::duration<f64, std::milli>(std::chrono::steady_clock::now() - start).count();
		if (hides) {
			std::puts("a soldier has found cover");
		}
		DeleteBehavior(hiding);
		sum += time;
		worst = std::max(worst, time);
	}
	std::printf("a search for cover that fails: %.3f on the average, %.3f at worst\n", sum / SOLDIERS, worst);
}

} // namespace

int main() {
	SampleCopy sample;
	TestGame game;
	std::string level = large_level::MakeRooms(SIDE);
	for (i32 i = 0; i < SOLDIERS + ENEMIES; i++) {
		level += large_level::MakeSoldier(i, SIDE, i < SOLDIERS ? "nazi" : "rebel");
	}
	sample.folder.Write("levels/post/post.map", level);
	sample.folder.Write("tai.brn", WriteBrain("squads", BRAIN));
	if (const std::string error = game.host.StartLevel("post"); !error.empty()) {
		std::puts(error.c_str());
		return 1;
	}
	large_level::DrawWays(*g_pGroundNodes, SIDE);
	large_level::AddCovers(*g_pGroundNodes);
	const std::vector<CActor*> actors = large_level::WakeSoldiers();
	for (i32 i = 0; i < SOLDIERS; i++) {
		CTAIMaster& squad = *actors[size_t(i)]->m_pMaster;
		squad.m_fMemoryTime = 1e6f;
		for (i32 enemy = 0; enemy < ENEMIES; enemy++) {
			squad.AddEnemy(0, actors[size_t(SOLDIERS + enemy)], 50);
		}
	}
	std::printf("%zu soldiers, %d nodes, %d templates; milliseconds for the squads of a frame\n", actors.size(), g_pGroundNodes->nodeCount,
	            g_pAIManager->m_Brain.m_Templates.GetCount());
	std::printf("%-10s %8s %8s %8s %8s\n", "", "mean", "99%", "worst", "first");
	Measure("deciding");
	g_bAIPaused = true;
	Measure("paused");
	g_bAIPaused = false;
	MeasureHiding(actors);
	return 0;
}
