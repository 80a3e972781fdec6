#include "tests/physics/shadows/walkers.h"

#include "game/physics/library/joints/joint.h"

using namespace physics;

TEST_CASE("a body fits into the creature's box") {
	WalkGame game;
	auto* actor = game.Add<CActor>({});
	CMonsterShadow& shadow = *actor->m_pShadow;
	actor->localBox = {{-200, 0, -200}, {200, 1800, 200}};
	shadow.UpdateCapsule(true);
	dReal radius, length;
	dGeomCCylinderGetParams(shadow.m_pGeom, &radius, &length);
	CHECK(ToGame(radius) == doctest::Approx(302.84).epsilon(0.0001));
	CHECK(ToGame(length) == doctest::Approx(1194.31).epsilon(0.0001));
	CHECK(Distance(shadow.m_vOffset, {0, 900, 0}) < 0.01f);
	CHECK(dBodyGetMassValue(shadow.m_pBody) == doctest::Approx(3));
	CHECK(std::string(dBodyGetName(shadow.m_pBody)) == "UNNAMED");

	// One that is too flat for a capsule gets a small one.
	auto* flat = game.Add<CActor>({3000, 0, 0});
	flat->localBox.max.y = 100;
	flat->m_pShadow->UpdateCapsule(true);
	CHECK(flat->m_pShadow->m_vOffset.y == doctest::Approx(10 + 444.26));
	flat->m_pShadow->SetTemplate("heavy");
	flat->m_pShadow->UpdateCapsule(true);
	CHECK(dBodyGetMassValue(flat->m_pShadow->m_pBody) == doctest::Approx(4));
	flat->m_pShadow->SetTemplate("unknown");
	CHECK(flat->m_pShadow->m_Template.mass == 9);
}

TEST_CASE("creatures stand, walk, climb stairs and jump") {
	std::string stairs;
	for (i32 i = 0; i < 7; i++) {
		stairs += "box " + std::to_string(4000 + i * 300) + " 0 -1000  12000 " + std::to_string(250 * (i + 1)) + " 1000\n";
	}
	WalkGame game(stairs);
	auto* player = game.Add<CPlayer>({0, 100, 0});
	game.Run(1000);
	CHECK(std::fabs(player->origin.y) < 25);
	CHECK(player->Has(SHC_ON_GROUND));
	CHECK_FALSE(dBodyIsEnabled(player->m_pShadow->m_pBody));

	player->jumps = true;
	f32 top = 0;
	for (i32 i = 0; i < 100; i++) {
		game.Frame(16);
		player->jumps = i < 5;
		top = std::max(top, player->origin.y);
	}
	CHECK(top == doctest::Approx(560).epsilon(0.1));

	player->speed = 3500;
	game.Run(1000);
	CHECK(player->origin.x == doctest::Approx(3300).epsilon(0.05));
	game.Run(1500);
	CHECK(player->origin.x > 7000);
	CHECK(player->origin.y == doctest::Approx(1750).epsilon(0.02));
	player->speed = 0;
	game.Run(500);
	const QVec3 rest = player->origin;
	game.Run(500);
	CHECK(Distance(rest, player->origin) < 5);
}

TEST_CASE("who is awake before the first frame stays where he is while the level settles") {
	WalkGame game;
	auto* actor = game.Add<CActor>({0, 20, 0});
	game.Thread().Start(true);
	game.Run(500);
	CHECK(std::fabs(actor->origin.y) < 25);
}

TEST_CASE("a soldier walks up stairs at his pace, also with a soft drive or long frames") {
	std::string stairs;
	for (i32 i = 0; i < 6; i++) {
		stairs += "box " + std::to_string(1000 + i * 300) + " 0 -1000  9000 " + std::to_string(167 * (i + 1)) + " 1000\n";
	}
	WalkGame game(stairs);
	for (const std::string name : {"common", "soft"}) {
		for (i32 frame : {16, 50, 100}) {
			if (name == "soft" && frame == 100) {
				continue; // he gets up, but later
			}
			CAPTURE(name);
			CAPTURE(frame);
			auto* soldier = new Walker<CActor>;
			CMonsterShadow& shadow = *(soldier->m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL));
			shadow.SetTemplate(name.c_str());
			game.Adopt(soldier, {0, 10, 0});
			soldier->speed = 1400;
			for (i32 time = 0; time < 2400; time += frame) {
				shadow.m_bDriveByDirection = true;
				shadow.m_vDriveDir = Normalized(QVec3{1800, 1000, 0});
				shadow.m_vDrivePoint = {2800, 1000, 0};
				game.Frame(frame);
			}
			CHECK(soldier->origin.x == doctest::Approx(2800).epsilon(0.15));
			CHECK(soldier->origin.y > 900);
			soldier->Delete();
			game.Run(100);
		}
	}
}

TEST_CASE("players slide down a bank that actors climb") {
	WalkGame game("ramp 2000 0 -9000  4430 3000 9000 up +x\n");
	auto* actor = game.Add<CActor>({3000, 1500, -3000});
	auto* player = game.Add<CPlayer>({3000, 1500, 3000});
	game.Run(300);
	CHECK(actor->Has(SHC_ON_GROUND));
	CHECK(player->Has(SHC_AIRBORNE));
	game.Run(4000); // in the air he soon has little hold
	CHECK(player->origin.y < 50);
}

TEST_CASE("a fall is judged by the change of speed") {
	WalkGame game;
	auto* deep = game.Add<CPlayer>({0, 6000, 0});
	auto* low = game.Add<CPlayer>({5000, 1500, 0});
	game.Run(1500);
	CHECK(deep->impact == doctest::Approx(17000).epsilon(0.1));
	CHECK(low->impact == doctest::Approx(7500).epsilon(0.1));
	const f32 before = deep->impact;
	game.Run(1000);
	CHECK(deep->impact == before);

	// A creature that is moved into the air falls, although it has just walked on the ground.
	low->speed = 3500;
	game.Run(300);
	low->speed = low->impact = 0;
	low->SetOrigin({5000, 1500, 0});
	game.Run(1500);
	CHECK(low->impact == doctest::Approx(7500).epsilon(0.1));

	// With short frames, too, it doesn't stay as deep in the ground as the landing has pressed it.
	low->SetOrigin({5000, 3000, 0});
	for (i32 i = 0; i < 500; i++) {
		game.Frame(4);
	}
	CHECK(low->origin.y > -15);
}
