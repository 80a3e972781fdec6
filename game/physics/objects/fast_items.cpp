#include "game/physics/objects/fast_items.h"

#include <algorithm>
#include <cmath>

#include "engine/math/vector.h"
#include "engine/skip_bits.h"
#include "game/core/level_trace.h"
#include "game/core/units.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/collision.h"
#include "game/physics/world/physic_rotation.h"

using namespace physics;

namespace {

struct FastItem {
	dxBody* body;
	dxGeom* geom; // null for a limb
	QVec3 start;
};

} // namespace

static constexpr i32 MOST_ITEMS = 512;
static FastItem s_Items[MOST_ITEMS];
static i32 s_nItems = 0;

static QVec3 GetPlace(dxBody* body) {
	return ToGame(VectorToGame(dBodyGetPosition(body)));
}

static void Watch(dxBody* body, dxGeom* geom, f32 step, f32 fast) {
	const QVec3 push = VectorToGame(dBodyGetForce(body)) * (step / dBodyGetMassValue(body));
	if (s_nItems == MOST_ITEMS || VectorLengthSquared(VectorToGame(dBodyGetLinearVel(body)) + push) <= fast * fast) {
		return;
	}
	// The solver may divide a step, and asks for each part.
	if (std::none_of(s_Items, s_Items + s_nItems, [body](const FastItem& item) { return item.body == body; })) {
		s_Items[s_nItems++] = {body, geom, GetPlace(body)};
	}
}

void WatchFastItem(dxBody* body, dxGeom* geom, f32 step) {
	static constexpr f32 FAST = 7; // metres a second
	Watch(body, geom, step, FAST);
}

void WatchFastLimb(dxBody* body, f32 step) {
	static constexpr f32 FAST = 1; // metres a second
	Watch(body, nullptr, step, FAST);
}

// The distance from its centre to the plane with that normal on which it rests.
static f32 GetReach(dxGeom* geom, const QVec3& normal) {
	const dReal* box = dGeomGetAABBPtr(geom);
	const QVec3 half = ToGame(VectorToGame(box + 4) - VectorToGame(box)) * 0.5f;
	return std::fabs(normal.x) * half.x + std::fabs(normal.y) * half.y + std::fabs(normal.z) * half.z;
}

static void BringBack(const FastItem& item) {
	static constexpr f32 LONGEST_REACH = 200;
	static constexpr f32 KEPT_OUT = 0.6f;    // the rest is so deep in the wall that the next step finds the contact
	static constexpr f32 LIMB_KEPT_OUT = 20; // half the thickness of a hand
	const QVec3 way = GetPlace(item.body) - item.start;
	const f32 length = VectorLength(way);
	const QVec3 direction = Normalized(way);
	const TraceResult wall = TraceLevel(item.start, item.start + direction * (length + LONGEST_REACH), LETS_PHYSICS_PASS);
	const f32 approach = -Dot(direction, wall.normal);
	if (wall.startSolid || wall.fraction >= 1 || approach <= 0) {
		return;
	}
	const f32 keptOut = item.geom ? KEPT_OUT * GetReach(item.geom, wall.normal) : LIMB_KEPT_OUT;
	const f32 free = wall.fraction * (length + LONGEST_REACH) - keptOut / approach;
	if (free < length) {
		const QVec3 place = ToPhysic(item.start + direction * std::max(free, 0.0f));
		dBodySetPosition(item.body, place.x, place.y, place.z);
	}
}

void BringBackFastItems() {
	std::for_each(s_Items, s_Items + s_nItems, BringBack);
	s_nItems = 0;
}
