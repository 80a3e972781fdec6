/*
 * Turns a touching point into one row that pushes the bodies apart and up to two friction rows
 * across it. GetInfo1 clamps the friction values, counts the rows and fixes their directions;
 * GetInfo2 relies on the_m and direction from that call. The normal is always row 0, as the
 * friction rows can refer to it. Creation only stores the contact and, unless the raw form is
 * used, tells the geoms that track contacts.
 */
#include "game/physics/library/joints/joint_contact.h"

#include <algorithm>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/world.h"

namespace physics {

const dxJointTypeRecord dxJointContact::TYPE = dMakeJointType<dxJointContact>(dJointTypeContact);

void dxJointContact::GetInfo1(dJointInfo1& info) {
	dSurfaceParameters& surface = contact.surface;
	surface.mu = std::max(surface.mu, 0.0f);
	info.m = 1;
	if (surface.mode & dContactMu2) {
		surface.mu2 = std::max(surface.mu2, 0.0f);
		// Each direction gets a row only if it has friction: mu 0.5 with mu2 0 gives m = 2, the
		// normal and one friction row.
		info.m += (surface.mu > 0) + (surface.mu2 > 0);
		info.nub = (surface.mu >= dInfinite) + (surface.mu2 >= dInfinite);
	} else {
		info.m += surface.mu > 0 ? 2 : 0;
		info.nub = surface.mu >= dInfinite ? 2 : 0;
	}
	the_m = info.m;
	SetDirections();
}

void dxJointContact::SetDirections() {
	// The normal points to the first body as the caller gave them.
	const dReal sign = flags & dJOINT_REVERSE ? -1 : 1;
	for (i32 i = 0; i < 3; i++)
		direction[0][i] = sign * contact.geom.normal[i];
	// Without friction rows, GetInfo2 never reads the two directions across the normal.
	if (the_m < 2)
		return;
	if (contact.surface.mode & dContactFDir1) {
		dCopy4(direction[1], contact.fdir1);
		// With the normal along y and fdir1 along x, the second direction is -z.
		dCross3(direction[2], direction[0], direction[1]);
	} else {
		dPlaneSpace(direction[0], direction[1], direction[2]);
	}
}

void dxJointContact::GetInfo2(dJointInfo2& info) {
	const dSurfaceParameters& surface = contact.surface;
	const dFloat4 point = dLoad3(contact.geom.pos);
	dFloat4 lever[2] = {point - dLoad3(node[0].body->pos), {}};
	if (node[1].body)
		lever[1] = point - dLoad3(node[1].body->pos);
	SetDirectionRow(info, 0, direction[0], lever);
	// The force may only push, never pull the bodies together.
	info.SetBounds(0, 0, dInfinite);
	const dReal erp = surface.mode & dContactSoftERP ? surface.soft_erp : info.erp;
	const dReal depth = std::max(contact.geom.depth - world->contact_surface_layer, 0.0f);
	// Only the depth beyond the surface layer is corrected, at a capped speed; motionN comes on
	// top of the cap. At depth 0.03, layer 0.01, fps 50 and erp 0.2 the depth asks for 0.02 * 50 *
	// 0.2 = 0.2.
	info.c[0] = std::min(depth * info.fps * erp, world->contact_max_vel) + surface.motionN;
	if (surface.mode & dContactSoftCFM)
		info.cfm[0] = surface.soft_cfm;
	if ((surface.mode & dContactBounce) && surface.bounce_vel >= 0) {
		// RowSpeed reads the row that SetDirectionRow has just filled. It is positive when the
		// bodies part, so the sign is turned. With bounce 0.5, an approach of 4 asks for at least
		// 2; a negative bounce_vel switches bouncing off.
		const dReal approach = -RowSpeed(info, 0);
		if (approach > surface.bounce_vel)
			info.c[0] = std::max(info.c[0], surface.bounce * approach);
	}

	i32 row = 1;
	// When mu is 0 but mu2 is not, the second direction moves up into row 1, so the rows stay
	// without gaps.
	if (surface.mu > 0)
		SetFrictionRow(info, row++, 0, lever);
	if (row < the_m)
		SetFrictionRow(info, row, 1, lever);
}

void dxJointContact::SetDirectionRow(const dJointInfo2& info, i32 row, const dReal* along, const dFloat4* lever) const {
	const dFloat4 vector = dLoad3(along);
	info.SetRow(info.J1l, row, vector);
	info.SetRow(info.J1a, row, dCross(lever[0], vector));
	if (!node[1].body)
		return;
	info.SetRow(info.J2l, row, -vector);
	// The swapped order of the product gives the negative of the first body's form, to match
	// -vector above.
	info.SetRow(info.J2a, row, dCross(vector, lever[1]));
}

dReal dxJointContact::RowSpeed(const dJointInfo2& info, i32 row) const {
	const i32 start = row * info.rowskip;
	dReal speed = dDot3(info.J1l + start, node[0].body->lvel) + dDot3(info.J1a + start, node[0].body->avel);
	if (node[1].body)
		speed += dDot3(info.J2l + start, node[1].body->lvel) + dDot3(info.J2a + start, node[1].body->avel);
	return speed;
}

void dxJointContact::SetFrictionRow(const dJointInfo2& info, i32 row, i32 which, const dFloat4* lever) const {
	const dSurfaceParameters& surface = contact.surface;
	const bool first = which == 0;
	SetDirectionRow(info, row, direction[1 + which], lever);
	// mu2 counts only for the second direction and only with its flag; otherwise mu serves both.
	const dReal mu = !first && (surface.mode & dContactMu2) ? surface.mu2 : surface.mu;
	info.SetBounds(row, -mu, mu);
	// Ties the bounds to the force of row 0, so mu becomes a factor of the normal force.
	if (surface.mode & (first ? dContactApprox1_1 : dContactApprox1_2))
		info.findex[row] = 0;
	if (surface.mode & (first ? dContactMotion1 : dContactMotion2))
		info.c[row] = first ? surface.motion1 : surface.motion2;
	if (surface.mode & (first ? dContactSlip1 : dContactSlip2))
		info.cfm[row] = first ? surface.slip1 : surface.slip2;
}

dxJoint* dJointCreateContactRaw(dxWorld* world, dxJointGroup* group, const dContact& contact) {
	auto* joint = dJointCreate<dxJointContact>(world, group, false);
	joint->contact = contact;
	return joint;
}

bool dIsRoomForContact(const dxJointGroup* group) {
	// The memory that a step needs apart from its contacts.
	static constexpr size_t RESERVE = 4 << 20;
	// A group whose stack still fits the joint passes at once. Otherwise 4 << 20 bytes, 4 MiB,
	// must be left in the world's memory.
	return group->stack.fits(sizeof(dxJointContact)) || dWorldMemoryLeft() >= RESERVE;
}

dxJoint* dJointCreateContact(dxWorld* world, dxJointGroup* group, const dSurfaceParameters& surface, const dContactGeom& geom,
                             const dReal* fdir1) {
	auto* joint = dJointCreate<dxJointContact>(world, group, false);
	joint->contact.surface = surface;
	joint->contact.geom = geom;
	// SetDirections reads this direction only when the surface has dContactFDir1.
	dCopy4(joint->contact.fdir1, fdir1);
	dContactNotifyGeoms(world, geom);
	return joint;
}

void dContactNotifyGeoms(dxWorld* world, const dContactGeom& geom) {
	// The first geom gets the normal's y component as it is and the second gets it negated, so
	// each sees it from its own side. A tracking geom is told even if its partner is null.
	const dReal up = geom.normal[1];
	if (geom.g1 && (geom.g1->flags & GEOM_TRACK_CONTACTS))
		geom.g1->OnContact(world, geom.g2, up);
	if (geom.g2 && (geom.g2->flags & GEOM_TRACK_CONTACTS))
		geom.g2->OnContact(world, geom.g1, -up);
}

} // namespace physics
