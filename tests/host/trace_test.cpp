#include "tests/host/world_fixture.h"

#include <doctest/doctest.h>

#include <cmath>
#include <cstring>
#include <random>

static constexpr f64 KEPT = 0.03125; // from each surface
static const BBox BODY = {{-200, 0, -200}, {200, 1800, 200}};

TEST_CASE("traces stop before walls, ramps and turned boxes") {
	WorldFixture test;
	REQUIRE(test.Load("box 0 -500 0  10000 0 10000  surface 3\n"
	                  "box 5000 0 0  5200 3000 2000  surface 5\n"
	                  "ramp 0 0 6000  4000 2000 8000 up +x  surface 7\n"
	                  "box 7000 0 7000  8000 1000 8000 turn 0 45 0  surface 9\n") == "");
	const f64 slope = std::atan2(2000, 4000), half = 500 * std::sqrt(2);
	const struct {
		const char* what;
		QVec3 start, end;
		BBox box;
		f64 way; // to the surface and in all, square to the surface
		f64 all;
		QVec3 normal;
		i32 surface;
	} cases[] = {
		{"a ray against the wall", {1000, 500, 1000}, {9000, 500, 1000}, {}, 4000, 8000, {-1, 0, 0}, 5},
		{"a body against the wall", {1000, 10, 1000}, {9000, 10, 1000}, BODY, 3800, 8000, {-1, 0, 0}, 5},
		{"a body that isn't centred", {1000, 10, 1000}, {9000, 10, 1000}, {{0, 0, 0}, {500, 10, 10}}, 3500, 8000, {-1, 0, 0}, 5},
		{"a ray down on the ramp",
	     {2000, 5000, 7000},
	     {2000, 0, 7000},
	     {},
	     4000 * std::cos(slope),
	     5000 * std::cos(slope),
	     {f32(-std::sin(slope)), f32(std::cos(slope)), 0},
	     7},
		// Its edge on the high side touches first, which is 200 units on and 100 units higher.
		{"a body down on the ramp",
	     {2000, 5000, 7000},
	     {2000, 0, 7000},
	     BODY,
	     3900 * std::cos(slope),
	     5000 * std::cos(slope),
	     {f32(-std::sin(slope)), f32(std::cos(slope)), 0},
	     7},
		{"a ray against the corner side of a turned box",
	     {7500 + 2000, 500, 7500 + 2000},
	     {7500, 500, 7500},
	     {},
	     2000 * std::sqrt(2) - 500,
	     2000 * std::sqrt(2),
	     {f32(std::sqrt(0.5)), 0, f32(std::sqrt(0.5))},
	     9},
		// Flat against the turned box's upright edge.
		{"a body against the edge of a turned box", {7500, 10, 5000}, {7500, 10, 7500}, BODY, 2500 - half - 200, 2500, {0, 0, -1}, 9},
		{"a body falls on the floor", {9000, 3000, 1000}, {9000, -1000, 1000}, BODY, 3000, 4000, {0, 1, 0}, 3},
	};
	for (const auto& c : cases) {
		INFO(c.what);
		TraceResult hit = test.Trace(c.start, c.end, c.box);
		CHECK(std::fabs(hit.fraction - (c.way - KEPT) / c.all) < 5e-7);
		CHECK(std::fabs(hit.end.x - (c.start.x + hit.fraction * (c.end.x - c.start.x))) < 0.01);
		CHECK(std::fabs(hit.normal.x - c.normal.x) + std::fabs(hit.normal.y - c.normal.y) + std::fabs(hit.normal.z - c.normal.z) < 1e-6);
		CHECK(hit.surface == c.surface << 8);
		CHECK(!hit.startSolid);
		CHECK(hit.entity == 4095);
		CHECK(hit.zone == -1);
		TraceResult again = test.Trace(c.start, c.end, c.box);
		CHECK(std::memcmp(&hit, &again, sizeof(hit)) == 0);
	}
	CHECK(test.Trace({1000, 500, 3000}, {9000, 500, 3000}).fraction == 1);
}

