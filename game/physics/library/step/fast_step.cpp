// The fast stepper. It solves the joints one by one, in random order, and then moves the whole island by a part of the
// step, several times. Piles of objects come to rest after few iterations. Most joints are contacts, and four contacts that
// have no body in common are solved at once. Small islands run together, so that there are four to solve.
#include <algorithm>
#include <cmath>

#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint_contact.h"
#include "game/physics/library/library_random.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/step/fast_bodies.h"
#include "game/physics/library/step/fast_contacts.h"
#include "game/physics/library/step/fast_joints.h"
#include "game/physics/library/step/island.h"
#include "game/physics/library/step/step.h"
#include "game/physics/library/step/step_rows.h"
#include "game/physics/library/world.h"

namespace physics {

namespace {

i32 g_iterations = 20;
i32 g_exactSolve = 0;

// Metres a second. A contact that jumps back more slowly counts as one at rest.
constexpr dReal VISIBLE_BOUNCE = 0.3f;
// One that closes faster is a hard hit.
constexpr dReal HIT_SPEED = 3;
// As many bodies as stay in the processor's fastest memory.
constexpr i32 TOGETHER = 32;

struct SavedForces {
	dFloat4 force, torque;
};

enum JointKind {
	// See dFastContact.
	CONTACT,
	// See dFastJoint.
	HOLDING,
	// Any other, and one of which somebody wants to know more.
	OTHER,
};

struct IslandJoint : dIslandJoint {
	JointKind kind;
	// Set for a holding joint.
	dFastJoint* record;
	// The next one in its bundle.
	IslandJoint* following;
};

// Up to four contacts that have no body in common, followed by other joints to be solved one by one.
struct Bundle {
	i32 contact[4];
	i32 count;
	IslandJoint *first, *last;
};

// The share of a speed that is left after the given time. Most bodies have the same damping, so the last result can often
// be reused.
struct Decay {
	dReal rate = 0, left = 1;

	dReal After(dReal newRate, dReal time) {
		if (newRate != rate) {
			rate = newRate;
			left = std::exp(-rate * time);
		}
		return left;
	}
};

dFloat4 ClampSpeed(dFloat4 velocity, dReal limit) {
	const dReal squared = dSum(velocity * velocity);
	return squared <= limit * limit ? velocity : velocity * (limit / std::sqrt(squared));
}

JointKind KindOf(const dxJoint* joint) {
	if (g_exactSolve || joint->feedback)
		return OTHER;
	return joint->type->typenum == dJointTypeContact ? CONTACT : dFastJoint::Fits(joint) ? HOLDING : OTHER;
}

// Contacts wear on the parts of breakable constructions.
bool TouchesConstruction(const dContactGeom& contact) {
	return (contact.g1 && contact.g1->construction_node) || (contact.g2 && contact.g2->construction_node);
}

// Each iteration takes the joints of an island in another random order, as it favours the last.
struct IslandOrder {
	i32 firstJoint, jointCount;
	u32 seed;
};

// Some islands while they are moved.
struct FastStepper {
	dxWorld* world;
	dxBody** bodies;
	i32 nb;
	dReal step;
	// The time that one iteration takes.
	dReal part;

	SavedForces* saved;
	dBodyInertia* inertia;
	// The last one stands for the world.
	dMovingBody* moving;
	// The velocities without the effect of the contacts.
	dVelocity* free;
	// Whether an iteration starts from the contacts' impulses in the previous one, so that resting objects support one
	// another from the beginning. An object that hits or bounces must not get its impulse twice. Most of that happens in
	// the first iteration, from which nothing is carried over. After a hard hit, nothing is carried over in its island in the
	// whole step.
	bool* carries;
	IslandJoint* joints;
	i32 nj = 0;
	// Indexed by the number of the joint.
	dFastContact* contacts;
	// Whether any of them wears on a breakable construction.
	bool isWatched = false;
	// Without gaps, because they are prepared four at a time.
	dFastJoint* holding;
	i32 holdingCount = 0;

	IslandOrder* islandOrders;
	i32 islandCount = 0;
	i32* order;
	Bundle* bundles;
	i32 bundleCount = 0;
	// The first bundle behind all that move the body.
	i32* next;
	Decay linearDecay, angularDecay;

