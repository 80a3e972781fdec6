#include <doctest/doctest.h>

#include <initializer_list>

#include "engine/math/angles.h"
#include "engine/math/box.h"
#include "engine/math/plane.h"
#include "engine/math/quaternion.h"

namespace {

void CheckNear(const QVec3& value, const QVec3& expected, f32 tolerance = 1e-3f) {
	CAPTURE(value.x);
	CAPTURE(value.y);
	CAPTURE(value.z);
	CHECK(Distance(value, expected) < tolerance);
}

void CheckNear(const QEuler& value, const QEuler& expected) {
	CheckNear(QVec3{value.elevation, value.heading, value.roll}, {expected.elevation, expected.heading, expected.roll}, 0.02f);
}

} // namespace

TEST_CASE("angles turn the axes") {
	struct Case {
		QEuler angles;
		QVec3 forward, up, side;
	};
	const Case cases[] = {
		{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
		{{30, 0, 0}, {0.866f, 0.5f, 0}, {-0.5f, 0.866f, 0}, {0, 0, 1}},
		{{0, 90, 0}, {0, 0, -1}, {0, 1, 0}, {1, 0, 0}},
		{{0, 0, 90}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0}},
	};
	for (const Case& c : cases) {
		QMatrix3 axes = AxesFromAngles(c.angles);
		CheckNear(axes.rows[0], c.forward);
		CheckNear(axes.rows[1], c.up);
		CheckNear(axes.rows[2], c.side);
		CheckNear(AngleForward(c.angles), c.forward);
		CheckNear(AngleUpVector(c.angles), c.up);
		CheckNear(AngleSideVector(c.angles), c.side);
	}
}

TEST_CASE("a rotation gives its angles back") {
	for (const QEuler& angles : {QEuler{12, 34, 56}, QEuler{-80, -170, 100}, QEuler{88.9f, 5, -5}}) {
		CheckNear(Matrix3ToAngles(AxesFromAngles(angles)), angles);
		CheckNear(Matrix3ToAngles(QuaternionToMatrix(AnglesToQuaternion(angles))), angles);
		CheckNear(Matrix4ToAngles(Matrix4FromMatrix3(AxesFromAngles(angles))), angles);
		QQuaternion again = MatrixToQuaternion(AxesFromAngles(angles));
		CheckNear(Matrix3ToAngles(QuaternionToMatrix(again)), angles);
	}
	// Straight up and down the roll is lost in the heading, but the rotation is the same.
	for (f32 elevation : {90.0f, -90.0f}) {
		QMatrix3 axes = AxesFromAngles({elevation, 20, 30});
		QEuler angles = Matrix3ToAngles(axes);
		CHECK(angles.roll == 0);
		CheckNear(AxesFromAngles(angles).rows[1], axes.rows[1]);
	}
}

TEST_CASE("a direction has elevation and heading") {
	CheckNear(VectorToAngles({0, 0, 1}), {0, 270, 0});
	CheckNear(VectorToAngles({0, 0, -1}), {0, 90, 0});
	CheckNear(VectorToAngles({1, 0, 0}), {0, 0, 0});
	CHECK(VectorPitch({0, 1, 0}) == doctest::Approx(90));
	CheckNear(AngleForward(VectorToAngles({3, -2, 5})), Normalized({3, -2, 5}));
	CHECK(WrapDegrees(-90) == 270);
	CHECK(WrapDegrees(720) == 0);
	CHECK(WrapDegrees(-1e-9f) == 0);
	CHECK(WrapDegreesSigned(190) == -170);
	CHECK(WrapDegreesSigned(-180) == 180);
}

TEST_CASE("matrices take points as rows, and the left factor acts first") {
	QMatrix4 turn = Matrix4FromMatrix3(AxesFromAngles({0, 90, 0}));
	QMatrix4 move = MatrixTranslation(10, 20, 30);
	CheckNear(MatrixTransformPoint(MatrixMultiply(turn, move), {1, 0, 0}), {10, 20, 29});
	CheckNear(MatrixTransformPoint(MatrixMultiply(move, turn), {1, 0, 0}), {30, 20, -11});
	CheckNear(MatrixRotateVector(MatrixMultiply(turn, move), {1, 0, 0}), {0, 0, -1});

	QMatrix4 placement = MatrixMultiply(Matrix4FromMatrix3(AxesFromAngles({10, 50, -70})), move);
	QMatrix4 back = placement;
	CHECK(MatrixInverse(back));
	CheckNear(MatrixTransformPoint(back, MatrixTransformPoint(placement, {7, 8, 9})), {7, 8, 9});

	QMatrix4 flat = {};
	CHECK(MatrixInverse(flat));
	CHECK(flat.m[3][3] == 0);
	// About +y by a quarter turn, with the rows of a row-vector rotation.
	CheckNear(MatrixRotateVector(MatrixRotationAxis({0, 1, 0}, 1.5707963f), {1, 0, 0}), {0, 0, -1});
}

