#include "game/physics/library/ode_adapter.h"

#include "game/physics/library/collision/primitives.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>

#include <ode/ode.h>

// An old name of the packaged ODE that is this library's own.
#undef dCCylinderClass

namespace physics {

namespace {

::dMass to_ode(const dMass& mass) {
	::dMass out;
	out.mass = mass.mass;
	for (int i = 0; i < 4; i++)
		out.c[i] = mass.c[i];
	for (int i = 0; i < 12; i++)
		out.I[i] = mass.I[i];
	return out;
}

void from_ode(dMass* mass, const ::dMass& from) {
	mass->mass = static_cast<dReal>(from.mass);
	for (int i = 0; i < 4; i++)
		mass->c[i] = static_cast<dReal>(from.c[i]);
	for (int i = 0; i < 12; i++)
		mass->I[i] = static_cast<dReal>(from.I[i]);
}

void ignore_message(int, const char*, va_list) {}

// ODE remarks on every point mass that it moves, to standard error. Those are meant here.
const bool g_quiet = (::dSetMessageHandler(ignore_message), true);

// A shape without volume has no inertia of its own.
void set_point(dMass* mass, dReal total) {
	dMassSetZero(mass);
	mass->mass = total > 0 ? total : 0;
}

bool all_above_0(dReal a, dReal b, dReal c = 1, dReal d = 1) {
	return a > 0 && b > 0 && c > 0 && d > 0;
}

} // namespace

void dMassSetZero(dMass* mass) {
	*mass = dMass();
}

void dMassSetParameters(dMass* mass, dReal total, dReal cx, dReal cy, dReal cz, dReal I11, dReal I22, dReal I33, dReal I12, dReal I13,
                        dReal I23) {
	dMassSetZero(mass);
	mass->mass = total;
	dSet4(mass->c, cx, cy, cz);
	dSet4(mass->I, I11, I12, I13);
	dSet4(mass->I + 4, I12, I22, I23);
	dSet4(mass->I + 8, I13, I23, I33);
}

void dMassSetSphere(dMass* mass, dReal density, dReal radius) {
	if (!all_above_0(density, radius))
		return set_point(mass, 0);
	::dMass m;
	::dMassSetSphere(&m, density, radius);
	from_ode(mass, m);
}

void dMassSetSphereTotal(dMass* mass, dReal total, dReal radius) {
	if (!all_above_0(total, radius))
		return set_point(mass, total);
	::dMass m;
	::dMassSetSphereTotal(&m, total, radius);
	from_ode(mass, m);
}

void dMassSetBox(dMass* mass, dReal density, dReal lx, dReal ly, dReal lz) {
	if (!all_above_0(density, lx, ly, lz))
		return set_point(mass, 0);
	::dMass m;
	::dMassSetBox(&m, density, lx, ly, lz);
	from_ode(mass, m);
}

void dMassSetBoxTotal(dMass* mass, dReal total, dReal lx, dReal ly, dReal lz) {
	if (!all_above_0(total, lx, ly, lz))
		return set_point(mass, total);
	::dMass m;
	::dMassSetBoxTotal(&m, total, lx, ly, lz);
	from_ode(mass, m);
}

void dMassSetCappedCylinder(dMass* mass, dReal density, int direction, dReal radius, dReal length) {
	if (!all_above_0(density, radius) || !(length >= 0))
		return set_point(mass, 0);
	::dMass m;
	::dMassSetCapsule(&m, density, direction, radius, length);
	from_ode(mass, m);
}

void dMassSetCappedCylinderTotal(dMass* mass, dReal total, int direction, dReal radius, dReal length) {
	if (!all_above_0(total, radius) || !(length >= 0))
		return set_point(mass, total);
	::dMass m;
	::dMassSetCapsuleTotal(&m, total, direction, radius, length);
	from_ode(mass, m);
}

void dMassAdjust(dMass* mass, dReal total) {
	if (!(mass->mass > 0)) {
		mass->mass = total;
		return;
	}
	::dMass m = to_ode(*mass);
	::dMassAdjust(&m, total);
	from_ode(mass, m);
}

void dMassTranslate(dMass* mass, dReal x, dReal y, dReal z) {
	::dMass m = to_ode(*mass);
	::dMassTranslate(&m, x, y, z);
	from_ode(mass, m);
}

void dMassRotate(dMass* mass, const dReal* R) {
	::dMass m = to_ode(*mass);
	::dMatrix3 rotation;
	for (int i = 0; i < 12; i++)
		rotation[i] = R[i];
	::dMassRotate(&m, rotation);
	from_ode(mass, m);
}

void dMassAdd(dMass* a, const dMass* b) {
	if (!(a->mass + b->mass > 0))
		return;
	::dMass m = to_ode(*a), other = to_ode(*b);
	::dMassAdd(&m, &other);
	from_ode(a, m);
}

bool dInvertPDMatrix3(const dReal* A, dReal* out) {
	::dMatrix3 matrix, inverse;
	for (int i = 0; i < 12; i++)
		matrix[i] = A[i];
	if (!::dInvertPDMatrix(matrix, inverse, 3))
		return false;
	for (int i = 0; i < 12; i++)
		out[i] = i % 4 == 3 ? 0 : static_cast<dReal>(inverse[i]);
	return true;
}

// Contacts of the primitive shapes. The shapes of a pair are copied into geoms of the packaged ODE that stand ready for
// it, in no space and without a body, so that a test allocates nothing.

namespace {

struct ScratchGeoms {
	dGeomID sphere, box, capsule, plane, ray;

