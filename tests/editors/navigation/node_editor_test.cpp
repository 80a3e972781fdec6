// Edit mode, the nodes with their links, and the designer's copy between store and files.
#include <cstring>

#include "game/core/tagged_memory.h"
#include "tests/editors/navigation/node_game.h"

TEST_CASE("The editor opens once the AI is debugged, and leaves nothing behind") {
	LevelGame game;
	game.Start();
	const auto run = [&](const char* line) { game.host.commands.Run(-1, line); };
	run("begineditnodes");
	CHECK(game.Printed("Cant start node editor"));
	run("addnode");
	CHECK(game.Printed("Non edit mode"));
	run("startdebug");
	run("begineditnodes");
	REQUIRE(g_pNodeEditor);
	run("begineditnodes");
	CHECK(game.Printed("Already edited"));
	run("addnode");
	CHECK(game.Printed("Debugged entity is not set"));
	REQUIRE(g_pNodeEditor->AddNode({}));
	run("exactmovenode");
	game.recorder.recordCalls = true;
	run("endeditnodes");
	CHECK(game.Count(LogKind::Call, "EndEditorInput") == 1);
	CHECK(!g_pNodeEditor);
	CHECK(!TaggedNew(16, TAG_NAVIGATION_TEMP));
	CHECK(g_pGroundNodes->nodeCount == 0);
}

static std::vector<f32> Lengths(const TEditNode& node) {
	std::vector<f32> lengths;
	for (const TEditLink* link = node.linkHead; link; link = link->next) {
		lengths.push_back(link->length);
	}
	return lengths;
}

TEST_CASE("The links of a node are found, sorted and deleted") {
	NodeGame game;
	game.AddNodes({{0, 0, 0}, {1000, 0, 0}, {2000, 0, 0}});
	TEditNode& node = game.Node(0);
	for (f32 length : {1, 3, 3, 5}) { // each comes in front of the others
		game.Link(0, length == 3 ? 1 : 2, length == 5 ? NLF_DOOR : 0).length = length;
	}
	CHECK(Lengths(node) == std::vector<f32>{5, 3, 3, 1});
	node.SortLinks();
	CHECK(Lengths(node) == std::vector<f32>{1, 3, 3, 5});
	game.CheckLinks();

	CHECK(node.FindLink(game.Node(2))->length == 1);
	CHECK(node.FindLink(game.Node(2), NLF_DOOR)->length == 5);
	CHECK(!node.FindLink(game.Node(0)));
	CHECK(node.DeleteLink(game.Node(1), 0) == 0);
	CHECK(node.DeleteLink(game.Node(1)) == 2);
	node.DeleteLastLinkByFlags(NLF_ALL);
	CHECK(Lengths(node) == std::vector<f32>{1});
	node.DeleteLinksByFlags(NLF_DOOR);
	game.CheckLinks();
	node.DeleteLinksByFlags(NLF_ALL);
	game.CheckLinks();
	CHECK(node.linkCount == 0);
}

TEST_CASE("A deleted node leaves no link, no group and no cursor that names it") {
	NodeGame game;
	CNodeEditor& editor = game.Editor();
	game.AddNodes({{0, 0, 0}, {1000, 0, 0}, {2000, 0, 0}});
	game.Link(0, 1);
	game.Link(0, 1);
	game.Link(0, 2);
	game.Link(1, 2);
	game.Node(1).isSelected = true;
	editor.SetGroupNodes();
	editor.currentGroup = editor.groups.GetFirst();
	editor.analysisCursor = 1;
	game.Run("delselnodes");
	CHECK(!editor.GetNode(1));
	CHECK(game.Node(0).linkCount == 1);
	CHECK(editor.groups.GetCount() == 0);
	CHECK(editor.currentGroup == -1);
	CHECK(editor.analysisCursor == 2);
	game.CheckLinks();
	game.MoveTo({2100, 0, 0});
	game.Run("delnode");
	CHECK(game.Printed("Node id:2 is deleted"));
	game.Run("delnode");
	game.Run("delnode");
	CHECK(game.Printed("Can`t find node"));
}

// --- Store

TEST_CASE("Heights count from the node in the editor, and from the ground in the store") {
	NodeGame game;
	CNodeStorage& store = *g_pGroundNodes;
	game.AddNodes({{0, 301, 0}, {2000, 301, 500}, {4000, 301, 0}});
	game.Node(0).height = game.Node(1).height = 2000;
	game.Node(2).flags = NNF_AIR;
	game.Link(0, 2).passableHeight = 1000;
	game.Link(0, 1).passableHeight = 65400;
	game.Run("accepteditnodes");
	REQUIRE(store.loaded);
	REQUIRE(store.nodeCount == 3);
	CHECK(store.nodes[0].height == 2300);
	CHECK(store.nodes[2].height == 4000);
	CHECK(store.links[0].passableHeight == 65535);
	CHECK(store.links[1].passableHeight == 1300);
	CHECK(store.nodeCrc == 0xFFFFFFFF);
	CHECK(store.FindNode({1900, 0, 0}) == &store.nodes[1]);

	game.Run("loadeditnodes");
	CHECK(game.Node(0).height == 2000);
	CHECK(game.Node(0).upperDistance == 300);
	CHECK(game.Node(2).height == 4000);
	CHECK(game.Node(0).linkHead->target == 2); // the other way round
	CHECK(game.Node(0).linkHead->passableHeight == 1000);
	game.Run("accepteditnodes");
	CHECK(store.nodes[0].height == 2300);
	CHECK(store.links[0].passableHeight == 1300);
}

