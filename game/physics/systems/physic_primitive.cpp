#include "game/physics/systems/physic_primitive.h"

#include <algorithm>

#include "engine/math/box.h"
#include "engine/math/quaternion.h"
#include "game/physics/files/physic_composite_script.h"

static QVec3 GetReach(const PhysicCompositeObject& shape) {
	switch (shape.kind) {
	case PSH_SPHERE: return {shape.size1, shape.size1, shape.size1};
	case PSH_CAPSULE: return {shape.size2, shape.size2, shape.size1 * 0.5f + shape.size2};
	default: return {shape.size1, shape.size2, shape.size3};
	}
}

void PhysicPrimitiveAddToBox(BBox& box, const PhysicCompositeObject& shape) {
	const QVec3 reach = GetReach(shape);
	const QMatrix3 rotation = QuaternionToMatrix(AnglesToQuaternion(shape.angles));
	for (i32 corner = 0; corner < 8; corner++) {
		const QVec3 offset = {corner & 1 ? reach.x : -reach.x, corner & 2 ? reach.y : -reach.y, corner & 4 ? reach.z : -reach.z};
		BBoxAddPoint(box, RotateVector(offset, rotation) + shape.position);
	}
}

bool PhysicFitCapsuleToBox(const f32 sizes[3], f32& radius, f32& length, QQuaternion& rotation) {
	static constexpr f32 SHORTEST = 1.0f;
	static constexpr f32 HALF_ROOT = 0.70710678f;
	static constexpr QQuaternion FROM_Z[3] = {{0, HALF_ROOT, 0, HALF_ROOT}, {HALF_ROOT, 0, 0, HALF_ROOT}, {0, 0, 0, 1}};
	for (i32 axis = 0; axis < 3; axis++) {
		const f32 width = std::max(sizes[(axis + 1) % 3], sizes[(axis + 2) % 3]);
		if (sizes[axis] > width) {
			if (!(sizes[axis] - width > SHORTEST)) {
				return false;
			}
			radius = width * 0.5f;
			length = sizes[axis] - width;
			rotation = FROM_Z[axis];
			return true;
		}
	}
	return false;
}
