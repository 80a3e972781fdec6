#include "engine/math/angles.h"

#include <algorithm>
#include <cmath>

struct SineCosine {
	f64 sine, cosine;

	explicit SineCosine(f64 degrees) : sine(std::sin(degrees * RADIANS_PER_DEGREE)), cosine(std::cos(degrees * RADIANS_PER_DEGREE)) {}
};

void AngleVectors(const QEuler& angles, QVec3* forward, QVec3* up, QVec3* side) {
	SineCosine p(angles.elevation);
	SineCosine y(angles.heading);
	if (forward) {
		*forward = {f32(y.cosine * p.cosine), f32(p.sine), f32(-y.sine * p.cosine)};
	}
	if (!up && !side) {
		return;
	}
	SineCosine r(angles.roll);
	if (up) {
		*up = {f32(r.sine * y.sine - p.sine * r.cosine * y.cosine), f32(p.cosine * r.cosine),
		       f32(y.cosine * r.sine + y.sine * p.sine * r.cosine)};
	}
	if (side) {
		*side = {f32(r.cosine * y.sine + y.cosine * r.sine * p.sine), f32(-r.sine * p.cosine),
		         f32(y.cosine * r.cosine - p.sine * y.sine * r.sine)};
	}
}

QVec3 AngleForward(const QEuler& angles) {
	QVec3 forward;
	AngleVectors(angles, &forward, nullptr, nullptr);
	return forward;
}

QVec3 AngleUpVector(const QEuler& angles) {
	QVec3 up;
	AngleVectors(angles, nullptr, &up, nullptr);
	return up;
}

QVec3 AngleSideVector(const QEuler& angles) {
	QVec3 side;
	AngleVectors(angles, nullptr, nullptr, &side);
	return side;
}

QMatrix3 AxesFromAngles(const QEuler& angles) {
	QMatrix3 axes;
	AngleVectors(angles, &axes.rows[0], &axes.rows[1], &axes.rows[2]);
	return axes;
}

QEuler Matrix3ToAngles(const QMatrix3& rotation) {
	const QVec3& forward = rotation.rows[0];
	const QVec3& up = rotation.rows[1];
	const QVec3& side = rotation.rows[2];
	f64 elevation = std::asin(std::clamp(f64(forward.y), -1.0, 1.0));
	QEuler angles;
	angles.elevation = f32(elevation * DEGREES_PER_RADIAN);
	if (std::fabs(std::cos(elevation)) <= 0.001) {
		angles.heading = f32(std::atan2(side.x, side.z) * DEGREES_PER_RADIAN);
	} else {
		angles.heading = f32(-std::atan2(forward.z, forward.x) * DEGREES_PER_RADIAN);
		angles.roll = f32(-std::atan2(side.y, up.y) * DEGREES_PER_RADIAN);
	}
	return angles;
}

QEuler Matrix4ToAngles(const QMatrix4& matrix) {
	return Matrix3ToAngles(Matrix3FromMatrix4(matrix));
}

f32 VectorYaw(const QVec3& direction) {
	if (direction.x == 0 && direction.y == 0) {
		return direction.z > 0 ? 270.0f : 90.0f;
	}
	return f32(std::atan2(f64(direction.x), f64(direction.z)) * DEGREES_PER_RADIAN - 90);
}

f32 VectorPitch(const QVec3& direction) {
	if (direction.x == 0 && direction.y == 0) {
		return 0;
	}
	return f32(std::atan2(f64(direction.y), std::hypot(f64(direction.x), f64(direction.z))) * DEGREES_PER_RADIAN);
}

QEuler VectorToAngles(const QVec3& direction) {
	return {VectorPitch(direction), VectorYaw(direction), 0};
}

f32 WrapDegrees(f32 angle) {
	f32 wrapped = std::fmod(angle, 360.0f);
	if (wrapped < 0) {
		wrapped += 360;
	}
	return wrapped < 360 ? wrapped : 0; // a tiny negative angle rounds up to 360
}

f32 WrapDegreesSigned(f32 angle) {
	f32 wrapped = WrapDegrees(angle);
	return wrapped > 180 ? wrapped - 360 : wrapped;
}
