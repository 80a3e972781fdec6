#include <doctest/doctest.h>

#include <vector>

#include "engine/stream/media.h"
#include "game/physics/forces/force_field.h"
#include "game/physics/library/collision/quadtree_space.h"
#include "game/physics/world/stepper.h"
#include "host/world/world.h"
#include "tests/entities/entity_game.h"

// How often the entity occurs in the lists of rooms and types.
static i32 CountLinks(CEntityManager& em, const CEntity* entity) {
	i32 links = 0, wrongCounts = 0;
	for (const CRoom& room : em.m_Rooms) {
		for (const CEntity* e = room.m_pFirstEntity; e; e = e->m_pRoomNext) {
			links += e == entity;
		}
		for (i32 list = 0; list < ROOM_LIST_COUNT; list++) {
			i32 length = 0;
			for (const CEntity* e = room.m_pListHead[list]; e; e = e->m_pListNext[list]) {
				links += e == entity;
				length++;
			}
			wrongCounts += length != room.m_nListCount[list];
		}
	}
	for (const CEntity* head : em.m_pTypeHead) {
		for (const CEntity* e = head; e; e = e->m_pTypeNext) {
			links += e == entity;
		}
	}
	CHECK(wrongCounts == 0);
	return links;
}

TEST_CASE("an entity stands in one room and its lists") {
	EntityGame game;
	CRoom& first = game.em.m_Rooms[1];
	CRoom& second = game.em.m_Rooms[2];
	CEntity* other = game.Add(ET_TRIGGER, {}, 2);
	other->SetFlags(false, EF_NOT_SOLID);
	CEntity* trigger = game.em.Create(ET_TRIGGER);
	trigger->dwFlags &= ~EF_NOT_SOLID;
	game.em.AddEntityToLists(trigger, RLB_PVS);
	CHECK(CountLinks(game.em, trigger) == 0);
	game.Place(*trigger, {}, 1);
	CHECK(CountLinks(game.em, trigger) == 4);
	CHECK(first.m_nCountedEntities == 1);
	CHECK(game.em.m_nRooms == 3);

	game.Place(*trigger, {}, 2);
	CHECK(CountLinks(game.em, trigger) == 4);
	CHECK(first.m_pFirstEntity == nullptr);
	CHECK(first.m_nCountedEntities == 0);
	CHECK(second.m_nListCount[RL_TOUCH] == 2);
	CHECK(second.m_pLastEntity == trigger);
	CHECK(second.m_pListTail[RL_PVS] == trigger);
	CHECK(game.em.m_pTypeTail[0] == trigger);

	// Flags that decide about counting change between leaving and entering.
	game.em.UnlinkFromRoomLists(trigger);
	trigger->dwFlags |= EF_NOT_SOLID;
	game.em.LinkToRooms(trigger);
	CHECK(second.m_nCountedEntities == 1);
	CHECK(CountLinks(game.em, trigger) == 4);

	// A change of lists takes the entity to their end.
	game.em.AddEntityToLists(other, RLB_PVS);
	CHECK(second.m_pListTail[RL_TOUCH] == other);
	game.em.RemoveEntityFromLists(other, RLB_TOUCH);
	CHECK(second.m_nListCount[RL_TOUCH] == 1);
	CHECK(other->m_pListPrev[RL_TOUCH] == nullptr);

	SUBCASE("a room that can't exist") {
		game.Place(*trigger, {}, 128);
		CHECK(game.Printed("Room number (128) is greater than max allowed (128). Contact programmers."));
		CHECK(CountLinks(game.em, trigger) == 0);
		CHECK(game.em.m_nRooms == 3);
	}
	SUBCASE("no room") {
		game.Place(*trigger, {}, -5);
		CHECK(CountLinks(game.em, trigger) == 0);
		CHECK(trigger->m_nListRoom == -1);
		CHECK(second.m_nCountedEntities == 1);
	}
}

TEST_CASE("a room's boxes are computed again only when an entity leaves them") {
	EntityGame game;
	CRoom& room = game.em.m_Rooms[0];
	CEntity* walker = game.Add(ET_CUSTOM);
	game.Add(ET_CUSTOM, {10000, 0, 0});
	CEntity* ghost = game.Add(ET_CUSTOM, {0, 0, 50000});
	game.em.UnlinkFromRoomLists(ghost);
	ghost->dwFlags |= EF_HIDDEN;
	game.em.LinkToRooms(ghost);
	CHECK(room.TestEntityBox(walker, {}));
	room.UpdateBounds();
	CHECK(room.m_EntityBox.max == QVec3{10500, 500, 50500});
	CHECK(room.m_CountedBox.max == QVec3{10500, 500, 500});
	CHECK(room.m_nTouchCount == 0);
	// Every way out is near.
	CHECK(room.TestEntityBox(walker, {}));
	CHECK((room.m_dwFlags & RF_BOUNDS_OUT_OF_DATE));

	room.UpdateBounds();
	room.m_EntityBox = room.m_CountedBox = {{-9000, -9000, -9000}, {9000, 9000, 9000}};
	CHECK(!room.TestEntityBox(walker, {100, 0, 0}));
	CHECK(room.TestEntityBox(walker, {8000, 0, 0}));
}