TEST_CASE("a start inside a solid, on its face and between two solids") {
	WorldFixture test;
	REQUIRE(test.Load("box 0 -500 0  1000 0 1000\nbox 1000 -500 0  2000 0 1000\nbox 2000 -500 0  3000 500 1000\n") == "");
	auto solid = [&](const QVec3& start, const QVec3& end, const BBox& box = {}) {
		TraceResult hit = test.Trace(start, end, box);
		if (hit.startSolid) {
			CHECK(hit.fraction == 0);
			CHECK(hit.end.y == start.y);
		}
		return hit.startSolid + hit.allSolid;
	};
	CHECK(solid({500, -10, 500}, {500, -20, 500}) == 2);
	CHECK(solid({500, -10, 500}, {500, 20, 500}) == 1);
	CHECK(solid({500, -10, 500}, {500, -10, 500}) == 2);
	CHECK(solid({500, -0.0005f, 500}, {500, -0.0005f, 500}) == 0);
	CHECK(solid({500, 0, 500}, {500, 0, 500}, BODY) == 0);
	CHECK(solid({500, -0.01f, 500}, {500, 5, 500}, BODY) == 1);

	// Along the floor over the joint, until the step; and straight down on the joint.
	TraceResult slide = test.Trace({250, 0, 500}, {2500, 0, 500}, BODY);
	CHECK(slide.fraction == doctest::Approx((1550 - KEPT) / 2250));
	CHECK(slide.normal.x == -1);
	CHECK(test.Trace({250, 0, 500}, {1900, 0, 500}).fraction == 1);
	CHECK(test.Trace({250, 0, 500}, {2900, 0, 500}).normal.x == -1);
	CHECK(test.Trace({1000, 100, 500}, {1000, -100, 500}).fraction == doctest::Approx((100 - KEPT) / 200));
	// Standing on the floor one moves away from it, and not into it.
	CHECK(test.Trace({500, 0, 500}, {500, 100, 500}, BODY).fraction == 1);
	CHECK(test.Trace({500, 0, 500}, {500, -100, 500}, BODY).fraction == 0);
	// Ways without end come to an end, too.
	for (f32 far : {3e38f, f32(INFINITY), f32(NAN)}) {
		CHECK(!test.Trace({500, 100, 500}, {far, far, far}, BODY).startSolid);
	}
}

TEST_CASE("masks pass through solids that let them") {
	WorldFixture test;
	REQUIRE(test.Load("box 0 0 0  10 1000 1000 pass see fire\nbox 100 0 0  110 1000 1000 pass walk actors\n") == "");
	const struct {
		i32 mask;
		f32 stopsAt;
	} cases[] = {{0, 0}, {1, 100}, {2, 100}, {0x13, 100}, {4, 0}, {0x44, 0}, {8, 0}, {0x20, 0}, {0x4D, -1}, {0x5F, -1}};
	for (const auto& c : cases) {
		CAPTURE(c.mask);
		TraceResult hit = test.Trace({-100, 500, 500}, {900, 500, 500}, {}, c.mask);
		CHECK(hit.fraction == doctest::Approx(c.stopsAt < 0 ? 1 : (100 + c.stopsAt - KEPT) / 1000));
	}
}

TEST_CASE("rooms by the way of a point") {
	WorldFixture test;
	REQUIRE(test.Load("room west\nvolume 0 0 0  1000 1000 1000\n"
	                  "room middle\nvolume 1000 0 0  2000 1000 1000\n"
	                  "room east\nvolume 2000 0 0  3000 1000 1000\nvolume 3000 0 0  4000 1000 1000\n"
	                  "portal 1 west middle 1000 500 500\nportal 2 middle east 2000 500 500\n"
	                  "box 1000 0 0  1010 1000 400\n") == "");
	TraceResult far = test.Trace({500, 500, 100}, {3500, 500, 100}, BODY, TRACE_ROOMS);
	CHECK(far.room == 2);
	CHECK(far.fraction == doctest::Approx(500.0 / 3000));
	TraceResult back = test.Trace({3500, 500, 100}, {500, 500, 100}, {}, TRACE_ROOMS);
	CHECK(back.room == 0);
	CHECK(back.fraction == doctest::Approx(1500.0 / 3000));
	for (const QVec3& end : {QVec3{900, 500, 100}, QVec3{500, 5000, 100}}) {
		TraceResult none = test.Trace({500, 500, 100}, end, {}, TRACE_ROOMS);
		CHECK(none.room == -1);
		CHECK(none.fraction == 1);
	}
	// A usual trace names the room of its end.
	CHECK(test.Trace({500, 500, 500}, {3500, 500, 500}).room == 2);
	CHECK(test.Trace({500, 500, 100}, {3500, 500, 100}).room == 0);
	CHECK(test.Trace({500, 500, 500}, {500, 5000, 500}).room == -1);

	i32 rooms[MAX_ROOMS];
	CHECK(test.world.CollectRooms(0, nullptr, rooms) == 3);
	i32 counters[2] = {1, 0};
	test.world.SetPortalStates(counters);
	CHECK(test.world.CollectRooms(0, nullptr, rooms) == 2);
	CHECK(test.world.CollectRooms(-1, nullptr, rooms) == 0);
	CHECK(test.world.FindPortal(2 | 0x10000000) == 1);
	CHECK(test.world.GetPortalBetween(2, 1) == 1);
	CHECK(test.world.GetPortalBetween(0, 2) == -1);

	TDistanceQuery there = {0, 0, {500, 500, 500}, 0, {2500, 500, 900}, 2};
	TDistanceQuery andBack = {0, 0, there.b, 2, there.a, 0};
	test.world.QueryDistance(&there);
	test.world.QueryDistance(&andBack);
	CHECK(there.distance == doctest::Approx(1500 + std::sqrt(500.0 * 500 + 400 * 400)));
	CHECK(there.roomCount == 3);
	CHECK(there.distance == andBack.distance);
	there.roomB = -1;
	test.world.QueryDistance(&there);
	CHECK(there.distance > 1000000);
	CHECK(there.roomCount == 128);
}

