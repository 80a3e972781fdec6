#include "tests/host/world_fixture.h"

#include "host/world/vec.h"

#include <doctest/doctest.h>

#include <cmath>

// A floor of two tiles, a wall, a step, a ramp of 30 degrees and a post with a sharp top.
static const char* const YARD = "box 0 -500 0  2000 0 4000 surface 3\n"
								"box 2000 -500 0  4000 0 4000 surface 4\n"
								"box 3900 0 0  4000 3000 4000\n"
								"box 0 0 3000  1000 250 4000\n"
								"ramp 1500 0 3000  2500 577.350269 4000 up +x\n"
								"hull 3000 0 1000  3200 0 1000  3100 100 1000  3000 0 1200  3200 0 1200  3100 100 1200\n";

struct Shapes : WorldFixture {
	WorldContact contacts[64];
	i32 count = 0;

	Shapes() { REQUIRE(Load(YARD) == ""); }

	static QMatrix4 At(const QVec3& place, const QEuler& angles) { return Frame{Rotation(angles), place}.Matrix(); }
	void Box(const QVec3& half, const QVec3& place, const QEuler& angles = {}, i32 mask = 8) {
		QMatrix4 at = At(place, angles);
		QMatrix4 around = At(place, {});
		QVec3 reach = {f32(Length(half)), f32(Length(half)), f32(Length(half))};
		i32 query = world.CollideBox(&reach, &around, nullptr, 256, 0, 0, 1);
		count = query < 0 ? 0 : world.CollideBox(&half, &at, contacts, 64, mask, query, 0);
		world.EndCollide();
	}
	void Sphere(f32 radius, const QVec3& place) { count = world.CollideSphere(&place, radius, contacts, 64, 8, 0); }
	// Upright, as creatures are: local z points up.
	void Capsule(f32 radius, f32 length, const QVec3& place, const QEuler& angles = {0, 0, 90}) {
		QMatrix4 at = At(place, angles);
		count = world.CollideCapsule(&at, radius, length, contacts, 64, 4, 0);
	}
	// Whether every contact has this normal and depth.
	bool All(const QVec3& normal, f32 depth) const {
		bool all = count > 0;
		for (i32 i = 0; i < count; i++) {
			const WorldContact& c = contacts[i];
			all &= std::fabs(c.normal.x - normal.x) + std::fabs(c.normal.y - normal.y) + std::fabs(c.normal.z - normal.z) < 1e-4;
			all &= std::fabs(c.depth - depth) < 0.01;
		}
		return all;
	}
	bool Has(const QVec3& normal, f32 depth) const {
		for (i32 i = 0; i < count; i++) {
			const WorldContact& c = contacts[i];
			if (std::fabs(c.normal.x - normal.x) + std::fabs(c.normal.y - normal.y) + std::fabs(c.normal.z - normal.z) < 1e-4 &&
			    std::fabs(c.depth - depth) < 0.01) {
				return true;
			}
		}
		return false;
	}
};

