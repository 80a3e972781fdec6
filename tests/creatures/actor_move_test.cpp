// The mover that tries ways: a walker of 1.8 metres on a floor at height 0.
#include "game/creatures/actor_move.h"
#include "tests/entities/level_game.h"

static constexpr BBox STANDING = {{-300, 0, -300}, {300, 1800, 300}};
static constexpr BBox DUCKED = {{-300, 0, -300}, {300, 1000, 300}};

struct MoveGame : LevelGame {
	explicit MoveGame(const std::string& solids = "") {
		Start("box -50000 -1000 -50000  50000 0 50000\n" + solids);
		command.m_pState = &state;
		command.m_StandBox = STANDING;
		command.m_DuckBox = DUCKED;
		command.m_dwTraceFilter = 0xFFFFFFFF;
		command.m_fFrameTime = 0.02f;
		state.m_wFlags = AMF_ON_GROUND;
	}
	void Set(const char* variable, f32 value) { host.console.SetVariableFloat(variable, value); }
	void Move(i32 frames = 1, f32 forward = 0, f32 side = 0, f32 up = 0) {
		for (i32 i = 0; i < frames; i++) {
			command.m_fForwardMove = forward;
			command.m_fSideMove = side;
			command.m_fUpMove = up;
			g_pActorMove->Move(&command);
		}
	}
	f32 HorizontalSpeed() const { return VectorLength({state.m_vVelocity.x, 0, state.m_vVelocity.z}); }

	TActorMoveState state;
	TActorMoveCmd command;
};

TEST_CASE("a slide ends three units short, unless it is that short itself") {
	MoveGame game;
	game.Set("sv_level_friction", 0);
	game.state.m_vVelocity = {1000, 0, 0};
	game.Move();
	CHECK(game.state.m_vOrigin.x == doctest::Approx(17));
	game.state.m_vOrigin = {};
	game.state.m_vVelocity = {150, 0, 0};
	game.Move();
	CHECK(game.state.m_vOrigin.x == doctest::Approx(3));
}

TEST_CASE("a walker speeds up to his wish and brakes to a stand") {
	MoveGame game;
	game.command.m_fYaw = 90; // along -z
	game.command.m_fPitch = 85;
	game.Set("sv_level_friction", 0);
	game.Move(100, 300, 300);
	CHECK(game.HorizontalSpeed() == doctest::Approx(300)); // aslant no faster than straight on
	CHECK(game.state.m_vOrigin.z < -100);
	CHECK(std::abs(game.state.m_vOrigin.y) < 0.1f);
	CHECK(game.command.m_fOutPitch == 80);
	game.Set("sv_level_friction", 6);
	game.Move(100);
	CHECK(game.HorizontalSpeed() == 0);
	const QVec3 place = game.state.m_vOrigin;
	game.Move();
	CHECK(game.state.m_vOrigin == place);
}

TEST_CASE("steps and walls") {
	const struct {
		const char* what;
		const char* solid;
		bool ducked;
		f32 height;
	} cases[] = {
		{"a step that one walks up", "box 1000 0 -5000  9000 300 5000\n", false, 300},
		{"one too high", "box 1000 0 -5000  9000 600 5000\n", false, 0},
		{"a step without room to stand, for who is ducked", "box 1000 0 -5000  9000 300 5000\nbox 0 1900 -5000  9000 2000 5000\n", true, 0},
		{"a ramp too steep to end on", "ramp 1000 0 -5000  1500 3000 5000 up +x\n", false, 0},
	};
	for (const auto& c : cases) {
		CAPTURE(c.what);
		MoveGame game(c.solid);
		game.command.m_dwButtons = c.ducked ? AMB_DUCK : 0;
		game.Move(100, 1500);
		CHECK(game.state.m_vOrigin.y == doctest::Approx(c.height).epsilon(0.01));
		CHECK(bool(game.state.m_vOrigin.x > 1500) == (c.height > 0));
		CHECK(!game.state.m_bStuck);
	}

	// Along a wall that he meets aslant, and to a halt in the corner behind it.
	MoveGame game("box 1000 0 -5000  1100 3000 5000\nbox -5000 0 -2100  5000 3000 -2000\n");
	game.command.m_fYaw = 45;
	game.Move(50, 1500);
	CHECK(game.state.m_vOrigin.x == doctest::Approx(700).epsilon(0.01));
	CHECK(game.state.m_vOrigin.z < -800);
	game.Move(200, 1500);
	CHECK(game.state.m_vOrigin.x == doctest::Approx(700).epsilon(0.01));
	CHECK(game.state.m_vOrigin.z == doctest::Approx(-1700).epsilon(0.01));
}

