#include <doctest/doctest.h>

#include <memory>

#include "game/entities/manager/entity_manager.h"
#include "tests/support/test_host.h"

static void Hit(CPhysicBase& base, i32 frame, f32 depth) {
	const f32 position[4] = {depth, 0, 0, 0};
	const f32 normal[4] = {0, 1, 0, 0};
	CHECK_FALSE(base.ApplyHit(1, frame, depth, &g_PhysicWorldOwner, position, normal, 0, 0, nullptr));
}

TEST_CASE("the hardest contact of the latest frame is kept") {
	CPhysicBase base;
	Hit(base, 10, 0.5f);
	Hit(base, 10, 0.25f);
	CHECK(base.m_fHitStrength == 0.5f);
	Hit(base, 10, 0.75f);
	CHECK(base.m_vHitPoint[0] == 0.75f);
	Hit(base, 11, 0.125f);
	CHECK(base.m_fHitStrength == 0.125f);
	CHECK(base.m_nHitFrame == 11);
	CHECK(base.m_pHitOther == &g_PhysicWorldOwner);
	PhysicClearPendingHits();
}

TEST_CASE("an object that dies between two frames leaves the queue of hits") {
	CPhysicBase first, last;
	Hit(first, 1, 1);
	{
		CPhysicBase dying;
		Hit(dying, 1, 1);
		Hit(last, 1, 1);
	}
	PhysicProcessPendingHits();
	// Emptied: the next hits queue each object once more.
	Hit(first, 2, 1);
	Hit(last, 2, 1);
	PhysicProcessPendingHits();
}

TEST_CASE("user data as saves hold it") {
	TestHost host;
	auto manager = std::make_unique<CEntityManager>();
	CEntityManager* before = g_pEM;
	g_pEM = manager.get();
	manager->m_nRooms = 2;
	CRoom& room = manager->m_Rooms[1];
	room.m_nKind = POK_ROOM;
	room.m_pOwner = &room;

	CHECK(PhysicUserDataToId(nullptr) == -1);
	CHECK(PhysicUserDataToId(&g_PhysicWorldOwner) == -2);
	CHECK(PhysicUserDataToId(&g_PhysicLeadShots) == -3);
	CHECK(PhysicUserDataToId(&room) == 4097);
	for (CPhysicBase* base : {&g_PhysicWorldOwner, &g_PhysicLeadShots, static_cast<CPhysicBase*>(&room)})
		CHECK(PhysicIdToUserData(PhysicUserDataToId(base), false) == base);

	CHECK(PhysicIdToUserData(-7, true) == nullptr);
	CHECK(PhysicIdToUserData(4098, true) == nullptr);
	CHECK(PhysicIdToUserData(12, true) == nullptr);
	CHECK_FALSE(host.Printed("Can't convert"));
	CHECK(PhysicIdToUserData(-7, false) == nullptr);
	CHECK(host.Printed("Can't convert physic user data id -7 failed - bad id"));
	CHECK(PhysicIdToUserData(4098, false) == nullptr);
	CHECK(host.Printed("Can't convert physic user data id 2 to room"));
	CHECK(PhysicIdToUserData(4225 + 30, false) == nullptr);
	CHECK(host.Printed("Can't convert shifted physic user data id 30 to entity ptr"));
	g_pEM = before;
}
