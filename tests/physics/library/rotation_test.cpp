#include <doctest/doctest.h>

#include <initializer_list>

#include "game/physics/library/rotation.h"

using namespace physics;

TEST_CASE("matrices and quaternions agree") {
	const dVector3 axes[] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {1, -2, 0.5f, 0}, {-3, 0.1f, 0.1f, 0}};
	for (const dVector3& axis : axes) {
		for (dReal angle : {0.0f, 0.4f, 1.9f, 3.1f, -2.8f}) {
			dMatrix3 R, fromQ;
			dQuaternion q, back;
			dRFromAxisAndAngle(R, axis[0], axis[1], axis[2], angle);
			dQfromR(q, R);
			dRfromQ(fromQ, q);
			for (int i = 0; i < 12; i++)
				CHECK(fromQ[i] == doctest::Approx(R[i]).epsilon(1e-5));
			// A product of quaternions turns like the product of their matrices.
			const dVector3 v = {0.3f, -1, 2, 0};
			dQuaternion vq = {0, v[0], v[1], v[2]}, half;
			dVector3 turned;
			dQMultiply0(half, q, vq);
			dQMultiply2(back, half, q);
			dMultiply0_331(turned, R, v);
			for (int i = 0; i < 3; i++)
				CHECK(back[i + 1] == doctest::Approx(turned[i]).epsilon(1e-5));
		}
	}
}

TEST_CASE("directions") {
	for (dReal z : {0.1f, 0.9f, -0.95f}) {
		dVector3 n = {0.3f, -0.2f, z, 0}, p, q;
		dNormalize3(n);
		dPlaneSpace(n, p, q);
		CHECK(dLength3(p) == doctest::Approx(1));
		dVector3 cross;
		dCross3(cross, p, q);
		for (int i = 0; i < 3; i++)
			CHECK(cross[i] == doctest::Approx(n[i]).epsilon(1e-5));
		dMatrix3 R;
		dRFromZAxis(R, n[0], n[1], n[2]);
		CHECK(R[10] == doctest::Approx(n[2]));
	}
	dVector3 zero = {};
	dNormalize3(zero);
	CHECK(zero[0] == 1);
}
