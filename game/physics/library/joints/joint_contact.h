// Contact joint: keeps two touching bodies from sinking into each other, with friction. It lives for one step and is
// never saved.
#pragma once

#include "game/physics/library/collision/collision.h"
#include "game/physics/library/joints/joint.h"

namespace physics {

// Which of the surface's fields apply.
enum dContactMode : i32 {
	dContactMu2 = 0x1,
	dContactFDir1 = 0x2,
	dContactBounce = 0x4,
	dContactSoftERP = 0x8,
	dContactSoftCFM = 0x10,
	dContactMotion1 = 0x20,
	dContactMotion2 = 0x40,
	dContactSlip1 = 0x80,
	dContactSlip2 = 0x100,
	// Friction grows with the normal force; without it mu is the largest friction force.
	dContactApprox1_1 = 0x1000,
	dContactApprox1_2 = 0x2000,
	dContactApprox1 = 0x3000,
};

struct dSurfaceParameters {
	i32 mode = 0;
	dReal mu = 0;
	dReal mu2 = 0;
	dReal bounce = 0;
	dReal bounce_vel = 0;
	dReal soft_erp = 0;
	dReal soft_cfm = 0;
	dReal motion1 = 0, motion2 = 0;
	dReal slip1 = 0, slip2 = 0;
	dReal motionN = 0; // metres a second by which the two must part, beside what their depth asks for
};

struct dContact {
	dSurfaceParameters surface;
	dContactGeom geom;
	// First friction direction, at right angles to the normal.
	dVector3 fdir1;
};

struct dxJointContact : dxJoint {
	static const dxJointTypeRecord TYPE;

	i32 the_m = 0;
	dContact contact;
	// Directions of the rows: the normal towards the first stored body, and two across it. They stay for the step.
	dVector3 direction[3];

	explicit dxJointContact(bool registered) : dxJoint(TYPE, registered) {}
	explicit dxJointContact(dForLoading) : dxJointContact(true) {}

	void Init() { flags |= dJOINT_CONTACT; }
	void GetInfo1(dJointInfo1& info);
	void GetInfo2(dJointInfo2& info);
	void Serialize(dxSerializeContext&) override {}
	const char* GetName() const override { return "dxJointContact"; }

private:
	void SetDirections();
	// The levers reach from the bodies' centres to the contact.
	void SetDirectionRow(const dJointInfo2& info, i32 row, const dReal* along, const dFloat4* lever) const;
	void SetFrictionRow(const dJointInfo2& info, i32 row, i32 which, const dFloat4* lever) const;
	dReal RowSpeed(const dJointInfo2& info, i32 row) const;
};

// False when one more contact could use up the world's memory: it is left out for this step.
bool dIsRoomForContact(const dxJointGroup* group);
// Also tells geoms that keep track of their contacts.
dxJoint* dJointCreateContact(dxWorld* world, dxJointGroup* group, const dSurfaceParameters& surface, const dContactGeom& geom,
                             const dReal* fdir1);
dxJoint* dJointCreateContactRaw(dxWorld* world, dxJointGroup* group, const dContact& contact);
void dContactNotifyGeoms(dxWorld* world, const dContactGeom& geom);

} // namespace physics
