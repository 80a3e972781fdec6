/*
 * Handles the stops and the motor of one joint axis, either turning or sliding. A joint first sets
 * limit and limit_err, for turning axes through TestRotationalLimit, and then AddLimot writes at
 * most one row from them. That row holds the stop if one is reached, and the motor otherwise; a
 * motor at a stop acts through forces on the bodies instead. Each stop has a nominal and an
 * effective position, which differ only while the joint is let back from beyond the nominal one.
 */
#include "game/physics/library/joints/joint_limit_motor.h"

#include <algorithm>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/world.h"

namespace physics {

namespace {

// Room that a relaxed stop keeps behind the joint as it comes back.
constexpr dReal RELAX_MARGIN = 0.3f;

void PushBody(dxBody* body, const dReal* axis, dReal amount, bool torque) {
	if (!body || body->Has(dBODY_DISABLED))
		return;
	if (torque)
		dBodyAddTorque(body, amount * axis[0], amount * axis[1], amount * axis[2]);
	else
		dBodyAddForce(body, amount * axis[0], amount * axis[1], amount * axis[2]);
}

} // namespace

void dxJointLimitMotor::Init(const dxWorld* world) {
	normal_cfm = world->global_cfm;
	stop_erp = world->global_erp;
	stop_cfm = world->global_cfm;
}

void dxJointLimitMotor::Set(i32 parameter, dReal value) {
	switch (parameter) {
	// Setting a stop also moves its effective position, which ends any relaxation.
	case dParamLoStop: lostop = lostop_eff = value; break;
	case dParamHiStop: histop = histop_eff = value; break;
	case dParamVel: vel = value; break;
	case dParamFMax:
		// A negative force is ignored and the old value stays; the same goes for a fudge factor
		// outside 0 to 1.
		if (value >= 0)
			fmax = value;
		break;
	case dParamFudgeFactor:
		if (value >= 0 && value <= 1)
			fudge_factor = value;
		break;
	case dParamBounce: bounce = value; break;
	case dParamCFM: normal_cfm = value; break;
	case dParamStopERP: stop_erp = value; break;
	case dParamStopCFM: stop_cfm = value; break;
	}
}

dReal dxJointLimitMotor::Get(i32 parameter) const {
	switch (parameter) {
	case dParamLoStop: return lostop;
	case dParamHiStop: return histop;
	case dParamVel: return vel;
	case dParamFMax: return fmax;
	case dParamFudgeFactor: return fudge_factor;
	case dParamBounce: return bounce;
	case dParamCFM: return normal_cfm;
	case dParamStopERP: return stop_erp;
	case dParamStopCFM: return stop_cfm;
	default: return 0;
	}
}

bool dxJointLimitMotor::TestRotationalLimit(dReal angle) {
	// Once the joint is back inside a nominal stop, that stop applies again in full.
	if (lostop < angle)
		lostop_eff = lostop;
	if (histop > angle)
		histop_eff = histop;
	if (angle < lostop_eff) {
		limit = 1;
		limit_err = angle - lostop_eff;
		return true;
	}
	if (angle <= lostop) {
		// The relaxed stop follows the joint back but never retreats. With lostop -1 and a joint
		// relaxed at -1.5, the effective stop is -1.8; at -1.2 it moves up to -1.5.
		lostop_eff = std::max(lostop_eff, angle - RELAX_MARGIN);
		limit = 0;
		limit_err = 0;
		return false;
	}
	if (angle > histop_eff) {
		limit = 2;
		limit_err = angle - histop_eff;
		return true;
	}
	limit = 0;
	if (angle >= histop) {
		histop_eff = std::min(histop_eff, angle + RELAX_MARGIN);
		limit_err = 0;
	}
	return false;
}

bool dxJointLimitMotor::RelaxTo(dReal angle) {
	// Only a stop that the joint has reached or passed is moved, to 0.3 beyond the present angle,
	// so the next test finds no limit.
	if (angle <= lostop) {
		lostop_eff = angle - RELAX_MARGIN;
		return true;
	}
	if (angle >= histop) {
		histop_eff = angle + RELAX_MARGIN;
		return true;
	}
	return false;
}

i32 dxJointLimitMotor::AddLimot(dxJoint* joint, const dJointInfo2& info, i32 row, const dReal* axis, bool rotational) {
	bool powered = fmax > 0;
	// The result is the number of rows written, by which a caller can place its next row.
	if (!powered && !limit)
		return 0;

	const dxBody* body1 = joint->node[0].body;
	const dxBody* body2 = joint->node[1].body;
	info.SetRow(rotational ? info.J1a : info.J1l, row, axis);
	if (body2)
		info.SetRow(rotational ? info.J2a : info.J2l, row, -dLoad3(axis));

	// Opposite forces on the centres of two bodies beside each other would set the pair spinning. They act halfway
	// between the centres instead, which gives both bodies this torque.
	dVector3 decoupling = {};
	if (!rotational && body2) {
		dVector3 half = {};
		for (i32 i = 0; i < 3; i++)
			half[i] = 0.5f * (body2->pos[i] - body1->pos[i]);
		dCross3(decoupling, half, axis);
		info.SetRow(info.J1a, row, decoupling);
		info.SetRow(info.J2a, row, decoupling);
	}

	// Equal stops leave no room to move, so the motor is switched off and the row may push both
	// ways.
	const bool locked = lostop == histop;
	if (limit && locked)
		powered = false;
	if (powered) {
		info.cfm[row] = normal_cfm;
		if (limit) {
			PowerAtLimit(joint, axis, decoupling, rotational);
		} else {
			info.c[row] = vel;
			info.SetBounds(row, -fmax, fmax);
		}
	}
	if (!limit)
		return 1;

	// Replaces what the motor may have put into cfm. Below the lower stop limit_err is negative:
	// -0.1 at fps 50 and stop_erp 0.2 gives a speed of 1 back into the range.
	info.c[row] = -info.fps * stop_erp * limit_err;
	info.cfm[row] = stop_cfm;
	if (locked) {
		info.SetBounds(row, -dInfinite, dInfinite);
		return 1;
	}
	// A stop may only push the joint back inside, never pull it towards itself.
	if (limit == 1)
		info.SetBounds(row, 0, dInfinite);
	else
		info.SetBounds(row, -dInfinite, 0);
	if (bounce > 0)
		BounceOffLimit(joint, info, row, axis, rotational);
	return 1;
}

// The row holds the stop, so the motor acts as a plain force. Into the stop it pushes with all it has; away from it the
// full force would let the joint jump, hence the fudge factor.
void dxJointLimitMotor::PowerAtLimit(dxJoint* joint, const dReal* axis, const dReal* decoupling, bool rotational) const {
	dReal force = fmax;
	// The first body gets -force, so a positive vel needs a negative force. At speed 0 the motor
	// presses into the stop that was reached.
	if (vel > 0 || (vel == 0 && limit == 2))
		force = -force;
	if ((limit == 1 && vel > 0) || (limit == 2 && vel < 0))
		force *= fudge_factor;
	dxBody* body1 = joint->node[0].body;
	dxBody* body2 = joint->node[1].body;
	PushBody(body1, axis, -force, rotational);
	PushBody(body2, axis, force, rotational);
	if (!rotational && body2) {
		// Both bodies get the same torque with the same sign, matching the angular entries that
		// AddLimot writes for a sliding axis.
		PushBody(body1, decoupling, -force, true);
		PushBody(body2, decoupling, -force, true);
	}
}

void dxJointLimitMotor::BounceOffLimit(dxJoint* joint, const dJointInfo2& info, i32 row, const dReal* axis, bool rotational) const {
	const dReal speed = rotational ? dAngularRate(joint, axis) : dLinearRate(joint, axis);
	const dReal back = -bounce * speed;
	// Bounces only if the joint is moving into the stop, and only if that is faster than the
	// correction already asked for. At the lower stop, speed -2 with bounce 0.5 gives 1, which
	// replaces a correction of 0.4.
	if (limit == 1 && speed < 0)
		info.c[row] = std::max(info.c[row], back);
	if (limit == 2 && speed > 0)
		info.c[row] = std::min(info.c[row], back);
}

void dxJointLimitMotor::Serialize(dxSerializeContext& context) {
	for (dReal* value :
	     {&vel, &fmax, &lostop, &histop, &lostop_eff, &histop_eff, &fudge_factor, &normal_cfm, &stop_erp, &stop_cfm, &bounce})
		context.Float(*value, 1);
	context.Int(limit, 1);
	context.Float(limit_err, 1);
}

} // namespace physics
