#include "game/physics/library/joints/joint_velocity.h"

#include <algorithm>
#include <initializer_list>

#include "game/physics/library/joints/joint_frames.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/world.h"

namespace physics {

const dxJointTypeRecord dxJointVelocity::TYPE = dMakeJointType<dxJointVelocity>(dJointTypeVelocity);

i32 dxJointVelocity::ModeRows() const {
	if (!(mode & ACTIVE))
		return 0;
	switch (mode & 0xFFFF) {
	case dVelocityAlongVector:
	case dVelocityToPoint:
	case dVelocityToPointInSpace: return 3;
	case dVelocityTwoDirections:
	case dVelocityToPointAtSpeed:
	case dVelocityToPointOnGround:
	case dVelocityAlongLine: return 2;
	default: return 0;
	}
}

void dxJointVelocity::GetInfo1(dJointInfo1& info) {
	info.m = 3 + ModeRows();
	info.nub = force_limit == dInfinite ? info.m : 3;
}

void dxJointVelocity::GetInfo2(dJointInfo2& info) {
	const dxBody* body = node[0].body;
	info.SetUnitRows(info.J1a, 0);
	dVector3 turn;
	dOrientationError(body->q, body->R, ref_q, turn);
	// The orientation is locked as stiffly as the world's joints, whatever ERP the movement has.
	for (i32 i = 0; i < 3; i++)
		info.c[i] = info.fps * world->global_erp * turn[i];
	FillModeRows(info);
}

void dxJointVelocity::FillModeRows(dJointInfo2& info) const {
	const i32 rows = ModeRows();
	const dxBody* body = node[0].body;
	// The solver is told the speed after the step: ERP is the share of a way, or of a change of speed, that one step makes.
	const dReal k = info.fps * info.erp;
	// Two rows are the x and z axis, three rows all axes, unless the mode has directions of its own.
	const i32 component[3] = {0, rows == 2 ? 2 : 1, 2};
	dVector3 way = {}, wanted = {};
	for (i32 i = 0; i < 3; i++)
		way[i] = target[i] - body->pos[i];
	for (i32 i = 0; i < rows; i++) {
		info.SetBounds(3 + i, -force_limit, force_limit);
		info.cfm[3 + i] = cfm;
	}

	switch (mode & 0xFFFF) {
	case dVelocityTwoDirections:
	case dVelocityAlongLine: {
		const bool alongLine = (mode & 0xFFFF) == dVelocityAlongLine;
		const dVector3 flat1 = {dir1[0], 0, dir1[2], 0}, flat2 = {dir2[0], 0, dir2[2], 0};
		// The rows push over the ground, but the speed counts along the direction, which may rise. The speed upwards drives the body
		// on, because otherwise the edge of a step could stop it, but makes it no faster than on the flat.
		const auto driveAlong = [&](const dReal* direction, const dReal* flat, dReal wantedSpeed) {
			const dReal speed = dDot3(body->lvel, direction), change = info.erp * (wantedSpeed - speed);
			const dReal wantedOverGround = wantedSpeed * dDot3(flat, flat);
			return std::max(dDot3(body->lvel, flat) + change, std::min(speed + change, wantedOverGround));
		};
		info.SetRow(info.J1l, 3, flat1);
		info.SetRow(info.J1l, 4, flat2);
		info.c[3] = driveAlong(dir1, flat1, speed1);
		info.c[4] = alongLine ? k * dDot3(way, dir2) : driveAlong(dir2, flat2, speed2);
		return;
	}
	case dVelocityAlongVector:
		dSet4(wanted, target[0], target[1], target[2]);
		dNormalize3(wanted);
		for (i32 i = 0; i < 3; i++)
			wanted[i] = body->lvel[i] + info.erp * (speed3 * wanted[i] - body->lvel[i]);
		break;
	case dVelocityToPoint:
	case dVelocityToPointOnGround:
		for (i32 i = 0; i < 3; i++)
			wanted[i] = k * way[i];
		break;
	case dVelocityToPointAtSpeed:
	case dVelocityToPointInSpace:
		if (rows == 2)
			way[1] = 0;
		dNormalize3(way);
		for (i32 i = 0; i < 3; i++)
			wanted[i] = speed3 * way[i];
		break;
	}
	for (i32 i = 0; i < rows; i++) {
		info.J1l[(3 + i) * info.rowskip + component[i]] = 1;
		info.c[3 + i] = wanted[component[i]];
	}
}

void dxJointVelocity::Serialize(dxSerializeContext& context) {
	dxJoint::Serialize(context);
	i32 modeWord = static_cast<i32>(mode);
	context.Int(modeWord, 1);
	mode = static_cast<u32>(modeWord);
	context.Float(speed1, 1);
	context.Float(speed2, 1);
	context.Float(speed3, 1);
	context.Quaternion(ref_q, 1);
	context.Vector(dir1, 1);
	context.Vector(dir2, 1);
	context.Vector(target, 1);
}

dxJoint* dJointCreateVelocity(dxWorld* world, dxJointGroup* group) {
	return dJointCreate<dxJointVelocity>(world, group);
}

void dJointVelocitySetTargetFromBody(dxJoint* joint) {
	auto* velocity = dJointCast<dxJointVelocity>(joint);
	const dxBody* body = velocity->node[0].body;
	dSet4(velocity->ref_q, body->q[0], -body->q[1], -body->q[2], -body->q[3]);
	velocity->erp = 1;
	velocity->mode = dxJointVelocity::ACTIVE | dVelocityTwoDirections;
}

void dJointSetVelocityTargets(dxJoint* joint, const dReal* vector1, dReal s1, const dReal* vector2, dReal s2) {
	auto* velocity = dJointCast<dxJointVelocity>(joint);
	dCopy4(velocity->dir1, vector1);
	velocity->speed1 = s1;
	dCopy4(velocity->dir2, vector2);
	velocity->speed2 = s2;
}

void dJointSetVelocityDirection(dxJoint* joint, const dReal* direction, dReal s, const dReal* point) {
	auto* velocity = dJointCast<dxJointVelocity>(joint);
	dCopy4(velocity->dir1, direction);
	// Across the direction, over the ground.
	dSet4(velocity->dir2, -direction[2], 0, direction[0]);
	velocity->speed1 = s;
	dCopy4(velocity->target, point);
}

void dJointResetVelocity(dxJoint* joint) {
	auto* velocity = dJointCast<dxJointVelocity>(joint);
	for (dReal* vector : {velocity->dir1, velocity->dir2, velocity->target})
		dSet4(vector, 0, 0, 0);
	velocity->speed1 = velocity->speed2 = velocity->speed3 = 0;
}

void dJointSetVelocityTarget(dxJoint* joint, const dReal* vector, dReal s) {
	auto* velocity = dJointCast<dxJointVelocity>(joint);
	dCopy4(velocity->target, vector);
	velocity->speed3 = s;
}

void dJointSetVelocityTargetAlt(dxJoint* joint, const dReal* vector, dReal s) {
	dJointSetVelocityTarget(joint, vector, s);
}

void dJointSetVelocityMode(dxJoint* joint, u32 mode) {
	auto* velocity = dJointCast<dxJointVelocity>(joint);
	velocity->mode = (velocity->mode & ~0xFFFFu) | (mode & 0xFFFF);
}

void dJointSetVelocityActive(dxJoint* joint, i32 on) {
	auto* velocity = dJointCast<dxJointVelocity>(joint);
	if (on)
		velocity->mode |= dxJointVelocity::ACTIVE;
	else
		velocity->mode &= ~dxJointVelocity::ACTIVE;
}

void dJointSetVelocityERP(dxJoint* joint, dReal erp) {
	dJointCast<dxJointVelocity>(joint)->erp = erp;
}

} // namespace physics