TEST_CASE("boxes rest on every corner and slide over joints") {
	Shapes yard;
	yard.Box({200, 100, 200}, {1000, 95, 1000});
	CHECK(yard.count == 4);
	CHECK(yard.All({0, 1, 0}, 5));
	CHECK(yard.contacts[0].surface == 3 << 8);
	CHECK(yard.contacts[0].position.y == -5);

	// At every place across the joint of the two tiles only the floor pushes, and straight up.
	for (f32 x = 1750; x < 2250; x += 12.5f) {
		CAPTURE(x);
		yard.Box({200, 100, 200}, {x, 98, 1000});
		CHECK(yard.All({0, 1, 0}, 2));
		CHECK(yard.count == 4);
		yard.Box({200, 100, 200}, {x, 98, 1000}, {0, 33, 0});
		CHECK(yard.All({0, 1, 0}, 2));
		CHECK(yard.count == 4);
	}
	// In the corner both floor and wall push.
	yard.Box({200, 100, 200}, {3703, 98, 1500});
	CHECK(yard.Has({0, 1, 0}, 2));
	CHECK(yard.Has({-1, 0, 0}, 3));
	// Over the edge of the step: only the half that stands on it.
	yard.Box({200, 100, 200}, {1000, 348, 3500});
	CHECK(yard.count == 4);
	CHECK(yard.All({0, 1, 0}, 2));
	CHECK(yard.contacts[0].position.x <= 1000);
	// On the ramp, turned as it is.
	f32 s = std::sin(f32(M_PI) / 6), c = std::cos(f32(M_PI) / 6);
	yard.Box({100, 50, 100}, {2000 - s * 49, 288.675f + c * 49, 3500}, {30, 0, 0});
	CHECK(yard.count == 4);
	CHECK(yard.All({-s, c, 0}, 1));
	// Across the sharp top of the post.
	yard.Box({200, 100, 50}, {3100, 199, 1100});
	CHECK(yard.count == 2);
	CHECK(yard.All({0, 1, 0}, 1));
	// On a corner.
	yard.Box({100, 100, 100}, {1000, 100 * std::sqrt(3.0f) - 1, 1000}, {std::atan(std::sqrt(0.5f)) * 180 / f32(M_PI), 0, 45});
	CHECK(yard.All({0, 1, 0}, 1));
	yard.Box({200, 100, 200}, {1000, 101, 1000});
	CHECK(yard.count == 0);
}

TEST_CASE("spheres and capsules") {
	Shapes yard;
	yard.Sphere(100, {1000, 98, 1000});
	CHECK(yard.count == 1);
	CHECK(yard.All({0, -1, 0}, 2)); // into the level
	for (f32 x = 1900; x < 2100; x += 12.5f) {
		CAPTURE(x);
		yard.Sphere(100, {x, 98, 1000});
		CHECK(yard.All({0, -1, 0}, 2));
		yard.Capsule(100, 1000, {x, 598, 1000});
		CHECK(yard.All({0, 1, 0}, 2)); // out of it
	}
	yard.Sphere(100, {1000, -50, 1000}); // its middle has gone through the floor
	CHECK(yard.All({0, -1, 0}, 150));

	// A capsule against the wall stands on the floor and leans on its whole length.
	yard.Capsule(300, 1000, {3602, 799, 2000});
	CHECK(yard.count == 3);
	CHECK(yard.Has({0, 1, 0}, 1));
	CHECK(yard.Has({-1, 0, 0}, 2));
	// Against a step that is lower than its round end it is pushed up and back.
	yard.Capsule(300, 1000, {1250, 799, 3500});
	bool slanted = false;
	for (i32 i = 0; i < yard.count; i++) {
		slanted |= yard.contacts[i].normal.x > 0.5f && yard.contacts[i].normal.y > 0.1f;
	}
	CHECK(slanted);
	CHECK(yard.Has({0, 1, 0}, 1));
	// Lying down it touches with both ends.
	yard.Capsule(100, 1000, {1000, 99, 1500}, {0, 0, 0});
	CHECK(yard.count == 2);
	CHECK(yard.All({0, 1, 0}, 1));
}

TEST_CASE("queries and limits of contacts") {
	Shapes yard;
	QVec3 half = {10, 10, 10};
	QMatrix4 away = Shapes::At({0, 9000, 0}, {}), near = Shapes::At({1000, 9, 1000}, {});
	CHECK(yard.world.CollideBox(&half, &away, nullptr, 256, 0, 0, 1) == -1);
	i32 query = yard.world.CollideBox(&half, &near, nullptr, 256, 0, 0, 1);
	CHECK(query >= 1);
	CHECK(yard.world.CollideBox(&half, &near, yard.contacts, 3, 8, query, 0) == 3);
	yard.world.EndCollide();
	yard.world.EndCollide();
	CHECK(yard.world.CollideBox(&half, &near, yard.contacts, 64, 8, 0, 0) == 4);
}
