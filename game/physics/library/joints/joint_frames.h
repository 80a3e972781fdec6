// Tools for all joint classes: points, axes and angles between the frames of a joint's bodies, and rows that several
// classes use. A missing body represents the world, whose frame has no offset and no rotation.
#pragma once

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/joints/joint.h"

namespace physics {

// Between body and world coordinates. The fourth component becomes 0; out may be the operand.
void dPointToWorld(const dxBody* body, const dReal* point, dReal* out);
void dPointToBody(const dxBody* body, const dReal* point, dReal* out);
void dVectorToWorld(const dxBody* body, const dReal* vector, dReal* out);
void dVectorToBody(const dxBody* body, const dReal* vector, dReal* out);
// Returns the world vector as four floats, for further calculations with four at once.
inline dFloat4 dToWorld(const dxBody* body, const dReal* vector) {
	const dFloat4 v = dLoad3(vector);
	if (!body)
		return v;
	return dSumEach(dLoad4(body->R) * v, dLoad4(body->R + 4) * v, dLoad4(body->R + 8) * v, dFloat4{});
}

// Stores a world point or axis in the frames of both bodies; an axis is normalised, and either out may be null. An
// unattached joint stores nothing.
void setAnchors(const dxJoint* joint, dReal x, dReal y, dReal z, dReal* anchor1, dReal* anchor2);
void setAxes(const dxJoint* joint, dReal x, dReal y, dReal z, dReal* axis1, dReal* axis2);

// World position of the anchor that belongs to the first or second body (index 0 or 1), in the order in which the bodies
// were attached.
void dGetAnchor(const dxJoint* joint, i32 index, const dReal* anchor1, const dReal* anchor2, dReal* result);

// Orientation of the second body relative to the first.
void dRelativeOrientation(const dxBody* body1, const dxBody* body2, dReal* qrel);
// Angle by which the bodies have turned about an axis of the first body since their relative orientation was qrel;
// -pi to pi.
dReal getHingeAngle(const dxBody* body1, const dxBody* body2, const dReal* axis, const dReal* qrel);
// The angle of a relative orientation itself.
dReal getHingeAngleFromRelativeQuat(const dReal* q, const dReal* axis);
// How fast the first body turns or moves along a world axis as seen from the second.
dReal dAngularRate(const dxJoint* joint, const dReal* axis);
dReal dLinearRate(const dxJoint* joint, const dReal* axis);

// Three rows that pull a point of the body to a point of the world.
void dPullToPoint(const dJointInfo2& info, const dxBody* body, const dReal* anchor, const dReal* target);
// Three rows that keep the anchors together.
void setBall(const dxJoint* joint, const dJointInfo2& info, const dReal* anchor1, const dReal* anchor2);
// The same, but the first row is along an axis, where erp1 reduces the error.
void setBall2(const dxJoint* joint, const dJointInfo2& info, const dReal* anchor1, const dReal* anchor2, const dReal* axis, dReal erp1);
// Three rows that keep the relative orientation at qrel.
void setFixedOrientation(const dxJoint* joint, const dJointInfo2& info, const dReal* qrel, i32 row);
// Vector part of the rotation, in world coordinates, from the body's orientation to the conjugate of `target`.
void dOrientationError(const dReal* q, const dReal* R, const dReal* target, dReal* error);

} // namespace physics
