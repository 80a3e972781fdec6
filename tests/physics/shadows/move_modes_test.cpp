#include "tests/physics/shadows/walkers.h"

#include "game/ai/squads/tai_master.h"
#include "game/core/game_cvars.h"

using namespace physics;

TEST_CASE("each mode is set by its own operation") {
	WalkGame game;
	auto* player = game.Add<CPlayer>({});
	CEntity* other = game.AddBlock(ET_CUSTOM, {5000, 0, 0}, {{-100, 0, -100}, {100, 100, 100}}, EF_HIDDEN);
	CMonsterShadow& shadow = *player->m_pShadow;
	for (i32 mode = -1; mode <= 14; mode++) {
		const bool plain = mode == MSJM_GROUND_MOVING || mode == MSJM_FREE_MOVING || (mode >= MSJM_DEAD && mode <= MSJM_FREEZE);
		const bool toPoint = mode == MSJM_CREW || (mode >= MSJM_POSITION && mode <= MSJM_XZFIXING);
		const bool withEntity =
			mode == MSJM_MOVEDBYENTITY || mode == MSJM_PASSENGER || mode == MSJM_AIMINGPASSENGER || mode == MSJM_TURNINGPASSENGER;
		CAPTURE(mode);
		const i32 before = MSJM_XZFIXING == mode ? MSJM_EXACT : MSJM_XZFIXING;
		shadow.m_nMoveMode = before;
		shadow.SetMoveMode(mode);
		CHECK(shadow.m_nMoveMode == (plain ? mode : before));
		shadow.m_nMoveMode = before;
		shadow.SetMoveModeToPoint(mode, {}, -1);
		CHECK(shadow.m_nMoveMode == (toPoint ? mode : before));
		shadow.m_nMoveMode = before;
		shadow.SetMoveModeWithEntity(mode, other, -1);
		CHECK(shadow.m_nMoveMode == (withEntity ? mode : before));
		CHECK((shadow.m_LinkedEntity == TEntityRef(other)) == withEntity);
	}
	// A climber leaves his ladder by its own rules.
	shadow.m_nMoveMode = MSJM_LADDER_MOVING;
	shadow.SetMoveMode(MSJM_GROUND_MOVING);
	CHECK(shadow.m_nMoveMode == MSJM_LADDER_MOVING);
	shadow.SetMoveModeToPoint(MSJM_EXACT, {}, -1);
	CHECK(shadow.m_fTargetSpeed == shadow.m_Template.defaultpositionmovespeed);
	shadow.m_nMoveMode = 14;
	CHECK(std::string(PhysicMoveModeName(shadow)) == "<BAD_MOVE_MODE>");
	shadow.m_nMoveMode = MSJM_GROUND_MOVING;
}

TEST_CASE("a passenger keeps his place on a turning object, until that is deleted") {
	WalkGame game;
	CEntity* cart = game.AddBlock(ET_CUSTOM, {0, 500, 0}, {{-100, 0, -100}, {100, 100, 100}}, EF_HIDDEN);
	auto* actor = game.Add<CActor>({1000, 500, 0});
	actor->m_pShadow->SetMoveModeWithEntity(MSJM_PASSENGER, cart, 0);
	game.Run(32);
	CHECK(Distance(actor->origin, {1000, 500, 0}) < 1);
	cart->angles.heading = 90;
	game.Frame(16);
	CHECK(Distance(actor->origin, AngleForward(cart->angles) * 1000 + cart->origin) < 1);
	REQUIRE(actor->m_pShadow->GetPassengerData());
	CHECK(actor->m_pShadow->GetPassengerData()->heading == doctest::Approx(90));
	cart->Delete();
	game.Frame(16);
	CHECK(actor->m_pShadow->m_nMoveMode == MSJM_GROUND_MOVING);
}

