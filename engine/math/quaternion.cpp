#include "engine/math/quaternion.h"

#include <algorithm>
#include <cmath>

#include "engine/math/angles.h"

static QQuaternion AboutAxis(const QVec3& axis, f64 degrees) {
	f64 half = degrees * RADIANS_PER_DEGREE / 2;
	f32 sine = f32(std::sin(half));
	return {axis.x * sine, axis.y * sine, axis.z * sine, f32(std::cos(half))};
}

QQuaternion QuaternionMultiply(const QQuaternion& a, const QQuaternion& b) {
	return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
	        a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

QQuaternion AnglesToQuaternion(const QEuler& angles) {
	QQuaternion q = AboutAxis({1, 0, 0}, -angles.roll);
	q = QuaternionMultiply(q, AboutAxis({0, 0, 1}, -angles.elevation));
	return QuaternionMultiply(q, AboutAxis({0, 1, 0}, -angles.heading));
}

QMatrix3 QuaternionToMatrix(const QQuaternion& q) {
	const auto& [x, y, z, w] = q;
	return {{{1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w)},
	         {2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w)},
	         {2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y)}}};
}

QQuaternion MatrixToQuaternion(const QMatrix3& rotation) {
	f32 m[3][3];
	for (i32 row = 0; row < 3; row++) {
		for (i32 column = 0; column < 3; column++) {
			m[row][column] = Component(rotation.rows[row], column);
		}
	}
	f32 trace = m[0][0] + m[1][1] + m[2][2];
	if (trace > 0) {
		f32 root = std::sqrt(trace + 1);
		f32 scale = 0.5f / root;
		return {(m[2][1] - m[1][2]) * scale, (m[0][2] - m[2][0]) * scale, (m[1][0] - m[0][1]) * scale, root / 2};
	}
	i32 i = m[1][1] > m[0][0] ? 1 : 0;
	if (m[2][2] > m[i][i]) {
		i = 2;
	}
	i32 j = (i + 1) % 3;
	i32 k = (i + 2) % 3;
	f32 root = std::sqrt(m[i][i] - m[j][j] - m[k][k] + 1);
	f32 scale = 0.5f / root;
	f32 axis[3];
	axis[i] = root / 2;
	axis[j] = (m[j][i] + m[i][j]) * scale;
	axis[k] = (m[k][i] + m[i][k]) * scale;
	return {axis[0], axis[1], axis[2], (m[k][j] - m[j][k]) * scale};
}

static f32 Dot4(const QQuaternion& a, const QQuaternion& b) {
	return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

static QQuaternion Blend(const QQuaternion& a, f32 shareA, const QQuaternion& b, f32 shareB) {
	return {a.x * shareA + b.x * shareB, a.y * shareA + b.y * shareB, a.z * shareA + b.z * shareB, a.w * shareA + b.w * shareB};
}

// Interpolates between quaternions of length 1, given the cosine of the angle between them. Where the arc has no length or
// no direction, it follows a straight line.
static QQuaternion Slerp(const QQuaternion& a, const QQuaternion& b, f32 t, f32 cosine) {
	f32 angle = std::acos(std::clamp(cosine, -1.0f, 1.0f));
	f32 sine = std::sin(angle);
	if (1 - cosine <= 1e-6f || sine < 1e-6f) {
		return Blend(a, 1 - t, b, t);
	}
	return Blend(a, std::sin((1 - t) * angle) / sine, b, std::sin(t * angle) / sine);
}

QQuaternion QuaternionSlerp(const QQuaternion& a, const QQuaternion& b, f32 t) {
	f32 cosine = Dot4(a, b);
	if (cosine < 0) {
		return Slerp(a, {-b.x, -b.y, -b.z, -b.w}, t, -cosine);
	}
	return Slerp(a, b, t, cosine);
}

static QQuaternion UnitLength(const QQuaternion& q) {
	f32 length = std::sqrt(Dot4(q, q));
	f32 scale = length > 0 ? 1 / length : 0;
	return {q.x * scale, q.y * scale, q.z * scale, q.w * scale};
}

QQuaternion QuaternionSlerpNormalized(const QQuaternion& a, const QQuaternion& b, f32 t) {
	QQuaternion from = UnitLength(a);
	QQuaternion to = UnitLength(b);
	return Slerp(from, to, t, Dot4(from, to));
}

QEuler AnglesToQuaternionSlerp(const QEuler& a, const QEuler& b, f32 t) {
	return Matrix3ToAngles(QuaternionToMatrix(QuaternionSlerp(AnglesToQuaternion(a), AnglesToQuaternion(b), t)));
}

QVec3 RotateVectorAroundAxis(const QVec3& vector, const QVec3& axis, f32 angle) {
	QQuaternion q = AboutAxis(Normalized(axis), angle);
	QVec3 direction = {q.x, q.y, q.z};
	QVec3 twist = 2 * Cross(direction, vector);
	return vector + q.w * twist + Cross(direction, twist);
}
