#include "game/physics/engine/ode_adapter.h"

#include <cstdarg>

#include <ode/ode.h>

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

void dMassSetParameters(dMass* mass, dReal total, dReal cx, dReal cy, dReal cz, dReal I11, dReal I22, dReal I33,
	dReal I12, dReal I13, dReal I23) {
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

} // namespace physics
