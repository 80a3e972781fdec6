// The entity table, rooms and spatial queries of a full level.
#include <chrono>
#include <cstdio>
#include <functional>
#include <random>

#include "engine/math/vector.h"
#include "game/entities/entity.h"
#include "game/entities/entity_list.h"
#include "game/entities/entity_manager.h"
#include "tests/support/test_host.h"

namespace {

constexpr i32 ROOMS = 40;
constexpr f32 ROOM_SIZE = 20000;

void Measure(const char* name, i32 rounds, const std::function<void(i32)>& run) {
	const auto start = std::chrono::steady_clock::now();
	for (i32 i = 0; i < rounds; i++) {
		run(i);
	}
	const std::chrono::duration<f64, std::nano> time = std::chrono::steady_clock::now() - start;
	std::printf("%-52s %9.0f ns\n", name, time.count() / rounds);
}

// The rooms stand in a row.
void Place(CEntity& entity, const QVec3& at) {
	entity.origin = at;
	entity.room = i32(at.x / ROOM_SIZE);
	entity.m_WorldBox = {at - QVec3{300, 300, 300}, at + QVec3{300, 300, 300}};
	entity.m_dwState |= ESB_WORLD_BOX_VALID;
	g_pEM->LinkToRooms(&entity);
}

} // namespace

int main() {
	TestGame game;
	std::mt19937 random(1);
	std::uniform_real_distribution<f32> along(0, ROOMS * ROOM_SIZE), across(0, ROOM_SIZE);
	Measure("make an entity and place it", MAX_ENTITIES,
	        [&](i32) { Place(*g_pEM->Create(ET_DUMMY), {along(random), 0, across(random)}); });

	CEntity* walker = g_pEM->GetEntityAt(100);
	Measure("move to another room", 1000000, [&](i32 i) {
		walker->room = i % ROOMS;
		g_pEM->LinkToRooms(walker);
	});
	Place(*walker, {0, 0, 0});

	i64 found = 0;
	auto centre = [](i32 i) { return QVec3{f32(i % 400) * 2000, 0, ROOM_SIZE / 2}; };
	auto boxAround = [&](i32 i) { return BBox{centre(i) - QVec3{2000, 2000, 2000}, centre(i) + QVec3{2000, 2000, 2000}}; };
	Measure("entities in a box of 4 m", 100000, [&](i32 i) {
		TEntityList list;
		found += g_pEM->GetEntitiesInBox(boxAround(i), ET_ANY, 0, &list);
	});
	Measure("the same after an entity has left its room's boxes", 100000, [&](i32 i) {
		TEntityList list;
		g_pEM->m_Rooms[boxAround(i).min.x > 0 ? i32(boxAround(i).min.x / ROOM_SIZE) : 0].m_dwFlags |= RF_BOUNDS_OUT_OF_DATE;
		found += g_pEM->GetEntitiesInBox(boxAround(i), ET_ANY, 0, &list);
	});
	Measure("the 10 nearest within 5 m", 100000, [&](i32 i) {
		TEntityList list;
		found += g_pEM->GetEntitiesInRadius(NO_ENTITY, centre(i), 5000, ET_ANY, 0, list, 10);
	});
	Measure("an unknown name", 10000, [&](i32) { found += g_pEM->FindEntityIndexByName("nobody"); });
	Measure("end of the level", 1, [](i32) { FlushEntities(); });
	std::printf("%-52s %9zu KB\n", "the manager with its tables", im->AllocatedInTag(TAG_PERMANENT) / 1024);
	return found == 0;
}
