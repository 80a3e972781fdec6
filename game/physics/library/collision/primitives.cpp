#include "game/physics/library/collision/primitives.h"

#include "game/physics/library/collision/space.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/mass.h"
#include "game/physics/library/ode_adapter.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/state/state_stream.h"
#include "game/physics/library/world.h"

#include <algorithm>

namespace physics {

namespace {

dxGeom* AddTo(dxSpace* space, dxGeom* geom) {
	if (space)
		space->add(geom);
	return geom;
}

// Sets the box around the geom's position, with the given half size.
void SetBoxAround(dxGeom* geom, dReal ex, dReal ey, dReal ez) {
	dSet4(geom->aabb, geom->pos[0] - ex, geom->pos[1] - ey, geom->pos[2] - ez, geom->pos[3]);
	dSet4(geom->aabb + 4, geom->pos[0] + ex, geom->pos[1] + ey, geom->pos[2] + ez, geom->pos[3]);
}

void SetFlag(dxGeom* geom, u32 flag, bool on) {
	if (on)
		geom->flags |= flag;
	else
		geom->flags &= ~flag;
}

dReal Distance(const dReal* a, const dReal* b) {
	dVector3 way = {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
	return dLength3(way);
}

// Handles the part of a request that is the same for all shapes: moving the geom. Returns whether the request asks for a
// mass.
bool WantsMass(dxGeom* geom, const dConstructionRequest& request) {
	if (request.kind == dConstructionRequest::OFFSET) {
		for (int i = 0; i < 3; i++)
			geom->pos[i] -= request.offset[i];
		return false;
	}
	geom->dxGeom::ConstructionRequest(request);
	return true;
}

} // namespace

void dxTrackedGeom::OnContact(dxWorld* world, dxGeom* other, dReal up) {
	if (!ground || !(up > ground->threshold))
		return;
	ground->ground_id = other ? dGameUserDataToId(other->data) : -1;
	ground->time = static_cast<i32>(world->last_time);
}

void dxTrackedGeom::EnableContactTracking(dReal threshold) {
	ground.emplace();
	ground->threshold = threshold;
}

void dxTrackedGeom::SerializeGround(dxSerializeContext& context) {
	i32 present = ground.has_value();
	context.Int(present, 1);
	if (context.Loading() && context.InStage(1) && present)
		ground.emplace();
	if (!ground)
		return;
	u32 time = static_cast<u32>(ground->time);
	context.UInt(time, 1);
	ground->time = static_cast<i32>(time);
	context.Int(ground->ground_id, 1);
	context.Float(ground->threshold, 1);
}

dxSphere::dxSphere(dReal radius) : radius(radius) {
	type = dSphereClass;
}

void dxSphere::Serialize(dxSerializeContext& context) {
	dxGeom::Serialize(context);
	context.Float(radius, 1);
	SerializeGround(context);
}

void dxSphere::computeAABB() {
	SetBoxAround(this, radius, radius, radius);
}

void dxSphere::ConstructionRequest(const dConstructionRequest& request) {
	if (WantsMass(this, request))
		dMassSetSphere(request.mass, 1.0f, radius);
}

dReal dxSphere::get_max_radius(const dReal* point) {
	return Distance(point, pos) + radius;
}

dxBox::dxBox(dReal lx, dReal ly, dReal lz) : dxGeom(true) {
	type = dBoxClass;
	dSet4(side, lx, ly, lz);
}

void dxBox::Serialize(dxSerializeContext& context) {
	dxGeom::Serialize(context);
	context.Vector(side, 1);
}

void dxBox::computeAABB() {
	dVector3 extent;
	for (int axis = 0; axis < 3; axis++) {
		const dReal* row = R + 4 * axis;
		extent[axis] = 0.5f * (std::fabs(row[0] * side[0]) + std::fabs(row[1] * side[1]) + std::fabs(row[2] * side[2]));
	}
	SetBoxAround(this, extent[0], extent[1], extent[2]);
}

void dxBox::ConstructionRequest(const dConstructionRequest& request) {
	if (WantsMass(this, request))
		dMassSetBoxTotal(request.mass, 1.0f, side[0], side[1], side[2]);
}

dReal dxBox::get_max_radius(const dReal* point) {
	return Distance(point, pos) + dLength3(side);
}

dxCCylinder::dxCCylinder(dReal radius, dReal length) : radius(radius), length(length) {
	type = dCCylinderClass;
}

void dxCCylinder::Serialize(dxSerializeContext& context) {
	dxGeom::Serialize(context);
	context.Float(radius, 1);
	context.Float(length, 1);
	SerializeGround(context);
}

void dxCCylinder::computeAABB() {
	auto extent = [&](int axis) { return std::fabs(R[4 * axis + 2] * length) * 0.5f + radius; };
	SetBoxAround(this, extent(0), extent(1), extent(2));
}

void dxCCylinder::ConstructionRequest(const dConstructionRequest& request) {
	if (WantsMass(this, request))
		dMassSetCappedCylinderTotal(request.mass, 1.0f, 3, radius, length);
}

dReal dxCCylinder::get_max_radius(const dReal* point) {
	return Distance(point, pos) + radius + length;
}

dxPlane::dxPlane(dReal a, dReal b, dReal c, dReal d) : dxGeom(false) {
	type = dPlaneClass;
	SetParams(a, b, c, d);
}

void dxPlane::SetParams(dReal a, dReal b, dReal c, dReal d) {
	dReal square = a * a + b * b + c * c;
	if (square > 0) {
		dReal scale = 1 / std::sqrt(square);
		dSet4(p, a * scale, b * scale, c * scale, d * scale);
	} else {
		dSet4(p, 1, 0, 0, 0);
	}
}

void dxPlane::computeAABB() {
	dAABBSetInfinite(this, aabb);
}

dxRay::dxRay(dReal length) : dxGeom(true), length(length) {
	type = dRayClass;
}

void dxRay::computeAABB() {
	for (int axis = 0; axis < 3; axis++) {
		dReal end = pos[axis] + length * R[4 * axis + 2];
		aabb[axis] = std::fmin(pos[axis], end);
		aabb[4 + axis] = std::fmax(pos[axis], end);
	}
	aabb[3] = aabb[7] = pos[3];
}

dxGeom* dCreateSphere(dxSpace* space, dReal radius) {
	return AddTo(space, new dxSphere(radius));
}

dxGeom* dCreateBox(dxSpace* space, dReal lx, dReal ly, dReal lz) {
	return AddTo(space, new dxBox(lx, ly, lz));
}

dxGeom* dCreateCCylinder(dxSpace* space, dReal radius, dReal length) {
	return AddTo(space, new dxCCylinder(radius, length));
}

dxGeom* dCreatePlane(dxSpace* space, dReal a, dReal b, dReal c, dReal d) {
	return AddTo(space, new dxPlane(a, b, c, d));
}

dxGeom* dCreateRay(dxSpace* space, dReal length) {
	return AddTo(space, new dxRay(length));
}

dxGeom* dCreateGeomTransform(dxSpace* space) {
	return AddTo(space, new dxGeomTransform);
}

void dGeomSphereSetRadius(dxGeom* geom, dReal radius) {
	static_cast<dxSphere*>(geom)->radius = radius;
	dGeomMoved(geom);
}

dReal dGeomSpherePointDepth(dxGeom* geom, dReal x, dReal y, dReal z) {
	dVector3 point = {x, y, z};
	return static_cast<dxSphere*>(geom)->radius - Distance(point, geom->pos);
}

void dGeomBoxSetLengths(dxGeom* geom, dReal lx, dReal ly, dReal lz) {
	dSet4(static_cast<dxBox*>(geom)->side, lx, ly, lz);
	dGeomMoved(geom);
}

void dGeomBoxGetLengths(dxGeom* geom, dReal* lengths) {
	std::copy_n(static_cast<dxBox*>(geom)->side, 3, lengths);
}

dReal dGeomBoxPointDepth(dxGeom* geom, dReal x, dReal y, dReal z) {
	return dPrimitivePointDepth(geom, x, y, z);
}

void dGeomCCylinderSetParams(dxGeom* geom, dReal radius, dReal length) {
	auto* cylinder = static_cast<dxCCylinder*>(geom);
	cylinder->radius = radius;
	cylinder->length = length;
	dGeomMoved(geom);
}

void dGeomCCylinderGetParams(dxGeom* geom, dReal* radius, dReal* length) {
	auto* cylinder = static_cast<dxCCylinder*>(geom);
	if (radius)
		*radius = cylinder->radius;
	if (length)
		*length = cylinder->length;
}

dReal dGeomCCylinderPointDepth(dxGeom* geom, dReal x, dReal y, dReal z) {
	return dPrimitivePointDepth(geom, x, y, z);
}

void dGeomPlaneSetParams(dxGeom* geom, dReal a, dReal b, dReal c, dReal d) {
	static_cast<dxPlane*>(geom)->SetParams(a, b, c, d);
	dGeomMoved(geom);
}

void dGeomPlaneGetParams(dxGeom* geom, dReal* params) {
	dCopy4(params, static_cast<dxPlane*>(geom)->p);
}

dReal dGeomPlanePointDepth(dxGeom* geom, dReal x, dReal y, dReal z) {
	const dReal* p = static_cast<dxPlane*>(geom)->p;
	return p[3] - p[0] * x - p[1] * y - p[2] * z;
}

void dGeomRaySetLength(dxGeom* geom, dReal length) {
	static_cast<dxRay*>(geom)->length = length;
	dGeomMoved(geom);
}

dReal dGeomRayGetLength(dxGeom* geom) {
	return static_cast<dxRay*>(geom)->length;
}

void dGeomRaySet(dxGeom* geom, dReal px, dReal py, dReal pz, dReal dx, dReal dy, dReal dz) {
	dMatrix3 R;
	dRFromZAxis(R, dx, dy, dz);
	dGeomSetPosition(geom, px, py, pz);
	dGeomSetRotation(geom, R);
}

void dGeomRayGet(dxGeom* geom, dReal* start, dReal* direction) {
	dSet4(start, geom->pos[0], geom->pos[1], geom->pos[2]);
	dSet4(direction, geom->R[2], geom->R[6], geom->R[10]);
}

void dGeomRaySetParams(dxGeom* geom, i32 first_contact, i32 backface_cull) {
	SetFlag(geom, RAY_FIRST_CONTACT, first_contact);
	SetFlag(geom, RAY_BACKFACE_CULL, backface_cull);
}

void dGeomRaySetClosestHit(dxGeom* geom, i32 closest_hit) {
	SetFlag(geom, RAY_CLOSEST_HIT, closest_hit);
}

i32 dGeomRayGetClosestHit(dxGeom* geom) {
	return (geom->flags & RAY_CLOSEST_HIT) != 0;
}

} // namespace physics
