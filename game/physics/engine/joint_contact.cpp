#include "game/physics/engine/joint_contact.h"

#include <algorithm>

#include "game/physics/engine/body.h"
#include "game/physics/engine/joint_frames.h"
#include "game/physics/engine/rotation.h"
#include "game/physics/engine/world.h"

namespace physics {

const dxJointTypeRecord dxJointContact::TYPE = dMakeJointType<dxJointContact>(dJointTypeContact);

namespace {

// The commonest surface: soft, with friction that grows with the normal force.
constexpr i32 SIMPLE_MODE = dContactSoftERP | dContactApprox1;

// The speed that takes the bodies apart.
dReal CorrectingVelocity(const dxWorld* world, dReal depth, dReal fps, dReal erp) {
	const dReal corrected = std::max(depth - world->contact_surface_layer, 0.0f);
	return std::min(corrected * fps * erp, world->contact_max_vel);
}

} // namespace

void dxJointContact::GetInfo1(dJointInfo1& info) {
	dSurfaceParameters& surface = contact.surface;
	surface.mu = std::max(surface.mu, 0.0f);
	info.m = 1;
	if (surface.mode & dContactMu2) {
		surface.mu2 = std::max(surface.mu2, 0.0f);
		info.m += (surface.mu > 0) + (surface.mu2 > 0);
		info.nub = (surface.mu >= dInfinite) + (surface.mu2 >= dInfinite);
	} else {
		info.m += surface.mu > 0 ? 2 : 0;
		info.nub = surface.mu >= dInfinite ? 2 : 0;
	}
	the_m = info.m;
}

void dxJointContact::GetInfo2(dJointInfo2& info) {
	if (contact.surface.mode == SIMPLE_MODE && !node[1].body && !(flags & dJOINT_REVERSE)) {
		GetSimpleInfo2(info);
		return;
	}
	const dSurfaceParameters& surface = contact.surface;
	const dxBody* body1 = node[0].body;
	const dxBody* body2 = node[1].body;

	// The normal points to the first body as the caller gave them.
	dVector3 normal = {}, c1 = {}, c2 = {}, torque;
	for (i32 i = 0; i < 3; i++) {
		normal[i] = flags & dJOINT_REVERSE ? -contact.geom.normal[i] : contact.geom.normal[i];
		c1[i] = contact.geom.pos[i] - body1->pos[i];
		if (body2)
			c2[i] = contact.geom.pos[i] - body2->pos[i];
	}
	info.SetRow(info.J1l, 0, normal);
	dCross3(torque, c1, normal);
	info.SetRow(info.J1a, 0, torque);
	dReal speed = dDot3(normal, body1->lvel) + dDot3(torque, body1->avel);
	if (body2) {
		info.SetRowNegated(info.J2l, 0, normal);
		dCross3(torque, c2, normal);
		info.SetRowNegated(info.J2a, 0, torque);
		speed -= dDot3(normal, body2->lvel) + dDot3(torque, body2->avel);
	}

	const dReal erp = surface.mode & dContactSoftERP ? surface.soft_erp : info.erp;
	info.c[0] = CorrectingVelocity(world, contact.geom.depth, info.fps, erp);
	if (surface.mode & dContactSoftCFM)
		info.cfm[0] = surface.soft_cfm;
	if ((surface.mode & dContactBounce) && surface.bounce_vel >= 0 && -speed > surface.bounce_vel)
		info.c[0] = std::max(info.c[0], -surface.bounce * speed);
	info.SetBounds(0, 0, dInfinite);

	if (the_m < 2)
		return;
	dVector3 tangent[2] = {};
	if (surface.mode & dContactFDir1) {
		dCopy4(tangent[0], contact.fdir1);
		dCross3(tangent[1], normal, tangent[0]);
	} else {
		dPlaneSpace(normal, tangent[0], tangent[1]);
	}
	i32 row = 1;
	if (surface.mu > 0)
		SetFrictionRow(info, row++, 0, tangent[0], c1, c2);
	if (row < the_m)
		SetFrictionRow(info, row, 1, tangent[1], c1, c2);
}

void dxJointContact::SetFrictionRow(dJointInfo2& info, i32 row, i32 direction, const dReal* tangent, const dReal* c1,
	const dReal* c2) {
	const dSurfaceParameters& surface = contact.surface;
	dVector3 torque;
	info.SetRow(info.J1l, row, tangent);
	dCross3(torque, c1, tangent);
	info.SetRow(info.J1a, row, torque);
	if (node[1].body) {
		info.SetRowNegated(info.J2l, row, tangent);
		dCross3(torque, c2, tangent);
		info.SetRowNegated(info.J2a, row, torque);
	}
	const dReal mu = direction == 1 && (surface.mode & dContactMu2) ? surface.mu2 : surface.mu;
	info.SetBounds(row, -mu, mu);
	if (surface.mode & (direction == 0 ? dContactApprox1_1 : dContactApprox1_2))
		info.findex[row] = 0;
	if (surface.mode & (direction == 0 ? dContactMotion1 : dContactMotion2))
		info.c[row] = direction == 0 ? surface.motion1 : surface.motion2;
	if (surface.mode & (direction == 0 ? dContactSlip1 : dContactSlip2))
		info.cfm[row] = direction == 0 ? surface.slip1 : surface.slip2;
}

// The same rows as above for a simple surface and a single body.
void dxJointContact::GetSimpleInfo2(dJointInfo2& info) {
	const dReal* normal = contact.geom.normal;
	const dReal mu = contact.surface.mu;
	dVector3 lever = {}, tangent[2], torque;
	for (i32 i = 0; i < 3; i++)
		lever[i] = contact.geom.pos[i] - node[0].body->pos[i];
	info.SetRow(info.J1l, 0, normal);
	dCross3(torque, lever, normal);
	info.SetRow(info.J1a, 0, torque);
	info.c[0] = CorrectingVelocity(world, contact.geom.depth, info.fps, contact.surface.soft_erp);
	info.SetBounds(0, 0, dInfinite);
	if (the_m != 3)
		return;
	dPlaneSpace(normal, tangent[0], tangent[1]);
	for (i32 i = 0; i < 2; i++) {
		info.SetRow(info.J1l, 1 + i, tangent[i]);
		dCross3(torque, lever, tangent[i]);
		info.SetRow(info.J1a, 1 + i, torque);
		info.SetBounds(1 + i, -mu, mu);
		info.findex[1 + i] = 0;
	}
}

dxJoint* dJointCreateContactRaw(dxWorld* world, dxJointGroup* group, const dContact& contact) {
	auto* joint = dJointCreate<dxJointContact>(world, group, false);
	joint->contact = contact;
	return joint;
}

dxJoint* dJointCreateContact(dxWorld* world, dxJointGroup* group, const dSurfaceParameters& surface,
	const dContactGeom& geom, const dReal* fdir1) {
	auto* joint = dJointCreate<dxJointContact>(world, group, false);
	joint->contact.surface = surface;
	joint->contact.geom = geom;
	dCopy4(joint->contact.fdir1, fdir1);
	dContactNotifyGeoms(world, geom);
	return joint;
}

void dContactNotifyGeoms(dxWorld* world, const dContactGeom& geom) {
	const dReal up = geom.normal[1];
	if (geom.g1 && (geom.g1->flags & GEOM_TRACK_CONTACTS))
		geom.g1->OnContact(world, geom.g2, up);
	if (geom.g2 && (geom.g2->flags & GEOM_TRACK_CONTACTS))
		geom.g2->OnContact(world, geom.g1, -up);
}

} // namespace physics
