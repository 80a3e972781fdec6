#include "game/physics/world/physic_ids.h"

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"

using namespace physics;

i32 PhysicGeomToId(const dxGeom* geom) {
	return geom ? geom->id : 0;
}

i32 PhysicBodyToId(const dxBody* body) {
	return body ? body->id : 0;
}

// The geom itself, or one in the spaces under it.
template <class Matches>
static dxGeom* FindShape(dxGeom* geom, Matches matches) {
	if (!geom || matches(geom)) {
		return geom;
	}
	dxGeom* child = dGeomIsSpace(geom) ? static_cast<dxSpace*>(geom)->first : nullptr;
	for (; child; child = child->next) {
		if (dxGeom* found = FindShape(child, matches)) {
			return found;
		}
	}
	return nullptr;
}

dxGeom* PhysicFindGeom(dxGeom* shapes, i32 id) {
	return FindShape(shapes, [id](const dxGeom* geom) { return geom->id == id; });
}

dxBody* PhysicFindBody(dxGeom* shapes, i32 id) {
	dxGeom* geom = FindShape(shapes, [id](const dxGeom* shape) { return shape->body && shape->body->id == id; });
	return geom ? geom->body : nullptr;
}
