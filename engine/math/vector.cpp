#include "engine/math/vector.h"

#include <bit>

QVec3 VectorSlerp(const QVec3& a, const QVec3& b, f32 t) {
	QVec3 from = Normalized(a);
	QVec3 to = Normalized(b);
	f32 cosine = std::clamp(Dot(from, to), -1.0f, 1.0f);
	f32 angle = std::acos(cosine);
	f32 sine = std::sin(angle);
	if (sine < 1e-6f) {
		return from * (1 - t) + to * t;
	}
	return from * (std::sin((1 - t) * angle) / sine) + to * (std::sin(t * angle) / sine);
}

f32 PointLineDistance(const QVec3& point, const QVec3& a, const QVec3& b) {
	QVec3 toPoint = point - b;
	QVec3 line = b - a;
	f64 along = Dot(toPoint, line);
	f64 squared = VectorLengthSquared(toPoint);
	if (along == 0) {
		return f32(std::sqrt(squared));
	}
	f64 sineSquared = 1 - along * along / (f64(VectorLengthSquared(line)) * squared);
	return sineSquared < 1e-6 ? 0.0f : f32(std::sqrt(sineSquared * squared));
}

f32 PointSegmentDistance(const QVec3& point, const QVec3& a, const QVec3& b) {
	const QVec3 line = b - a;
	const f32 squared = VectorLengthSquared(line);
	const f32 along = squared > 0 ? std::clamp(Dot(point - a, line) / squared, 0.0f, 1.0f) : 0.0f;
	return Distance(point, a + line * along);
}

f32 FastInvSqrt(f32 x) {
	f32 estimate = std::bit_cast<f32>(0x5F3759DF - (std::bit_cast<i32>(x) >> 1));
	return estimate * (1.5f - 0.5f * x * estimate * estimate);
}
