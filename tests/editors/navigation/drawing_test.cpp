// How the graph is drawn, and the soldier who demonstrates its cover.
#include "engine/model.h"
#include "game/ai/navigation/graph/nav_drawing.h"
#include "tests/editors/navigation/node_game.h"

static std::vector<std::string> TakeQueue(CNodeEditor& editor) {
	std::vector<std::string> names;
	while (!editor.previewQueue.IsEmpty()) {
		names.push_back(editor.previewQueue.Take());
	}
	return names;
}

TEST_CASE("a soldier demonstrates each kind of cover") {
	NodeGame game;
	const struct {
		u32 flags;
		size_t count;
		const char* first;
		const char* last;
	} cases[] = {
		{NTF_WALL_SAFER | NTF_RIGHT, 6, "stay_wall_left", "attack_throw_wall_left"},
		{NTF_WALL_SAFER | NTF_LEFT | NTF_DUCK | NTF_SHOOT_ONLY, 5, "stay_dck_wall_right", "attack_dck_wall_arm_right"},
		{NTF_WALL_SAFER | NTF_LEFT | NTF_RIGHT | NTF_GRENADE_ONLY, 6, "stay_wall_left", "attack_throw_wall_right"},
		{NTF_DUCK_SAFER, 6, "attack1", "attack_throw"},
		{NTF_DUCK_SAFER | NTF_DUCK, 8, "attack1", "attack_throw_dck_trick"},
		{NTF_DUCK_SAFER | NTF_GRENADE_ONLY, 1, "attack_throw", "attack_throw"},
		{NTF_LOW_SAFER | NTF_SHOOT_ONLY, 15, "attack1_dck", "attack1_dck"},
		{NTF_RELOAD_SAFER | NTF_DUCK, 1, "reload_dck", "reload_dck"},
	};
	for (const auto& c : cases) {
		CAPTURE(c.flags);
		game.Editor().QueueSaferAnimations(c.flags);
		const std::vector<std::string> names = TakeQueue(game.Editor());
		REQUIRE(names.size() == c.count);
		CHECK(names.front() == c.first);
		CHECK(names.back() == c.last);
	}
	game.Editor().QueueSaferAnimations(NTF_CAMPER);
	CHECK(game.Editor().previewQueue.IsEmpty());
}

TEST_CASE("the flags of a tactic as text") {
	char text[256];
	GetTacticFlagsText(NTF_WALL_SAFER | NTF_RIGHT | NTF_NOARMATTACK | NTF_ANGLE_45, text);
	CHECK(std::string(text) == " wallsafer_enable right noarmattack angle_45");
	GetTacticFlagsText(NTF_WALL_SAFER | NTF_ANGLE_15 | NTF_ANGLE_25, text);
	CHECK(std::string(text) == "!!!!!!!!!!!!!!BREAK!!!!!!!!!!!");
}

TEST_CASE("the marker acts out the cover of the current node, turned to its wall") {
	NodeGame game;
	game.Write("models/scout.mif", "bounds -300 0 -300  300 1800 300\nanimation default\nanimation stay_wall_left loop frames 4\n"
	                               "animation see_wall_left frames 4\nanimation reload frames 4\n");
	game.Run("endeditnodes");
	game.Set("ee_defaultactormifname", "models/scout.mif");
	for (const char* variable : {"nd_drawdbgsaferentity", "ai_drawdbginfo", "nd_nodeeditor", "nd_drawpathnodes"}) {
		game.Set(variable, "1");
	}
	game.Run("begineditnodes");
	game.AddNodes({{0, 300, 0}});
	game.Node(0).tactics[0] = {{1, 0, 0}, 500, NTF_WALL_SAFER | NTF_RIGHT};
	game.Node(0).tactics[2] = {{1, 0, 0}, 500, NTF_RELOAD_SAFER};
	game.Editor().SelectSecondNode(0);
	CEntity* marker = game.Editor().markerEntity.Get();
	REQUIRE(marker);

	std::vector<std::pair<std::string, f32>> played;
	for (i32 frame = 0; frame < 200 && played.size() < 5; frame++) {
		game.host.RunFrame();
		const std::string name = marker->m_pModel->GetAnimationName(i32(marker->channels[0].animation));
		if (name != "default" && (played.empty() || played.back().first != name)) {
			played.push_back({name, marker->angles.heading});
		}
	}
	const std::vector<std::pair<std::string, f32>> expected = {
		{"stay_wall_left", 180}, {"see_wall_left", 180}, {"reload", 0}, {"stay_wall_left", 180}, {"see_wall_left", 180}};
	CHECK(played == expected);
}

TEST_CASE("a store draws the nodes near the viewer that the console variables select") {
	NodeGame game;
	game.AddNodes({{0, 300, 0}, {4000, 300, 0}, {8000, 300, 0}});
	game.Link(1, 2);
	game.Node(0).wallDir = 127;
	game.Run("accepteditnodes");
	const auto draw = [&](std::initializer_list<const char*> variables, const char* shape) {
		for (const char* variable : variables) {
			game.Set(variable, "1");
		}
		game.host.RunFrame();
		i32 count = 0;
		for (const DrawnShape& drawn : game.recorder.drawn) {
			count += DescribeShape(drawn).find(shape) != std::string::npos;
		}
		return count;
	};
	const char* wall = "line colour=0xffff0000 at=0,400,0 to=-600,400";
	const char* node = "width=100 height=100";
	g_pGroundNodes->nodes[0].pos.y = 0;
	CHECK(draw({"ai_drawdbginfo", "nd_drawwallpitch", "nd_drawoccupied"}, wall) == 0);
	CHECK(draw({"nd_drawpathnodes"}, wall) == 1);
	CHECK(draw({}, node) == 2);
	CHECK(draw({"nd_drawlinks"}, node) == 3); // a link leads to the third one
	g_pGroundNodes->states[1].Lock();
	CHECK(draw({}, "width=450 height=450") == 1);
}
