#include <doctest/doctest.h>

#include "engine/stream/media.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/entities/rooms/packed_rooms.h"
#include "game/entities/traces/trace_request.h"
#include "tests/ai/navigation/nav_game.h"

// Two nodes a metre apart that claim to have a door between them.
struct DoorGame : NavGame {
	CEntity* door = nullptr;

	explicit DoorGame(bool withDoor) {
		Draw({{0, 0, 0}, {1000, 0, 0}}, {{0, 1, NLF_DOOR}, {1, 0, NLF_DOOR}}, NNF_DOOR);
		ground.nodes[1].pos.z = 1;
		ground.IndexNodes(false);
		REQUIRE(ground.SaveStorage());
		if (withDoor) {
			// Index 0 is no good test.
			Add(ET_CUSTOM, {5000, 0, 0});
			door = Add(ET_DOOR, {500, 0, 0});
			door->m_WorldBox = {{450, -500, -500}, {550, 500, 500}};
		}
		recorder.Clear();
	}
	bool HasLinks(i32 doorIndex) {
		const i32 flag = doorIndex == NO_ENTITY ? 0 : i32(NLF_DOOR);
		return std::all_of(ground.links, ground.links + 2,
		                   [&](const TNavLink& link) { return link.door == doorIndex && (link.flags & NLF_DOOR) == flag; });
	}
	bool HasDoorNodes() { return ground.nodes[0].flags & ground.nodes[1].flags & NNF_DOOR; }
};

TEST_CASE("links find the door that they lead through") {
	DoorGame game(true);
	game.ground.CheckDoorLinks();
	CHECK(game.HasLinks(game.door->dwNumber));
	CHECK(game.HasDoorNodes());
	game.ground.ReportDoorLinks();
	CHECK_MESSAGE(game.Lines() == "", game.Lines());

	// The file knows no door. The leaf of a barrier begins above the nodes.
	for (const f32 bottom : {-500.0f, 400.0f}) {
		CAPTURE(bottom);
		game.door->m_WorldBox.min.y = bottom;
		game.host.commands.Run(-1, "loadnodes");
		CHECK(game.HasLinks(game.door->dwNumber));
	}

	game.ground.links[0].flags &= u16(~NLF_DOOR);
	game.ground.ReportDoorLinks();
	CHECK(game.Printed("door link error: link from 0 to 1 pass through the door 1, but this link is not markered"));

	// Whatever gets its index isn't taken for the door.
	const i32 index = game.door->dwNumber;
	game.em.Destroy(game.door);
	CHECK(game.Add(ET_DOOR, {5000, 0, 0})->dwNumber == index);
	CHECK(game.ground.links[1].door == NO_ENTITY);
}

TEST_CASE("the way of a lift doesn't lead through the door above it") {
	DoorGame game(true);
	game.door->m_WorldBox = {{450, 1300, -500}, {550, 3500, 500}};
	CHECK(IsTraceHit(DoorTraceNodes({0, 500, 0}, {1000, 500, 0})));
	CHECK_FALSE(IsTraceHit(DoorTraceNodes({0, 0, 0}, {1000, 1500, 0})));
}

TEST_CASE("a door link without a door is none") {
	for (bool reported : {true, false}) {
		CAPTURE(reported);
		DoorGame game(false);
		nd_popupdoorlinkerror.Record()->SetInt(reported);
		game.ground.ReportDoorLinks();
		CHECK(game.Printed("door link error: link from 1 to 0 is markered as door, but this link doesn't pass through the door"));
		game.recorder.Clear();
		game.ground.CheckDoorLinks();
		CHECK(game.Printed("No collision\nLink 0 -> 1") == reported);
		CHECK(game.Printed("No collision\nLink 1 -> 0") == reported);
		CHECK((game.Lines() == "") == !reported);
		CHECK(game.HasLinks(NO_ENTITY));
		CHECK(!game.HasDoorNodes());
	}
}

