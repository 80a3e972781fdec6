// The quick stepper: the constraints of a whole island are solved together by successive over-relaxation, a number of
// passes over all rows. Its cost grows with the rows alone, never with their square.
#include <algorithm>

#include "game/physics/engine/game_hooks.h"
#include "game/physics/engine/island.h"
#include "game/physics/engine/memory.h"
#include "game/physics/engine/random.h"
#include "game/physics/engine/step.h"
#include "game/physics/engine/step_rows.h"
#include "game/physics/engine/world.h"

namespace physics {

namespace {

// Share of a joint's last forces from which its next solution starts. All of them would make motors jerk.
constexpr dReal WARM_START = 0.9f;
// The joints are solved in a new random order after so many passes, so that no direction is preferred.
constexpr i32 PASSES_PER_ORDER = 8;

// One constraint row, scaled by its own step of relaxation. All that a pass needs lies together.
struct alignas(32) Row {
	dRowBlocks J;
	// What a unit of the row's force does to the velocities.
	dRowBlocks effect;
	dReal rhs, softness, lo, hi;
	dReal force;
	// The row whose force limits this one, or -1.
	i32 findex;
	i32 body1, body2;
};

struct Velocity {
	dFloat4 linear, angular;
};

struct IslandJoint {
	dxJoint* joint;
	i32 first, count;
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

	// A body that isn't a ball wobbles when it spins about anything but a main axis. The torque is that at the end of the
	// step, found by one step of Newton's method: the torque at its beginning would make fast spins grow without end.
	void AddGyroscopicTorque(dxBody* body) const {
		const dReal* I = body->mass.I;
		dVector3 spin, momentum, wobble;
		dMultiply1_331(spin, body->R, body->avel);
		dMultiply0_331(momentum, I, spin);
		dCross3(wobble, momentum, spin);
		// Columns of I + step (spin x I - momentum x).
		dFloat4 column[3];
		for (i32 i = 0; i < 3; i++) {
			dFloat4 unit = {};
			unit[i] = 1;
			// The tensor is symmetric, so its rows are its columns.
			column[i] = dLoad3(I + 4 * i) + step * (dCross(dLoad3(spin), dLoad3(I + 4 * i)) - dCross(dLoad3(momentum), unit));
		}
		const dFloat4 across = dCross(column[1], column[2]), torque = dLoad3(wobble);
		const dReal volume = dSum(column[0] * across);
		if (volume == 0)
			return;
		dVector3 change = {dSum(torque * across) / volume, dSum(column[0] * dCross(torque, column[2])) / volume,
			dSum(column[0] * dCross(column[1], torque)) / volume, 0};
		dMultiply0_331(momentum, I, change);
		dMultiply0_331(wobble, body->R, momentum);
		for (i32 i = 0; i < 3; i++)
			body->tacc[i] += wobble[i];
	}

	void TakeJoints(dxJoint** islandJoints, i32 count) {
		joints = dTempAllocArray<IslandJoint>(count);
		for (i32 i = 0; i < count; i++) {
			dxJoint* joint = islandJoints[i];
			if (dIslandIndex(joint->node[0].body, bodies, nb) < 0 && dIslandIndex(joint->node[1].body, bodies, nb) < 0)
				continue;
			dJointInfo1 info;
			joint->type->getInfo1(joint, info);
			if (info.m <= 0)
				continue;
			joints[nj++] = {joint, m, info.m};
			m += info.m;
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
			dJointInfo1 info;
			info.m = entry.count;
			filled.Fill(world, joint, info, fps);
			i32 body[2];
			for (i32 side = 0; side < 2; side++) {
				const i32 index = dIslandIndex(joint->node[side].body, bodies, nb);
				body[side] = index < 0 ? nb : index;
			}
			for (i32 k = 0; k < entry.count; k++) {
				Row& row = rows[entry.first + k];
				for (i32 block = 0; block < 4; block++)
					row.J[block] = body[block / 2] == nb ? dFloat4{} : filled.J[k][block];
				row.rhs = filled.c[k];
				row.softness = filled.cfm[k];
				row.lo = filled.lo[k];
				row.hi = filled.hi[k];
				row.force = WARM_START * joint->lambda[k];
				row.findex = filled.findex[k] < 0 ? -1 : entry.first + filled.findex[k];
				row.body1 = body[0];
				row.body2 = body[1];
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

		for (i32 i = 0; i < m; i++) {
			Row& row = rows[i];
			SetEffect(row.effect, row.J, row.body1);
			SetEffect(row.effect + 2, row.J + 2, row.body2);
			dFloat4 response = {};
			for (i32 block = 0; block < 4; block++)
				response += row.J[block] * row.effect[block];
			const dReal cfm = row.softness * perStep;
			const dReal resistance = dSum(response) + cfm;
			const dReal scale = resistance > 0 ? world->qs_w / resistance : 0;

			row.rhs = scale * (row.rhs * perStep - Speed(row, free));
			row.softness = scale * cfm;
			Push(row, row.force);
			for (dFloat4& block : row.J)
				block *= scale;
		}
	}

	void SetEffect(dFloat4* effect, const dFloat4* J, i32 body) const {
		if (body == nb) {
			effect[0] = effect[1] = dFloat4{};
			return;
		}
		effect[0] = J[0] * inertia[body].invMass;
		effect[1] = inertia[body].Turn(J[1]);
	}

	static dReal Speed(const Row& row, const Velocity* velocity) {
		const Velocity& v1 = velocity[row.body1];
		const Velocity& v2 = velocity[row.body2];
		return dSum((row.J[0] * v1.linear + row.J[1] * v1.angular) + (row.J[2] * v2.linear + row.J[3] * v2.angular));
	}

	void Push(const Row& row, dReal force) {
		Velocity& v1 = change[row.body1];
		Velocity& v2 = change[row.body2];
		v1.linear += row.effect[0] * force;
		v1.angular += row.effect[1] * force;
		v2.linear += row.effect[2] * force;
		v2.angular += row.effect[3] * force;
	}

	void ShuffleJoints() {
		for (i32 i = 1; i < nj; i++)
			std::swap(joints[i], joints[dRandInt(i + 1)]);
	}

	void SolveOnce() {
		for (i32 i = 0; i < nj; i++) {
			Row* row = rows + joints[i].first;
			for (const Row* end = row + joints[i].count; row < end; row++) {
				dReal lo = row->lo, hi = row->hi;
				if (row->findex >= 0) {
					hi = std::fabs(hi * rows[row->findex].force);
					lo = -hi;
				}
				const dReal wanted = row->force + row->rhs - row->force * row->softness - Speed(*row, change);
				const dReal force = std::max(lo, std::min(hi, wanted));
				Push(*row, force - row->force);
				row->force = force;
			}
		}
	}

	void ApplyConstraints() {
		for (i32 i = 0; i < nj; i++)
			for (i32 k = 0; k < joints[i].count; k++)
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

void dxQuickStepper(dxWorld* world, dxBody** bodies, i32 nb, dxJoint** joints, i32 nj, dReal step) {
	QuickStepper stepper;
	stepper.world = world;
	stepper.bodies = bodies;
	stepper.nb = nb;
	stepper.step = step;
	stepper.Run(joints, nj);
}

} // namespace

void dWorldQuickStep(dxWorld* world, dReal step) {
	dxProcessIslands(world, step, dxQuickStepper);
}

} // namespace physics