TEST_CASE("rotations are interpolated along the shorter arc") {
	QQuaternion a = AnglesToQuaternion({0, 350, 0});
	QQuaternion b = AnglesToQuaternion({0, 10, 0});
	CheckNear(QuaternionToMatrix(QuaternionSlerp(a, b, 0.5f)).rows[0], {1, 0, 0});
	CheckNear(QuaternionToMatrix(QuaternionSlerp(a, b, 0.25f)).rows[0], AngleForward({0, -5, 0}));
	CheckNear(AnglesToQuaternionSlerp({0, 350, 0}, {0, 10, 0}, 1), {0, 10, 0});
	CheckNear(RotateVectorAroundAxis({1, 0, 0}, {0, 2, 0}, 90), {0, 0, -1});
	CheckNear(VectorSlerp({2, 0, 0}, {0, 3, 0}, 0.5f), {0.7071f, 0.7071f, 0});
}

TEST_CASE("boxes include their boundary") {
	const BBox box = {{0, 0, 0}, {10, 20, 30}};
	CHECK(BBoxContainsPoint(box, {10, 20, 30}));
	CHECK(!BBoxContainsPoint(box, {10.01f, 20, 30}));
	CHECK(BBoxOverlaps(box, {{10, 0, 0}, {12, 1, 1}}));
	CHECK(BBoxInsideWithMargin({{1, 1, 1}, {9, 9, 9}}, box, {1, 1, 1}));
	CHECK(!BBoxInsideWithMargin({{1, 1, 1}, {9, 9, 9}}, box, {1.1f, 1, 1}));
	CheckNear(BBoxDistanceVector(box, {{13, 5, 5}, {20, 6, 6}}), {3, 0, 0});
	CHECK(BBoxDistanceVector(box, {{10, 5, 5}, {20, 6, 6}}) == QVec3{});
	// Twice as large as the smallest cube around the box.
	CHECK(BBoxEquals(BBoxToCube(box), {{-25, -20, -15}, {35, 40, 45}}));
	CHECK(BBoxEquals(BBoxScaleHorizontal(box, 0.5f), {{-5, 0, -15}, {15, 20, 45}}));
	CHECK(BBoxEquals(BBoxSweep({5, 5, 5}, {0, 9, 5}, {{-1, -1, -1}, {1, 1, 1}}), {{-1, 4, 4}, {6, 10, 6}}));
	BBox turned = box;
	BBoxTransform(turned, Matrix4FromMatrix3(AxesFromAngles({0, 90, 0})));
	CheckNear(turned.min, {0, 0, -10});
	CheckNear(turned.max, {30, 20, 0});
	CheckNear(BBoxExitPoint({{-1, -1, -1}, {1, 1, 1}}, {0, 5, 1}), {0, 1, 0.2f});
}

TEST_CASE("a segment meets a box") {
	const BBox box = {{-1, -1, -1}, {1, 1, 1}};
	struct Case {
		QVec3 a, b;
		bool meets;
	};
	const Case cases[] = {
		{{-5, 0, 0}, {5, 0, 0}, true}, {{-5, 1, 0}, {5, 1, 0}, true},   {{-5, 1.01f, 0}, {5, 1.01f, 0}, false},
		{{2, 0, 0}, {5, 0, 0}, false}, {{0, 0, 0}, {0.1f, 0, 0}, true}, {{-3, 0, 0}, {0, 3, 0}, false},
		{{-2, 0, 0}, {0, 2, 0}, true}, {{0, 3, -3}, {0, -1, 3}, true},  {{0, 4, -1}, {0, 0, 3.5f}, false},
	};
	for (const Case& c : cases) {
		CAPTURE(c.a.x);
		CAPTURE(c.a.y);
		CHECK(BBoxIntersectsSegment(box, c.a, c.b) == c.meets);
		CHECK(BBoxIntersectsSegment(box, c.b, c.a) == c.meets);
	}
}

TEST_CASE("lines and planes") {
	CHECK(PointLineDistance({50, 3, 0}, {0, 0, 0}, {10, 0, 0}) == doctest::Approx(3));
	CHECK(PointLineDistance({10, 4, 0}, {0, 0, 0}, {10, 0, 0}) == doctest::Approx(4));
	CHECK(PointLineDistance({7, 0, 0}, {0, 0, 0}, {10, 0, 0}) == 0);
	CHECK(FastInvSqrt(16) == doctest::Approx(0.25).epsilon(0.002));

	QPlane floor = {{0, -1, 0}, 5};
	PlaneSignBits(floor);
	CHECK(floor.code == (2 | 1 << 3));
	CheckNear(PlaneLineIntersection(floor, {1, 0, 2}, {1, 1, 2}), {1, 5, 2});
	QVec3 corner;
	CHECK(PlaneIntersect3(floor, {{1, 0, 0}, -2}, {{0, 0, 1}, 3}, &corner));
	CheckNear(corner, {2, 5, -3});
	CHECK(!PlaneIntersect3(floor, floor, {{0, 0, 1}, 3}, &corner));
}