TEST_CASE("files hold the graph as the designer made it, whatever doors and loading have changed in it") {
	for (bool withDoor : {true, false}) {
		CAPTURE(withDoor);
		DoorGame game(withDoor);
		const std::string before = game.Read("levels/test/test.nds");
		REQUIRE(game.ground.LoadStorage());
		game.ground.CheckDoorLinks();
		CHECK(game.HasLinks(withDoor ? game.door->dwNumber : NO_ENTITY));
		REQUIRE(game.ground.SaveStorage());
		CHECK(game.Read("levels/test/test.nds") == before);
	}
}

TEST_CASE("a link from a door node to another one never leads through a door") {
	DoorGame game(true);
	game.ground.nodes[1].flags = 0;
	game.ground.CheckDoorLinks();
	CHECK(game.HasLinks(NO_ENTITY));
	CHECK((game.ground.nodes[0].flags & NNF_DOOR) == 0);
	CHECK_MESSAGE(game.Lines() == "", game.Lines());
}

static void ArchiveNodes(CNodeStorage& storage, bool save) {
	CMedia media(false);
	REQUIRE((save ? media.OpenForWrite("nodes", "sav") : media.OpenForRead("nodes", "sav")));
	storage.Archive(media);
	media.Close();
	CHECK(!media.failed);
}

TEST_CASE("a saved game knows the doors") {
	DoorGame game(true);
	CNodeStorage& ground = game.ground;
	REQUIRE(ground.LoadStorage());
	ground.CheckDoorLinks();
	for (i32 i = 0; i < 3; i++) {
		ground.ExpireOccupation();
	}
	ArchiveNodes(ground, true);

	REQUIRE(ground.LoadStorage());
	ArchiveNodes(ground, false);
	CHECK(game.HasLinks(game.door->dwNumber));
	CHECK(game.HasDoorNodes());
	CHECK(ground.expiryCalls == 3);
	// The door would no longer be found.
	game.door->m_WorldBox = {{450, 2000, 0}, {550, 3000, 500}};
	game.em.m_Rooms[0].m_dwFlags |= RF_BOUNDS_OUT_OF_DATE;
	g_PackedRooms.Renew(game.em.m_Rooms[0]);
	ground.CheckDoorLinks();
	CHECK(game.HasLinks(game.door->dwNumber));
	CHECK_MESSAGE(!game.Printed("CRC"), game.Lines());

	// The file has changed since: one node less, and no link left.
	ground.expiryCursor = 1;
	ArchiveNodes(ground, true);
	game.Draw({{0, 0, 0}});
	ground.nodeCrc = 1;
	ArchiveNodes(ground, false);
	CHECK(game.Printed("Saved nodes CRC not matched with current"));
	CHECK(game.Printed("Saved links CRC not matched with current"));
	CHECK(game.Printed("Error load saved nodes info (bad link index)"));
	CHECK(game.Printed("Error load saved nodes info (bad node index)"));
	CHECK(ground.expiryCursor == 0);
}

TEST_CASE("references into a graph") {
	DoorGame game(false);
	CNodeStorage& ground = game.ground;
	REQUIRE(ground.AllocateTactics(6));
	const auto archive = [&](bool save, TNavNode*& node, TNavLink*& link, TNavTactic*& tactic, TNavNode*& none) {
		CMedia media(false);
		REQUIRE((save ? media.OpenForWrite("refs", "sav") : media.OpenForRead("refs", "sav")));
		ground.ArchiveNodeRef(media, node);
		ground.ArchiveLinkRef(media, link);
		ground.ArchiveTacticRef(media, tactic);
		ground.ArchiveNodeRef(media, none);
		media.Close();
		CHECK(!media.failed);
	};
	TNavNode *node = &ground.nodes[1], *none = nullptr;
	TNavLink* link = &ground.links[1];
	TNavTactic* tactic = &ground.tactics[5];
	archive(true, node, link, tactic, none);
	node = none = &ground.nodes[0];
	link = nullptr;
	tactic = nullptr;
	archive(false, node, link, tactic, none);
	CHECK(node == &ground.nodes[1]);
	CHECK(link == &ground.links[1]);
	CHECK(tactic == &ground.tactics[5]);
	CHECK(!none);
	game.Draw({{0, 0, 0}});
	archive(false, node, link, tactic, none);
	CHECK((!node && !link && !tactic && !none));
}
