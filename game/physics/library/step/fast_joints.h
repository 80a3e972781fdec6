// The joints of the fast stepper that hold a point, up to three rotations, or both: balls, hinges, universal and fixed
// joints, and angular motors. Everything that only depends on the poses is computed for four of them at a time. Then each
// one is solved with the velocities that the others have left.
#pragma once

#include "game/physics/library/step/lanes.h"

namespace physics {

// The rows of such a joint. The first three keep the bodies' points together; each of the others turns the bodies against
// each other about an axis. Rows that aren't there give way to everything.
struct dFastJoint {
	i32 body[2];
	// Whether there are any rows but those of the point.
	bool turns;
	// From the centres of the bodies to the point.
	dFloat4 arm1, arm2;
	dFloat4 axis[3];
	// Columns of the matrix that makes the point's impulse of the speed that it lacks.
	dFloat4 hold[3];
	// For each of the other rows, the impulse that keeps the point in its place against a unit of it; and the matrix that
	// makes their impulses of the speeds that they lack.
	dFloat4 keep[3], resist[3];
	// Like in dJointInfo2, with room to read four floats from the third one on.
	dReal c[MAX_JOINT_ROWS + 2], lo[MAX_JOINT_ROWS + 2], hi[MAX_JOINT_ROWS + 2], cfm[MAX_JOINT_ROWS + 2];

	// Whether the joint is of such a kind.
	static bool Fits(const dxJoint* joint);

	// Makes a joint without rows, between bodies that represent the world.
	void Clear(i32 world);
	// Opens the rows that the joint has in this step.
	void Open(const dxJoint* joint, i32 m);
	// Lets it fill them for the present poses.
	void Fill(dxJoint* joint, dReal fps);
	// Pushes the bodies for a part of the step that takes this time. The second kind of velocities changes like the first.
	void Solve(dMovingBody* bodies, dVelocity* free, const dBodyInertia* inertia, dReal time) const;
};

// Works out the matrices of the joints, for a part of the step that takes this time. There must be room for a multiple of
// four.
void dPrepareJoints(dFastJoint* joints, i32 count, const dMovingBody* bodies, dReal time);

} // namespace physics
