// One shape of a physics object of several shapes.
#pragma once

#include "engine/types.h"

class CMedia;
namespace physics {
struct dxGeom;
}

enum PhysicShapeKind : u32 { PSH_NONE = 0, PSH_BOX = 1, PSH_SPHERE = 2, PSH_CAPSULE = 3, PSH_CAPSULE_FROM_BOX = 4 };

// Its place is updated on request, at most once in a frame.
struct PhysicGeomRecord {
	PhysicGeomRecord() = default;
	~PhysicGeomRecord();
	PhysicGeomRecord(const PhysicGeomRecord&) = delete;
	PhysicGeomRecord& operator=(const PhysicGeomRecord&) = delete;

	// Records side by side; null without memory. Delete clears both.
	static PhysicGeomRecord* NewArray(i32 count);
	static void DeleteArray(PhysicGeomRecord*& first, i32& count);

	void Archive(CMedia& media);

	physics::dxGeom* geom = nullptr;
	QVec3 rotation[3]; // axes in the world
	QVec3 position;
	BBox localBox;
	f32 localRotation[4] = {0, 0, 0, 1};
	char* attachment = nullptr; // name of the attached item that the shape belongs to; the record's own
	u32 kind = PSH_NONE;
};
