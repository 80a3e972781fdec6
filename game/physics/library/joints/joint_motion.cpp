/*
 * Drives the first body of a joint to a target pose through six rows, three for movement and three
 * for rotation. GetInfo1 refreshes the flags that tell which half has no force limit, and GetInfo2
 * relies on them when it sets bounds. ChooseSpeed turns the pose error into speeds, which are kept
 * for repeated calls within a step while a timed approach runs. Rebind needs its mode 0 call
 * first, because mode 1 computes from the pose stored there.
 */
#include "game/physics/library/joints/joint_motion.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/joints/joint_pose.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/world.h"

namespace physics {

const dxJointTypeRecord dxJointMotion::TYPE = dMakeJointType<dxJointMotion>(dJointTypeMotion);

void dxJointMotion::Init() {
	ang_erp = world->global_erp;
	ang_cfm = world->global_cfm;
	cfm2 = world->global_cfm;
}

void dxJointMotion::GetInfo1(dJointInfo1& info) {
	// The flags are derived anew from the limits, so a changed limit takes effect here. The higher
	// bits of mode are kept.
	mode &= ~0xFu;
	if (force_limit == dInfinite)
		mode |= LINEAR_UNBOUNDED;
	if (ang_force_limit == dInfinite)
		mode |= ANGULAR_UNBOUNDED;
	info.m = 6;
	// Unbounded rows count only from the first row on.
	if (mode & LINEAR_UNBOUNDED)
		info.nub = mode & ANGULAR_UNBOUNDED ? 6 : 3;
}

void dxJointMotion::GetInfo2(dJointInfo2& info) {
	info.SetUnitRows(info.J1l, 0);
	info.SetUnitRows(info.J1a, 3);
	// The solver asks several times in a step. Under way it must always hear the same, or the body would move in jerks.
	const dReal later = std::max(dReal(i32(arrival_step - world->step_count)) - early, dReal(0));
	// Speeds are chosen once a step while time is left, and on every call after that. The divisor
	// makes the shares equal: with erp 0.5 and later 2 this step covers 0.5 / 2 = 1/4 of the way,
	// the next 0.5 / 1.5 = 1/3 of the remaining 3/4, again 1/4. The rotation divides by two
	// because turn is only half the angle.
	if (std::exchange(speed_step, world->step_count) != world->step_count || later == 0)
		ChooseSpeed(info.fps * info.erp / (1 + later * info.erp), info.fps * ang_erp / (1 + later * ang_erp / 2));
	for (i32 i = 0; i < 3; i++) {
		if (!(mode & LINEAR_UNBOUNDED))
			info.SetBounds(i, -force_limit, force_limit);
		if (!(mode & ANGULAR_UNBOUNDED))
			info.SetBounds(3 + i, -ang_force_limit, ang_force_limit);
		info.cfm[i] = cfm;
		info.cfm[3 + i] = ang_cfm;
		info.c[i] = speed[i];
		info.c[3 + i] = turn_speed[i];
	}
}

void dxJointMotion::ChooseSpeed(dReal rate, dReal turnRate) {
	const dxBody* body = node[0].body;
	dQuaternion driven;
	dMatrix3 drivenR;
	dVector3 turn, place; // the first is half of the angle
	dQMultiply0(driven, body->q, offset_q);
	dRfromQ(drivenR, driven);
	dOrientationError(driven, drivenR, target_q, turn);
	dMultiply0_331(place, drivenR, offset_pos);

	for (i32 i = 0; i < 3; i++) {
		speed[i] = rate * (place[i] + target_pos[i] - body->pos[i]);
		turn_speed[i] = turnRate * turn[i];
	}
}

i32 dxJointMotion::Rebind(dxBody* body, i32 rebindMode) {
	if (rebindMode == 0) {
		dJointStorePose(this);
		return HoldBody(body);
	}
	ReplaceBody(rebindMode, body);
	if (rebindMode != 1)
		return -1;
	// The new body's frame may differ from the old one's, but the frame that is driven to the target stays the same.
	dQuaternion driven;
	dMatrix3 drivenR;
	dVector3 moved = {}, seen;
	dQMultiply0(driven, pose->q1, offset_q);
	dRfromQ(drivenR, driven);
	// Now the new q times offset_q gives the same driven orientation as before. The shift between
	// the bodies goes into offset_pos, seen in the driven frame, because ChooseSpeed rotates it
	// back from there.
	dQMultiply1(offset_q, body->q, driven);
	for (i32 i = 0; i < 3; i++)
		moved[i] = body->pos[i] - pose->pos1[i];
	dMultiply1_331(seen, drivenR, moved);
	for (i32 i = 0; i < 3; i++)
		offset_pos[i] += seen[i];
	offset_pos[3] = 0;
	return -1;
}

void dxJointMotion::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	context.Quaternion(target_q, 1);
	context.Vector(target_pos, 1);
	context.Quaternion(offset_q, 1);
	context.Vector(offset_pos, 1);
	context.Float(ang_erp, 1);
	context.Float(ang_cfm, 1);
	context.Float(ang_force_limit, 1);
	i32 modeWord = static_cast<i32>(mode);
	context.Int(modeWord, 1);
	mode = static_cast<u32>(modeWord);
	context.Float(cfm2, 1);
}

dxJoint* dJointCreateMotion(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointMotion>(world, group);
}

void dJointMotionSetTargetFromBody(dxJoint* joint) {
	auto* motion = dJointCast<dxJointMotion>(joint);
	const dxBody* body = motion->node[0].body;
	dSet4(motion->target_q, body->q[0], -body->q[1], -body->q[2], -body->q[3]);
	dCopy4(motion->target_pos, body->pos);
}

void dJointMotionSetSteps(dxJoint* joint, dReal steps) {
	auto* motion = dJointCast<dxJointMotion>(joint);
	// Steps may be fractional: 2.5 at step 100 gives arrival_step 103 and early 0.5, so GetInfo2
	// finds 2.5 steps left now and 1.5 in the next step.
	const dReal whole = std::ceil(steps);
	motion->arrival_step = joint->world->step_count + u32(whole);
	motion->early = whole - steps;
}

void dJointSetMotionParam(dxJoint* joint, i32 parameter, dReal value) {
	auto* motion = dJointCast<dxJointMotion>(joint);
	switch (parameter) {
	// The limit serves as both -limit and +limit, so its sign is dropped.
	case dParamFMax: motion->ang_force_limit = std::fabs(value); break;
	case dParamCFM: motion->ang_cfm = value; break;
	case dParamERP: motion->ang_erp = value; break;
	}
}

} // namespace physics
