// The collision pass over a world. Only awake objects look for partners: among each other, and in the spaces that they
// reach. Two sleeping objects are never compared.
//
// The near callback may wake a body. Its active geom then joins the end of the ring, where the running pass still finds
// it; no other list changes before the pass is over.
#include "game/physics/library/aabb.h"
#include "game/physics/library/collision/packed_boxes.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/world.h"

#include <utility>

namespace physics {

namespace {

// Brings the boxes of the awake geoms up to date and widens the given one by them.
void UpdateRing(dxWorld* world, dReal* ring_box) {
	dxGeom* geom = world->active_ring;
	do {
		if (geom->flags & GEOM_MOVE_LATER && !(geom->flags & GEOM_DIRTY)) {
			geom->flags &= ~GEOM_MOVE_LATER;
			dGeomMoved(geom);
		}
		geom->ComputeAABBForced();
		geom->flags &= ~GEOM_AABB_BAD;
		AabbWiden(ring_box, geom->aabb);
		geom = geom->ring_next;
	} while (geom != world->active_ring);
}

void CollideRing(dxWorld* world, void* data, dNearCallback* callback) {
	dxGeom* head = world->active_ring;
	dxGeom* last = head->ring_prev;
	const auto meet = [=](dxGeom* a, dxGeom* b) {
		if (b->flags & GEOM_ENABLED && a->BitsMatch(b))
			callback(data, a, b);
	};
	const auto meet_woken = [=](dxGeom* a, dxGeom* first) {
		for (dxGeom* b = first; b != head; b = b->ring_next)
			if (AabbOverlap(a->aabb, b->aabb))
				meet(a, b);
	};
	// The geoms that were awake when the pass began. Each is compared with all that follow it.
	const PackedBoxes boxes(head, world->active_ring_count, [](const dxGeom* geom) { return geom->ring_next; });
	for (i32 i = 0; i < boxes.Count(); i++) {
		dxGeom* a = boxes.Get(i);
		if (a->flags & GEOM_ENABLED) {
			boxes.MeetFrom(i + 1, a->aabb, [&](dxGeom* b) { meet(a, b); });
			meet_woken(a, last->ring_next);
		}
	}
	for (dxGeom* a = last->ring_next; a != head; a = a->ring_next)
		if (a->flags & GEOM_ENABLED)
			meet_woken(a, a->ring_next);
}

// The children of the space that the ring box reaches, last child first. Members of the ring have met it already.
dxGeom* FindCandidates(dxSpace* space, const dReal* ring_box, i32& count) {
	dxGeom* candidates = nullptr;
	count = 0;
	for (dxGeom* geom = space->first; geom; geom = geom->next)
		if (geom->flags & GEOM_IN_SPACE && AabbOverlap(geom->aabb, ring_box)) {
			geom->next_candidate = candidates;
			candidates = geom;
			count++;
		}
	return candidates;
}

// In a room where a long fight has left hundreds of things, each awake geom would read the boxes of all of them one by one.
void PackChildren(dxGeom* candidate) {
	static constexpr i32 FEW = 16;
	if (candidate->type != dSimpleSpaceClass)
		return;
	auto* space = static_cast<dxSimpleSpace*>(candidate);
	if (space->packed || space->count <= FEW)
		return;
	space->cleanGeoms();
	space->packed =
		new (dTempAllocArray<PackedBoxes>(1)) PackedBoxes(space->first, space->count, [](const dxGeom* geom) { return geom->next; });
}

void CollideCandidates(dxWorld* world, dxGeom* candidates, i32 count, void* data, dNearCallback* callback) {
	const PackedBoxes boxes(candidates, count, [](const dxGeom* geom) { return geom->next_candidate; });
	dxGeom* geom = world->active_ring;
	do {
		if (geom->flags & GEOM_ENABLED)
			boxes.MeetFrom(0, geom->aabb, [&](dxGeom* candidate) {
				PackChildren(candidate);
				dWorldCollidePair(candidate, geom, data, callback);
			});
		geom = geom->ring_next;
	} while (geom != world->active_ring);
}

void CollideUserGeomWithSpace(dxGeom* geom, dxSpace* space, void* data, dNearCallback* callback) {
	if (!geom->AABBTest(space, space->aabb))
		return;
	const dGeomClass* user_class = UserClassOf(geom);
	auto pass_done = user_class ? user_class->pass_done : nullptr;
	bool done_first = space->flags & SPACE_USER_CLASS_FIRST;
	if (pass_done && done_first)
		pass_done();
	space->collide2(data, geom, callback);
	if (pass_done && !done_first)
		pass_done();
}

} // namespace

void dWorldCollide(dxWorld* world, dxSpace* space, void* data, dNearCallback* callback) {
	dGameCollideBegin();
	if (!world->active_ring)
		return;
	dBounds ring_box;
	AabbSetEmpty(ring_box);
	UpdateRing(world, ring_box);
	space->cleanGeoms();
	CollideRing(world, data, callback);
	i32 count;
	dxGeom* candidates = FindCandidates(space, ring_box, count);
	CollideCandidates(world, candidates, count, data, callback);
	// The links would outlive a candidate that is destroyed before the next pass.
	while (candidates) {
		if (candidates->type == dSimpleSpaceClass)
			static_cast<dxSimpleSpace*>(candidates)->packed = nullptr;
		candidates = std::exchange(candidates->next_candidate, nullptr);
	}
	std::copy_n(ring_box, 8, world->bounds);
	dGameCollideEnd();
}

void dWorldCollidePair(dxGeom* geom1, dxGeom* geom2, void* data, dNearCallback* callback) {
	bool space1 = dGeomIsSpace(geom1);
	bool space2 = dGeomIsSpace(geom2);
	if (space1 && space2) {
		auto* with = static_cast<dxSpace*>(geom1);
		for (dxGeom* child = static_cast<dxSpace*>(geom2)->first; child; child = child->next)
			if (child->HasAll(GEOM_TESTED_IN_SPACE))
				with->collide2(data, child, callback);
	} else if (space1) {
		static_cast<dxSpace*>(geom1)->collide2(data, geom2, callback);
	} else if (space2) {
		CollideUserGeomWithSpace(geom1, static_cast<dxSpace*>(geom2), data, callback);
	} else if (!(geom2->flags & GEOM_STATIC) && geom1->BitsMatch(geom2) && AabbOverlap(geom1->aabb, geom2->aabb)) {
		callback(data, geom1, geom2);
	}
}

} // namespace physics
