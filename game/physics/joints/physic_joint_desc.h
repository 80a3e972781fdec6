// How a joint of two bodies is built.
#pragma once

#include "game/core/text/unset_float.h"

inline constexpr f32 NO_STOP = 1e30f;

// The numbers that files give to joints. They differ from those of the physics library.
enum PhysicJointType : i32 {
	PJT_NONE = 0,
	PJT_BALL = 1,
	PJT_HINGE = 2,
	PJT_SLIDER = 3,
	PJT_UNIVERSAL = 4,
	PJT_HINGE2 = 5,
	PJT_FIXED = 6,
	PJT_BALL_STOPS = 7, // a ball joint with limits
	// These pull a body to a place that moves:
	PJT_MOTION = 8,  // the whole body
	PJT_POINT = 9,   // a point of it
	PJT_FARKOP = 10, // a point of it, to a line
	PJT_COUNT
};

// Shared by physics-system files, the editor, joint entities and ragdolls. Angles are in degrees.
struct PhysicJointDesc {
	// Unset ones leave the library's values.
	f32 fudge = UNSET_FLOAT;
	f32 erp = UNSET_FLOAT;
	f32 cfm = UNSET_FLOAT;
	f32 stop_erp = UNSET_FLOAT;
	f32 stop_cfm = UNSET_FLOAT;
	f32 force = UNSET_FLOAT; // limit of the joint, and of the friction of its motor
	f32 susp_cfm = UNSET_FLOAT;
	f32 susp_erp = UNSET_FLOAT;

	QVec3 anchor;
	i32 type = PJT_NONE;
	QEuler axis1;
	QEuler axis2;
	// The low stops are positive, too: 30 stops at minus 30 degrees.
	f32 histop1 = NO_STOP, lostop1 = NO_STOP;
	f32 histop2 = NO_STOP, lostop2 = NO_STOP;
	f32 histop3 = NO_STOP, lostop3 = NO_STOP;
	i32 body1 = -1; // numbers of bodies in the same file
	i32 body2 = -1;
};