	void Run(dxJoint** islandJoints, i32 jointCount, const dIsland* islands, i32 count, i32 iterations) {
		saved = dTempAllocArray<SavedForces>(nb);
		for (i32 i = 0; i < nb; i++)
			saved[i] = {dLoad4(bodies[i]->facc), dLoad4(bodies[i]->tacc)};
		moving = dTempAllocArray<dMovingBody>(nb + 1);
		free = dTempAllocArray<dVelocity>(nb + 1);
		std::fill_n(moving, nb + 1, dMovingBody{});
		inertia = dTempAllocArray<dBodyInertia>(nb + 1);
		inertia[nb] = dBodyInertia{};
		std::fill_n(free, nb + 1, dVelocity{});
		islandOrders = dTempAllocArray<IslandOrder>(count);
		MakeRoomForJoints(islandJoints, jointCount);
		for (i32 i = 0, body = 0; i < count; i++) {
			TakeJoints(islandJoints, islands[i].joints, body, islands[i].bodies, iterations);
			islandJoints += islands[i].joints;
			body += islands[i].bodies;
		}
		FillGaps();
		for (i32 i = 0; i < iterations; i++) {
			ApplyForces();
			StartBodies(i > 1);
			BundleJoints();
			SolveJoints(i > 0);
			MoveBodies();
		}
		for (i32 i = 0; i < nb; i++) {
			bodies[i]->tag = -1;
			dFinishBody(bodies[i]);
		}
	}

	void MakeRoomForJoints(dxJoint** islandJoints, i32 count) {
		joints = dTempAllocArray<IslandJoint>(count);
		contacts = dTempAllocArray<dFastContact>(count + 1);
		order = dTempAllocArray<i32>(count);
		bundles = dTempAllocArray<Bundle>(count + 1);
		const auto isHolding = [](const dxJoint* joint) { return KindOf(joint) == HOLDING; };
		holding = dTempAllocArray<dFastJoint>(std::count_if(islandJoints, islandJoints + count, isHolding) + 3);
		next = dTempAllocArray<i32>(nb + 1);
		carries = dTempAllocArray<bool>(nb);
	}

	// Those of one island. A body of another island counts as the world.
	void TakeJoints(dxJoint** islandJoints, i32 count, i32 firstBody, i32 bodyCount, i32 iterations) {
		const i32 first = nj;
		bool isCarried = true;
		for (i32 i = 0; i < bodyCount; i++)
			bodies[firstBody + i]->tag = i;
		dJointRows rows;
		for (i32 i = 0; i < count; i++) {
			dxJoint* joint = islandJoints[i];
			IslandJoint& entry = joints[nj];
			if (!entry.Take(joint, bodies + firstBody, bodyCount))
				continue;
			for (i32& body : entry.body)
				body = body == bodyCount ? nb : firstBody + body;
			entry.kind = KindOf(joint);
			entry.record = nullptr;
			entry.following = nullptr;
			if (entry.kind == CONTACT) {
				const dContact& source = static_cast<dxJointContact*>(joint)->contact;
				dFastContact& contact = contacts[nj];
				rows.Fill(world, joint, entry.info, 1 / step);
				contact.Set(source.geom.pos, rows, entry.info.m, part);
				std::copy_n(entry.body, 2, contact.body);
				contact.isPair = entry.body[1] != nb;
				const dReal speed = ClosingSpeed(entry, rows);
				contact.bounces = (source.surface.mode & dContactBounce) && source.surface.bounce * speed > VISIBLE_BOUNCE;
				isCarried &= !contact.bounces && speed < HIT_SPEED;
				contact.isWatched = TouchesConstruction(source.geom);
				isWatched |= contact.isWatched;
			}
			if (entry.kind == HOLDING) {
				entry.record = &holding[holdingCount++];
				entry.record->Clear(nb);
				entry.record->Open(joint, entry.info.m);
				std::copy_n(entry.body, 2, entry.record->body);
			}
			nj++;
		}
		for (i32 i = first; i < nj; i++)
			contacts[i].carries = isCarried;
		std::fill_n(carries + firstBody, bodyCount, isCarried);
		islandOrders[islandCount++] = {first, nj - first, dRandGetSeed()};
		dRandSkip(static_cast<u32>(iterations * (nj - first)));
	}

