// The stops and the motor of one joint axis.
#pragma once

#include "game/physics/library/joints/joint.h"

namespace physics {

struct dxJointLimitMotor {
	// The motor: speed to reach, and the force to reach it with (0 is off).
	dReal vel = 0;
	dReal fmax = 0;
	dReal lostop = -dInfinite;
	dReal histop = dInfinite;
	// The positions at which the stops act. When a joint is built beyond a stop, the stop moves to the joint's position,
	// and follows it back.
	dReal lostop_eff = -dInfinite;
	dReal histop_eff = dInfinite;
	// Share of fmax for a motor that drives away from a stop.
	dReal fudge_factor = 1;
	dReal normal_cfm = 0;
	dReal stop_erp = 0;
	dReal stop_cfm = 0;
	dReal bounce = 0;
	// 0 free, 1 at the low stop, 2 at the high stop; and how far beyond.
	i32 limit = 0;
	dReal limit_err = 0;

	void Init(const dxWorld* world);
	// Uses dJointParam without the axis. Unknown parameters are ignored, and read as 0.
	void Set(i32 parameter, dReal value);
	dReal Get(i32 parameter) const;

	bool HasRotationalStops() const { return (lostop >= -dPi || histop <= dPi) && lostop <= histop; }
	// Finds out whether the angle is at a stop.
	bool TestRotationalLimit(dReal angle);
	// Gives the joint room up to this angle when it is beyond a stop.
	bool RelaxTo(dReal angle);
	// Adds a row if a stop or motor is active. Returns the number of rows added.
	i32 AddLimot(dxJoint* joint, const dJointInfo2& info, i32 row, const dReal* axis, bool rotational);

	void Serialize(dxSerializeContext& context);

private:
	void PowerAtLimit(dxJoint* joint, const dReal* axis, const dReal* decoupling, bool rotational) const;
	void BounceOffLimit(dxJoint* joint, const dJointInfo2& info, i32 row, const dReal* axis, bool rotational) const;
};

} // namespace physics
