// The fast stepper: each joint is solved alone, one after the other in random order, and the whole island is moved on by
// a part of the step each time. Heaps come to rest with few iterations.
#include <algorithm>
#include <cmath>

#include "game/physics/engine/construction.h"
#include "game/physics/engine/game_hooks.h"
#include "game/physics/engine/island.h"
#include "game/physics/engine/joint_contact.h"
#include "game/physics/engine/memory.h"
#include "game/physics/engine/random.h"
#include "game/physics/engine/step.h"
#include "game/physics/engine/step_rows.h"
#include "game/physics/engine/world.h"

namespace physics {

namespace {

i32 g_iterations = 20;
i32 g_exactSolve = 0;

// A body at one end of a joint, or none.
struct JointSide {
	dxBody* body = nullptr;
	const dBodyInertia* inertia = nullptr;
};

struct SavedForces {
	dVector3 force, torque;
};

struct IslandJoint {
	dxJoint* joint;
	dJointInfo1 info;
	// Places of its bodies in the island, or -1.
	i32 body[2];
};

void ClampSpeed(dReal* velocity, dReal limit) {
	const dReal squared = dLengthSquared3(velocity);
	if (squared <= limit * limit)
		return;
	const dReal scale = limit / std::sqrt(squared);
	for (i32 i = 0; i < 4; i++)
		velocity[i] *= scale;
}

void dBodyDampAndClamp(const dxWorld* world, dxBody* body, dReal time) {
	const dReal extra = body->Has(dBODY_SLOW) ? world->slow_damping : 0;
	const dReal angular = std::exp(-(body->ang_damping + extra) * time);
	const dReal linear = std::exp(-(body->lin_damping + extra) * time);
	for (i32 i = 0; i < 4; i++) {
		body->avel[i] *= angular;
		body->lvel[i] *= linear;
	}
	if (body->Has(dBODY_LOCKS_NODES))
		return;
	ClampSpeed(body->avel, world->max_angular_speed);
	ClampSpeed(body->lvel, world->max_linear_speed);
}

// Contacts wear on the parts of breakable constructions.
void ReportContactLoads(dxJoint* joint, const JointSide sides[2], const dxConstructionLoad loads[2]) {
	const dContactGeom& geom = static_cast<dxJointContact*>(joint)->contact.geom;
	for (dxGeom* touched : {geom.g1, geom.g2}) {
		if (!touched || !touched->construction_node)
			continue;
		for (i32 side = 0; side < 2; side++)
			if (sides[side].body)
				touched->construction_node->SetOverLoaded(sides[side].body, &loads[side]);
	}
}

// The rows of one joint as a linear system: A is what each row's force does to the speed of each row, rhs the speed that
// is missing. A holds a row every MAX_JOINT_ROWS floats.
void BuildSystem(const JointSide sides[2], const dJointRows& rows, i32 m, dReal perTime, dReal* A, dReal* rhs) {
	dFloat4 speed[4] = {};
	for (i32 side = 0; side < 2; side++) {
		const dxBody* body = sides[side].body;
		if (!body)
			continue;
		const dBodyInertia& inertia = *sides[side].inertia;
		speed[2 * side] = dLoad3(body->lvel) * perTime + dLoad3(body->facc) * inertia.invMass;
		speed[2 * side + 1] = dLoad3(body->avel) * perTime + inertia.Turn(dLoad3(body->tacc));
	}
	// Blocks of absent bodies stay out.
	const i32 first = sides[0].body ? 0 : 2, last = sides[1].body ? 4 : 2;
	auto product = [first, last](const dFloat4* a, const dFloat4* b) {
		dFloat4 sum = a[first] * b[first] + a[first + 1] * b[first + 1];
		if (last - first == 4)
			sum += a[2] * b[2] + a[3] * b[3];
		return sum;
	};

	constexpr i32 MOST = MAX_JOINT_ROWS * (MAX_JOINT_ROWS + 1) / 2 + MAX_JOINT_ROWS;
	dFloat4 products[MOST + 3];
	dReal sums[MOST + 3];
	i32 count = 0;
	for (i32 i = 0; i < m; i++) {
		dFloat4 effect[4];
		for (i32 block = first; block < last; block += 2) {
			const dBodyInertia& inertia = *sides[block / 2].inertia;
			effect[block] = rows.J[i][block] * inertia.invMass;
			effect[block + 1] = inertia.Turn(rows.J[i][block + 1]);
		}
		for (i32 k = 0; k <= i; k++)
			products[count++] = product(effect, rows.J[k]);
		products[count++] = product(speed, rows.J[i]);
	}
	products[count] = products[count + 1] = products[count + 2] = dFloat4{};
	for (i32 i = 0; i < count; i += 4)
		dStore4(sums + i, dSumEach(products[i], products[i + 1], products[i + 2], products[i + 3]));

	const dReal* next = sums;
	for (i32 i = 0; i < m; i++) {
		for (i32 k = 0; k <= i; k++)
			A[i * MAX_JOINT_ROWS + k] = A[k * MAX_JOINT_ROWS + i] = *next++;
		A[i * MAX_JOINT_ROWS + i] += rows.cfm[i] * perTime;
		rhs[i] = rows.c[i] * perTime - *next++;
	}
}

// Finds the forces that hold one joint for the time, and adds them to its bodies.
void dInternalStepFast(dxJoint* joint, const JointSide sides[2], const dJointRows& rows, i32 m, dReal time) {
	dReal A[MAX_JOINT_ROWS * MAX_JOINT_ROWS], rhs[MAX_JOINT_ROWS], lambda[MAX_JOINT_ROWS];
	BuildSystem(sides, rows, m, 1 / time, A, rhs);
	const dRowLimits limits = {rows.lo, rows.hi, rows.findex};
	if (g_exactSolve)
		dSolveLCP(A, rhs, lambda, m, MAX_JOINT_ROWS, limits);
	else
		dSolveLCPStepFast(A, rhs, lambda, m, MAX_JOINT_ROWS, limits);

	dxConstructionLoad loads[2];
	for (i32 side = 0; side < 2; side++) {
		dFloat4 force = {}, torque = {};
		for (i32 i = 0; i < m; i++) {
			force += rows.J[i][2 * side] * lambda[i];
			torque += rows.J[i][2 * side + 1] * lambda[i];
		}
		dStore4(loads[side].force, force);
		dStore4(loads[side].torque, torque);
		if (dxBody* body = sides[side].body) {
			dStore4(body->facc, dLoad4(body->facc) + force);
			dStore4(body->tacc, dLoad4(body->tacc) + torque);
		}
	}
	if (joint->feedback) {
		dCopy4(joint->feedback->f1, loads[0].force);
		dCopy4(joint->feedback->t1, loads[0].torque);
		dCopy4(joint->feedback->f2, loads[1].force);
		dCopy4(joint->feedback->t2, loads[1].torque);
	}
	if (joint->type->typenum == dJointTypeContact)
		ReportContactLoads(joint, sides, loads);
}

// A new random order of the joints: each iteration favours others.
void Shuffle(i32* order, i32 count) {
	for (i32 i = 0; i < count; i++) {
		const i32 place = dRandInt(i + 1);
		order[i] = order[place];
		order[place] = i;
	}
}

void MoveBody(dxWorld* world, dxBody* body, const dBodyInertia& inertia, dReal time) {
	for (i32 i = 0; i < 4; i++) {
		body->facc[i] *= time;
		body->lvel[i] += body->invMass * body->facc[i];
	}
	dIntegrateTorque(body, inertia, time);
	dBodyDampAndClamp(world, body, time);
	dxStepBody(body, time);
}

// One island while it is moved.
struct FastStepper {
	dxWorld* world;
	dxBody** bodies;
	i32 nb;
	dBodyInertia* inertia;
	IslandJoint* joints;
	i32 nj;
	i32* order;

