#include "game/physics/library/step/fast_joints.h"

#include <algorithm>

namespace physics {

using namespace lanes;

namespace {

// A row that isn't there gives way to everything.
constexpr dReal NO_ROW = 1e9f;

INLINE Lanes InversePivot(Lanes pivot, Lanes diagonal) {
	return pivot > diagonal * DEPENDENT_PIVOT ? 1 / pivot : Lanes{};
}

// A dependent row gets zeros.
INLINE Tensor Inverse(const Tensor& m) {
	// Uses m = L D L'. Here x, y and z are 1 / D, and the others belong to the inverse of L.
	const Lanes x = 1 / m.xx, xy = -m.xy * x, y = InversePivot(m.yy + xy * m.xy, m.yy);
	const Lanes rest = m.yz + xy * m.xz, yz = -rest * y, xz = yz * xy - m.xz * x;
	const Lanes z = InversePivot(m.zz - m.xz * m.xz * x + yz * rest, m.zz);
	return {x + xy * xy * y + xz * xz * z, xy * y + xz * yz * z, xz * z, y + yz * yz * z, yz * z, z};
}

INLINE Vector GatherVector(dFastJoint* joints, dFloat4 dFastJoint::*field) {
	const Four v = Four{joints[0].*field, joints[1].*field, joints[2].*field, joints[3].*field}.Transposed();
	return {v.a, v.b, v.c};
}
INLINE Vector GatherVector(dFastJoint* joints, dFloat4 (dFastJoint::*field)[3], i32 row) {
	const Four v = Four{(joints[0].*field)[row], (joints[1].*field)[row], (joints[2].*field)[row], (joints[3].*field)[row]}.Transposed();
	return {v.a, v.b, v.c};
}
INLINE void ScatterVector(dFastJoint* joints, dFloat4 (dFastJoint::*field)[3], i32 row, const Vector& values) {
	const Four each = Four{values.x, values.y, values.z, Lanes{}}.Transposed();
	(joints[0].*field)[row] = each.a;
	(joints[1].*field)[row] = each.b;
	(joints[2].*field)[row] = each.c;
	(joints[3].*field)[row] = each.d;
}
INLINE void ScatterTensor(dFastJoint* joints, dFloat4 (dFastJoint::*field)[3], const Tensor& t) {
	ScatterVector(joints, field, 0, {t.xx, t.xy, t.xz});
	ScatterVector(joints, field, 1, {t.xy, t.yy, t.yz});
	ScatterVector(joints, field, 2, {t.xz, t.yz, t.zz});
}
// The softness of three rows.
INLINE Vector GatherSoftness(dFastJoint* joints, i32 row, dReal time) {
	const Four v = Four{dLoad4(joints[0].cfm + row), dLoad4(joints[1].cfm + row), dLoad4(joints[2].cfm + row), dLoad4(joints[3].cfm + row)}
	                   .Transposed();
	const dReal perTime = 1 / time;
	return {v.a * perTime + LEAST_SOFTNESS, v.b * perTime + LEAST_SOFTNESS, v.c * perTime + LEAST_SOFTNESS};
}

template <class Mask>
INLINE bool IsAny(Mask mask) {
	std::uint64_t halves[2];
	std::memcpy(halves, &mask, sizeof halves);
	return halves[0] | halves[1];
}

INLINE dFloat4 Multiply(const dFloat4* columns, dFloat4 v) {
	return columns[0] * v[0] + columns[1] * v[1] + columns[2] * v[2];
}

// Sets impulses that exceed their limits to these limits, and computes the others again, until none exceeds a limit. The
// columns tell how a unit of need changes the impulses.
dFloat4 Limit(dFloat4 impulse, dFloat4 lo, dFloat4 hi, const dFloat4* columns) {
	const dFloat4 within = AtLeast(lo, AtMost(hi, impulse));
	if (!IsAny(within != impulse) || !IsAny((impulse > lo) & (impulse < hi)))
		return within;
	dReal x[3], matrix[3][3];
	bool isFixed[3] = {};
	for (i32 i = 0; i < 3; i++) {
		x[i] = impulse[i];
		for (i32 k = 0; k < 3; k++)
			matrix[i][k] = columns[i][k];
	}
	for (bool again = true; again;) {
		again = false;
		const dReal found[3] = {x[0], x[1], x[2]};
#pragma GCC unroll 3
		for (i32 i = 0; i < 3; i++) {
			if (isFixed[i] || (found[i] >= lo[i] && found[i] <= hi[i]))
				continue;
			isFixed[i] = again = true;
			const dReal change = (found[i] < lo[i] ? lo[i] : hi[i]) - x[i], scale = 1 / matrix[i][i];
			const dReal column[3] = {matrix[i][0] * scale, matrix[i][1] * scale, matrix[i][2] * scale};
			for (i32 k = 0; k < 3; k++) {
				x[k] += column[k] * change;
				// From now on the others don't affect this one.
				const dReal share = matrix[k][i];
				for (i32 j = 0; j < 3; j++)
					matrix[k][j] -= column[j] * share;
			}
		}
	}
	return dFloat4{x[0], x[1], x[2], 0};
}

} // namespace

bool dFastJoint::Fits(const dxJoint* joint) {
	switch (joint->type->typenum) {
	case dJointTypeBall:
	case dJointTypeHinge:
	case dJointTypeUniversal:
	case dJointTypeFixed:
	case dJointTypeAMotor: return true;
	default: return false;
	}
}

static i32 FirstRow(const dxJoint* joint) {
	return joint->type->typenum == dJointTypeAMotor ? 3 : 0;
}

void dFastJoint::Clear(i32 world) {
	*this = dFastJoint{};
	body[0] = body[1] = world;
	std::fill_n(cfm, MAX_JOINT_ROWS + 2, NO_ROW);
}

void dFastJoint::Open(const dxJoint* joint, i32 m) {
	const i32 first = FirstRow(joint);
	std::fill_n(lo + first, m, -dInfinite);
	std::fill_n(hi + first, m, dInfinite);
	std::fill_n(cfm + first, m, joint->cfm);
	turns = first + m > 3;
}

void dFastJoint::Fill(dxJoint* joint, dReal fps) {
	const i32 first = FirstRow(joint);
	// These joints only differ in their rotation: all of them move the bodies along x, y and z.
	dFloat4 movement[MAX_JOINT_ROWS], turn1[MAX_JOINT_ROWS], turn2[MAX_JOINT_ROWS];
	// These are read below, and not every joint has them.
	turn1[0] = turn1[1] = turn1[3] = turn1[4] = turn1[5] = turn2[0] = turn2[1] = dFloat4{};
	dJointInfo2 info;
	info.fps = fps;
	info.erp = joint->erp;
	info.J1l = info.J2l = reinterpret_cast<dReal*>(movement);
	info.J1a = reinterpret_cast<dReal*>(turn1 + first);
	info.J2a = reinterpret_cast<dReal*>(turn2 + first);
	info.rowskip = 4;
	info.c = c + first;
	info.cfm = cfm + first;
	info.lo = lo + first;
	info.hi = hi + first;
	info.findex = nullptr;
	joint->type->getInfo2(joint, info);
	// The rows of the point make (v x arm) of any v.
	arm1 = dFloat4{turn1[1][2], -turn1[0][2], turn1[0][1], 0};
	arm2 = dFloat4{-turn2[1][2], turn2[0][2], -turn2[0][1], 0};
	std::copy_n(turn1 + 3, 3, axis);
}

static void PrepareFour(dFastJoint* joints, const dMovingBody* bodies, dReal time) {
	const dMovingBody *first[4], *second[4];
	bool turns = false;
	for (i32 i = 0; i < 4; i++) {
		first[i] = bodies + joints[i].body[0];
		second[i] = bodies + joints[i].body[1];
		turns |= joints[i].turns;
	}
	const Side side1(first), side2(second);
	const Vector arm1 = GatherVector(joints, &dFastJoint::arm1), arm2 = GatherVector(joints, &dFastJoint::arm2);
	const Vector softness = GatherSoftness(joints, 0, time);
	Tensor yield = {softness.x, Lanes{}, Lanes{}, softness.y, Lanes{}, softness.z};
	side1.AddYield(yield, arm1);
	side2.AddYield(yield, arm2);
	const Tensor hold = Inverse(yield);
	ScatterTensor(joints, &dFastJoint::hold, hold);
	if (!turns)
		return;
	// How a unit of torque around each axis changes the rotation and the point.
	Vector axis[3], turn[3], move[3], keep[3];
	for (i32 i = 0; i < 3; i++) {
		axis[i] = GatherVector(joints, &dFastJoint::axis, i);
		const Vector turn1 = side1.inertia * axis[i], turn2 = side2.inertia * axis[i];
		turn[i] = turn1 + turn2;
		move[i] = Cross(turn1, arm1) + Cross(turn2, arm2);
		keep[i] = hold * move[i];
		ScatterVector(joints, &dFastJoint::keep, i, keep[i]);
	}
	auto yields = [&](i32 i, i32 k) { return Dot(turn[i], axis[k]) - Dot(move[i], keep[k]); };
	const Vector soft = GatherSoftness(joints, 3, time);
	ScatterTensor(joints, &dFastJoint::resist,
	              Inverse({yields(0, 0) + soft.x, yields(0, 1), yields(0, 2), yields(1, 1) + soft.y, yields(1, 2), yields(2, 2) + soft.z}));
}

void dPrepareJoints(dFastJoint* joints, i32 count, const dMovingBody* bodies, dReal time) {
	for (i32 i = 0; i < count; i += 4)
		PrepareFour(joints + i, bodies, time);
}

void dFastJoint::Solve(dMovingBody* bodies, dVelocity* free, const dBodyInertia* inertia, dReal time) const {
	dMovingBody &first = bodies[body[0]], &second = bodies[body[1]];
	const dFloat4 missing = dLoad4(c) - (first.linear + dCross(first.angular, arm1) - second.linear - dCross(second.angular, arm2));
	dFloat4 impulse = Multiply(hold, missing), torque = {};
	if (turns) {
		const dFloat4 speed = first.angular - second.angular;
		const dFloat4 needs = dLoad4(c + 3) - dSumEach(axis[0] * speed + keep[0] * missing, axis[1] * speed + keep[1] * missing,
		                                               axis[2] * speed + keep[2] * missing, dFloat4{});
		const dFloat4 turning = Limit(Multiply(resist, needs), dLoad4(lo + 3) * time, dLoad4(hi + 3) * time, resist);
		torque = Multiply(axis, turning);
		impulse -= Multiply(keep, turning);
	}
	auto push = [&](i32 index, dFloat4 impulse, dFloat4 torque) {
		const dFloat4 linear = impulse * inertia[index].invMass, angular = inertia[index].Turn(torque);
		bodies[index].linear += linear;
		bodies[index].angular += angular;
		free[index].linear += linear;
		free[index].angular += angular;
	};
	push(body[0], impulse, dCross(arm1, impulse) + torque);
	push(body[1], -impulse, -(dCross(arm2, impulse) + torque));
}

} // namespace physics
