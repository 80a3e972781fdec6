#include <algorithm>

#include "game/physics/forces/physic_force_lines.h"
#include "tests/physics/world/crate.h"

static bool IsDrawn(const CrateGame& game, const char* shape) {
	return std::ranges::any_of(game.host.recorder.drawn,
	                           [shape](const DrawnShape& drawn) { return DescribeShape(drawn).find(shape) != std::string::npos; });
}

TEST_CASE("developers see details of objects, each with a switch of its own") {
	CrateGame game;
	CPhysic* crate = game.Add({0, 5000, 0});
	CPhysic* part = game.AddRow({4000, 5000, 0}, 2, 100)[0];
	static constexpr struct {
		const char* name;
		const char* value;
		const char* shows;
	} SWITCHES[] = {
		{"game_physic_draw_mass", "1", "at=0,5350,0 o:1.00; m:1.00; d:-1.00; ks:1.00; kb:1.00 NOT"},
		{"game_physic_draw_mass", "2", "sphere colour=0xffff0000 at=0,5000,0 radius=100"},
		{"game_physic_draw_roominfo", "1", "at=0,5400,0 r#0:yard"},
		{"game_physic_draw_mifs", "1", "at=0,5000,0 'NULL model'"},
		{"game_physic_draw_common", "2", "at=0,5800,0 0.00"},
		{"game_physic_draw_surfaces", "1", "at=0,5600,0 'metal'"},
		{"game_physic_draw_constructions", "2", "sphere colour=0xff0000ff at=4250,5000,0 radius=100"},
		{"nd_drawoccupied", "1", "box colour=0xffffffff"},
	};
	for (const auto& [name, value, shows] : SWITCHES) {
		CAPTURE(name);
		const auto draw = [&](const char* setting) {
			game.host.console.SetVariableString(name, setting);
			game.host.recorder.drawn.clear();
			crate->DebugDraw();
			part->DebugDraw();
			return IsDrawn(game, shows);
		};
		CHECK(draw(value));
		CHECK_FALSE(draw("0"));
	}
}

TEST_CASE("a limited number of forces is drawn for a while") {
	CrateGame game;
	game.host.console.SetVariableString("game_physic_debug_draw_forces", "50");
	for (i32 i = 0; i < 300; i++) {
		PhysicDrawForce({f32(i), 0, 0}, {0, 7, 0}, 0xFF123456);
	}
	CPhysic::DrawDebugLines();
	CHECK(IsDrawn(game, "line colour=0xff123456 at=255,0,0 to=255,7,0"));
	CHECK_FALSE(IsDrawn(game, "at=256,0,0"));
	game.Frame(60);
	game.host.recorder.drawn.clear();
	CPhysic::DrawDebugLines();
	CHECK(game.host.recorder.drawn.empty());
}
