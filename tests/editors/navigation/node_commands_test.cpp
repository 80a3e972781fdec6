// The designers' commands for nodes: measuring, selecting, grouping, flags and tactics.
#include "host/services.h"
#include "tests/editors/navigation/node_game.h"

// --- Room and ground

TEST_CASE("Nodes are put above the ground, and those without room stay selected") {
	NodeGame game("box 9000 1100 -1000 11000 1200 1000\n");
	game.Set("nd_log", "1");
	game.AddNodes({{0, 50, 0}, {10000, 50, 0}, {20000, 50, 0}, {20300, 50, 0}, {-9000, 50, 0}});
	game.Run("selectnodes selectall");
	game.Node(4).isSelected = false;
	game.Run("unselectnormalnodes");
	CHECK(std::abs(game.Node(0).pos.y - 300) < 0.1f);
	CHECK(std::abs(game.Node(0).upperDistance - 300) < 0.1f);
	CHECK(game.Node(4).pos.y == 50);
	CHECK(game.Printed("height too small 799"));
	CHECK(game.Selected() == std::vector<i32>{1, 2, 3});
	// Two too near ones get room when they are forced.
	game.Node(2).flags = NNF_FORCED;
	CHECK(game.Editor().CheckNode(game.Node(2)) == NF_NONE);
	CHECK(game.Editor().CheckNode(game.Node(3)) == NF_TOO_CLOSE);
	CHECK(game.Editor().CheckNode(game.Node(3), 100) == NF_NONE);
}

TEST_CASE("A node is as wide as its surroundings, and gives height for width") {
	NodeGame game("box -600 0 -5000 -500 9000 5000\nbox 500 0 -5000 600 9000 5000\n"
	              "box 15000 3000 -10000 16000 9000 10000\nbox 24000 3000 -10000 25000 9000 10000\n");
	game.AddNodes({{-10000, 300, 0}, {0, 300, 0}, {20000, 300, 0}});
	REQUIRE(game.Editor().CheckNode(game.Node(0)) == NF_NONE);
	CHECK(game.Node(0).radius > 2950);
	CHECK(game.Node(0).radius <= 3000);
	CHECK(game.Node(0).height == 4000);
	REQUIRE(game.Editor().CheckNode(game.Node(1)) == NF_NONE);
	CHECK(game.Node(1).radius < 500 * 1.4143f);
	CHECK(game.Node(1).radius > 500 * 1.4143f - 51);
	game.Set("nd_noderadiustype", "1");
	game.AddNodes({{-10000, 300, 1000}});
	REQUIRE(game.Editor().CheckNode(game.Node(0)) == NF_NONE);
	CHECK(game.Node(0).radius <= 1000);
}

// --- Selecting

TEST_CASE("Nodes are selected by kind and by place") {
	NodeGame game;
	game.AddNodes({{0, 300, 0}, {2000, 300, 0}, {4000, 300, 0}, {6000, 300, 0}});
	game.Node(1).flags = NNF_DOOR;
	game.Link(0, 1);
	game.Link(1, 2, NLF_DOOR);
	game.Link(0, 3);
	const struct {
		const char* line;
		std::vector<i32> selected;
	} steps[] = {
		{"selectnodes selectall", {0, 1, 2, 3}},
		{"selectnodes unselectbyflag door", {0, 2, 3}},
		{"selectnodes invertbyflag door", {0, 1, 2, 3}},
		{"selectnodes selectbyflag", {0, 1, 2, 3}},
		{"selectnodes invertbyflag Door", {0, 1, 2, 3}}, // told as invalid
		{"selectnodes unselectall", {}},
		{"selectnodes selectbyflag door", {1}},
		{"selectnodes invert", {0, 2, 3}},
		{"selectnodes bynumber 2", {0, 3}},
		{"selectnodes bynumber 9", {0, 3}},
		{"selectnodes selectwithoutlinks", {2, 3}},
		{"selectnodes selectindbgent", {2, 3}}, // told as not set
		{"selectnodes", {2, 3}},                // help
		{"setcurnode first", {0, 2, 3}},
		{"setcurnode first", {2, 3}},
		{"selectnodes unselectall", {}},
		{"selnodesaround 0", {0}},
		{"selnodesaround", {0, 1}}, // not through the door, nor beyond 3000
		{"selnodesinsphere 4100", {0, 1, 2}},
	};
	game.MoveTo({0, 300, 0});
	for (const auto& step : steps) {
		CAPTURE(step.line);
		game.Run(step.line);
		CHECK(game.Selected() == step.selected);
	}
	for (const char* told : {"Invalid node flag", "Invalid node number", "!!!Debug entity is not set!!!", "  selectindbgent"}) {
		CHECK(game.Printed(told));
	}

	game.designer->SetName("frame", false);
	game.designer->SetLocalBox({{1000, -500, -500}, {4000, 500, 500}});
	game.Run("set_nodeeditor_dbgent frame");
	game.Run("selectnodes unselectall");
	game.Run("selectnodes selectindbgent");
	CHECK(game.Selected() == std::vector<i32>{1});
	game.Run("modifynodespos (100 -20 3)");
	CHECK(game.Node(1).pos == QVec3{2100, 280, 3});
	CHECK(game.Printed("Shift marked nodes to 100.000000 -20.000000 3.000000"));
}

