// The cost of things that don't move: fires, which lock the links of the many ways around them, and unused objects in the pools.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "bench/linked_nodes.h"
#include "game/core/game_clock.h"
#include "game/effects/flame.h"
#include "game/entities/manager/entity_manager.h"
#include "game/physics/objects/physic_item.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 SIDE = 60, STEP = 1500, FRAMES = 200, FIRES = 256, PARKED = 500;

// A grid of nodes, each linked with its eight neighbours.
void DrawGrid(CNodeStorage& storage) {
	std::vector<QVec3> places;
	std::vector<std::pair<i32, i32>> links;
	for (i32 i = 0; i < SIDE * SIDE; i++) {
		const i32 x = i % SIDE, z = i / SIDE;
		places.push_back({f32(x * STEP), 0, f32(z * STEP)});
		for (i32 dx = -1; dx <= 1; dx++) {
			for (i32 dz = -1; dz <= 1; dz++) {
				if ((dx || dz) && x + dx >= 0 && x + dx < SIDE && z + dz >= 0 && z + dz < SIDE) {
					links.push_back({i, (z + dz) * SIDE + x + dx});
				}
			}
		}
	}
	FillGraph(storage, places, links);
	storage.IndexNodes(false);
}

f64 TimeFrames(TestGame& game, void (*before)()) {
	std::chrono::duration<f64, std::micro> time{};
	for (i32 i = 0; i < FRAMES; i++) {
		game.Advance(16);
		g_pSysTimer->Update(0);
		const auto start = std::chrono::steady_clock::now();
		if (before) {
			before();
		}
		g_pEM->Think();
		time += std::chrono::steady_clock::now() - start;
	}
	return time.count() / FRAMES;
}

void UnlockAll() {
	for (CFlame* flame = CFlame::GetNext(nullptr); flame; flame = CFlame::GetNext(flame)) {
		flame->m_Locker.Unlock();
	}
}

void MoveAll() {
	for (CFlame* flame = CFlame::GetNext(nullptr); flame; flame = CFlame::GetNext(flame)) {
		CEntity* thing = flame->m_Burning.Get();
		thing->SetOrigin(thing->origin + QVec3{20, 0, 0});
	}
}

void MeasureFires(TestGame& game) {
	DrawGrid(*g_pGroundNodes);
	for (i32 i = 0; i < FIRES; i++) {
		CEntity* thing = g_pEM->Create(ET_CUSTOM);
		thing->dwFlags &= ~EF_NOT_COUNTED;
		thing->SetOrigin({f32(i % 16 * 5000), 0, f32(i / 16 * 5000)});
		thing->room = 0;
		g_pEM->LinkToRooms(thing);
		CFlame::Ignite(thing, 100'000'000, 1);
	}
	std::printf("%d fires on things that stand still: %7.1f us a frame\n", FIRES, TimeFrames(game, nullptr));
	std::printf("the same, locking their links anew:  %7.1f us a frame\n", TimeFrames(game, UnlockAll));
	std::printf("on things that move on slowly:       %7.1f us a frame\n", TimeFrames(game, MoveAll));
}

void MeasureParked(TestGame& game) {
	std::vector<CPhysic*> taken;
	const f64 without = TimeFrames(game, nullptr);
	for (i32 i = 0; i < PARKED; i++) {
		taken.push_back(GetPhysicPool()->GetInstance(POOL_MEDIKIT));
	}
	for (CPhysic* item : taken) {
		if (item) {
			item->SetTransform({}, IDENTITY_MATRIX3.rows, 0);
			item->Destroy();
		}
	}
	TimeFrames(game, nullptr); // until nobody is awake
	std::printf("a frame without pooled objects %.1f us, with %d that lie ready %.1f us\n", without, PARKED, TimeFrames(game, nullptr));
}

} // namespace

int main() {
	SampleFolder folder;
	TestGame game;
	game.host.renders = false;
	if (!game.host.StartLevel("sample").empty() || !game.host.ConnectClient(0, "Ann").empty()) {
		return 1;
	}
	MeasureParked(game);
	MeasureFires(game);
}
