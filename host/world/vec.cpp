/*
 * Converts rotations between angles, rows and quaternions, and joins and blends frames. The rows
 * are the turned axes, so in a product the left side is applied first, and the right side is the
 * frame around it. Blend goes through ToQuat and FromQuat, which must keep the same sign
 * convention to undo each other.
 */
#include "host/world/vec.h"

#include <algorithm>

static constexpr f64 DEGREE = 3.14159265358979323846 / 180;

// Sine and cosine with exact values for quarter turns, so that upright things stay upright.
static void SinCos(f64 degrees, f64* s, f64* c) {
	f64 turn = std::fabs(degrees) <= 180 ? degrees : std::remainder(degrees, 360.0);
	if (turn == std::round(turn / 90) * 90) {
		// -90 degrees is quarter -1, which the mask makes 3: sine -1 and cosine 0.
		i32 quarter = i32(std::round(turn / 90)) & 3;
		static constexpr f64 SINES[4] = {0, 1, 0, -1};
		*s = SINES[quarter];
		*c = SINES[(quarter + 1) & 3];
		return;
	}
	*s = std::sin(turn * DEGREE);
	*c = std::cos(turn * DEGREE);
}

Rotation::Rotation(const QEuler& angles) {
	f64 sp, cp, sy, cy, sr, cr;
	SinCos(angles.elevation, &sp, &cp);
	SinCos(angles.heading, &sy, &cy);
	SinCos(angles.roll, &sr, &cr);
	rows[0] = {cy * cp, sp, -sy * cp};
	rows[1] = {sr * sy - sp * cr * cy, cp * cr, cy * sr + sy * sp * cr};
	rows[2] = {cr * sy + cy * sr * sp, -sr * cp, cy * cr - sp * sy * sr};
}

QEuler Rotation::Angles() const {
	f64 pitch = std::asin(std::clamp(rows[0].y, -1.0, 1.0));
	// Near straight up or down, heading and roll turn around the same axis, so the roll becomes 0
	// and the heading takes the whole turn. The usual formulas would read both from values near 0.
	if (std::fabs(std::cos(pitch)) <= 0.001) {
		return {f32(pitch / DEGREE), f32(std::atan2(rows[2].x, rows[2].z) / DEGREE), 0};
	}
	// Adding 0 turns -0 into 0.
	return {f32(pitch / DEGREE), f32(-std::atan2(rows[0].z, rows[0].x) / DEGREE) + 0.0f,
	        f32(-std::atan2(rows[2].y, rows[1].y) / DEGREE) + 0.0f};
}

Rotation operator*(const Rotation& a, const Rotation& b) {
	Rotation result;
	for (i32 i = 0; i < 3; i++) {
		result.rows[i] = b.Out(a.rows[i]);
	}
	return result;
}

QMatrix4 Frame::Matrix() const {
	QMatrix4 out = {};
	for (i32 row = 0; row < 4; row++) {
		const Vec& from = row < 3 ? rotation.rows[row] : position;
		for (i32 column = 0; column < 3; column++) {
			out.m[row][column] = f32(from[column]);
		}
	}
	out.m[3][3] = 1;
	return out;
}

Frame operator*(const Frame& a, const Frame& b) {
	return {a.rotation * b.rotation, b.Out(a.position)};
}

Quat ToQuat(const Rotation& r) {
	const Vec* m = r.rows;
	f64 trace = m[0].x + m[1].y + m[2].z;
	// Each branch divides by four times the component that it gets from the root, so a large one
	// has to be chosen. For a half turn the trace is -1, and this branch would divide by 0.
	if (trace > 0) {
		f64 s = 2 * std::sqrt(trace + 1);
		return {(m[2].y - m[1].z) / s, (m[0].z - m[2].x) / s, (m[1].x - m[0].y) / s, s / 4};
	}
	if (m[0].x > m[1].y && m[0].x > m[2].z) {
		f64 s = 2 * std::sqrt(1 + m[0].x - m[1].y - m[2].z);
		return {s / 4, (m[0].y + m[1].x) / s, (m[0].z + m[2].x) / s, (m[2].y - m[1].z) / s};
	}
	if (m[1].y > m[2].z) {
		f64 s = 2 * std::sqrt(1 + m[1].y - m[0].x - m[2].z);
		return {(m[0].y + m[1].x) / s, s / 4, (m[1].z + m[2].y) / s, (m[0].z - m[2].x) / s};
	}
	f64 s = 2 * std::sqrt(1 + m[2].z - m[0].x - m[1].y);
	return {(m[0].z + m[2].x) / s, (m[1].z + m[2].y) / s, s / 4, (m[1].x - m[0].y) / s};
}

Rotation FromQuat(const Quat& q) {
	f64 length = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
	Rotation r;
	// Written so that a nan also gives the default rotation. The quaternion needn't have length 1,
	// since k divides by the squared length.
	if (!(length > 1e-12)) {
		return r;
	}
	f64 k = 2 / length, x = q.x, y = q.y, z = q.z, w = q.w;
	r.rows[0] = {1 - k * (y * y + z * z), k * (x * y - z * w), k * (x * z + y * w)};
	r.rows[1] = {k * (x * y + z * w), 1 - k * (x * x + z * z), k * (y * z - x * w)};
	r.rows[2] = {k * (x * z - y * w), k * (y * z + x * w), 1 - k * (x * x + y * y)};
	return r;
}

Frame Blend(const Frame& a, const Frame& b, f64 share) {
	if (share <= 0) {
		return a;
	}
	if (share >= 1) {
		return b;
	}
	Quat p = ToQuat(a.rotation), q = ToQuat(b.rotation);
	f64 cosine = p.x * q.x + p.y * q.y + p.z * q.z + p.w * q.w;
	// A quaternion and its negative are the same rotation. The sign picks the nearer one, so 170
	// and -170 degrees around one axis blend through 180, not through 0.
	f64 sign = cosine < 0 ? -1 : 1;
	f64 from = 1 - share, to = share;
	f64 angle = std::acos(std::min(1.0, cosine * sign));
	// For almost equal rotations both sines approach 0 and their quotient is unreliable, so the
	// plain shares stay.
	if (angle > 1e-5) {
		from = std::sin(angle * (1 - share)) / std::sin(angle);
		to = std::sin(angle * share) / std::sin(angle);
	}
	to *= sign;
	Quat mixed = {p.x * from + q.x * to, p.y * from + q.y * to, p.z * from + q.z * to, p.w * from + q.w * to};
	return {FromQuat(mixed), a.position + (b.position - a.position) * share};
}