TEST_CASE("view lists") {
	EntityGame game;
	CRoom& room = game.em.m_Rooms[0];
	CEntity* entity = game.Add(ET_DUMMY);
	CEntity* next = game.Add(ET_DUMMY);
	room.AddViewLink(entity, RVL_VIEWED_FROM);
	room.AddViewLink(next, RVL_VIEWED_FROM);
	room.AddViewLink(entity, RVL_VIEWED_FROM);
	CHECK(game.Printed("Error 'viewed_from' or 'locatein' used twice 1[0]:UNNAMED"));
	CHECK(room.m_ViewLists[RVL_VIEWED_FROM].count == 2);
	CHECK(room.m_ViewLists[RVL_VIEWED_FROM].head->entity == next);
	CHECK((entity->m_dwState & ESB_IN_VIEW_LIST));
	CHECK(room.RemoveViewLink(entity, RVL_VIEWED_FROM));
	CHECK(!room.RemoveViewLink(entity, RVL_VIEWED_FROM));
	CHECK(!room.RemoveViewLink(next, RVL_LOCATED_IN));
	CHECK(room.m_ViewLists[RVL_VIEWED_FROM].tail->entity == next);
}

TEST_CASE("an event for a room reaches its entities of some types") {
	EntityGame game;
	const i32 before = g_EventPool.GetUsedCount();
	CEntity* door = game.Add(ET_DOOR);
	CEntity* dummy = game.Add(ET_DUMMY);
	game.em.m_Rooms[0].PostEventToEntities(NewEvent(ET_Test), ET_DOOR);
	CHECK(door->GetQueuedCount() == 1);
	CHECK(dummy->GetQueuedCount() == 0);
	CHECK(g_EventPool.GetUsedCount() == before + 1);
}

TEST_CASE("a room comes back from a save with those that it sees") {
	TestFolder folder;
	EntityGame game;
	CRoom& room = game.em.m_Rooms[0];
	for (i32 i = 0; i < 3; i++) {
		room.AddViewLink(game.Add(ET_DUMMY), RVL_LOCATED_IN);
	}
	room.m_nCountedEntities = 12;
	auto archive = [&](bool write) {
		CMedia media(true);
		REQUIRE((write ? media.OpenForWrite("room", "sav") : media.OpenForRead("room", "sav")));
		room.Archive(media);
		media.Close();
		return !media.failed;
	};
	auto seen = [&] {
		std::vector<i32> indices;
		for (const CRoom::ViewNode* node = room.m_ViewLists[RVL_LOCATED_IN].head; node; node = node->next) {
			indices.push_back(node->entity->dwNumber);
		}
		CHECK(room.m_ViewLists[RVL_LOCATED_IN].count == i32(indices.size()));
		return indices;
	};
	REQUIRE(archive(true));
	room.m_nCountedEntities = 0;
	CHECK(archive(false));
	CHECK(seen() == std::vector<i32>{2, 1, 0});
	CHECK(room.m_nCountedEntities == 12);

	SUBCASE("without one that is gone") {
		game.Remove(1);
		CHECK(archive(false));
		CHECK(game.Printed("CRoom::ArchiveEntList loading error line 419"));
		CHECK(seen() == std::vector<i32>{2, 0});
	}
	SUBCASE("a number that no entity can have ends the load") {
		game.em.GetEntityAt(1)->dwNumber = 5000;
		REQUIRE(archive(true));
		game.em.GetEntityAt(1)->dwNumber = 1;
		CHECK(!archive(false));
		CHECK(seen() == std::vector<i32>{2});
	}
	SUBCASE("so does an impossible count") {
		room.m_nCountedEntities = -1;
		REQUIRE(archive(true));
		CHECK(!archive(false));
	}
}

namespace {
struct Ragdoll : CEntity {
	f32 score = 0;
	bool asked = false;
	f32 GetRemovalScore(CEntity* viewer, bool overcrowded) override { return score; }
	void RequestRemoval() override { asked = true; }
};
} // namespace