	// What fills the places that stay empty where four are solved at once.
	void FillGaps() {
		for (i32 i = holdingCount; i % 4 != 0; i++)
			holding[i].Clear(nb);
		const dVector3 nowhere = {};
		const dJointRows rows = {};
		contacts[nj].Set(nowhere, rows, 0, part);
		std::fill_n(contacts[nj].body, 2, nb);
		contacts[nj].isPair = contacts[nj].bounces = contacts[nj].isWatched = contacts[nj].carries = false;
	}

	// How fast the bodies of a contact come closer.
	dReal ClosingSpeed(const IslandJoint& entry, const dJointRows& rows) const {
		dFloat4 sum = {};
		for (i32 side = 0; side < 2; side++) {
			if (entry.body[side] == nb)
				continue;
			const dxBody* body = bodies[entry.body[side]];
			sum -= rows.J[0][2 * side] * dLoad3(body->lvel) + rows.J[0][2 * side + 1] * dLoad3(body->avel);
		}
		return dSum(sum);
	}

	void ApplyForces() {
		for (i32 i = 0; i < nb; i++) {
			dxBody* body = bodies[i];
			dStore4(body->facc, saved[i].force);
			dStore4(body->tacc, saved[i].torque);
			dAddGravity(body);
			dGameBodyStep(body, part);
		}
		// Motors that stand at a stop push the bodies.
		for (i32 i = 0; i < nj; i++)
			if (joints[i].kind == HOLDING)
				joints[i].record->Fill(joints[i].joint, 1 / step);
	}

	void StartBodies(bool isLater) {
		// Removes the effect of the contacts in the previous iteration.
		for (i32 i = 0; i < nb && isLater; i++)
			free[i] = {moving[i].linear - free[i].linear, moving[i].angular - free[i].angular};
		dStartBodies(bodies, nb, moving, inertia, part);
		for (i32 i = 0; i < nb; i++) {
			dStore4(bodies[i]->facc, dFloat4{});
			dStore4(bodies[i]->tacc, dFloat4{});
			const dVelocity pushed = free[i];
			if (bodies[i]->Has(dBODY_DISABLED)) {
				moving[i] = {};
				inertia[i] = dBodyInertia{};
			}
			free[i] = {moving[i].linear, moving[i].angular};
			if (isLater && carries[i] && !bodies[i]->Has(dBODY_DISABLED)) {
				moving[i].linear += pushed.linear;
				moving[i].angular += pushed.angular;
			}
		}
		dPrepareJoints(holding, holdingCount, moving, part);
	}

	// Turns the forces on the body into velocity.
	void TakeForces(i32 index) {
		dxBody* body = bodies[index];
		Push(index, dLoad3(body->facc), dLoad3(body->tacc));
		dStore4(body->facc, dFloat4{});
		dStore4(body->tacc, dFloat4{});
	}
	void Push(i32 index, dFloat4 force, dFloat4 torque) {
		const dVelocity change = {force * (inertia[index].invMass * part), inertia[index].Turn(torque) * part};
		moving[index].linear += change.linear;
		moving[index].angular += change.angular;
		free[index].linear += change.linear;
		free[index].angular += change.angular;
	}

	// A joint comes behind all that have moved its bodies before, so the result is the same as if one joint after the other
	// were solved.
	void BundleJoints() {
		for (i32 i = 0; i < islandCount; i++) {
			IslandOrder& island = islandOrders[i];
			dRandOrder(island.seed, order + island.firstJoint, island.firstJoint, island.jointCount);
		}
		std::fill_n(next, nb + 1, 0);
		bundles[0] = {};
		bundleCount = 1;
		i32 firstOpen = 0;
		for (i32 i = 0; i < nj; i++) {
			const i32 number = order[i];
			IslandJoint& joint = joints[number];
			const i32 *body = joint.body, after = std::max(next[body[0]], next[body[1]]);
			i32 place;
			if (joint.kind == CONTACT) {
				for (place = std::max(after, firstOpen); place < bundleCount && bundles[place].count == 4;)
					place++;
				if (place == bundleCount)
					bundles[bundleCount++] = {};
				Bundle& bundle = bundles[place];
				bundle.contact[bundle.count++] = number;
				firstOpen += place == firstOpen && bundle.count == 4;
			} else {
				// It may follow the contacts of the bundle that has moved its bodies last.
				place = std::max(after - 1, 0);
				Bundle& bundle = bundles[place];
				(bundle.first ? bundle.last->following : bundle.first) = &joint;
				bundle.last = &joint;
				joint.following = nullptr;
			}
			next[body[0]] = next[body[1]] = place + 1;
			// The world is never moved.
			next[nb] = 0;
		}
		for (i32 i = 0; i < bundleCount; i++)
			std::fill(bundles[i].contact + bundles[i].count, bundles[i].contact + 4, nj);
	}

