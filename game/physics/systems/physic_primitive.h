// Calculations with single shapes, for the builders of physics objects.
#pragma once

#include "engine/types.h"

class PhysicCompositeObject;
struct QQuaternion;

// Makes the box large enough for the shape. A box shape counts with its sizes to each side of its centre,
// so that it has room for twice its edges.
void PhysicPrimitiveAddToBox(BBox& box, const PhysicCompositeObject& shape);

// Finds the capsule that fits a box best, and its rotation from the z axis. False, with nothing written, when the box has
// no longest side, or when that is only slightly longer than the others.
bool PhysicFitCapsuleToBox(const f32 sizes[3], f32& radius, f32& length, QQuaternion& rotation);