TEST_CASE("bodies are driven to points, along lines and through the air") {
	WalkGame game;
	auto* actor = game.Add<CActor>({});
	CMonsterShadow& shadow = *actor->m_pShadow;
	game.Run(200);
	shadow.SetMoveModeToPoint(MSJM_POSITION, {2000, 1000, 500}, 5000);
	game.Run(1000);
	CHECK(Distance(actor->origin, {2000, 1000, 500}) < 60);
	shadow.SetMoveMode(MSJM_FREE_MOVING);
	shadow.m_vFreeDir = {0, 0, 1};
	shadow.m_fFreeSpeed = 2000;
	for (i32 i = 0; i < 62; i++) {
		shadow.m_dwState |= SHS_KEEP_AWAKE;
		game.Frame(16);
	}
	CHECK(actor->origin.z == doctest::Approx(2400).epsilon(0.1));
	CHECK(actor->origin.y > 700);

	shadow.SetMoveMode(MSJM_GROUND_MOVING);
	game.Run(1000);
	const f32 x = actor->origin.x;
	actor->angles.heading = 45;
	actor->speed = 1500;
	for (i32 i = 0; i < 62; i++) {
		shadow.m_bDriveByDirection = true;
		shadow.m_vDriveDir = {1, 0, 0};
		shadow.m_vDrivePoint = {0, 0, 2000};
		game.Frame(16);
	}
	CHECK(actor->origin.x == doctest::Approx(x + 1400).epsilon(0.1));
	CHECK(actor->origin.z == doctest::Approx(2000).epsilon(0.02));
}

TEST_CASE("a soldier goes along an edge to where his way leads on, but straight across a kerb") {
	for (const i32 height : {300, 600, 2000}) {
		CAPTURE(height);
		const std::string top = std::to_string(height); // a platform, and a gallery from its corner
		WalkGame game("box 0 0 0  4000 " + top + " 4000\nbox 4000 0 3000  8000 " + top + " 4000\n");
		auto* soldier = game.Add<CActor>({3000, f32(height), 1000});
		CTAIMaster squad;
		soldier->m_pMaster = &squad;
		const QVec3 goal = {6000, f32(height), 3500};
		f32 lowest = f32(height);
		for (i32 i = 0; i < 150 && soldier->origin.x < 5500; i++) {
			soldier->angles.heading = VectorYaw(goal - soldier->origin);
			soldier->speed = 3000;
			soldier->m_pShadow->SetWay({1000, f32(height), 3500}, goal);
			game.Frame(16);
			lowest = std::min(lowest, soldier->origin.y);
		}
		CHECK(soldier->origin.x > 5500);
		CHECK((lowest > f32(height) - 100) == (height > 300));
		soldier->m_pMaster = nullptr;
	}
}

TEST_CASE("a soldier who stands on the rim goes back to his way, also across the corner of a cliff or along the edge to a bridge") {
	struct Case {
		const char* ground;
		QVec3 from, start, end;
	};
	static constexpr Case CASES[] = {
		{"box 0 0 0  4000 4000 4000\nbox 4000 0 3000  9000 4000 4000\n", {5240, 4000, 2980}, {5300, 4000, 4000}, {3100, 4000, 2000}},
		{"box 0 0 0  4000 4000 4000\nbox 500 3800 4000  1500 4000 8000\n", {2500, 4000, 4030}, {1000, 4000, 4000}, {1000, 4000, 7000}}};
	for (const Case& test : CASES) {
		CAPTURE(test.ground);
		WalkGame game(test.ground);
		auto* soldier = game.Add<CActor>(test.from);
		CTAIMaster squad;
		soldier->m_pMaster = &squad;
		for (i32 i = 0; i < 150 && Distance(soldier->origin, test.end) > 500; i++) {
			soldier->angles.heading = VectorYaw(test.end - soldier->origin);
			soldier->speed = 4000;
			soldier->m_pShadow->SetWay(test.start, test.end);
			game.Frame(33);
		}
		CHECK(Distance(soldier->origin, test.end) < 500);
		soldier->m_pMaster = nullptr;
	}
}

TEST_CASE("a ducked actor stands up only where there is room") {
	WalkGame game("box -1000 1300 -1000  1000 1500 1000\n");
	auto* player = game.Add<CPlayer>({3000, 0, 0}, 180);
	game.Run(200);
	player->ducks = true;
	game.Run(32);
	CHECK(player->m_nCrouchChange == 1);
	CHECK(player->GetLocalBox()->max.y == 1100);
	player->speed = 3000;
	game.Run(1000);
	REQUIRE(std::fabs(player->origin.x) < 600);
	player->ducks = false;
	player->speed = 0;
	game.Run(500);
	CHECK(player->GetLocalBox()->max.y == 1100);
	player->speed = 3000;
	game.Run(1000);
	CHECK(player->GetLocalBox()->max.y == 1800);
	CHECK(player->m_nCrouchChange == -1);
	CHECK(std::fabs(player->origin.y) < 25);
}

