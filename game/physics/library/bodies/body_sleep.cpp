// Waking and sleeping, the idle watch and the active geom.
#include <algorithm>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/world.h"

namespace physics {

// body_tail holds the address of the last next field. When the last body leaves, the tail must
// step back to the link that names it, and this has to happen before Unlink.
static void unlink_from_world(dxBody* body) {
	if (body->world->body_tail == &body->next)
		body->world->body_tail = body->tome;
	body->Unlink();
}

static void link_first(dxBody* body) {
	dxWorld* world = body->world;
	// In an empty list the first body is also the last. This must be asked before LinkAt fills
	// firstbody.
	if (!world->firstbody)
		world->body_tail = &body->next;
	body->LinkAt(world->firstbody);
}

static void link_last(dxBody* body) {
	dxWorld* world = body->world;
	body->LinkAt(*world->body_tail);
	world->body_tail = &body->next;
}

// Waking moves a body to the front of the world's list, and sleeping moves it to the back. Both
// idle times restart, so the body must be idle for the full time again.
void dBodyEnableInternal(dxBody* body, int mark) {
	body->flags &= ~dBODY_DISABLED;
	body->idle_time0 = body->idle_time1 = body->world->clock;
	dxGeom* active = body->active_geom;
	// A null ring_next means that the geom is not in the ring, which guards against adding it
	// twice.
	if (active && !active->ring_next) {
		body->world->AddActiveGeom(active);
		if (mark)
			active->flags |= GEOM_MOVE_LATER;
	}
	unlink_from_world(body);
	link_first(body);
}

void dBodyDisableInternal(dxBody* body) {
	body->flags = (body->flags | dBODY_DISABLED) & ~(dBODY_IN_ISLAND | dBODY_TEMP_DISABLED);
	dSet4(body->lvel, 0, 0, 0);
	dSet4(body->avel, 0, 0, 0);
	if (body->active_geom && body->active_geom->ring_next)
		body->world->RemoveActiveGeom(body->active_geom);
	unlink_from_world(body);
	link_last(body);
}

void dBodyStampTempDisabled(dxBody* body) {
	for (dxGeom* geom = body->geom; geom; geom = geom->body_next)
		if (geom->temp_disabled)
			geom->temp_disabled->stamp = body->world->step_count;
}

// Gives 0 for a body that is held or has no world. A body already awake still gets fresh idle
// times and goes to the front.
int dBodyEnable(dxBody* body) {
	if (!body->world || body->Has(dBODY_HELD))
		return 0;
	// Must be asked before dBodyEnableInternal, which clears the flag.
	if (!dBodyIsEnabled(body)) {
		dBodyStampTempDisabled(body);
		dBodyMoved(body);
	}
	dBodyEnableInternal(body, 0);
	return 1;
}

void dBodyDisable(dxBody* body) {
	if (!body->world)
		return;
	if (dBodyIsEnabled(body))
		dBodyMoved(body);
	dBodyDisableInternal(body);
}

bool dBodyIsEnabled(const dxBody* body) {
	return !body->Has(dBODY_DISABLED);
}

void dBodyFreeze(dxBody* body) {
	body->flags |= dBODY_FROZEN;
}

void dBodyUnfreeze(dxBody* body) {
	body->flags &= ~dBODY_FROZEN;
}

bool dBodyIsFrozen(const dxBody* body) {
	return body->Has(dBODY_HELD);
}

bool dBodyIsSlow(const dxBody* body) {
	return body->Has(dBODY_SLOW);
}

bool dBodyIsTempDisabled(const dxBody* body) {
	return body->Has(dBODY_TEMP_DISABLED);
}

void dBodyClearTempDisabled(dxBody* body) {
	body->flags &= ~dBODY_TEMP_DISABLED;
}

// A null name picks the first template of the world. An unknown name gives 0 and keeps the
// template the body had.
int dBodySetAutoDisable(dxBody* body, const char* name) {
	dAutoDisable* found = name ? dWorldFindAutoDisable(body->world, name) : body->world->autodisable_templates;
	if (!found)
		return 0;
	body->autodisable = found;
	return 1;
}

// Restarts the idle watch. The false positions lie 2 away on each axis, about 3.46 in all.
void dBodyResetAutoDisable(dxBody* body) {
	body->idle_time0 = body->idle_time1 = body->world->clock;
	body->flags &= ~(dBODY_IDLE | dBODY_SLOW);
	// Far enough away to count as movement in the next test.
	for (dReal* idle : {body->idle_pos0, body->idle_pos1})
		dSet4(idle, body->pos[0] + 2, body->pos[1] + 2, body->pos[2] + 2, body->pos[3]);
}

void dBodyCopySavedState(dxBody* woken, const dxBody* neighbour) {
	// So the woken body falls asleep together with the neighbour that woke it.
	dReal offset = woken->world->wake_time_offset;
	// Takes the earlier start and moves it back further: with 10 and 4 and an offset of 0.5, the
	// body counts as idle since 3.5.
	woken->idle_time0 = std::min(woken->idle_time0, neighbour->idle_time0) - offset;
	woken->idle_time1 = std::min(woken->idle_time1, neighbour->idle_time1) - offset;
	dCopy4(woken->idle_pos0, woken->pos);
	dCopy4(woken->idle_pos1, woken->pos);
	dCopy4(woken->idle_q0, woken->q);
	dCopy4(woken->idle_q1, woken->q);
}

void dBodySetActiveGeom(dxBody* body, dxGeom* geom, int always) {
	dxGeom* before = body->active_geom;
	// The old geom must leave the ring before the body forgets it. The new one joins only if the
	// body is awake.
	if (before && before != geom && before->ring_next)
		body->world->RemoveActiveGeom(before);
	body->active_geom = geom;
	if (!geom)
		return;
	geom->ring_world = body->world;
	if (dBodyIsEnabled(body) && !geom->ring_next)
		body->world->AddActiveGeom(geom);
	// ~0u is the largest stamp, so no step count exceeds it and later contacts cannot lower it.
	geom->ring_stamp = always ? ~0u : 0;
}

dxGeom* dBodyGetActiveGeom(dxBody* body) {
	return body->active_geom;
}

void dBodyProlongActiveGeomWake(dxBody* body) {
	if (!body || !body->active_geom)
		return;
	u32 now = body->world->step_count;
	// Renews only a stamp that has run out: at step 100 a stamp of 99 becomes 102, while one of
	// 100 stays.
	if (now > body->active_geom->ring_stamp)
		body->active_geom->ring_stamp = now + 2;
}

bool dBodyConstructionIsIdle(dxBody* body) {
	return !body->construction_node || !body->construction_node->HasWork();
}

// The radius is measured from the body's position to the farthest reach of its geoms, and is 0
// without geoms. It is reused until dBODY_RADIUS_VALID is cleared, so whatever changes the geoms
// has to clear that flag.
void dBodyComputeRadius(dxBody* body) {
	body->radius = 0;
	for (dxGeom* geom = body->geom; geom; geom = geom->body_next)
		body->radius = std::max(body->radius, geom->get_max_radius(body->pos));
	body->flags |= dBODY_RADIUS_VALID;
}

dReal dBodyGetRadius(dxBody* body) {
	if (!body->Has(dBODY_RADIUS_VALID))
		dBodyComputeRadius(body);
	return body->radius;
}

} // namespace physics
