#include "game/physics/library/step/step_rows.h"

#include <cstring>

#include "game/physics/library/step/island.h"
#include "game/physics/library/world.h"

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
	const dReal* R = body->R;
	const dReal* I = body->invI;
	// The body's axes in the world, and the effect of a torque around each.
	const dFloat4 axis[3] = {{R[0], R[4], R[8]}, {R[1], R[5], R[9]}, {R[2], R[6], R[10]}};
	dFloat4 turn[3];
	for (i32 i = 0; i < 3; i++)
		turn[i] = axis[0] * I[4 * i] + axis[1] * I[4 * i + 1] + axis[2] * I[4 * i + 2];
	invMass = body->invMass;
	x = turn[0] * R[0] + turn[1] * R[1] + turn[2] * R[2];
	y = turn[0] * R[4] + turn[1] * R[5] + turn[2] * R[6];
	z = turn[0] * R[8] + turn[1] * R[9] + turn[2] * R[10];
}

bool dIslandJoint::Take(dxJoint* from, dxBody** bodies, i32 count) {
	joint = from;
	info = {};
	for (i32 side = 0; side < 2; side++) {
		const i32 index = dIslandIndex(joint->node[side].body, bodies, count);
		body[side] = index < 0 ? count : index;
	}
	if (body[0] == count && body[1] == count)
		return false;
	joint->type->getInfo1(joint, info);
	return info.m > 0;
}

void dAddGravity(dxBody* body) {
	if (!body->Has(dBODY_NO_GRAVITY))
		dStore4(body->facc, dLoad4(body->facc) + dLoad4(body->gravity) * body->mass.mass);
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