TEST_CASE("a room asks its superfluous ragdolls to go, one in a frame") {
	EntityGame game;
	CEntity* player = game.Add(ET_PLAYER);
	game.em.m_pClients->GetRecord(0).entity = player;
	game.em.m_pClients->SetInUse(0, true);
	CRoom& room = game.em.m_Rooms[0];
	Ragdoll ragdolls[7];
	for (i32 i = 0; i < 7; i++) {
		ragdolls[i].m_dwListMask = RLB_RAGDOLL;
		ragdolls[i].score = f32(100 + (i + 3) % 7);
		room.EnterLists(&ragdolls[i]);
	}
	auto frame = [&] {
		room.Update();
		i32 gone = -1;
		for (i32 i = 0; i < 7; i++) {
			if (ragdolls[i].asked) {
				CHECK(gone == -1);
				gone = i;
				ragdolls[i].asked = false;
				ragdolls[i].m_dwState |= ESB_DELETED;
			}
		}
		return gone;
	};
	SUBCASE("the farthest first, as long as six are left") {
		CHECK(frame() == 3);
		CHECK(frame() == 2);
		CHECK(frame() == -1);
	}
	SUBCASE("only when more than three may go") {
		for (i32 i = 0; i < 4; i++) {
			ragdolls[i].score = 0;
		}
		CHECK(frame() == -1);
		ragdolls[0].score = 1;
		CHECK(frame() == 6);
	}
	SUBCASE("those that still move don't count") {
		ragdolls[0].score = ragdolls[1].score = -1;
		CHECK(frame() == -1);
	}
	SUBCASE("with several players the one who wants it least decides") {
		gm->pConsole->SetVariableInt("g_gamemode", 1);
		CHECK(frame() == 3);
	}
	game.em.m_Rooms[0].Reset();
}

// --- Rooms of a level ---

namespace {
// Rooms with the physics world that they divide.
struct RoomSpaces : TestFolder, EntityGame {
	RoomSpaces() { g_pPhysicThread = &stepper; }
	~RoomSpaces() {
		FlushEntities();
		host.world->Clear();
		g_pPhysicThread = nullptr;
	}
	void Load(const std::string& map) {
		Write("test.map", map);
		REQUIRE(host.world->Load("test.map") == "");
		InitializeAllRooms();
	}
	// The depth of the room's quad-tree; 0 for a simple space.
	i32 Depth(i32 room) {
		physics::dxSpace* space = em.m_Rooms[room].m_pSpace;
		REQUIRE(space);
		CHECK(space->parent_space == stepper.m_pSpace);
		CHECK(space->data == static_cast<CPhysicBase*>(&em.m_Rooms[room]));
		auto* tree = dynamic_cast<physics::dxQuadTreeSpace*>(space);
		return tree ? tree->depth : 0;
	}

	CPhysicThread stepper;
};

const std::string THREE_ROOMS = R"(
room small
volume -19000 0 0  19000 100 100
room Middle
volume 0 0 0  100 100 78000
room large
volume 0 0 0  398000 100 100
)";
} // namespace

TEST_CASE("large rooms divide their collision space") {
	RoomSpaces game;
	gm->pConsole->SetVariableString("game_physic_noblood_roomlist", "large, middle");
	game.Load(THREE_ROOMS);
	CHECK(game.em.m_nRooms == 3);
	const BBox& box = game.em.m_Rooms[0].m_RoomBox;
	CHECK(box.min == QVec3{-20000, -1000, -1000});
	CHECK(box.max == QVec3{20000, 131100, 1100});
	CHECK(game.Depth(0) == 0);
	CHECK(game.Depth(1) == 3);
	CHECK(game.Depth(2) == 4);
	CHECK(!(game.em.m_Rooms[1].m_dwFlags & RF_NO_BLOOD));
	CHECK((game.em.m_Rooms[2].m_dwFlags & RF_NO_BLOOD));
	CHECK(game.em.FindRoomByName("Middle") == 1);
	CHECK(game.em.FindRoomByName("middle") == -1);
	CHECK(game.em.m_Rooms[7].GetName() == std::string("<unknow_room>"));

	// Rooms that no volume describes hold nothing to divide.
	game.em.m_Rooms[9].m_RoomBox = CRoom::NO_EXTENT;
	game.em.m_Rooms[9].AddRef(true);
	CHECK(game.Depth(9) == 0);
	CHECK(game.em.m_Rooms[9].m_nSpaceUsers == 1);
}

TEST_CASE("wind widens the rooms along its way") {
	RoomSpaces game;
	CForceField field;
	field.m_vForce = {0, -3, -4};
	g_pForceField = &field;
	game.Load(THREE_ROOMS);
	g_pForceField = nullptr;
	const BBox& box = game.em.m_Rooms[0].m_RoomBox;
	CHECK(box.min.x == -20000);
	CHECK(box.min.y == doctest::Approx(-37000));
	CHECK(box.max.z == doctest::Approx(49100));
}

TEST_CASE("an object outside of all rooms ends their start") {
	RoomSpaces game;
	game.Load(THREE_ROOMS + "object lost 5\nat 0 -90000 0\n");
	CHECK(game.Printed("Object 'lost' is not in any room"));
	CHECK(game.em.m_Rooms[0].m_pSpace == nullptr);
	CHECK(game.em.m_Rooms[0].m_RoomBox.min.x == -19000);
}