	void Create() {
		sphere = ::dCreateSphere(nullptr, 1);
		box = ::dCreateBox(nullptr, 1, 1, 1);
		capsule = ::dCreateCapsule(nullptr, 1, 1);
		plane = ::dCreatePlane(nullptr, 0, 1, 0, 0);
		ray = ::dCreateRay(nullptr, 1);
	}

	void Destroy() {
		for (dGeomID geom : {sphere, box, capsule, plane, ray})
			::dGeomDestroy(geom);
	}
};

// One set for each side of a pair.
struct Scratch {
	ScratchGeoms side[2];

	Scratch() {
		::dInitODE2(0);
		side[0].Create();
		side[1].Create();
	}

	~Scratch() {
		side[0].Destroy();
		side[1].Destroy();
		::dCloseODE();
	}
};

ScratchGeoms* scratch_geoms() {
	static Scratch scratch;
	return scratch.side;
}

bool all_finite(const dReal* values, int count) {
	dReal sum = 0;
	for (int i = 0; i < count; i++)
		sum += values[i] * 0;
	return sum == 0;
}

// Copies position and rotation. False for a geom that is nowhere: one with values that are no numbers, or without a
// rotation because its body was destroyed.
bool place(dGeomID to, const dxGeom* from) {
	const dReal* R = from->R;
	if (!all_finite(from->pos, 3) || !all_finite(R, 12) || !(R[0] || R[1] || R[2]))
		return false;
	const ::dMatrix3 rotation = {R[0], R[1], R[2], 0, R[4], R[5], R[6], 0, R[8], R[9], R[10], 0};
	::dGeomSetPosition(to, from->pos[0], from->pos[1], from->pos[2]);
	::dGeomSetRotation(to, rotation);
	return true;
}

bool is_size(dReal value) {
	return value >= 0 && value < dInfinite;
}

// The packaged ODE's copy of a primitive, null for one that touches nothing. A size below 0 would end the process there.
dGeomID copy_geom(const dxGeom* geom, const ScratchGeoms& scratch) {
	switch (geom->type) {
	case dSphereClass: {
		dReal radius = static_cast<const dxSphere*>(geom)->radius;
		if (!is_size(radius) || !place(scratch.sphere, geom))
			return nullptr;
		::dGeomSphereSetRadius(scratch.sphere, radius);
		return scratch.sphere;
	}
	case dBoxClass: {
		const dReal* side = static_cast<const dxBox*>(geom)->side;
		if (!is_size(side[0]) || !is_size(side[1]) || !is_size(side[2]) || !place(scratch.box, geom))
			return nullptr;
		::dGeomBoxSetLengths(scratch.box, side[0], side[1], side[2]);
		return scratch.box;
	}
	case dCCylinderClass: {
		const auto* cylinder = static_cast<const dxCCylinder*>(geom);
		if (!is_size(cylinder->radius) || !is_size(cylinder->length) || !place(scratch.capsule, geom))
			return nullptr;
		::dGeomCapsuleSetParams(scratch.capsule, cylinder->radius, cylinder->length);
		return scratch.capsule;
	}
	case dPlaneClass: {
		const dReal* p = static_cast<const dxPlane*>(geom)->p;
		if (!all_finite(p, 4))
			return nullptr;
		::dGeomPlaneSetParams(scratch.plane, p[0], p[1], p[2], p[3]);
		return scratch.plane;
	}
	case dRayClass: {
		dReal length = static_cast<const dxRay*>(geom)->length;
		if (!is_size(length) || !place(scratch.ray, geom))
			return nullptr;
		::dGeomRaySetLength(scratch.ray, length);
		return scratch.ray;
	}
	default: return nullptr;
	}
}

// The normal of the side by which a capsule leaves a box soonest.
void find_way_out(const dxCCylinder& capsule, const dxBox& box, dReal* normal) {
	dReal least = dInfinite;
	for (int side = 0; side < 3; side++) {
		dReal middle = 0, reach = 0;
		for (int i = 0; i < 3; i++) {
			middle += box.R[4 * i + side] * (capsule.pos[i] - box.pos[i]);
			reach += box.R[4 * i + side] * capsule.R[4 * i + 2] * capsule.length / 2;
		}
		const dReal way = box.side[side] / 2 + std::fabs(reach) - std::fabs(middle);
		if (way >= least)
			continue;
		least = way;
		for (int i = 0; i < 3; i++)
			normal[i] = middle < 0 ? -box.R[4 * i + side] : box.R[4 * i + side];
	}
}

// When the axis of a capsule has entered a box, the packaged ODE finds no distance, and a different normal each time. A
// creature would tremble there for ever.
void mend_normal(dContactGeom& contact) {
	if (contact.g1->type != dCCylinderClass || contact.g2->type != dBoxClass)
		return;
	const auto& capsule = static_cast<const dxCCylinder&>(*contact.g1);
	constexpr dReal HARDLY = 1e-4f;
	if (contact.depth > capsule.radius - HARDLY)
		find_way_out(capsule, static_cast<const dxBox&>(*contact.g2), contact.normal);
}

} // namespace

i32 dCollidePrimitives(dxGeom* geom1, dxGeom* geom2, i32 flags, dContactGeom* contacts, i32 skip) {
	// No pair of primitives has more.
	constexpr int MAX_CONTACTS = 16;
	ScratchGeoms* scratch = scratch_geoms();
	dGeomID first = copy_geom(geom1, scratch[0]);
	dGeomID second = first ? copy_geom(geom2, scratch[1]) : nullptr;
	if (!second)
		return 0;
	::dContactGeom found[MAX_CONTACTS];
	i32 count = ::dCollide(first, second, std::min(flags & CONTACT_COUNT_MASK, MAX_CONTACTS), found, sizeof found[0]);
	char* at = reinterpret_cast<char*>(contacts);
	for (i32 i = 0; i < count; i++, at += skip) {
		auto* contact = reinterpret_cast<dContactGeom*>(at);
		const ::dContactGeom& from = found[i];
		dSet4(contact->pos, from.pos[0], from.pos[1], from.pos[2]);
		dSet4(contact->normal, from.normal[0], from.normal[1], from.normal[2]);
		contact->depth = static_cast<dReal>(from.depth);
		contact->g1 = geom1;
		contact->g2 = geom2;
		mend_normal(*contact);
	}
	return count;
}

dReal dPrimitivePointDepth(dxGeom* geom, dReal x, dReal y, dReal z) {
	dGeomID copy = copy_geom(geom, scratch_geoms()[0]);
	if (!copy)
		return -dInfinite;
	return static_cast<dReal>(geom->type == dBoxClass ? ::dGeomBoxPointDepth(copy, x, y, z) : ::dGeomCapsulePointDepth(copy, x, y, z));
}

} // namespace physics