	void TakeJoints(dxJoint** islandJoints) {
		for (i32 i = 0; i < nj; i++) {
			IslandJoint& entry = joints[i];
			entry = {islandJoints[i], {}, {}};
			for (i32 side = 0; side < 2; side++)
				entry.body[side] = dIslandIndex(entry.joint->node[side].body, bodies, nb);
			entry.joint->type->getInfo1(entry.joint, entry.info);
		}
	}

	void ApplyForces(const SavedForces* saved, dReal part) {
		for (i32 i = 0; i < nb; i++) {
			dxBody* body = bodies[i];
			inertia[i].Set(body);
			dCopy4(body->facc, saved[i].force);
			dCopy4(body->tacc, saved[i].torque);
			dAddGravity(body);
			dGameBodyStep(body, part);
		}
	}

	void SolveJoints(dReal stepsPerSecond, dReal part) {
		Shuffle(order, nj);
		dJointRows rows;
		for (i32 i = 0; i < nj; i++) {
			const IslandJoint& entry = joints[order[i]];
			JointSide sides[2];
			for (i32 side = 0; side < 2; side++) {
				const i32 index = entry.body[side];
				if (index >= 0 && !bodies[index]->Has(dBODY_DISABLED))
					sides[side] = {bodies[index], &inertia[index]};
			}
			if (entry.info.m <= 0 || (!sides[0].body && !sides[1].body))
				continue;
			rows.Fill(world, entry.joint, entry.info, stepsPerSecond);
			dInternalStepFast(entry.joint, sides, rows, entry.info.m, part);
		}
	}

	void MoveBodies(dReal part) {
		for (i32 i = 0; i < nb; i++)
			if (!bodies[i]->Has(dBODY_TEMP_DISABLED | dBODY_DISABLED))
				MoveBody(world, bodies[i], inertia[i], part);
	}
};

void dInternalStepIslandFast(dxWorld* world, dxBody** bodies, i32 nb, dxJoint** joints, i32 nj, dReal step) {
	const bool single = bodies[0]->Has(dBODY_BULLET) || (nb < 3 && nj < 2);
	const i32 iterations = single ? 1 : std::max(g_iterations, 1);
	const dReal part = (1.0f / static_cast<dReal>(iterations)) * step;

	SavedForces* saved = dTempAllocArray<SavedForces>(nb);
	for (i32 i = 0; i < nb; i++) {
		bodies[i]->tag = i;
		dCopy4(saved[i].force, bodies[i]->facc);
		dCopy4(saved[i].torque, bodies[i]->tacc);
	}
	FastStepper stepper = {world, bodies, nb, dTempAllocArray<dBodyInertia>(nb), dTempAllocArray<IslandJoint>(nj), nj,
		dTempAllocArray<i32>(nj)};
	stepper.TakeJoints(joints);
	for (i32 i = 0; i < iterations; i++) {
		stepper.ApplyForces(saved, part);
		stepper.SolveJoints(1 / step, part);
		stepper.MoveBodies(part);
	}
	for (i32 i = 0; i < nb; i++) {
		bodies[i]->tag = -1;
		dFinishBody(bodies[i]);
	}
}

} // namespace

void dWorldStepFast1(dxWorld* world, dReal step, i32 iterations) {
	g_iterations = iterations;
	dxProcessIslands(world, step, dInternalStepIslandFast);
}

void dSetStepFastFlag(i32 flag) {
	g_exactSolve = flag;
}

i32 dGetStepFastFlag() {
	return g_exactSolve;
}

} // namespace physics
