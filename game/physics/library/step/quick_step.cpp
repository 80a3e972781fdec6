// The quick stepper: the constraints of a whole island are solved together by successive over-relaxation, a number of
// passes over all rows. Its cost grows with the rows alone, never with their square.
#include <algorithm>

#include "game/physics/library/game_hooks.h"
#include "game/physics/library/library_random.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/step/island.h"
#include "game/physics/library/step/step.h"
#include "game/physics/library/step/step_rows.h"
#include "game/physics/library/world.h"

namespace physics {

namespace {

// Share of a joint's last forces from which its next solution starts. All of them would make motors jerk.
constexpr dReal WARM_START = 0.5f; // more makes long chains explode
// After this many passes the joints are shuffled again, so that no direction is preferred.
constexpr i32 PASSES_PER_ORDER = 8;

// A constraint row, scaled by its own relaxation factor. Everything that a pass needs is stored together.
struct alignas(16) Row {
	dRowBlocks J;
	// How a unit of the row's force changes the velocities.
	dRowBlocks effect;
	// How a unit of force in the previous rows of the joint changes this row's speed.
	dReal coupling[MAX_JOINT_ROWS - 1];
	dReal rhs, softness, lo, hi;
	dReal force;
	// The row of the joint whose force limits this one, or -1.
	i32 findex;
};

struct Velocity {
	dFloat4 linear, angular;
};

struct IslandJoint : dIslandJoint {
	i32 first; // row
};

struct QuickStepper {
	dxWorld* world;
	dxBody** bodies;
	i32 nb;
	dReal step;

	dBodyInertia* inertia;
	IslandJoint* joints;
	i32 nj = 0;
	Row* rows;
	i32 m = 0;
	// Change of each body's velocity in one second by the constraints; the last one stands for the world.
	Velocity* change;

	void Run(dxJoint** islandJoints, i32 count) {
		ApplyForces();
		TakeJoints(islandJoints, count);
		if (m > 0) {
			FillRows();
			PrepareRows();
			for (i32 pass = 0; pass < world->qs_iterations; pass++) {
				if (pass % PASSES_PER_ORDER == 0)
					ShuffleJoints();
				SolveOnce();
			}
			ApplyConstraints();
		}
		MoveBodies();
	}

	void ApplyForces() {
		inertia = dTempAllocArray<dBodyInertia>(nb);
		for (i32 i = 0; i < nb; i++) {
			dxBody* body = bodies[i];
			body->tag = i;
			inertia[i].Set(body);
			AddGyroscopicTorque(body);
			dAddGravity(body);
			dGameBodyStep(body, step);
		}
	}

	// A body that isn't a ball wobbles when it spins about anything but a main axis. With L the angular momentum and w the
	// spin, both seen from the body, the spin w' at the end of the step solves M w' = L, where column k of M is
	// I e_k + step (e_k x L). So the torque is (I w' - L) / step: that at the step's beginning would make fast spins grow
	// without end.
	void AddGyroscopicTorque(dxBody* body) const {
		const dReal* I = body->mass.I;
		dVector3 spin, momentum;
		dMultiply1_331(spin, body->R, body->avel);
		dMultiply0_331(momentum, I, spin);
		const dFloat4 L = dLoad3(momentum);
		dFloat4 column[3];
		for (i32 k = 0; k < 3; k++) {
			dFloat4 unit = {};
			unit[k] = 1;
			// The tensor is symmetric, so its rows are its columns.
			column[k] = dLoad3(I + 4 * k) + step * dCross(unit, L);
		}
		const dFloat4 across = dCross(column[1], column[2]);
		const dReal volume = dSum(column[0] * across);
		if (volume == 0)
			return;
		dVector3 next = {dSum(L * across) / volume, dSum(column[0] * dCross(L, column[2])) / volume,
		                 dSum(column[0] * dCross(column[1], L)) / volume, 0};
		dVector3 torque, wobble;
		dMultiply0_331(torque, I, next);
		for (i32 k = 0; k < 3; k++)
			torque[k] = (torque[k] - momentum[k]) / step;
		dMultiply0_331(wobble, body->R, torque);
		for (i32 k = 0; k < 3; k++)
			body->tacc[k] += wobble[k];
	}

