#include "game/physics/library/rotation.h"

#include <algorithm>

namespace physics {

namespace {

dReal sum_of_squares(const dReal* a, int count) {
	dReal sum = 0;
	for (int i = 0; i < count; i++)
		sum += a[i] * a[i];
	return sum;
}

bool normalize(dReal* a, int count) {
	dReal squares = sum_of_squares(a, count);
	// The squares of very large and very small vectors are out of range, so these are scaled by their largest element.
	if (!(squares > 1e-20f && squares < 1e20f)) {
		dReal largest = 0;
		for (int i = 0; i < count; i++)
			largest = std::max(largest, std::fabs(a[i]));
		if (largest <= 0)
			return false;
		for (int i = 0; i < count; i++)
			a[i] /= largest;
		squares = sum_of_squares(a, count);
	}
	dReal scale = 1.0f / std::sqrt(squares);
	for (int i = 0; i < count; i++)
		a[i] *= scale;
	return true;
}

// out := (a0, sa av) (b0, sb bv), where the signs choose the conjugates.
void quaternion_product(dReal* out, const dReal* a, dReal sa, const dReal* b, dReal sb) {
	dReal a1 = sa * a[1], a2 = sa * a[2], a3 = sa * a[3];
	dReal b1 = sb * b[1], b2 = sb * b[2], b3 = sb * b[3];
	out[0] = a[0] * b[0] - a1 * b1 - a2 * b2 - a3 * b3;
	out[1] = a[0] * b1 + a1 * b[0] + a2 * b3 - a3 * b2;
	out[2] = a[0] * b2 + a2 * b[0] + a3 * b1 - a1 * b3;
	out[3] = a[0] * b3 + a3 * b[0] + a1 * b2 - a2 * b1;
}

} // namespace

void dNormalize3(dReal* a) {
	if (!normalize(a, 3)) {
		a[0] = 1;
		a[1] = a[2] = 0;
	}
}

void dNormalize4(dReal* q) {
	if (!normalize(q, 4))
		dQSetIdentity(q);
}

void dPlaneSpace(const dReal* n, dReal* p, dReal* q) {
	// p is in the plane of two axes chosen so that its length doesn't depend on two small components.
	if (std::fabs(n[2]) > std::sqrt(0.5f)) {
		const dReal squares = n[1] * n[1] + n[2] * n[2], k = 1.0f / std::sqrt(squares), y = -n[2] * k, z = n[1] * k;
		dStore4(p, dFloat4{0, y, z, 0});
		dStore4(q, dFloat4{squares * k, -n[0] * z, n[0] * y, 0});
	} else {
		const dReal squares = n[0] * n[0] + n[1] * n[1], k = 1.0f / std::sqrt(squares), x = -n[1] * k, y = n[0] * k;
		dStore4(p, dFloat4{x, y, 0, 0});
		dStore4(q, dFloat4{-n[2] * y, n[2] * x, squares * k, 0});
	}
}

void dQSetIdentity(dReal* q) {
	dSet4(q, 1, 0, 0, 0);
}

void dQFromAxisAndAngle(dReal* q, dReal ax, dReal ay, dReal az, dReal angle) {
	dVector3 axis = {ax, ay, az, 0};
	if (!normalize(axis, 3)) {
		dQSetIdentity(q);
		return;
	}
	dReal s = std::sin(angle * 0.5f);
	dSet4(q, std::cos(angle * 0.5f), axis[0] * s, axis[1] * s, axis[2] * s);
}

void dQMultiply0(dReal* out, const dReal* a, const dReal* b) {
	quaternion_product(out, a, 1, b, 1);
}

void dQMultiply1(dReal* out, const dReal* a, const dReal* b) {
	quaternion_product(out, a, -1, b, 1);
}

void dQMultiply2(dReal* out, const dReal* a, const dReal* b) {
	quaternion_product(out, a, 1, b, -1);
}

void dQMultiply3(dReal* out, const dReal* a, const dReal* b) {
	quaternion_product(out, a, -1, b, -1);
}

void dRfromQ(dReal* R, const dReal* q) {
	dReal xx = 2 * q[1] * q[1], yy = 2 * q[2] * q[2], zz = 2 * q[3] * q[3];
	dReal xy = 2 * q[1] * q[2], xz = 2 * q[1] * q[3], yz = 2 * q[2] * q[3];
	dReal wx = 2 * q[0] * q[1], wy = 2 * q[0] * q[2], wz = 2 * q[0] * q[3];
	dSet4(R, 1 - yy - zz, xy - wz, xz + wy);
	dSet4(R + 4, xy + wz, 1 - xx - zz, yz - wx);
	dSet4(R + 8, xz - wy, yz + wx, 1 - xx - yy);
}

void dQfromR(dReal* q, const dReal* R) {
	auto at = [R](int row, int column) { return R[row * 4 + column]; };
	dReal trace = at(0, 0) + at(1, 1) + at(2, 2);
	if (trace >= 0) {
		dReal s = std::sqrt(trace + 1);
		q[0] = 0.5f * s;
		s = 0.5f / s;
		q[1] = (at(2, 1) - at(1, 2)) * s;
		q[2] = (at(0, 2) - at(2, 0)) * s;
		q[3] = (at(1, 0) - at(0, 1)) * s;
		return;
	}
	// The largest diagonal element gives the component that is safe to divide by.
	int i = at(1, 1) > at(0, 0) ? 1 : 0;
	if (at(2, 2) > at(i, i))
		i = 2;
	int j = (i + 1) % 3, k = (i + 2) % 3;
	dReal s = std::sqrt(at(i, i) - at(j, j) - at(k, k) + 1);
	q[1 + i] = 0.5f * s;
	s = 0.5f / s;
	q[0] = (at(k, j) - at(j, k)) * s;
	q[1 + j] = (at(i, j) + at(j, i)) * s;
	q[1 + k] = (at(i, k) + at(k, i)) * s;
}

void dDQfromW(dReal* dq, const dReal* w, const dReal* q) {
	dq[0] = 0.5f * (-w[0] * q[1] - w[1] * q[2] - w[2] * q[3]);
	dq[1] = 0.5f * (w[0] * q[0] + w[1] * q[3] - w[2] * q[2]);
	dq[2] = 0.5f * (-w[0] * q[3] + w[1] * q[0] + w[2] * q[1]);
	dq[3] = 0.5f * (w[0] * q[2] - w[1] * q[1] + w[2] * q[0]);
}

void dRFromAxisAndAngle(dReal* R, dReal ax, dReal ay, dReal az, dReal angle) {
	dQuaternion q;
	dQFromAxisAndAngle(q, ax, ay, az, angle);
	dRfromQ(R, q);
}

void dRFromZAxis(dReal* R, dReal ax, dReal ay, dReal az) {
	dVector3 n = {ax, ay, az, 0}, p, q;
	if (!normalize(n, 3)) {
		dSetIdentity(R);
		return;
	}
	dPlaneSpace(n, p, q);
	for (int row = 0; row < 3; row++)
		dSet4(R + row * 4, p[row], q[row], n[row]);
}

} // namespace physics