	void SolveJoints(bool keep) {
		for (i32 i = 0; i < bundleCount; i++) {
			const Bundle& bundle = bundles[i];
			if (bundle.count > 0)
				dSolveContacts(bundle.contact, contacts, moving, keep);
			for (i32 k = 0; k < bundle.count && isWatched; k++)
				if (contacts[bundle.contact[k]].isWatched)
					ReportImpulse(joints[bundle.contact[k]], contacts[bundle.contact[k]]);
			for (const IslandJoint* joint = bundle.first; joint; joint = joint->following)
				if (joint->kind == HOLDING)
					joint->record->Solve(moving, free, inertia, part);
				else
					SolveJoint(*joint);
		}
	}

	void ReportImpulse(const IslandJoint& entry, const dFastContact& contact) const {
		dxConstructionLoad loads[2];
		dFloat4 force = contact.impulse / part;
		for (i32 side = 0; side < 2; side++) {
			dStore4(loads[side].force, force);
			const dFloat4 arm = contact.point - (entry.body[side] < nb ? dLoad4(bodies[entry.body[side]]->pos) : contact.point);
			dStore4(loads[side].torque, dCross(arm, force));
			force = -force;
		}
		ReportContactLoads(entry.joint, entry.body, loads);
	}

	// Finds the forces that hold one joint for the time, and pushes its bodies with them.
	void SolveJoint(const IslandJoint& entry) {
		dxJoint* joint = entry.joint;
		const i32 m = entry.info.m;
		i32 sides[2];
		for (i32 side = 0; side < 2; side++)
			sides[side] = entry.body[side] < nb && dBodyIsEnabled(bodies[entry.body[side]]) ? entry.body[side] : nb;
		if (sides[0] == nb && sides[1] == nb)
			return;
		dJointRows rows;
		rows.Fill(world, joint, entry.info, 1 / step);
		// Motors that stand at a stop have pushed the bodies.
		for (i32 side : sides)
			if (side < nb)
				TakeForces(side);

		dReal A[MAX_JOINT_ROWS * MAX_JOINT_ROWS], rhs[MAX_JOINT_ROWS], lambda[MAX_JOINT_ROWS];
		BuildSystem(sides, rows, m, A, rhs);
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
			if (sides[side] < nb)
				Push(sides[side], force, torque);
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

	// The rows of a joint as a linear system. A tells how each row's force changes the speed of each row, and rhs is the
	// missing speed. Each row of A takes MAX_JOINT_ROWS floats.
	void BuildSystem(const i32 sides[2], const dJointRows& rows, i32 m, dReal* A, dReal* rhs) const {
		const dReal perTime = 1 / part;
		dFloat4 speed[4];
		for (i32 side = 0; side < 2; side++) {
			speed[2 * side] = moving[sides[side]].linear * perTime;
			speed[2 * side + 1] = moving[sides[side]].angular * perTime;
		}
		// Blocks of absent bodies stay out.
		const i32 first = sides[0] < nb ? 0 : 2, last = sides[1] < nb ? 4 : 2;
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
				const dBodyInertia& body = inertia[sides[block / 2]];
				effect[block] = rows.J[i][block] * body.invMass;
				effect[block + 1] = body.Turn(rows.J[i][block + 1]);
			}
			for (i32 k = 0; k <= i; k++)
				products[count++] = product(effect, rows.J[k]);
			products[count++] = product(speed, rows.J[i]);
		}
		products[count] = products[count + 1] = products[count + 2] = dFloat4{};
		for (i32 i = 0; i < count; i += 4)
			dStore4(sums + i, dSumEach(products[i], products[i + 1], products[i + 2], products[i + 3]));

		const dReal* value = sums;
		for (i32 i = 0; i < m; i++) {
			for (i32 k = 0; k <= i; k++)
				A[i * MAX_JOINT_ROWS + k] = A[k * MAX_JOINT_ROWS + i] = *value++;
			A[i * MAX_JOINT_ROWS + i] += rows.cfm[i] * perTime;
			rhs[i] = rows.c[i] * perTime - *value++;
		}
	}