TEST_CASE("The editor gets a loaded graph as the designer made it") {
	NodeGame game;
	game.AddNodes({{0, 300, 0}, {2000, 300, 500}});
	game.Link(0, 1, NLF_CLIMBLOW);
	for (const char* line : {"accepteditnodes", "savenodes", "loadnodes", "loadeditnodes"}) {
		game.Run(line);
	}
	CHECK(g_pGroundNodes->nodes[0].flags == NNF_ACCURATE);
	CHECK(game.Node(0).flags == 0);
	CHECK(game.Node(0).linkHead->flags == (NLF_ALL | NLF_CLIMBLOW));

	// The level keeps what was found out at its start.
	TNavLink*& link = g_pGroundNodes->links;
	g_pGroundNodes->ChangeLink(*link, link->flags, 7);
	game.Run("loadeditnodes");
	game.Run("accepteditnodes");
	CHECK(link->door == 7);
	CHECK(link->flags == (NLF_ALL | NLF_CLIMBLOW | NLF_COOL));
	CHECK(g_pGroundNodes->nodes[0].flags == NNF_ACCURATE);
}

TEST_CASE("Accepted nodes are numbered as the designer wants it") {
	NodeGame game;
	CNodeStorage& store = *g_pGroundNodes;
	const auto links = [&store] {
		std::vector<std::pair<f32, f32>> ends; // by places, whatever the ids are
		for (i32 i = 0; i < store.nodeCount; i++) {
			for (const TNavLink* link = store.nodes[i].links; link < store.nodes[i].links + store.nodes[i].linkCount; link++) {
				CHECK(link->length == Distance(store.nodes[i].pos, store.nodes[link->target].pos));
				ends.push_back({store.nodes[i].pos.x, store.nodes[link->target].pos.x});
			}
		}
		std::ranges::sort(ends);
		return ends;
	};
	game.AddNodes({{0, 300, 0}, {7000, 300, 0}, {2000, 300, 0}, {9000, 300, 0}});
	game.Link(0, 2);
	game.Link(1, 3);
	game.Link(3, 1);
	game.Run("accepteditnodes nonsense");
	CHECK(game.Printed(" *unsort"));
	CHECK(store.nodeCount == 0);
	game.Run("accepteditnodes");
	const auto drawn = links();
	CHECK(drawn.size() == 3);
	CHECK(store.nodes[1].pos.x == 7000);
	game.Run("accepteditnodes sort");
	CHECK(store.nodes[1].pos.x == 2000);
	CHECK(store.nodes[3].pos.x == 9000);
	CHECK(links() == drawn);
	game.Run("accepteditnodes random");
	CHECK(links() == drawn);
	for (i32 i = 0; i < store.nodeCount; i++) {
		CHECK(store.nodes[i].id == i);
	}
}

TEST_CASE("A store refuses a graph that it can't hold, and keeps its own") {
	NodeGame game;
	game.AddNodes({{0, 300, 0}, {2000, 300, 0}});
	for (i32 i = 0; i < 300; i++) {
		game.Link(0, 1).length = f32(i);
	}
	game.Run("accepteditnodes");
	CHECK(g_pGroundNodes->nodes[0].linkCount == 255);
	CHECK(g_pGroundNodes->nodes[0].links[254].length == 254);
	CHECK(game.Node(0).linkCount == 300);
	while (game.Editor().AddNode({})) {
	}
	game.Run("accepteditnodes");
	CHECK(game.Printed("Can't accept 16384 nodes, only 16383"));
	CHECK(g_pGroundNodes->nodeCount == 2);
}

// --- Files

static constexpr const char* FILE_NAME = "levels/hall/hall.nde";