TEST_CASE("a fall ends with its speed, and no jump starts with the landing") {
	MoveGame game;
	game.state.m_vOrigin.y = 1000;
	game.state.m_wFlags = 0;
	game.command.m_fJumpSpeed = 3000;
	game.command.m_fJumpClampSpeed = 500;
	i32 frames = 0;
	while (!(game.state.m_wFlags & AMF_LANDED) && frames++ < 100) {
		game.Move();
	}
	const f32 speed = std::sqrt(2 * 9800 * 1000.0f);
	CHECK(game.state.m_fLandingSpeed == doctest::Approx(-speed).epsilon(0.05));
	game.Move(4, 0, 0, 10);
	CHECK((game.state.m_wFlags & AMF_LANDING_LOCK));
	CHECK(game.state.m_vVelocity.y <= 0);
	// The wish stays, and jumps once when the lock has gone.
	game.Move(2, 0, 0, 10);
	CHECK(game.state.m_vVelocity.y > 2000);
	frames = 0;
	while (!(game.state.m_wFlags & AMF_LANDED) && frames++ < 100) {
		game.Move(1, 0, 0, 10);
	}
	game.Move(20, 0, 0, 10);
	CHECK((game.state.m_wFlags & AMF_ON_GROUND));
	CHECK(game.state.m_vVelocity.y <= 0);
	game.Move();
	// A jump slows down a runner who is faster than 700.
	game.Set("sv_level_friction", 0);
	game.state.m_vVelocity = {800, 0, 0};
	game.Move(1, 0, 0, 10);
	CHECK(game.HorizontalSpeed() == doctest::Approx(500));
}

TEST_CASE("a ducked walker rises where there is room") {
	MoveGame game("box -500 1200 -5000  500 1300 5000\n");
	game.command.m_dwButtons = AMB_DUCK;
	game.state.m_wFlags |= AMF_DUCKED;
	game.Move();
	game.command.m_dwButtons = 0;
	game.Move(5);
	CHECK((game.state.m_wFlags & AMF_DUCKED));
	game.Move(100, 1000);
	CHECK(!(game.state.m_wFlags & AMF_DUCKED));
}

TEST_CASE("an actor inside a wall is stuck, and one who has nobody to follow walks") {
	MoveGame game("box 1000 0 -5000  9000 3000 5000\n");
	game.state.m_vOrigin = {5000, 100, 0};
	game.state.m_vVelocity = {100, 0, 0};
	game.Move(1, 500);
	CHECK(game.state.m_bStuck);
	CHECK(game.state.m_vOrigin == QVec3{5000, 100, 0});
	CHECK(game.state.m_vVelocity == QVec3{});
	// Only walking actors are put back.
	game.state.m_nMoveType = AMT_FLY;
	game.Move(10, 500);
	CHECK(!game.state.m_bStuck);
	CHECK(game.state.m_vOrigin.x > 5000);

	game.state.m_nMoveType = AMT_FOLLOW;
	game.Move(1, 500);
	CHECK(game.state.m_nMoveType == AMT_WALK);
	CEntity* leader = game.em.Create(ET_CUSTOM);
	leader->origin = {-3000, 0, 200};
	game.command.m_pFollowEntity = leader;
	game.state.m_nMoveType = AMT_FOLLOW;
	game.Move();
	CHECK(game.state.m_vOrigin == leader->origin);
}