// --- Groups

TEST_CASE("Nodes are grouped, and a group moves as one") {
	NodeGame game;
	CNodeEditor& editor = game.Editor();
	game.MoveTo({0, 300, 0});
	game.Run("addgroupnodes");
	REQUIRE(editor.nodes.GetCount() == 25);
	CHECK(Distance(game.Node(0).pos, {2000, 500, 2000}) < 1);
	CHECK(Distance(game.Node(1).pos, {1000, 500, 2000}) < 1);
	CHECK(Distance(game.Node(24).pos, {-2000, 500, -2000}) < 1);
	editor.fakeGroup = 0; // as if the designer looked there
	game.Run("selectgroupnodes");
	game.Run("selectnodesingroup");
	game.Run("nodesinfo");
	CHECK(game.Printed("Marked nodes 25"));
	game.Run("setgroupnodes");
	CHECK(game.Printed("Node 24 has already group..."));
	CHECK(game.Printed("No selected nodes!!!"));
	CHECK(editor.groups.GetCount() == 1);

	game.AddNodes({{9000, 300, 0}});
	game.Node(25).isSelected = true;
	game.Run("exactmovenode");
	game.host.input.MoveMouse(10, 0);
	editor.MoveWithMouse();
	CHECK(Distance(game.Node(0).pos, {2000, 500, 1950}) < 1);
	CHECK(game.Node(25).pos.z == 0);
	game.Run("addnodestogroup");
	CHECK(game.Node(25).group == 0);
	game.Run("ungroupnodes");
	CHECK(editor.groups.GetCount() == 0);
	game.Run("selectgroupnodes"); // no frame has been drawn since
	game.Run("selectnodesingroup");
	CHECK(editor.currentGroup == -1);
	CHECK(editor.nodes.GetCount() == 26);
	CHECK(game.Node(25).group == -1);

	for (i32 i = 0; i < 17; i++) {
		game.Run("addgroupnodes");
	}
	CHECK(game.Printed("No room for another group"));
	CHECK(editor.groups.GetCount() == 16);
}

TEST_CASE("The node that the designer looks at is selected, made the current one, or deleted") {
	NodeGame game;
	CNodeEditor& editor = game.Editor();
	game.AddNodes({{0, 300, 0}});
	editor.fakeNode = 0;
	game.Run("fakenodeoperations selectfirst");
	CHECK(game.Node(0).isSelected);
	game.Run("fakenodeoperations selectsecond");
	CHECK(editor.currentNode == 0);
	game.Run("fakenodeoperations selectsecond");
	CHECK(editor.currentNode == NO_NODE);
	game.Run("fakenodeoperations SELECTSECOND");
	CHECK(editor.currentNode == NO_NODE);
	game.Run("fakenodeoperations delnode");
	CHECK(!editor.GetNode(0));
	game.Run("fakenodeoperations selectfirst");
}

// --- Flags and tactics

TEST_CASE("Menus set the flags of nodes") {
	NodeGame game;
	game.AddNodes({{0, 300, 0}, {2000, 300, 0}});
	game.Run("setnodeflag");
	CHECK(!game.host.services.menu.IsOpen());
	game.Editor().currentNode = 0;
	game.Run("setnodeflag");
	game.Choose({3});
	CHECK(game.Node(0).flags == NNF_DOOR);
	game.Run("setnodeflag");
	CHECK(game.host.services.menu.Items()[3] == "O: \\$FFFF0000$\\door");
	game.Choose({16});
	game.Node(1).isSelected = true;
	game.Run("setnodegroupflag set");
	game.Choose({15});
	CHECK(game.Node(1).flags == NNF_FLY);
	game.Run("setnodegroupflag unset");
	game.Run("endeditnodes"); // under the open menu
	game.Choose({15});
}

