// Homing missiles that don't see their targets: in normal flight, and with a path search in every frame.
#include <chrono>
#include <cstdio>
#include <string>
#include <vector>

#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/game_clock.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/projectiles/projectile.h"
#include "host/world/world.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 MISSILES = 32, SIDE = 60, SPACING = 1500, FRAMES = 400;

// A grid of ways through the air of a wide hall.
void DrawAirWays(CNodeStorage& air) {
	air.Clear();
	if (!air.AllocateNodes(SIDE * SIDE) || !air.AllocateLinks(4 * SIDE * (SIDE - 1))) {
		std::puts("no memory for the ways");
		std::exit(1);
	}
	i32 links = 0;
	for (i32 i = 0; i < SIDE * SIDE; i++) {
		TNavNode& node = air.nodes[i];
		node.id = i16(i);
		node.pos = {f32(i % SIDE * SPACING), 5000, f32(i / SIDE * SPACING)};
		node.flags = NNF_FLY;
		node.radius = 600;
		node.height = 2400;
		node.links = &air.links[links];
		for (const i32 next : {i - SIDE, i % SIDE ? i - 1 : -1, i % SIDE < SIDE - 1 ? i + 1 : -1, i + SIDE}) {
			if (next >= 0 && next < SIDE * SIDE) {
				TNavLink& link = air.links[links++];
				link.target = i16(next);
				link.flags = NLF_AUTO;
				link.length = SPACING;
				link.passableWidth = 1200;
				link.passableHeight = 2400;
				node.linkCount++;
			}
		}
	}
	air.loaded = true;
	air.IndexNodes(false);
}

struct Hall : TestFolder, TestGame {
	std::vector<CProjectile*> missiles;

	Hall() {
		Write("test.map", "room hall\nvolume -10000 0 -10000  100000 10000 100000\n");
		if (std::string error = host.world->Load("test.map"); !error.empty()) {
			std::fprintf(stderr, "%s\n", error.c_str());
			std::exit(1);
		}
		DrawAirWays(*g_pFlyNodes);
		for (i32 i = 0; i < MISSILES; i++) {
			CEntity* target = Add(ET_CUSTOM, {88000, 5000, f32(i * 2700)});
			auto* missile = static_cast<CProjectile*>(Add(ET_PROJECTILE, {0, 5000, f32((MISSILES - 1 - i) * 2700)}));
			missile->m_Info.m_nKind = EPK_HOMING;
			missile->m_nTarget = target->GetRef();
			missile->m_vFlight = {5000, 0, 0};
			missile->m_fTimer = 1e9;
			missiles.push_back(missile);
		}
	}
	~Hall() {
		FlushEntities();
		g_pFlyNodes->Clear();
	}
	CEntity* Add(u32 type, const QVec3& at) {
		CEntity* entity = g_pEM->Create(type);
		entity->room = 0;
		entity->SetOrigin(at);
		g_pEM->LinkToRooms(entity);
		return entity;
	}
	// Microseconds that all missiles take in a frame.
	f64 Fly(bool searchesAlways) {
		f64 total = 0;
		for (i32 frame = 0; frame < FRAMES; frame++) {
			Advance(16);
			g_pSysTimer->Update(0);
			const auto start = std::chrono::steady_clock::now();
			for (CProjectile* missile : missiles) {
				if (searchesAlways) {
					missile->m_nFlyNode = -1;
				}
				missile->Update();
			}
			total += std::chrono::duration<f64, std::micro>(std::chrono::steady_clock::now() - start).count();
		}
		return total / FRAMES;
	}
};

} // namespace

int main() {
	for (const bool searchesAlways : {false, true}) {
		Hall hall;
		std::printf("%d homing missiles, %s: %.1f us a frame\n", MISSILES, searchesAlways ? "a search in each frame" : "as they fly",
		            hall.Fly(searchesAlways));
	}
}
