// The collision pass over a world. Only awake objects look for partners: among each other, and in the spaces that they
// reach. Two sleeping objects are never compared.
//
// The near callback may wake a body. Its active geom then joins the end of the ring, where the running pass still finds
// it; no other list changes before the pass is over.
#include "game/physics/library/aabb.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/world.h"

#include <bit>
#include <cmath>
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

// The slices of the world that a box touches, one bit each: along x in the low half, along z in the high one. Every 32nd slice
// has the same bit.
std::uint64_t FindSlices(const dReal* box) {
	constexpr dReal WIDTH = 4, MOST = 1e6f;
	std::uint64_t slices = 0;
	for (i32 axis : {0, 2}) {
		const dReal from = box[axis] / WIDTH, to = box[4 + axis] / WIDTH;
		const bool isSmall = from > -MOST && to < MOST && to - from < 30;
		const i32 first = isSmall ? static_cast<i32>(std::floor(from)) : 0;
		const u32 bits = isSmall ? (2u << (static_cast<i32>(std::floor(to)) - first)) - 1 : ~0u;
		slices |= static_cast<std::uint64_t>(std::rotl(bits, first & 31)) << (axis * 16);
	}
	return slices;
}

bool ShareSlices(std::uint64_t a, std::uint64_t b) {
	return static_cast<u32>(a & b) && (a & b) >> 32;
}

// The boxes of many geoms, packed so that four can be compared at a time.
class PackedBoxes {
public:
	// Takes up to "most" geoms: the first one, and then always next(geom).
	template <class Next>
	PackedBoxes(dxGeom* first, i32 most, Next next) : count(most) {
		const i32 fours = (count + 3) / 4;
		geoms = dTempAllocArray<dxGeom*>(static_cast<size_t>(count));
		for (Four*& side : sides)
			side = dTempAllocArray<Four>(static_cast<size_t>(fours));
		slices = dTempAllocArray<std::uint64_t>(static_cast<size_t>(fours));
		std::fill_n(slices, fours, std::uint64_t(0));
		dxGeom* geom = first;
		for (i32 i = 0; i < fours * 4; i++)
			for (i32 axis = 0; axis < 3; axis++) {
				sides[axis][i / 4][i % 4] = i < count ? geom->aabb[axis] : dInfinite;
				sides[3 + axis][i / 4][i % 4] = i < count ? geom->aabb[4 + axis] : -dInfinite;
				if (axis == 2 && i < count) {
					geoms[i] = geom;
					slices[i / 4] |= FindSlices(geom->aabb);
					geom = next(geom);
				}
			}
	}

	i32 Count() const { return count; }
	dxGeom* Get(i32 i) const { return geoms[i]; }

	// Calls meet(geom) for each one from that place on whose box overlaps the given one.
	template <class Meet>
	void MeetFrom(i32 place, const dReal* box, Meet meet) const {
		const std::uint64_t own = FindSlices(box);
		u32 wanted = 15u << place % 4 & 15;
		for (i32 i = place / 4; i < (count + 3) / 4; i++, wanted = 15) {
			if (!ShareSlices(slices[i], own))
				continue;
			// A box without end overlaps the empty places behind the last one, too.
			if (i == count / 4)
				wanted &= (1u << count % 4) - 1;
			const auto overlaps = (sides[0][i] <= box[4]) & (sides[3][i] >= box[0]) & (sides[1][i] <= box[5]) & (sides[4][i] >= box[1]) &
			                      (sides[2][i] <= box[6]) & (sides[5][i] >= box[2]);
			const auto bits = overlaps & Bits{1, 2, 4, 8};
			for (u32 found = u32(bits[0] | bits[1] | bits[2] | bits[3]) & wanted; found; found &= found - 1)
				meet(geoms[i * 4 + std::countr_zero(found)]);
		}
	}

private:
	using Four = dReal __attribute__((vector_size(16)));
	using Bits = i32 __attribute__((vector_size(16)));

	i32 count;
	dxGeom** geoms;
	Four* sides[6];        // least x, y, z, then greatest
	std::uint64_t* slices; // of each four together
};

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

void CollideCandidates(dxWorld* world, dxGeom* candidates, i32 count, void* data, dNearCallback* callback) {
	const PackedBoxes boxes(candidates, count, [](const dxGeom* geom) { return geom->next_candidate; });
	dxGeom* geom = world->active_ring;
	do {
		if (geom->flags & GEOM_ENABLED)
			boxes.MeetFrom(0, geom->aabb, [&](dxGeom* candidate) { dWorldCollidePair(candidate, geom, data, callback); });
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
	while (candidates)
		candidates = std::exchange(candidates->next_candidate, nullptr);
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
