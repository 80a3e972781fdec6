// Tools for both steppers: a joint's constraint rows in a form for calculations with four floats at once, and the forces
// that act on a body apart from joints.
#pragma once

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/float4.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/step/lcp.h"

namespace physics {

// The parts of a row: movement and rotation of the first body, then of the second.
using dRowBlocks = dFloat4[4];

struct dJointRows {
	dRowBlocks J[MAX_JOINT_ROWS];
	dReal c[MAX_JOINT_ROWS], cfm[MAX_JOINT_ROWS], lo[MAX_JOINT_ROWS], hi[MAX_JOINT_ROWS];
	i32 findex[MAX_JOINT_ROWS];

	// Lets the joint fill its rows.
	void Fill(const dxWorld* world, dxJoint* joint, const dJointInfo1& info1, dReal fps);
};

// A body's resistance in the world's frame.
struct dBodyInertia {
	dReal invMass;
	// Columns of the inverse inertia tensor.
	dFloat4 x, y, z;

	void Set(const dxBody* body);
	dFloat4 Turn(dFloat4 torque) const { return x * torque[0] + y * torque[1] + z * torque[2]; }
};

// A joint as a stepper holds it.
struct dIslandJoint {
	dxJoint* joint;
	dJointInfo1 info;
	// Places of its bodies in the island; that of the world is behind the last body.
	i32 body[2];

	// False when it holds none of these bodies, or holds nothing at the moment.
	bool Take(dxJoint* from, dxBody** bodies, i32 count);
};

void dAddGravity(dxBody* body);

// Turns the body by its torque, which becomes the impulse of that time.
void dIntegrateTorque(dxBody* body, const dBodyInertia& inertia, dReal time);

// Finishes a body's step: stores its forces if the game has asked for them, clears them, and moves everything that is
// attached.
void dFinishBody(dxBody* body);

} // namespace physics
