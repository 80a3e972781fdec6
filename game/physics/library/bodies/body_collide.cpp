// Decides which bodies can collide now, and how a contact affects their sleep.
#include <algorithm>

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/geom.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/library_random.h"
#include "game/physics/library/world.h"

namespace physics {

void dBodySetActorFlag(dxBody* body) {
	body->flags |= dBODY_ACTOR_CONTROLLER;
}

void dBodyClearActorFlag(dxBody* body) {
	body->flags &= ~dBODY_ACTOR_CONTROLLER;
}

void dBodySetActorBodyFlag(dxBody* body) {
	body->flags |= dBODY_ACTOR_BODY;
}

void dBodySetBulletFlag(dxBody* body) {
	body->flags |= dBODY_BULLET;
}

void dBodySetCollideSide(dxBody* body) {
	body->flags |= dBODY_SIDE_TAGGED | dBODY_SIDE_1;
}

void dBodySetLockNode(dxBody* body) {
	body->flags |= dBODY_LOCKS_NODES;
}

void dBodyClearLockNode(dxBody* body) {
	body->flags &= ~dBODY_LOCKS_NODES;
}

// Returns the bits from before, which a later call with on = 0 takes to restore them: bits 0x2
// turn 0x7 into 0x5, and 0x7 comes back. Without an active geom the flags still change, but the
// result is 0.
u32 dBodySetCollideMask(dxBody* body, int on, dReal massLimit, u32 bits) {
	if (!body->world)
		return 0;
	constexpr u32 CARRIED = dBODY_NO_GRAVITY | dBODY_SIDE_TAGGED;
	if (on)
		body->flags |= CARRIED;
	else
		body->flags &= ~CARRIED;
	dxGeom* geom = body->active_geom;
	if (!geom)
		return 0;
	u32 before = geom->collide_bits;
	if (!on || body->mass.mass > massLimit) {
		geom->collide_bits = on ? before & ~bits : bits;
		geom->UpdateCollideMask();
	}
	return before;
}

bool dBodyCanCollideNow(dxBody* body) {
	if (body->Has(dBODY_HELD | dBODY_NO_COLLIDE))
		return false;
	if (!body->Has(dBODY_NEAR_NO_COLLIDE))
		return true;
	// The stored time is at most 699 ms ahead, so a difference from 0 to 699 means waiting. Once
	// it has passed, the unsigned difference becomes huge, and a single call gets true before the
	// next random wait begins.
	constexpr u32 SHORTEST = 300, RANGE = 400;
	u32 now = body->world->last_time;
	if (body->collide_time - now < SHORTEST + RANGE) // a difference, because the milliseconds wrap around
		return false;
	body->collide_time = now + SHORTEST + dRand() % RANGE;
	return true;
}

// Unlike dBodyEnable, this does not move the geoms at once; an active geom that newly joins the
// ring is marked to move later.
static void wake_by_contact(dxBody* body) {
	dBodyStampTempDisabled(body);
	dBodyEnableInternal(body, 1);
}

// A bullet, and the body parts of an actor, are pushed without pushing back.
static void drop_pushing_side(dxBody*& b1, dxBody*& b2) {
	// Two bullets keep both sides. The dropped side becomes null in the caller, so the joint sees
	// no body there.
	bool bullet1 = b1->Has(dBODY_BULLET), bullet2 = b2->Has(dBODY_BULLET);
	if (bullet1 != bullet2)
		(bullet1 ? b2 : b1) = nullptr;
	else if (bullet1)
		return;
	else if (b1->Has(dBODY_ACTOR_BODY) && b2->Has(dBODY_ACTOR_CONTROLLER))
		b2 = nullptr;
	else if (b2->Has(dBODY_ACTOR_BODY) && b1->Has(dBODY_ACTOR_CONTROLLER))
		b1 = nullptr;
}

static void feel_contact(dxBody* body, const dxBody* neighbour) {
	if (!body)
		return;
	u32 now = body->world->step_count;
	// The larger value wins, so a geom stamped ~0u to stay active always keeps that stamp.
	if (body->active_geom)
		body->active_geom->ring_stamp = std::max(body->active_geom->ring_stamp, now);
	if (dBodyIsEnabled(body))
		return;
	// Waking sets the idle times to the present clock, so the neighbour's times must be merged in
	// afterwards or they would be lost.
	wake_by_contact(body);
	if (neighbour)
		dBodyCopySavedState(body, neighbour);
}

void dBodyPairContactWake(dxJoint* contact, dxBody* b1, dxBody* b2) {
	// A held body counts as immovable here: the joint gets null for it, and the contact does not
	// wake it.
	if (b1 && b1->Has(dBODY_HELD))
		b1 = nullptr;
	if (b2 && b2->Has(dBODY_HELD))
		b2 = nullptr;
	if (b1 && b2)
		drop_pushing_side(b1, b2);
	dJointAttach(contact, b1, b2);
	feel_contact(b1, b2);
	feel_contact(b2, b1);
}

// The result tells whether either geom carries the flag, not whether a body was woken. Either body
// may be null, but both geoms must exist.
int dBodyPairAutoActivate(dxBody* b1, dxBody* b2, dxGeom* g1, dxGeom* g2) {
	if (!((g1->flags | g2->flags) & GEOM_AUTO_ACTIVATE))
		return 0;
	for (dxBody* body : {b1, b2})
		if (body && !dBodyIsEnabled(body) && !dBodyIsFrozen(body))
			wake_by_contact(body);
	return 1;
}

} // namespace physics
