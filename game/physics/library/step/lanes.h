// For solving four joints at once: the processor works on four floats, and here each of the four belongs to another
// joint. No two of the joints may move the same body.
#pragma once

#include <cmath>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/float4.h"
#include "game/physics/library/step/step_rows.h"

namespace physics {

// A body while a part of the step is being solved. The velocities include all forces so far. The fourth floats hold other
// values, because less memory is faster to read. For an immovable body everything is 0.
struct dMovingBody {
	// The fourth float is the inverse mass.
	dFloat4 linear = {};
	// The fourth float is z of the centre.
	dFloat4 angular = {};
	// The inverse inertia tensor: xx, xy, xz and the x of the centre, then yy, yz, zz and the y of the centre.
	dFloat4 inertia1 = {}, inertia2 = {};
};

struct dVelocity {
	dFloat4 linear, angular;
};

namespace lanes {

#define INLINE [[gnu::always_inline]] inline

// Every row has it, so that nothing is divided by 0 when a game hook has put both bodies to sleep.
constexpr dReal LEAST_SOFTNESS = 1e-30f;

// The same value of four joints.
using Lanes = dFloat4;

struct Vector {
	Lanes x, y, z;
};

// A symmetric one.
struct Tensor {
	Lanes xx, xy, xz, yy, yz, zz;
};

INLINE Vector operator+(const Vector& a, const Vector& b) {
	return {a.x + b.x, a.y + b.y, a.z + b.z};
}
INLINE Vector operator-(const Vector& a, const Vector& b) {
	return {a.x - b.x, a.y - b.y, a.z - b.z};
}
INLINE Vector operator-(const Vector& a) {
	return {-a.x, -a.y, -a.z};
}
INLINE Vector operator*(const Vector& a, Lanes factor) {
	return {a.x * factor, a.y * factor, a.z * factor};
}
INLINE Vector operator*(const Tensor& t, const Vector& v) {
	return {t.xx * v.x + t.xy * v.y + t.xz * v.z, t.xy * v.x + t.yy * v.y + t.yz * v.z, t.xz * v.x + t.yz * v.y + t.zz * v.z};
}
INLINE Lanes Dot(const Vector& a, const Vector& b) {
	return a.x * b.x + a.y * b.y + a.z * b.z;
}
INLINE Vector Cross(const Vector& a, const Vector& b) {
	return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
INLINE Lanes AtLeast(Lanes least, Lanes value) {
	return value > least ? value : least;
}
INLINE Lanes AtMost(Lanes most, Lanes value) {
	return value < most ? value : most;
}
INLINE Lanes SquareRoot(Lanes a) {
	return Lanes{std::sqrt(a[0]), std::sqrt(a[1]), std::sqrt(a[2]), std::sqrt(a[3])};
}
INLINE Lanes Within(Lanes most, Lanes value) {
	return AtLeast(-most, AtMost(most, value));
}

// One vector of each of four records, and the same turned around: the x of all four, then the y, the z and the fourth.
struct Four {
	dFloat4 a, b, c, d;

	INLINE Four Transposed() const {
		const dFloat4 ab = __builtin_shufflevector(a, b, 0, 4, 1, 5), cd = __builtin_shufflevector(c, d, 0, 4, 1, 5);
		const dFloat4 AB = __builtin_shufflevector(a, b, 2, 6, 3, 7), CD = __builtin_shufflevector(c, d, 2, 6, 3, 7);
		return {__builtin_shufflevector(ab, cd, 0, 1, 4, 5), __builtin_shufflevector(ab, cd, 2, 3, 6, 7),
		        __builtin_shufflevector(AB, CD, 0, 1, 4, 5), __builtin_shufflevector(AB, CD, 2, 3, 6, 7)};
	}
};

template <class T>
INLINE Four Gather(const T* const* from, dFloat4 T::*field) {
	return Four{from[0]->*field, from[1]->*field, from[2]->*field, from[3]->*field}.Transposed();
}
template <class T>
INLINE void Scatter(T* const* to, dFloat4 T::*field, const Four& values) {
	const Four each = values.Transposed();
	to[0]->*field = each.a;
	to[1]->*field = each.b;
	to[2]->*field = each.c;
	to[3]->*field = each.d;
}

// The bodies on one side of the joints.
struct Side {
	Vector linear, angular, centre;
	Lanes invMass;
	Tensor inertia;

	INLINE explicit Side(const dMovingBody* const* bodies) {
		const Four a = Gather(bodies, &dMovingBody::linear), b = Gather(bodies, &dMovingBody::angular);
		const Four c = Gather(bodies, &dMovingBody::inertia1), d = Gather(bodies, &dMovingBody::inertia2);
		linear = {a.a, a.b, a.c};
		angular = {b.a, b.b, b.c};
		centre = {c.d, d.d, b.d};
		invMass = a.d;
		inertia = {c.a, c.b, c.c, d.a, d.b, d.c};
	}
	INLINE void Store(dMovingBody* const* bodies) const {
		Scatter(bodies, &dMovingBody::linear, {linear.x, linear.y, linear.z, invMass});
		Scatter(bodies, &dMovingBody::angular, {angular.x, angular.y, angular.z, centre.z});
	}
	INLINE Vector SpeedAt(const Vector& arm) const { return linear + Cross(angular, arm); }
	INLINE void Push(const Vector& impulse, const Vector& torque) {
		linear = linear + impulse * invMass;
		angular = angular + inertia * torque;
	}
	// Adds the tensor that turns an impulse at the end of the arm into the speed of that end.
	INLINE void AddYield(Tensor& yield, const Vector& arm) const {
		// The columns of the inertia tensor, each crossed with the arm.
		const Vector x = Cross(arm, {inertia.xx, inertia.xy, inertia.xz});
		const Vector y = Cross(arm, {inertia.xy, inertia.yy, inertia.yz});
		const Vector z = Cross(arm, {inertia.xz, inertia.yz, inertia.zz});
		yield.xx += invMass + arm.y * z.x - arm.z * y.x;
		yield.xy += arm.y * z.y - arm.z * y.y;
		yield.xz += arm.y * z.z - arm.z * y.z;
		yield.yy += invMass + arm.z * x.y - arm.x * z.y;
		yield.yz += arm.z * x.z - arm.x * z.z;
		yield.zz += invMass + arm.x * y.z - arm.y * x.z;
	}
};

} // namespace lanes

} // namespace physics
