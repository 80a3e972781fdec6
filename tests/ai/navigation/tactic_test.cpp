#include <doctest/doctest.h>

#include "game/ai/actor/actor.h"
#include "game/ai/actor/cover_tactics.h"
#include "game/ai/navigation/graph/nav_drawing.h"
#include "game/ai/navigation/search/tactic_angle.h"
#include "tests/ai/navigation/path_game.h"

TEST_CASE("a tactic keeps one kind of safer and one angle") {
	const struct {
		u32 flags, valid;
	} cases[] = {
		{NTF_RELOAD_SAFER | NTF_WALL_SAFER | NTF_ANGLE_45 | NTF_ANGLE_15, NTF_RELOAD_SAFER | NTF_ANGLE_15},
		{NTF_WALL_SAFER | NTF_DUCK_SAFER | NTF_HIDE | NTF_LEFT, NTF_WALL_SAFER | NTF_LEFT},
		{NTF_DUCK_SAFER | NTF_LOW_SAFER | NTF_LEFT | NTF_DUCK, NTF_DUCK_SAFER | NTF_DUCK},
		{NTF_LOW_SAFER | NTF_RANDOM_DUCK | NTF_SHOOT_ONLY, NTF_LOW_SAFER | NTF_SHOOT_ONLY},
		{NTF_RANDOM_DUCK | NTF_DUCK | NTF_SHOOT_ONLY | NTF_GRENADE_ONLY, NTF_RANDOM_DUCK | NTF_SHOOT_ONLY},
		{NTF_ANGLE_90 | NTF_CAMPER, NTF_ANGLE_90 | NTF_CAMPER},
	};
	for (const auto& c : cases) {
		CAPTURE(c.flags);
		TNavTactic tactic;
		tactic.flags = c.flags;
		tactic.ValidateFlags();
		CHECK(tactic.flags == c.valid);
	}
}

TEST_CASE("how well a tactic covers") {
	PathGame game;
	const struct {
		f32 cosine;
		u32 flags;
		i32 score;
	} cases[] = {
		{0.5f, NTF_ANGLE_90, 35},   {0.9f, NTF_ANGLE_15, 0},   {1, NTF_ANGLE_15, 95}, {0.72f, 0, 4}, {0.7f, 0, 0},
		{0.91f, NTF_WALL_SAFER, 4}, {0.9f, NTF_WALL_SAFER, 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.cosine);
		CAPTURE(c.flags);
		CHECK(IsInTacticAngle(c.cosine, c.flags) == c.score);
	}
	game.Type("setsafeanglelimit 60 90");
	CHECK(IsInTacticAngle(0.9f, NTF_ANGLE_15) == 58);
	CHECK(IsInTacticAngle(0.5f, NTF_WALL_SAFER) == 35);
	game.Type("setsafeanglelimit 15 25");
}

TEST_CASE("drawn links show their kind") {
	PathGame game;
	TNavLink link;
	link.flags = NLF_DOOR | NLF_JUMP;
	link.passableWidth = 900;
	link.passableHeight = 1800;
	CHECK(LinkDebugColor(link.flags) == 0xFF00FFFF);
	CHECK(std::string(LinkFlagNames(link)) == "jump door");
	CHECK(std::string(LinkFlagNames({.flags = NLF_LOCKED})).empty());

	const struct {
		i32 mode;
		f32 height, width;
		bool drawn;
	} sizes[] = {{0, 9, 9, false}, {1, 0, 0, true},  {-1, 0, 0, true},  {2, 3, 4, true},  {2, 2, 9, false},
	             {3, 1, 2, true},  {3, 1, 1, false}, {-2, 3, 4, false}, {-2, 2, 9, true}, {7, 1, 2, true}};
	for (const auto& c : sizes) {
		CAPTURE(c.mode);
		CHECK(SizeFilter({1, 2, 3, 4}, c.mode, c.height, c.width) == c.drawn);
	}

	gm->pConsole->SetVariableInt("nd_drawlinksinfo", 5);
	gm->pConsole->SetVariableInt("nd_drawlinktextinfo", 2);
	game.recorder.drawn.clear();
	DrawNavLink({0, 0, 0}, {1000, 0, 0}, link, 100);
	std::vector<std::string> texts;
	for (const DrawnShape& shape : game.recorder.drawn) {
		if (shape.kind == DrawnShape::Text3D) {
			texts.push_back(shape.text);
		}
	}
	CHECK(texts == std::vector<std::string>{"bad door", "900:1900", "[b:1 l:0] jump door"});
}
