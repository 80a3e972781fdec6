#include "game/physics/engine/step_rows.h"

#include <cstring>

#include "game/physics/engine/island.h"
#include "game/physics/engine/world.h"

namespace physics {

void dJointRows::Fill(const dxWorld* world, dxJoint* joint, const dJointInfo1& info1, dReal fps) {
	std::memset(J, 0, sizeof(dRowBlocks) * info1.m);
	for (i32 i = 0; i < info1.m; i++) {
		c[i] = 0;
		cfm[i] = world->global_cfm;
		lo[i] = -dInfinite;
		hi[i] = dInfinite;
		findex[i] = -1;
	}
	dReal* first = reinterpret_cast<dReal*>(J);
	dJointInfo2 info;
	info.fps = fps;
	info.erp = world->global_erp;
	info.J1l = first;
	info.J1a = first + 4;
	info.J2l = first + 8;
	info.J2a = first + 12;
	info.rowskip = 16;
	info.c = c;
	info.cfm = cfm;
	info.lo = lo;
	info.hi = hi;
	info.findex = findex;
	joint->presetInfo2(info1, info);
	joint->type->getInfo2(joint, info);
}

void dBodyInertia::Set(const dxBody* body) {
	dMatrix3 seen, global;
	dMultiply2_333(seen, body->invI, body->R);
	dMultiply0_333(global, body->R, seen);
	invMass = body->invMass;
	// The tensor is symmetric, so its rows are its columns.
	for (i32 i = 0; i < 3; i++)
		column[i] = dLoad3(global + 4 * i);
}

void dAddGravity(dxBody* body) {
	if (body->Has(dBODY_NO_GRAVITY))
		return;
	for (i32 i = 0; i < 4; i++)
		body->facc[i] += body->mass.mass * body->gravity[i];
}

void dIntegrateTorque(dxBody* body, const dBodyInertia& inertia, dReal time) {
	for (i32 i = 0; i < 4; i++)
		body->tacc[i] *= time;
	const dFloat4 change = inertia.Turn(dLoad3(body->tacc));
	for (i32 i = 0; i < 3; i++)
		body->avel[i] += change[i];
	body->avel[3] = 0;
}

void dFinishBody(dxBody* body) {
	if (body->force_storage) {
		dCopy4(body->force_storage->force, body->facc);
		dCopy4(body->force_storage->torque, body->tacc);
	}
	dSet4(body->facc, 0, 0, 0);
	dSet4(body->tacc, 0, 0, 0);
	dStepAttachedBodies(body);
}

} // namespace physics
