// The contacts of the fast stepper, solved four at a time. Values that depend on the poses are computed again each time,
// because storing them would take longer.
#pragma once

#include "game/physics/library/step/lanes.h"

namespace physics {

// What a contact requires in this step: that the bodies don't move deeper along its normal, and up to two rows of friction
// across it.
struct dFastContact {
	// Each with the softness of a row. The second friction row is at right angles to the other two.
	dFloat4 point, normal, along;
	// The speed of each row, and the impulse that a bouncing contact has given in this step. It may take that back.
	dFloat4 wanted;
	// The most that each friction row may give: a fixed impulse, or a share of the normal one.
	dFloat4 friction;
	// Impulses of the rows in the part of the step before. The bodies' velocities start with them.
	dFloat4 last;
	// The impulse on the first body in the last part of the step. Only stored when somebody needs it.
	dFloat4 impulse;
	i32 body[2];
	// Otherwise the second body is the world.
	bool isPair;
	bool bounces;
	bool isWatched;
	// Whether it may keep its impulses for the next part of the step.
	bool carries;

	// Takes over the joint's rows, for a part of the step that lasts this long.
	void Set(const dReal* position, const dJointRows& rows, i32 m, dReal time);
};

// Solves the contacts with these four numbers, no two of which move the same body. Those that carry their impulses do so when
// "keep" is set.
void dSolveContacts(const i32* four, dFastContact* contacts, dMovingBody* bodies, bool keep);

} // namespace physics
