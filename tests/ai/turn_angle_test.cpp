#include "game/core/turn_angle.h"

#include "game/core/random.h"
#include "tests/support/test_host.h"

TEST_CASE("An angle turns the shorter way, or the forced one, and stops at its target") {
	static constexpr struct {
		TTurnAngle angle;
		f32 seconds, current;
		ETurnDirection way;
	} CASES[] = {{{10, 350, 90, 0}, 0.1f, 359, ETD_UP},      {{350, 10, 90, 0}, 0.1f, 1, ETD_DOWN},
	             {{10, 15, 100, 0}, 0.1f, 10, ETD_NONE}, // hardly to be seen
	             {{10, 40, 1000, 0}, 0.1f, 10, ETD_DOWN},    {{0, 180, 10, 5}, 0.1f, 181, ETD_UP},
	             {{0, 180, 10, -5}, 0.1f, 179, ETD_DOWN},    {{90, 100, 10, 180}, 0.1f, 101, ETD_UP},
	             {{100, 90, 10, -180}, 0.1f, 89, ETD_DOWN},  {{100, 90, 10, -90}, 0.1f, 91, ETD_UP},
	             {{350, 4.99995f, 50, 0}, 0.1f, 0, ETD_DOWN}};
	for (auto [angle, seconds, current, way] : CASES) {
		CAPTURE(angle.current);
		CAPTURE(angle.target);
		CHECK(angle.Step(seconds, 1) == way);
		CHECK(angle.current == current);
		CHECK(angle.IsValid());
		CHECK((angle.velocity == 0 || angle.current != angle.target));
	}
	i32 up = 0;
	SeedRandom(1);
	for (i32 i = 0; i < 1000; i++) {
		TTurnAngle angle{0, 180, 10, 0};
		up += angle.Step(0.1f, 1) == ETD_UP;
	}
	CHECK(up > 400);
	CHECK(up < 600);
}

TEST_CASE("An angle is kept beside another one") {
	static constexpr struct {
		f32 current, around, limit, kept;
	} CASES[] = {{200, 90, 30, 120}, {70, 90, 30, 70}, {350, 10, 30, 350}, {300, 10, 30, 340}, {60, 350, 30, 20}, {120, 90, 30, 120}};
	for (const auto& [current, around, limit, kept] : CASES) {
		CAPTURE(current);
		TTurnAngle angle{0, current, 0, 0};
		CHECK(angle.ClampAround(around, limit) == (kept != current));
		CHECK(angle.current == kept);
	}
}