TEST_CASE("An unfinished graph comes back from the editor's file") {
	NodeGame game;
	game.Run("saveeditorsnodes");
	CHECK(game.Read(FILE_NAME) == std::string("NODEEDITOR!\0\0\0\0\0", 16));
	game.AddNodes({{0, 300, 0}, {1, 0, 0}, {2000, 300, 0}, {3, 0, 0}, {4, 0, 0}, {5000, 300, 0}});
	for (i32 id : {1, 3, 4}) {
		game.Editor().DeleteNode(id);
	}
	game.Link(0, 2).badCount = 7;
	game.Link(0, 5);
	game.Node(2).tactics[1] = {{1, 0, 0}, 500, NTF_CAMPER};
	game.Run("saveeditorsnodes draft");
	game.Run("delselnodes");
	game.Editor().currentNode = 5;
	game.Run("loadeditorsnodes none");
	CHECK(game.Editor().nodes.GetCount() == 0);
	CHECK(game.Editor().currentNode == NO_NODE);

	game.Run("loadeditorsnodes draft");
	CHECK(!game.Printed("Cant"));
	CHECK(game.Editor().nodes.GetCount() == 3);
	game.CheckLinks();
	CHECK(game.Node(5).pos.x == 5000);
	CHECK(game.Node(2).tactics[1].flags == NTF_CAMPER);
	CHECK(game.Node(0).linkHead->target == 2); // the other way round
	CHECK(game.Node(0).linkHead->badCount == 1);
	game.Run("saveeditorsnodes draft"); // what was loaded can be saved again
	game.Run("loadeditorsnodes draft");
	CHECK(game.Node(0).linkCount == 2);
	game.Run("loadeditorsnodes draft fly");
	CHECK(game.Printed("Cant load nodes for node editor"));
	CHECK(game.Editor().GetStorage() == g_pGroundNodes); // otherwise accepting the copy would replace the wrong graph
}

TEST_CASE("The intact part of a damaged file is read, and a foreign file changes nothing") {
	NodeGame game;
	game.AddNodes({{0, 300, 0}, {2000, 300, 0}, {4000, 300, 0}});
	game.Link(0, 2);
	game.Link(0, 1);
	game.Run("saveeditorsnodes");
	const std::string whole = game.Read(FILE_NAME);
	constexpr size_t FIRST = 16, SECOND = FIRST + 116 + 2 * 16, THIRD = SECOND + 116;
	const auto changed = [&](size_t place, i32 value) {
		std::string file = whole;
		std::memcpy(&file[place], &value, sizeof value);
		return file;
	};
	const struct {
		std::string file;
		i32 nodes, links;
	} cases[] = {
		{whole, 3, 2},
		{whole.substr(0, THIRD), 2, 1},
		{whole.substr(0, FIRST + 116 + 16), 1, 0},
		{changed(12, 2), 2, 1},
		{changed(12, 4), 3, 2},
		{changed(THIRD, 0), 2, 1},             // tag of a node
		{changed(SECOND + 4, 0), 1, 0},        // the first node's id again
		{changed(THIRD + 4, 16384), 2, 1},     // id
		{changed(SECOND + 4 + 20, 5), 1, 0},   // tactics
		{changed(SECOND + 4 + 104, -1), 1, 0}, // links
		{changed(THIRD + 4 + 104, 1 << 30), 3, 2},
		{changed(THIRD + 4 + 8, -1), 2, 1},   // a place that is no number
		{changed(FIRST + 116 + 4, -1), 3, 1}, // a length that is none
		{changed(12, -1), 9, 9},              // 9: as it was before
		{changed(0, 0), 9, 9},
		{whole.substr(0, 14), 9, 9},
	};
	for (const auto& row : cases) {
		CAPTURE(&row - cases);
		game.Write(FILE_NAME, row.file);
		game.recorder.Clear();
		game.Run("loadeditorsnodes");
		CHECK(game.Printed("Cant load nodes for node editor") == (&row != cases));
		if (row.nodes == 9) {
			CHECK(game.Editor().nodes.GetCount() == 3);
			continue;
		}
		CHECK(game.Editor().nodes.GetCount() == row.nodes);
		CHECK(game.Node(0).linkCount == row.links);
		game.CheckLinks();
	}
}

// --- Marker

TEST_CASE("The marker stands at the current node, and a new level's entities are strangers") {
	NodeGame game;
	game.Run("endeditnodes");
	game.Set("ee_defaultactormifname", "models/mifs/characters/soldier.mif");
	game.Run("begineditnodes");
	CEntity* marker = game.Editor().markerEntity.Get();
	REQUIRE(marker);
	CHECK(marker->m_dwType == ET_ACTOR);
	game.AddNodes({{3000, 300, 0}});
	game.MoveTo({2000, 300, 0});
	game.Run("setcurnode second");
	CHECK(marker->origin == QVec3{3000, 300, 0});
	game.Run("setcurnode second");
	CHECK(game.Editor().currentNode == NO_NODE);

	const i32 place = marker->dwNumber;
	game.StartLevel();
	REQUIRE(g_pNodeEditor);
	while (game.em.Create(ET_DUMMY)->dwNumber < place) {
	}
	game.Run("endeditnodes");
	for (CEntity* entity : game.em.m_Entities) {
		CHECK(!entity->IsDead());
	}
}