TEST_CASE("who ducks keeps his feet on the ground when a blast makes his body wider") {
	WalkGame game;
	auto* actor = game.Add<CActor>({});
	const std::pair<bool, bool> steps[] = {{true, false}, {false, true}, {true, true}, {true, false}, {false, false}}; // ducks, is stunned
	for (const auto& [ducks, isStunned] : steps) {
		actor->ducks = ducks;
		actor->m_dwActorControl = isStunned ? u32(AICS_HOLDSHADOW) : 0;
		game.Run(1000);
		CHECK(std::fabs(actor->origin.y) < 25);
	}
}

TEST_CASE("ladders are climbed up and left by a jump") {
	WalkGame game("box 3000 0 -2000  6000 3000 2000\n");
	game.AddBlock(ET_CUSTOM, {2950, 0, 0}, {{-50, 0, -400}, {50, 3200, 400}}, EF_HIDDEN, RLB_LADDER);
	auto* player = new Walker<CPlayer>;
	CMonsterShadow& shadow = *(player->m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL));
	shadow.SetTemplate("soft");
	game.Adopt(player, {1000, 0, 0});
	shadow.m_bCanClimb = true;
	player->speed = 3000;
	game.Run(1200);
	CHECK(shadow.m_nMoveMode == MSJM_LADDER_MOVING);
	CHECK(player->origin.y > 500);

	// Between up and down he stays where he is, and looking steeply down he climbs down.
	player->look = {0.643f, -0.766f, 0};
	game.Run(48);
	const f32 stop = player->origin.y;
	game.Run(200);
	CHECK(player->origin.y == doctest::Approx(stop).epsilon(0.02));
	player->look = {0.5f, -0.866f, 0};
	game.Run(200);
	CHECK(player->origin.y < stop - 200);
	CHECK(player->m_vVelocity.y == doctest::Approx(-2500).epsilon(0.01)); // his weight doesn't hurry him on

	shadow.m_bLeaveLadder = true;
	game.Frame(16);
	game.Frame(16);
	CHECK(shadow.m_nMoveMode == MSJM_GROUND_MOVING);
	shadow.m_bLeaveLadder = false;
	player->speed = 0;
	game.Run(1500);
	CHECK(shadow.m_nMoveMode == MSJM_GROUND_MOVING);
	CHECK(player->origin.y < 100);

	player->look = {1, 0, 0};
	player->speed = 3000;
	game.Run(2300);
	CHECK(player->origin.x > 3200);
	CHECK(player->origin.y == doctest::Approx(3000).epsilon(0.02));
}

TEST_CASE("a player who falls out of the level fails the mission") {
	WalkGame game("room pit\nvolume -50000 -60000 -50000  -49000 -1000 -49000\n");
	auto* player = game.Add<CPlayer>({0, 500, 0});
	game.Run(500);
	player->m_pShadow->m_vLastGroundOrigin.y = 20000; // from where a script has taken him down
	player->SetOrigin({0, 500, 0});
	game.Run(500);
	CHECK(g_pEM->m_CompletionReason.IsEmpty());
	player->SetOrigin({-60000, 0, 0}); // beside the floor
	game.Run(700);
	CHECK(g_pEM->m_CompletionReason.IsEmpty());
	game.Run(600);
	CHECK(std::string(g_pEM->m_CompletionReason.text) == "Sys_MissionFailed");
}

TEST_CASE("switched off, a creature's body is nowhere") {
	WalkGame game;
	auto* actor = game.Add<CActor>({0, 2000, 0});
	game.Frame(16);
	CHECK(actor->m_Contact.m_pGeom == actor->m_pShadow->m_pGeom);
	CHECK(dGeomGetSpace(actor->m_pShadow->m_pGeom) == g_pEM->m_Rooms[0].m_pSpace);
	actor->m_pShadow->DisablePhysic();
	game.Frame(16);
	CHECK(actor->m_Contact.m_pGeom == nullptr);
	CHECK(dGeomGetSpace(actor->m_pShadow->m_pGeom) == nullptr);
	CHECK_FALSE(dGeomIsEnabled(actor->m_pShadow->m_pGeom));

	// A new body takes over what was switched on.
	actor->m_pShadow->EnablePhysic();
	actor->m_pShadow->DestroyPhysic();
	CHECK_FALSE(actor->m_pShadow->IsBound());
	actor->m_pShadow->CreatePhysic(actor);
	game.Run(1000);
	CHECK(std::fabs(actor->origin.y) < 25);
}