	void ReportContactLoads(const dxJoint* joint, const i32 sides[2], const dxConstructionLoad loads[2]) const {
		const dContactGeom& geom = static_cast<const dxJointContact*>(joint)->contact.geom;
		for (dxGeom* touched : {geom.g1, geom.g2}) {
			if (!touched || !touched->construction_node)
				continue;
			for (i32 side = 0; side < 2; side++)
				if (sides[side] < nb)
					touched->construction_node->SetOverLoaded(bodies[sides[side]], &loads[side]);
		}
	}

	void MoveBodies() {
		dxBody* turning[4];
		i32 waiting = 0;
		for (i32 i = 0; i < nb; i++) {
			dxBody* body = bodies[i];
			if (body->force_storage)
				KeepForces(i);
			if (body->Has(dBODY_TEMP_DISABLED | dBODY_DISABLED))
				continue;
			const dReal extra = body->Has(dBODY_SLOW) ? world->slow_damping : 0;
			dFloat4 linear = moving[i].linear * linearDecay.After(body->lin_damping + extra, part);
			dFloat4 angular = moving[i].angular * angularDecay.After(body->ang_damping + extra, part);
			linear = dFirst3(linear);
			angular = dFirst3(angular);
			if (!body->Has(dBODY_LOCKS_NODES)) {
				linear = ClampSpeed(linear, world->max_linear_speed);
				angular = ClampSpeed(angular, world->max_angular_speed);
			}
			dStore4(body->lvel, linear);
			dStore4(body->avel, angular);
			if (body->Has(dBODY_FINITE_ROTATION)) {
				dxStepBody(body, part);
				continue;
			}
			dStore4(body->pos, dLoad4(body->pos) + linear * part);
			dBodyMoved(body);
			turning[waiting++] = body;
			if (waiting == 4) {
				dTurnBodies(turning, part);
				waiting = 0;
			}
		}
		if (waiting > 0) {
			std::fill(turning + waiting, turning + 4, turning[0]);
			dTurnBodies(turning, part);
		}
	}

	// The game may ask for the impulses that have changed the body's velocities.
	void KeepForces(i32 index) {
		dxBody* body = bodies[index];
		dVector3 spin, own, momentum;
		for (i32 i = 0; i < 3; i++) {
			body->facc[i] = (moving[index].linear[i] - body->lvel[i]) * body->mass.mass;
			spin[i] = moving[index].angular[i] - body->avel[i];
		}
		dMultiply1_331(own, body->R, spin);
		dMultiply0_331(momentum, body->mass.I, own);
		dMultiply0_331(body->tacc, body->R, momentum);
	}
};

i32 CountIterations(dxBody* const* bodies, const dIsland& island) {
	const bool single = bodies[0]->Has(dBODY_BULLET) || (island.bodies < 3 && island.joints < 2);
	return single ? 1 : std::max(g_iterations, 1);
}

// Neighbours that need the same number of iterations run together.
void StepIslandsFast(dxWorld* world, dxBody** bodies, dxJoint** joints, const dIsland* islands, i32 count, dReal step) {
	for (const dIsland *first = islands, *end = islands + count; first < end;) {
		const i32 iterations = CountIterations(bodies, *first);
		FastStepper stepper;
		stepper.world = world;
		stepper.bodies = bodies;
		stepper.nb = 0;
		stepper.step = step;
		stepper.part = (1.0f / static_cast<dReal>(iterations)) * step;
		const dIsland* island = first;
		i32 jointCount = 0;
		for (; island < end && CountIterations(bodies + stepper.nb, *island) == iterations; island++) {
			stepper.nb += island->bodies;
			jointCount += island->joints;
		}
		stepper.Run(joints, jointCount, first, static_cast<i32>(island - first), iterations);
		bodies += stepper.nb;
		joints += jointCount;
		first = island;
	}
}

} // namespace

void dWorldStepFast1(dxWorld* world, dReal step, i32 iterations) {
	g_iterations = iterations;
	dxProcessIslands(world, step, StepIslandsFast, TOGETHER);
}

void dSetStepFastFlag(i32 flag) {
	g_exactSolve = flag;
}

i32 dGetStepFastFlag() {
	return g_exactSolve;
}

} // namespace physics
