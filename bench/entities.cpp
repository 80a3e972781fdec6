// Entities: frames of a full level, traces through a crowded room, and what clients are sent.
#include <cstdio>
#include <vector>

#include "bench/timing.h"
#include "engine/model.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/player/player.h"
#include "game/entities/manager/entity_manager.h"
#include "game/entities/traces/trace_request.h"
#include "host/world/world.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 ROOMS = 20, ROOM_SIZE = 20000;

size_t CountBlocks(MemoryManager& memory) {
	size_t blocks = 0;
	for (const TagReport& tag : memory.Report()) {
		blocks += tag.blocks;
	}
	return blocks;
}

// A row of rooms with closed doors. A client stands in the first, which holds all that is awake.
struct FullLevel : TestFolder, TestGame {
	CEntityManager& em = *g_pEM;

	FullLevel(i32 awake, i32 asleep) {
		std::string text;
		for (i32 i = 0; i < ROOMS; i++) {
			const std::string left = std::to_string(i * ROOM_SIZE), right = std::to_string((i + 1) * ROOM_SIZE);
			text += "room r" + std::to_string(i) + "\nvolume " + left + " 0 0  " + right + " 5000 20000\n";
			text += "box " + left + " -500 0  " + right + " 0 20000 surface 1\n";
		}
		Write("test.map", text);
		if (std::string error = host.world->Load("test.map"); !error.empty()) {
			std::fprintf(stderr, "%s\n", error.c_str());
			std::exit(1);
		}
		CEntity* player = Add(ET_PLAYER, 0, 0);
		em.m_pClients->GetRecord(0).entity = player;
		em.m_pClients->SetInUse(0, true);
		for (i32 i = 0; i < awake; i++) {
			em.AddEntityToLists(Add(ET_CUSTOM, 0, i), RLB_PVS);
		}
		for (i32 i = 0; i < asleep; i++) {
			Add(ET_CUSTOM, 1 + i % (ROOMS - 1), i);
		}
	}
	CEntity* Add(u32 type, i32 room, i32 place) {
		CEntity* entity = em.Create(type);
		entity->room = room;
		entity->origin = {f32(room * ROOM_SIZE + 500 + place % 20 * 950), 500, f32(500 + place / 20 * 950)};
		entity->localBox = {{-200, -200, -200}, {200, 200, 200}};
		em.LinkToRooms(entity);
		return entity;
	}
	void Frame() {
		Advance(16);
		g_pSysTimer->Update(0);
		em.Think();
	}
};

void Measure(MemoryManager& memory, const char* name, i32 runs, const std::function<void()>& run) {
	run();
	const size_t blocks = CountBlocks(memory);
	const std::vector<f64> times = TimeRuns(runs, run);
	std::printf("%-58s %9.2f us, worst of 99 %% %9.2f us, %zu blocks taken\n", name, times[times.size() / 2],
	            times[times.size() * 99 / 100], CountBlocks(memory) - blocks);
}

} // namespace

int main() {
	{
		FullLevel level(400, 0);
		Measure(level.host.memory, "frame: 400 entities awake, none asleep", 2000, [&] { level.Frame(); });
	}
	{
		FullLevel level(400, 3694);
		Measure(level.host.memory, "frame: 400 entities awake, 3694 asleep", 2000, [&] { level.Frame(); });
		std::vector<CEntityState> states(MAX_ENTITIES);
		i32 sent = 0;
		Measure(level.host.memory, "what a client is sent of them", 2000,
		        [&] { sent = level.em.GetClientEntityStates(0, states.data(), MAX_ENTITIES); });
		std::printf("%-58s %9d\n", "  entities sent", sent);
		level.em.m_pClients->SetInUse(0, false);
		Measure(level.host.memory, "frame without a client: all 4095 entities run", 500, [&] { level.Frame(); });
	}
	{
		FullLevel level(0, 0);
		Measure(level.host.memory, "4094 triggers of the level made and flushed", 20, [&] {
			for (i32 i = 0; i < MAX_ENTITIES - 1; i++) {
				level.Add(ET_TRIGGER, i % ROOMS, i)->nModel = LEVEL_MODEL_BIT | i;
			}
			FlushEntities();
			level.host.recorder.Clear();
		});
	}
	for (i32 crowd : {200, 1500}) {
		// One look at a body through a crowd: a trace to each of its parts.
		FullLevel level(crowd, 0);
		const QVec3 eye = {100, 800, 150}, target = {16000, 1200, 9500};
		const BBox box = {{-20, -20, -20}, {20, 20, 20}};
		const auto look = [&] {
			for (i32 part = -3; part <= 3; part++) {
				const QVec3 end = target + QVec3{0, f32(part) * 200, 0};
				TraceResult result{};
				TraceRequest request;
				request.result = &result;
				request.start = &eye;
				request.end = &end;
				request.box = &box;
				SweepTraceOverlap(request);
			}
		};
		const std::string name = "seven traces among " + std::to_string(crowd) + " entities";
		Measure(level.host.memory, name.c_str(), 5000, look);
	}
	{
		FullLevel level(200, 0);
		const QVec3 start = {100, 2000, 100}, through = {19000, 500, 9900}, free = {19000, 2000, 9900};
		const BBox ray, body = {{-200, -200, -200}, {200, 200, 200}};
		TraceResult result{};
		const auto trace = [&](const QVec3& end, const BBox& box) { level.em.Trace(&result, nullptr, ET_ANY, &start, &end, &box, 0); };
		Measure(level.host.memory, "trace among 200 entities: a ray that hits", 5000, [&] { trace(through, ray); });
		Measure(level.host.memory, "trace among 200 entities: a body that hits", 5000, [&] { trace(through, body); });
		Measure(level.host.memory, "trace among 200 entities: a ray that passes over them", 5000, [&] { trace(free, ray); });
	}
}
