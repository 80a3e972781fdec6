// Shared by physics objects with one shape and with several: making their shapes and bodies, and finding their places.
#pragma once

#include "engine/math/matrix.h"

class CPhysic;
class CScript;
class PhysicCompositeObject;
namespace physics {
struct dxBody;
struct dxGeom;
struct dxSpace;
struct dMass;
} // namespace physics
struct PhysicPartSetup;

// --- Shapes

// The sizes of a shape in its description. Negative sizes are reported with the name of the file, and corrected.
QVec3 PhysicGetShapeSizes(const PhysicCompositeObject& shape, const char* kindOfObject, const char* file);
// The box round the shape's own centre.
BBox PhysicGetShapeBox(u32 kind, const QVec3& sizes);
// Makes the geom, and the mass that it has at density 1. Null for a kind that these objects don't have.
physics::dxGeom* PhysicCreateShape(physics::dxSpace* space, u32 kind, const QVec3& sizes, physics::dMass& mass);
// Puts a shape at its place in the body, in metres, and its mass with it.
void PhysicPlaceShape(physics::dxGeom* geom, physics::dMass& mass, const QVec3& place, const QMatrix3& axes);
// Puts a body at its place in the world, in metres.
void PhysicPlaceBody(physics::dxBody* body, const QVec3& place, const QMatrix3& axes);

// --- Objects

// The steps before and after making the body, while an object reads its settings. The first returns whether the body starts
// awake.
bool PhysicBeginBuild(CPhysic& object);
void PhysicFinishBuild(CPhysic& object, CScript& settings);
// For an object that is to come into the world hidden.
void PhysicHideNew(CPhysic& object);
// Gives the object the tags of its model, unless it is one of those that pools hold.
void PhysicInitTags(CPhysic& object);
// Adds the object to the construction whose part it is to become.
void PhysicAddToConstruction(CPhysic& object, const PhysicPartSetup& part, physics::dxGeom* geom);
// Ignores the offset of the model if it is too small to be seen.
void PhysicDropTinyOffset(CPhysic& object);
// The geom's box seen from the object, in game units.
BBox PhysicGetLocalBox(const QVec3& origin, const f32* aabb);

// The place of a geom in the world. The geom may be part of a construction.
struct PhysicPlace {
	QVec3 position;
	QMatrix3 rotation;
};
// While a joint entity holds the object at its model, the model's place counts, not that of the body.
PhysicPlace PhysicGetPlace(CPhysic& object, physics::dxGeom* geom);
// Brings the entity to that place.
void PhysicFollow(CPhysic& object, const PhysicPlace& place, physics::dxGeom* bounds);
// Debug drawing: whether the object's shapes are to be outlined, and the outline of one shape.
bool PhysicIsDrawn(CPhysic& object);
void PhysicDrawShape(u32 kind, const BBox& box, const Placement& at, u32 colour);
// Takes its shapes from one room's collision space to another's. In a construction, the master moves the shapes of
// all parts.
void PhysicChangeRoom(CPhysic& object, i32 oldRoom, i32 newRoom);
