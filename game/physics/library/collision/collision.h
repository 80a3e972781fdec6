// Contacts between two geoms, geom classes of the game's own, and the collision pass over a whole world.
#pragma once

#include "game/physics/library/collision/geom.h"

namespace physics {

// One contact. Moving the first geom's body along the normal by the depth would end it.
struct dContactGeom {
	dReal pos[4];
	dReal normal[4];
	dReal depth;
	dxGeom* g1;
	dxGeom* g2;
};

// The low 16 bits of a collider's flags are the largest number of contacts that it may write.
inline constexpr i32 CONTACT_COUNT_MASK = 0xFFFF;

// Writes the contacts of the pair, each skip bytes after the last, and returns their number.
using dColliderFn = i32(dxGeom* geom1, dxGeom* geom2, i32 flags, dContactGeom* contacts, i32 skip);
using dNearCallback = void(void* data, dxGeom* geom1, dxGeom* geom2);

// Geoms of one body have no contacts, nor have pairs that no collider knows.
i32 dCollide(dxGeom* geom1, dxGeom* geom2, i32 flags, dContactGeom* contacts, i32 skip);

// A geom class of the game. Each function but aabb may be null.
struct dGeomClass {
	i32 bytes = 0; // size of the class data in each geom
	dColliderFn* (*collider)(i32 other_class) = nullptr;
	void (*aabb)(dxGeom* geom, dReal aabb[8]) = nullptr;
	// Whether the geom may touch that box. It may open a query for the colliders that follow ...
	i32 (*aabb_test)(dxGeom* geom, dxGeom* other, const dReal aabb[8]) = nullptr;
	void (*dtor)(dxGeom* geom) = nullptr;
	// ... which this one closes.
	void (*pass_done)() = nullptr;
};

struct dxUserGeom : dxGeom {
	void* class_data = nullptr;

	explicit dxUserGeom(i32 class_number);
	explicit dxUserGeom(dForLoading);
	~dxUserGeom() override;

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxUserGeom"; }
	void ComputeAABBForced() override { computeAABB(); }
	void computeAABB() override;
	bool AABBTest(dxGeom* other, const dReal* box) override;
	void Dump(FILE* file, int indent) override;

private:
	void AllocateClassData();
};

// A process can make at most four classes. Returns the number of the class.
i32 dCreateGeomClass(const dGeomClass& description);
dxGeom* dCreateGeom(i32 class_number);
void* dGeomGetClassData(dxGeom* geom);
// The description of a user geom's class, null for the library's own classes.
const dGeomClass* UserClassOf(const dxGeom* geom);

// Hands every pair that may touch, and of which at least one geom is awake, to the callback.
void dWorldCollide(dxWorld* world, dxSpace* space, void* data, dNearCallback* callback);
// The same for a geom or space of the world and an awake geom.
void dWorldCollidePair(dxGeom* geom1, dxGeom* geom2, void* data, dNearCallback* callback);

} // namespace physics