	void TakeJoints(dxJoint** islandJoints, i32 count) {
		joints = dTempAllocArray<IslandJoint>(count);
		for (i32 i = 0; i < count; i++) {
			IslandJoint& entry = joints[nj];
			if (!entry.Take(islandJoints[i], bodies, nb))
				continue;
			entry.first = m;
			m += entry.info.m;
			nj++;
		}
	}

	// All joints fill their rows before any force is used, because motors at a stop add forces of their own.
	void FillRows() {
		rows = dTempAllocArray<Row>(m);
		const dReal fps = 1 / step;
		dJointRows filled;
		for (i32 i = 0; i < nj; i++) {
			const IslandJoint& entry = joints[i];
			dxJoint* joint = entry.joint;
			filled.Fill(world, joint, entry.info, fps);
			for (i32 k = 0; k < entry.info.m; k++) {
				Row& row = rows[entry.first + k];
				for (i32 block = 0; block < 4; block++)
					row.J[block] = entry.body[block / 2] == nb ? dFloat4{} : filled.J[k][block];
				row.rhs = filled.c[k];
				row.softness = filled.cfm[k];
				row.lo = filled.lo[k];
				row.hi = filled.hi[k];
				row.force = WARM_START * joint->lambda[k];
				row.findex = filled.findex[k];
			}
		}
	}

	void PrepareRows() {
		const dReal perStep = 1 / step;
		// How the bodies would move without constraints, per second.
		Velocity* free = dTempAllocArray<Velocity>(nb + 1);
		change = dTempAllocArray<Velocity>(nb + 1);
		for (i32 i = 0; i < nb; i++) {
			const dxBody* body = bodies[i];
			free[i].linear = dLoad3(body->lvel) * perStep + dLoad3(body->facc) * body->invMass;
			free[i].angular = dLoad3(body->avel) * perStep + inertia[i].Turn(dLoad3(body->tacc));
			change[i] = Velocity{};
		}
		free[nb] = change[nb] = Velocity{};

		for (i32 i = 0; i < nj; i++)
			for (i32 k = 0; k < joints[i].info.m; k++)
				PrepareRow(joints[i], k, free);
	}

	void PrepareRow(const IslandJoint& joint, i32 index, const Velocity* free) {
		Row* first = rows + joint.first;
		Row& row = first[index];
		SetEffect(row.effect, row.J, joint.body[0]);
		SetEffect(row.effect + 2, row.J + 2, joint.body[1]);
		const dReal cfm = row.softness / step;
		const dReal resistance = dSum(Product(row.J, row.effect)) + cfm;
		const dReal scale = resistance > 0 ? world->qs_w / resistance : 0;
		for (dFloat4& block : row.J)
			block *= scale;
		row.softness = scale * cfm;
		const Velocity &v1 = free[joint.body[0]], &v2 = free[joint.body[1]];
		const dRowBlocks velocity = {v1.linear, v1.angular, v2.linear, v2.angular};
		row.rhs = scale * row.rhs / step - dSum(Product(row.J, velocity));
		for (i32 k = 0; k < index; k++)
			row.coupling[k] = dSum(Product(row.J, first[k].effect));
		for (i32 side = 0; side < 2; side++) {
			change[joint.body[side]].linear += row.effect[2 * side] * row.force;
			change[joint.body[side]].angular += row.effect[2 * side + 1] * row.force;
		}
	}

	static dFloat4 Product(const dFloat4* a, const dFloat4* b) { return (a[0] * b[0] + a[1] * b[1]) + (a[2] * b[2] + a[3] * b[3]); }

	void SetEffect(dFloat4* effect, const dFloat4* J, i32 body) const {
		if (body == nb) {
			effect[0] = effect[1] = dFloat4{};
			return;
		}
		effect[0] = J[0] * inertia[body].invMass;
		effect[1] = inertia[body].Turn(J[1]);
	}