TEST_CASE("water") {
	WorldFixture test;
	REQUIRE(test.Load("object lake 77\nat 0 -500 0\nbounds -1000 -500 -1000  1000 500 1000\nwater 4\n") == "");
	const i32 LAKE = 77 | 0x10000000;
	TraceResult dive = test.Trace({0, 1000, 0}, {0, -600, 0}, BODY, TRACE_WATER);
	CHECK(dive.fraction == doctest::Approx((1000 - KEPT) / 1600));
	CHECK(dive.normal.y == 1);
	CHECK(dive.room == LAKE);
	CHECK(test.Trace({0, -100, 0}, {0, -100, 0}, BODY, TRACE_WATER).startSolid);
	TraceResult miss = test.Trace({2000, 1000, 0}, {2000, -600, 0}, BODY, TRACE_WATER);
	CHECK(miss.fraction == 1);
	CHECK(miss.room == 0x12001);
	TraceResult up = test.Trace({0, -600, 0}, {0, 400, 0}, {}, TRACE_WATER_SURFACES);
	CHECK(up.fraction == doctest::Approx((600 - KEPT) / 1000));
	CHECK(up.normal.y == -1);
	CHECK(!up.startSolid);
	CHECK(test.Trace({0, -600, 0}, {0, -400, 0}, {}, TRACE_WATER_SURFACES).fraction == 1);
	CHECK(test.Trace({0, 1000, 0}, {0, -600, 0}).fraction == 1);
	CHECK(test.Trace({0, 1000, 0}, {0, NAN, 0}, BODY, TRACE_WATER).fraction == 1);
}

TEST_CASE("an upright box against one turned box gives what the level gives") {
	WorldFixture test;
	REQUIRE(test.Load("box 1000 1000 1000  2000 1400 3000 turn 20 30 0\n") == "");
	// The same box round its own middle.
	QVec3 middle = {1500, 1200, 2000};
	BBox part = {{-500, -200, -1000}, {500, 200, 1000}};
	f64 s = std::sin(M_PI / 9), c = std::cos(M_PI / 9), t = 0.5, u = std::sqrt(0.75);
	QVec3 axes[3] = {{f32(u * c), f32(s), f32(-t * c)}, {f32(-s * u), f32(c), f32(t * s)}, {f32(t), 0, f32(u)}};
	const QVec3 ways[][2] = {
		{{1500, 4000, 2000}, {1500, 0, 2000}}, {{-1000, 1200, 1000}, {4000, 1300, 2500}}, {{3000, 300, 4000}, {1000, 1500, 1500}}};
	for (const auto& way : ways) {
		TraceResult level = test.Trace(way[0], way[1], BODY), own;
		QVec3 start = {way[0].x - middle.x, way[0].y - middle.y, way[0].z - middle.z};
		QVec3 end = {way[1].x - middle.x, way[1].y - middle.y, way[1].z - middle.z};
		test.world.TraceEx(&own, &start, &end, &part, axes, &BODY);
		CHECK(own.fraction < 1);
		CHECK(own.fraction == doctest::Approx(level.fraction).epsilon(1e-5));
		CHECK(own.normal.y == doctest::Approx(level.normal.y).epsilon(1e-4));
	}
}

