#include "game/physics/library/step/island.h"

#include <algorithm>

#include "game/physics/library/aabb.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/world.h"

namespace physics {

namespace {

i32 g_autoEnableDepth = 2;

// Whether the box reaches beyond the outer limit and within the inner one, so that this step leaves the body out.
bool InDisabledRegion(const dxWorld* world, dxGeom* geom) {
	dVector3 toCentre, diagonal;
	dAABBGetCenter(geom->aabb, toCentre);
	for (i32 i = 0; i < 3; i++) {
		toCentre[i] -= world->region_centre[i];
		diagonal[i] = geom->aabb[4 + i] - geom->aabb[i];
	}
	const dReal radius = 0.5f * dLength3(diagonal), distance = dLength3(toCentre);
	return distance + radius > world->region_outer && distance - radius < world->region_inner;
}

dReal SquaredDistance(const dReal* a, const dReal* b) {
	const dVector3 way = {a[0] - b[0], a[1] - b[1], a[2] - b[2], 0};
	return dLengthSquared3(way);
}

// Square of the way that the outermost point has about gone while the body turned from one orientation to the other.
dReal SquaredTurn(dxBody* body, const dReal* q) {
	const dReal cosine = body->q[0] * q[0] + body->q[1] * q[1] + body->q[2] * q[2] + body->q[3] * q[3];
	const dReal radius = dBodyGetRadius(body);
	return 2 * (1 - cosine * cosine) * radius * radius;
}

bool dBodyIsIdle(dxBody* body) {
	const dAutoDisable& t = *body->autodisable;
	const dReal clock = body->world->clock;
	if (SquaredDistance(body->pos, body->idle_pos0) < t.lvel0_sq && SquaredTurn(body, body->idle_q0) < t.avel0_sq) {
		if (body->idle_time0 + t.time0 < clock)
			return true;
		body->flags |= dBODY_IDLE | dBODY_SLOW;
		return false;
	}
	body->idle_time0 = clock;
	dCopy4(body->idle_pos0, body->pos);
	dCopy4(body->idle_q0, body->q);
	body->flags &= body->Has(dBODY_IDLE) ? ~dBODY_IDLE : ~dBODY_SLOW;

	if (SquaredDistance(body->pos, body->idle_pos1) < t.lvel1_sq && SquaredTurn(body, body->idle_q1) < t.avel1_sq)
		return body->idle_time1 + t.time1 < clock;
	body->idle_time1 = clock;
	dCopy4(body->idle_pos1, body->pos);
	dCopy4(body->idle_q1, body->q);
	return false;
}

// Whether something holds the body up in this step; one that floats stays awake.
bool IsSupported(const dxBody* body) {
	return !body->active_geom || body->active_geom->ring_stamp >= body->world->step_count || body->Has(dBODY_ATTACHED | dBODY_JOINT_MARKED);
}

// What lies on something that drops away hasn't gone far yet, but would hang in the air if it slept now.
bool IsFalling(const dxBody* body, dReal step) {
	const dReal* gravity = body->gravity;
	return 4 * dDot3(body->lvel, gravity) > step * dLengthSquared3(gravity);
}

void dBodyAutoDisableStep(dxBody* body, dReal step) {
	if (body->autodisable->steps == 0 || body->Has(dBODY_TEMP_DISABLED) || !dBodyIsIdle(body) || !IsSupported(body) ||
	    IsFalling(body, step))
		return;
	dBodyMoved(body);
	dBodyDisableInternal(body);
}

void dWorldAutoDisablePass(dxWorld* world, dReal step) {
	dxBody* next;
	for (dxBody* body = world->firstbody; body && dBodyIsEnabled(body); body = next) {
		next = body->next;
		body->flags &= ~(dBODY_IN_ISLAND | dBODY_TEMP_DISABLED);
		dGameBodyActivated(body);
		if (world->region_enabled && body->active_geom && InDisabledRegion(world, body->active_geom))
			body->flags |= dBODY_TEMP_DISABLED;
		if (body->autodisable)
			dBodyAutoDisableStep(body, step);
	}
}

// Collects the bodies and joints that hang together with a first body.
struct IslandBuilder {
	dxWorld* world;
	dxBody** bodies;
	dxJoint** joints;
	// Bodies to look at, and how many sleeping ones may still be woken behind each.
	dxBody** stack;
	i32* depths;
	i32 nb = 0, nj = 0, waiting = 0;
	// Whether a joint leads to a body that stays asleep. The next island may still wake it.
	bool hasSleeper = false;

	// Adds one behind those that are already there.
	void Build(dxBody* first) {
		first->flags |= dBODY_IN_ISLAND;
		Expand(first, g_autoEnableDepth);
		while (waiting > 0) {
			waiting--;
			Expand(stack[waiting], depths[waiting]);
		}
	}

	void Expand(dxBody* body, i32 depth) {
		bodies[nb++] = body;
		body->flags &= ~dBODY_JOINT_MARKED;
		for (dxJointNode* node = body->firstjoint; node; node = node->next) {
			dxJoint* joint = node->joint;
			if (joint->flags & (dJOINT_DISABLED | dJOINT_HELD1 | dJOINT_HELD2))
				continue;
			if (joint->flags & dJOINT_MARKSBODIES)
				body->flags |= dBODY_JOINT_MARKED;
			if (joint->stamp == world->step_count)
				continue;
			joint->stamp = world->step_count;
			joints[nj++] = joint;
			if (node->body)
				Reach(node->body, body, depth);
		}
	}