	void ShuffleJoints() {
		for (i32 i = 1; i < nj; i++)
			std::swap(joints[i], joints[dRandInt(i + 1)]);
	}

	void SolveOnce() {
		for (i32 i = 0; i < nj; i++) {
			// Nearly all joints are contacts; for their three rows the loops unroll.
			if (joints[i].info.m == 3)
				SolveJoint(joints[i], 3);
			else
				SolveJoint(joints[i], joints[i].info.m);
		}
	}

	// Solves the rows one after the other, each with the latest forces of the previous rows. But their speeds are computed
	// all at once, so that the processor can work on them in parallel. The coupling corrects the difference.
	[[gnu::always_inline]] inline void SolveJoint(const IslandJoint& joint, i32 count) {
		Row* row = rows + joint.first;
		Velocity &v1 = change[joint.body[0]], &v2 = change[joint.body[1]];
		dRowBlocks velocity = {v1.linear, v1.angular, v2.linear, v2.angular};
		dFloat4 products[8] = {};
		dReal speed[8], delta[MAX_JOINT_ROWS];
#pragma GCC unroll 3
		for (i32 k = 0; k < count; k++)
			products[k] = Product(row[k].J, velocity);
#pragma GCC unroll 3
		for (i32 k = 0; k < count; k += 4)
			dStore4(speed + k, dSumEach(products[k], products[k + 1], products[k + 2], products[k + 3]));
#pragma GCC unroll 3
		for (i32 k = 0; k < count; k++) {
			dReal wanted = row[k].force + row[k].rhs - row[k].force * row[k].softness - speed[k];
#pragma GCC unroll 3
			for (i32 j = 0; j < k; j++)
				wanted -= row[k].coupling[j] * delta[j];
			dReal lo = row[k].lo, hi = row[k].hi;
			if (row[k].findex >= 0) {
				hi = std::fabs(hi * row[row[k].findex].force);
				lo = -hi;
			}
			const dReal force = std::max(lo, std::min(hi, wanted));
			delta[k] = force - row[k].force;
			row[k].force = force;
#pragma GCC unroll 4
			for (i32 block = 0; block < 4; block++)
				velocity[block] += row[k].effect[block] * delta[k];
		}
		v1 = {velocity[0], velocity[1]};
		v2 = {velocity[2], velocity[3]};
	}

	void ApplyConstraints() {
		for (i32 i = 0; i < nj; i++)
			for (i32 k = 0; k < joints[i].info.m; k++)
				joints[i].joint->lambda[k] = rows[joints[i].first + k].force;
		for (i32 i = 0; i < nb; i++) {
			if (!dBodyIsEnabled(bodies[i]))
				continue;
			for (i32 k = 0; k < 3; k++) {
				bodies[i]->lvel[k] += step * change[i].linear[k];
				bodies[i]->avel[k] += step * change[i].angular[k];
			}
		}
	}

	void MoveBodies() {
		for (i32 i = 0; i < nb; i++) {
			dxBody* body = bodies[i];
			body->tag = -1;
			if (body->Has(dBODY_TEMP_DISABLED | dBODY_DISABLED))
				continue;
			for (i32 k = 0; k < 4; k++)
				body->lvel[k] += step * body->invMass * body->facc[k];
			dIntegrateTorque(body, inertia[i], step);
			dxStepBody(body, step);
		}
		for (i32 i = 0; i < nb; i++)
			dFinishBody(bodies[i]);
	}
};

void dxQuickStepper(dxWorld* world, dxBody** bodies, dxJoint** joints, const dIsland* island, i32, dReal step) {
	QuickStepper stepper;
	stepper.world = world;
	stepper.bodies = bodies;
	stepper.nb = island->bodies;
	stepper.step = step;
	stepper.Run(joints, island->joints);
}

} // namespace

void dWorldQuickStep(dxWorld* world, dReal step) {
	dxProcessIslands(world, step, dxQuickStepper, 1);
}

} // namespace physics