TEST_CASE("A tactic is put together in menus, which own their records") {
	NodeGame game;
	const size_t before = im->AllocatedInTag(TAG_PERMANENT);
	game.AddNodes({{0, 300, 0}});
	game.Editor().currentNode = 0;
	game.MoveTo({0, 300, 1000});
	game.recorder.recordCalls = true;
	game.Run("setupsafer");
	game.Choose({0, 1, 4, 12, 2}); // 1, 2, L, RETURN, the third slot
	CHECK(game.Count(LogKind::Call, "IPopupMenu::Show") == 5);
	CHECK(im->AllocatedInTag(TAG_PERMANENT) == before);
	CHECK(game.Node(0).tactics[2].flags == NTF_DUCK_SAFER); // it refuses left
	CHECK(game.Node(0).tactics[2].distance == 1000);
	CHECK(game.Node(0).flags == NNF_COVER);

	// "Else flag" leads back, and the last of two that exclude each other stays.
	game.Run("setupsafer");
	game.Choose({9, 10, 12, 4});
	CHECK(game.host.services.menu.Items()[10] == "\\$FFFF0000$\\G: grenade_only");
	CHECK(game.host.services.menu.Items()[9] == "S: shoot_only");
	game.Run("endeditnodes");
	game.Choose({12});
	CHECK(!game.host.services.menu.IsOpen());
	game.host.services.menu.refuse = true;
	game.Run("begineditnodes");
	game.Run("setupcamper");
	CHECK(im->AllocatedInTag(TAG_PERMANENT) == before);
}

TEST_CASE("A place for campers faces the same spot from every selected node") {
	NodeGame game;
	game.AddNodes({{0, 300, 0}, {2000, 300, 0}, {4000, 300, 0}});
	game.Run("selectnodes selectall");
	game.Node(2).isSelected = false;
	game.MoveTo({1000, 300, 0});
	game.Run("setupcamper");
	game.Choose({12, 1});
	CHECK(game.Node(0).tactics[1].dir == QVec3{1, 0, 0});
	CHECK(game.Node(1).tactics[1].dir == QVec3{-1, 0, 0});
	CHECK(game.Node(1).tactics[1].distance == 1000);
	CHECK(game.Node(1).flags == NNF_CAMPER);
	CHECK(game.Node(2).flags == 0);
	game.Run("accepteditnodes");
	CHECK(g_pGroundNodes->tacticCount == 2);
}

TEST_CASE("Tactics are written, changed and found by the words of commands") {
	NodeGame game;
	game.AddNodes({{0, 300, 0}, {5000, 300, 0}});
	TEditNode& node = game.Node(0);
	game.MoveTo({0, 300, 700});
	game.Run("setupsafer wallsafer_enable");
	CHECK(game.Printed("node is not set"));
	game.Run("setreloadnode");
	CHECK(game.Printed("Node is not selected"));
	game.Editor().currentNode = 0;
	const struct {
		const char* line;
		u32 flags[4];
	} steps[] = {
		{"setupsafer wallsafer_enable hide angle_15 angle_45", {0x2001}},
		{"setupsafer 2 ducksafer_enable", {0x2001, 0, 2}},
		{"setupsafer 2 nonsense", {0x2001, 0, 2}},
		{"setupsafer lowsafer_enable", {0x2001, 4, 2}},
		{"setupsafer 1", {0x2001, 0, 2}},
		{"packtactics", {0x2001, 2}},
		{"selectnodes selectall", {0x2001, 2}},
		{"editsafergroup ducksafer_enable wallsafer_enable", {0x2001, 2}},
		{"editsafergroup wallsafer_enable angle_15 angle_45", {0x2001, 2}},
		{"editsafergroup wallsafer_enable left exclude angle_15 left", {0x11, 2}},
		{"setupsafer 2 wallsafer_enable", {0x11, 2, 1}},
		{"setupsafer 3 wallsafer_enable", {0x11, 2, 1, 1}},
		{"setupsafer wallsafer_enable", {0x11, 2, 1, 1}},
		{"setreloadnode", {8, 2, 1, 1}},
	};
	for (const auto& step : steps) {
		CAPTURE(step.line);
		game.Run(step.line);
		for (i32 slot = 0; slot < 4; slot++) {
			CHECK(node.tactics[slot].flags == step.flags[slot]);
		}
	}
	for (const char* told : {"Bad param \"nonsense\"", "Need 1 safertype", "Need 1 angle", "Enter #tactic"}) {
		CHECK(game.Printed(told));
	}

	game.Run("setupsafer 3 lowsafer_enable noarmattack");
	const struct {
		const char* words;
		bool isFound;
	} searches[] = {
		{"all", true},
		{"reloadsafer_enable", false}, // it has no distance
		{"wallsafer_enable", true},
		{"wallsafer_enable left", true},
		{"and wallsafer_enable left", false},
		{"exclude left", false},
		{"lowsafer_enable exclude left", true},
		{"ducksafer_enable all", true},
	};
	for (const auto& search : searches) {
		CAPTURE(search.words);
		game.Run("selectnodes unselectall");
		game.Run(std::string("selsafersbyflags ") + search.words);
		CHECK(game.Selected() == (search.isFound ? std::vector<i32>{0} : std::vector<i32>{}));
	}

	game.Run("packtactics");
	game.Set("nd_tacticnumber", "2");
	game.MoveTo({0, 300, 50});
	game.Run("settacticradius");
	CHECK(node.tactics[2].distance == 50);
	CHECK(node.tactics[1].distance == 700);
}