	void Reach(dxBody* other, const dxBody* from, i32 depth) {
		if (other->Has(dBODY_IN_ISLAND | dBODY_HELD | dBODY_ATTACHED))
			return;
		if (dBodyIsEnabled(other)) {
			depth = g_autoEnableDepth;
		} else {
			if (--depth < 0) {
				hasSleeper = true;
				return;
			}
			dBodyStampTempDisabled(other);
			dBodyMoved(other);
			dBodyEnableInternal(other, 0);
			dBodyCopySavedState(other, from);
		}
		other->flags |= dBODY_IN_ISLAND;
		stack[waiting] = other;
		depths[waiting++] = depth;
	}
};

} // namespace

void dWorldSetAutoEnableDepthSF1(dxWorld*, i32 depth) {
	g_autoEnableDepth = std::max(depth, 0);
}

i32 dWorldGetAutoEnableDepthSF1(dxWorld*) {
	return g_autoEnableDepth;
}

void dxProcessIslands(dxWorld* world, dReal step, dIslandStepper* stepper, i32 together) {
	world->enabled_body_count = 0;
	if (world->nb < 1)
		return;
	dWorldAutoDisablePass(world, step);

	IslandBuilder island;
	island.world = world;
	island.bodies = dTempAllocArray<dxBody*>(world->nb);
	island.joints = dTempAllocArray<dxJoint*>(world->nj);
	// A body waits at most once, and only one that a joint has reached.
	const i32 most = std::min(world->nb, world->nj);
	island.stack = dTempAllocArray<dxBody*>(most);
	island.depths = dTempAllocArray<i32>(most);
	dIsland* islands = dTempAllocArray<dIsland>(together);

	i32 total = 0, count = 0;
	const auto handOver = [&] {
		stepper(world, island.bodies, island.joints, islands, count, step);
		total += island.nb;
		island.nb = island.nj = count = 0;
		island.hasSleeper = false;
	};
	dxBody* next;
	for (dxBody* body = world->firstbody; body && dBodyIsEnabled(body); body = next) {
		next = body->next;
		if (body->Has(dBODY_IN_ISLAND | dBODY_HELD | dBODY_ATTACHED))
			continue;
		const i32 nb = island.nb, nj = island.nj;
		island.Build(body);
		islands[count++] = {island.nb - nb, island.nj - nj};
		if (island.nb >= together || island.hasSleeper)
			handOver();
	}
	if (count > 0)
		handOver();
	world->enabled_body_count = total;
}

i32 dIslandIndex(const dxBody* body, dxBody* const* bodies, i32 nb) {
	if (!body || body->tag < 0 || body->tag >= nb || bodies[body->tag] != body || !dBodyIsEnabled(body))
		return -1;
	return body->tag;
}

namespace {

// Turns the body by the angle that the angular velocity gives in the step, however large; for fast wheels.
void TurnFinitely(dxBody* body, const dReal* velocity, dReal step) {
	const dReal speed = dLength3(velocity);
	if (speed == 0)
		return;
	dQuaternion turn, result;
	dQFromAxisAndAngle(turn, velocity[0], velocity[1], velocity[2], speed * step);
	dQMultiply0(result, turn, body->q);
	dCopy4(body->q, result);
}

// Exact for small angles only, and cheap.
void TurnSlightly(dxBody* body, const dReal* velocity, dReal step) {
	dQuaternion change;
	dDQfromW(change, velocity, body->q);
	for (i32 i = 0; i < 4; i++)
		body->q[i] += step * change[i];
}

} // namespace

void dxStepBody(dxBody* body, dReal step) {
	for (i32 i = 0; i < 3; i++)
		body->pos[i] += step * body->lvel[i];
	if (!body->Has(dBODY_FINITE_ROTATION)) {
		TurnSlightly(body, body->avel, step);
	} else if (!body->Has(dBODY_FINITE_ROTATION_AXIS)) {
		TurnFinitely(body, body->avel, step);
	} else {
		dVector3 along = {}, rest = {};
		const dReal speed = dDot3(body->finite_rot_axis, body->avel);
		for (i32 i = 0; i < 3; i++) {
			along[i] = speed * body->finite_rot_axis[i];
			rest[i] = body->avel[i] - along[i];
		}
		TurnFinitely(body, along, step);
		TurnSlightly(body, rest, step);
	}
	dNormalize4(body->q);
	dRfromQ(body->R, body->q);
	dBodyMoved(body);
}

void dStepAttachedBodies(dxBody* carrier) {
	for (dxBody* body = carrier->attached_list; body; body = body->attach_info->next) {
		const dxAttachInfo& info = *body->attach_info;
		dVector3 offset;
		dMultiply0_331(offset, carrier->R, info.rel_pos);
		for (i32 i = 0; i < 3; i++)
			body->pos[i] = offset[i] + carrier->pos[i];
		body->pos[3] = carrier->pos[3];
		dQMultiply0(body->q, carrier->q, info.rel_q);
		dRfromQ(body->R, body->q);
		dBodyMoved(body);
		dBodyEnable(body);
	}
}

} // namespace physics
