// Shots, compared with the mere traces along their ways; soldiers who fire without a pause; and the cost of making a weapon.
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <vector>

#include "bench/timing.h"
#include "engine/client_effects.h"
#include "engine/math/vector.h"
#include "engine/skip_bits.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/script_cache.h"
#include "game/creatures/monster.h"
#include "game/entities/manager/entity_manager.h"
#include "game/weapons/shots/lead_shots.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_manager.h"
#include "host/world/world.h"
#include "tests/physics/library/heap_watch.cpp"
#include "tests/support/test_host.h"

namespace {

constexpr i32 SHOTS = 1000;

// 200 things in a hall, and as many directions as shots.
struct Hall : TestFolder, TestGame {
	CEntityManager& em = *g_pEM;
	std::vector<QVec3> directions;

	Hall() {
		Write("test.map", "room hall\nvolume 0 -1000 0  20000 5000 20000\nbox 0 -500 0  20000 0 20000 surface 1\n"
		                  "box -500 0 0  0 5000 20000 surface 3\nbox 20000 0 0  20500 5000 20000 surface 3\n");
		if (std::string error = host.world->Load("test.map"); !error.empty()) {
			std::fprintf(stderr, "%s\n", error.c_str());
			std::exit(1);
		}
		for (i32 i = 0; i < 200; i++) {
			CEntity* entity = em.Create(ET_CUSTOM);
			entity->room = 0;
			entity->SetOrigin({f32(500 + i % 20 * 950), 500, f32(500 + i / 20 * 1900)});
			entity->SetLocalBox({{-200, -200, -200}, {200, 200, 200}});
			em.LinkToRooms(entity);
		}
		for (i32 i = 0; i < SHOTS; i++) {
			const f32 angle = f32(i) * 6.2831853f / SHOTS;
			directions.push_back({std::cos(angle), 0, std::sin(angle)});
		}
	}
	~Hall() { FlushEntities(); }
};

f64 Measure(i32 runs, const std::function<void()>& run) {
	run();
	return TimeRuns(runs, run)[size_t(runs / 2)];
}

void MeasureShots() {
	Hall hall;
	CEntity* shooter = hall.em.GetEntityAt(hall.em.GetFirstEntity());
	const QVec3 start = {10000, 600, 10500};
	const f64 traces = Measure(50, [&] {
		const BBox line = {};
		for (const QVec3& direction : hall.directions) {
			TraceResult result = {};
			const QVec3 end = start + direction * 100000;
			hall.em.Trace(&result, shooter, ET_ANY, &start, &end, &line, LETS_SHOTS_PASS);
		}
	});
	const TShotValues values = {.damage = 25, .force = 250, .hitEffect = EFX_BULLET_HIT, .range = 100000, .meansOfDeath = MOD_MP40};
	// Here the headless host records everything that the clients are sent, which takes longer than all the rest.
	TShotValues silent = values;
	silent.flags = ESF_AI_NOISE;
	const auto shoot = [&](const TShotValues& shots) {
		return Measure(50, [&] {
			for (const QVec3& direction : hall.directions) {
				TLeadShot shot;
				shot.Init(shooter, start, direction, shots);
				CWeapon::AddLeadShot(shot);
			}
			CWeapon::UpdateLeadShots();
			hall.recorder.Clear();
		});
	};
	std::printf("%d bare traces among 200 entities     %9.1f us\n", SHOTS, traces);
	std::printf("%d queued shots                       %9.1f us\n", SHOTS, shoot(silent));
	std::printf("the same with their effects             %9.1f us\n", shoot(values));
}

// Microseconds since the last call.
f64 Lap() {
	static auto last = std::chrono::steady_clock::now();
	const auto now = std::chrono::steady_clock::now();
	const f64 passed = std::chrono::duration<f64, std::micro>(now - last).count();
	last = now;
	return passed;
}

void MeasureSoldiers() {
	constexpr i32 SOLDIERS = 60, FRAMES = 1000, FRAME = 16;
	Hall hall;
	std::vector<CWeapon*> weapons;
	for (i32 i = 0; i < SOLDIERS; i++) {
		CMonster* soldier = hall.em.Create(ET_ACTOR)->GetMonster();
		soldier->m_nParty = EAP_NAZI;
		soldier->room = 0;
		soldier->SetOrigin({f32(1000 + i * 300), 100, f32(1000 + i * 300)});
		soldier->m_vWeaponOffset = {0, 400, 0};
		weapons.push_back(soldier->m_pWeapons[EWI_MP40] = g_pWeaponMgr->CreateWeapon(EWI_MP40, soldier, false, nullptr));
	}
	f64 input = 0, traces = 0, shots = 0;
	i32 count = 0;
	size_t heapCalls = 0;
	for (i32 frame = 0; frame < FRAMES; frame++) {
		hall.Advance(FRAME);
		g_pSysTimer->Update(0);
		hall.em.m_nFrameCounter++;
		const HeapWatch heap; // also counts the host, which records the effects of each shot
		Lap();
		for (CWeapon* weapon : weapons) {
			weapon->SetClipAmmo(32);
			weapon->OnInput(frame > 0, 1);
		}
		input += Lap();
		heapCalls += size_t(heap.Calls());
		for (i32 slot : *g_pLeadShots) {
			const TLeadShot& shot = (*g_pLeadShots)[slot];
			const QVec3 end = shot.m_vOrigin + shot.m_vDirection * shot.m_Values.range;
			const BBox line = {};
			TraceResult result = {};
			hall.em.Trace(&result, shot.m_Owner.Get(), ET_ANY, &shot.m_vOrigin, &end, &line, LETS_SHOTS_PASS);
			count++;
		}
		traces += Lap();
		CWeapon::UpdateLeadShots();
		shots += Lap();
		hall.recorder.Clear();
	}
	std::printf("%d soldiers fire %.1f shots a frame     %9.1f us, and %.2f calls to the heap\n", SOLDIERS, f64(count) / FRAMES,
	            input / FRAMES, f64(heapCalls) / FRAMES);
	std::printf("the bare traces of their shots          %9.1f us\n", traces / FRAMES);
	std::printf("their shots with all that follows       %9.1f us\n", shots / FRAMES);
}

void MeasureNewWeapons() {
	Hall hall;
	CMonster* soldier = hall.em.Create(ET_ACTOR)->GetMonster();
	soldier->m_nParty = EAP_NAZI;
	const auto make = [&](i32 id) {
		CWeapon* weapon = g_pWeaponMgr->CreateWeapon(id, soldier, false, nullptr);
		DeleteObject(weapon);
	};
	for (i32 id : {EWI_MP40, EWI_NONE}) {
		make(id); // writes the file, after which the cache has to look for it again
	}
	g_ScriptCache.Clear();
	std::printf("a new mp40 with a file of 142 values   %8.1f us\n", Measure(500, [&] { make(EWI_MP40); }));
	std::printf("new empty hands with one of 2          %8.1f us\n", Measure(500, [&] { make(EWI_NONE); }));
}

} // namespace

int main() {
	MeasureShots();
	MeasureSoldiers();
	MeasureNewWeapons();
}