TEST_CASE("a broken level names file, line and reason") {
	WorldFixture test;
	const struct {
		const char *text, *fault;
	} cases[] = {
		{"# a comment\nbox 0 0 0 100 50\n", "test.map:2: the upper corner should be three numbers"},
		{"box 0 0 0  100 5o 100\n", "test.map:1: the upper corner should be a number, not \"5o\""},
		{"box 0 0 0  100 0 100\n", "test.map:1: the upper corner should lie above the lower one on each axis"},
		{"hull 0 0 0  1 0 0  0 0 1  1 0 1\n", "test.map:1: the corners enclose no volume"},
		{"room a\n\nportal 1 a b 0 0 0\n", "test.map:3: there is no room \"b\" before this line"},
		{"lamp\n", "test.map:1: \"lamp\" is no statement of a level"},
		{"object a 1\nproperties\n entity_type door\n", "test.map:2: the line \"end\" that closes this text is missing"},
		{"object a 1\nproperties\n entity_type door\nobject b 2\nproperties\nend\n",
	     "test.map:4: the line \"end\" of the properties before this object is missing"},
		{"object a 1\nanimation open frames 10\nserver 10 stop\n", "test.map:3: the animation \"open\" has the frames 0 to 9, not 10"},
		{"object a 1\nparent 2\nobject b 3\n", "test.map:2: the parent 2 of the object \"a\" is missing"},
		{"room a\nroom b\nvolume 0 0 0  1 1 1\n", "test.map:1: the room \"a\" has no volume"},
		{"object a 1\nobject b 1\n", "test.map:2: the object's id is taken already"},
	};
	for (const auto& c : cases) {
		CHECK(test.Load(c.text) == c.fault);
		CHECK(!test.world.IsLoaded());
	}
	CHECK(test.world.Load("none.map") == "none.map: there is no such file");
}

TEST_CASE("random ways end before the solids, never inside, and stop only where something is") {
	// Far from the origin places are coarser.
	i32 far = 0;
	SUBCASE("near the origin") {
		far = 0;
	}
	SUBCASE("200 metres away") {
		far = 200000;
	}
	WorldFixture test;
	std::mt19937 random(7);
	auto within = [&](i32 low, i32 high) { return low + i32(random() % u32(high - low)); };
	std::string level = "box " + std::to_string(far - 20000) + " -500 -20000  " + std::to_string(far + 20000) + " 0 20000\n";
	for (i32 i = 0; i < 150; i++) {
		i32 x = far + within(-9000, 9000), y = within(0, 2000), z = within(-9000, 9000);
		level += "box " + std::to_string(x) + " " + std::to_string(y) + " " + std::to_string(z) + "  " +
		         std::to_string(x + within(50, 1500)) + " " + std::to_string(y + within(50, 1500)) + " " +
		         std::to_string(z + within(50, 1500)) + " turn " + std::to_string(within(0, 3) * 30) + " " + std::to_string(within(0, 90)) +
		         " " + std::to_string(within(0, 2) * 20) + "\n";
	}
	REQUIRE(test.Load(level) == "");
	const BBox boxes[] = {{}, BODY, {{-50, -50, -300}, {400, 60, 30}}};
	i32 stopped = 0;
	for (i32 i = 0; i < 6000; i++) {
		const BBox& box = boxes[i % 3];
		QVec3 start = {f32(far + within(-10000, 10000)), f32(within(300, 4000)), f32(within(-10000, 10000))};
		QVec3 end = {start.x + f32(within(-8000, 8000)), start.y + f32(within(-5000, 2000)), start.z + f32(within(-8000, 8000))};
		TraceResult hit = test.Trace(start, end, box);
		if (hit.startSolid) {
			continue;
		}
		REQUIRE(!test.Trace(hit.end, hit.end, box).startSolid);
		// Smaller steps aren't stopped earlier.
		for (i32 step = 1; step < 40; step++) {
			f32 share = hit.fraction * f32(step) / 40;
			QVec3 at = {start.x + (end.x - start.x) * share, start.y + (end.y - start.y) * share, start.z + (end.z - start.z) * share};
			REQUIRE(!test.Trace(at, at, box).startSolid);
		}
		if (hit.fraction < 1) {
			stopped++;
			// The same surface stops it again, and it can leave along the normal.
			QVec3 out = {hit.end.x + hit.normal.x, hit.end.y + hit.normal.y, hit.end.z + hit.normal.z};
			REQUIRE(test.Trace(hit.end, end, box).fraction < 1);
			REQUIRE(!test.Trace(hit.end, out, box).startSolid);
		}
	}
	CHECK(stopped > 1000);
}
