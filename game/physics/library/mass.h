// Mass, centre and inertia of bodies and shapes.
#pragma once

#include "game/physics/library/common.h"

namespace physics {

struct dMass {
	dVector3 c = {};
	// Inertia tensor about the point of reference.
	dMatrix3 I = {};
	dReal mass = 0;
};

void dMassSetZero(dMass* mass);
void dMassSetParameters(dMass* mass, dReal total, dReal cx, dReal cy, dReal cz, dReal I11, dReal I22, dReal I33, dReal I12, dReal I13,
                        dReal I23);

// Shapes with their centre at the origin, by density or by total mass. Directions are 1, 2, 3 for x, y, z; the length
// is that of the cylindrical part. A shape without volume counts as a point: total mass and no inertia.
void dMassSetSphere(dMass* mass, dReal density, dReal radius);
void dMassSetSphereTotal(dMass* mass, dReal total, dReal radius);
void dMassSetBox(dMass* mass, dReal density, dReal lx, dReal ly, dReal lz);
void dMassSetBoxTotal(dMass* mass, dReal total, dReal lx, dReal ly, dReal lz);
void dMassSetCappedCylinder(dMass* mass, dReal density, int direction, dReal radius, dReal length);
void dMassSetCappedCylinderTotal(dMass* mass, dReal total, int direction, dReal radius, dReal length);

// Scales to a new total mass.
void dMassAdjust(dMass* mass, dReal total);
void dMassTranslate(dMass* mass, dReal x, dReal y, dReal z);
void dMassRotate(dMass* mass, const dReal* R);
// a := a + b
void dMassAdd(dMass* a, const dMass* b);

// Inverse of a 3 x 4 matrix that is symmetric and positive definite; false, and out untouched, for any other.
bool dInvertPDMatrix3(const dReal* A, dReal* out);

} // namespace physics
