#include "game/physics/world/landscape.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/skip_bits.h"
#include "engine/world.h"
#include "game/core/units.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/objects/base/physic_flags.h"

using namespace physics;

static i32 s_nClass = -1;
// The host's query round the geom that is being tested; 0 outside of one.
static i32 s_nQuery = 0;

static constexpr i32 MAX_QUERY_FACES = 256;

// The skip bits of the faces that a geom of that category passes through; 0 when it touches nothing of the level.
static i32 GetSkipMask(dxGeom* geom) {
	switch (dGeomGetCategoryBits(geom)) {
	case ECLB_GEOM_PLAYER: return LETS_WALKERS_PASS;
	case ECLB_GEOM_ACTOR:
	case ECLB_GEOM_HARDACTOR: return LETS_WALKERS_PASS | LETS_ACTORS_PASS;
	case ECLB_GEOM_PHYSIC:
	case ECLB_GEOM_RAGDOLL:
	case ECLB_GEOM_ITEMS: return LETS_PHYSICS_PASS;
	default: return 0;
	}
}

static QVec3 GetGamePosition(dxGeom* geom) {
	const dReal* position = dGeomGetPosition(geom);
	return ToGame({position[0], position[1], position[2]});
}

// Its rows are the geom's own axes, which are the columns of the library's rotation.
static QMatrix4 GetGameTransform(dxGeom* geom) {
	const dReal* R = dGeomGetRotation(geom);
	QMatrix4 at;
	for (i32 row = 0; row < 3; row++) {
		for (i32 column = 0; column < 3; column++) {
			at.m[row][column] = R[column * 4 + row];
		}
		at.m[row][3] = 0;
	}
	const QVec3 position = GetGamePosition(geom);
	at.m[3][0] = position.x;
	at.m[3][1] = position.y;
	at.m[3][2] = position.z;
	at.m[3][3] = 1;
	return at;
}

// Asks the host with query(contacts, max, mask), and converts its contacts for the library.
template <class Query>
static i32 CollideLandscape(dxGeom* landscape, dxGeom* other, i32 flags, dContactGeom* contacts, i32 skip, f32 normalSign, Query query) {
	const i32 mask = GetSkipMask(other);
	if (mask == 0) {
		return 0;
	}
	static WorldContact found[MAX_PAIR_CONTACTS]; // clearing it for each query would take a good part of the time
	const i32 max = std::min(flags & CONTACT_COUNT_MASK, MAX_PAIR_CONTACTS);
	const i32 count = std::clamp(query(found, max, mask), 0, max);
	for (i32 i = 0; i < count; i++) {
		u8* record = reinterpret_cast<u8*>(contacts) + i * skip;
		const QVec3 position = ToPhysic(found[i].position);
		const QVec3 normal = found[i].normal * normalSign;
		dContactGeom& contact = *reinterpret_cast<dContactGeom*>(record);
		dSet4(contact.pos, position.x, position.y, position.z);
		dSet4(contact.normal, normal.x, normal.y, normal.z);
		contact.depth = ToPhysic(found[i].depth);
		contact.g1 = landscape;
		contact.g2 = other;
		// The library's own tests have no room for them.
		if (skip >= i32(sizeof(PhysicContact))) {
			reinterpret_cast<PhysicContact*>(record)->face = found[i].face;
			reinterpret_cast<PhysicContact*>(record)->surface = found[i].surface;
		}
	}
	return count;
}

// The host's normals point into the level for a sphere and out of it for the others.
static i32 CollideSphere(dxGeom* landscape, dxGeom* sphere, i32 flags, dContactGeom* contacts, i32 skip) {
	return CollideLandscape(landscape, sphere, flags, contacts, skip, 1, [&](WorldContact* out, i32 max, i32 mask) {
		const QVec3 centre = GetGamePosition(sphere);
		const f32 radius = ToGame(static_cast<dxSphere*>(sphere)->radius);
		return gm->pWorld->CollideSphere(&centre, radius, out, max, mask, s_nQuery);
	});
}

static i32 CollideBox(dxGeom* landscape, dxGeom* box, i32 flags, dContactGeom* contacts, i32 skip) {
	return CollideLandscape(landscape, box, flags, contacts, skip, -1, [&](WorldContact* out, i32 max, i32 mask) {
		dVector3 side;
		dGeomBoxGetLengths(box, side);
		const QVec3 half = ToGame(QVec3{side[0], side[1], side[2]} * 0.5f);
		const QMatrix4 at = GetGameTransform(box);
		return gm->pWorld->CollideBox(&half, &at, out, max, mask, s_nQuery, 0);
	});
}

static i32 CollideCapsule(dxGeom* landscape, dxGeom* capsule, i32 flags, dContactGeom* contacts, i32 skip) {
	return CollideLandscape(landscape, capsule, flags, contacts, skip, -1, [&](WorldContact* out, i32 max, i32 mask) {
		dReal radius, length;
		dGeomCCylinderGetParams(capsule, &radius, &length);
		const QMatrix4 at = GetGameTransform(capsule);
		return gm->pWorld->CollideCapsule(&at, ToGame(radius), ToGame(length), out, max, mask, s_nQuery);
	});
}

static dColliderFn* FindCollider(i32 otherClass) {
	switch (otherClass) {
	case dSphereClass: return CollideSphere;
	case dBoxClass: return CollideBox;
	case dCCylinderClass: return CollideCapsule;
	default: return nullptr;
	}
}

static void GetLandscapeBox(dxGeom*, dReal* aabb) {
	BBox bounds;
	gm->pWorld->GetWorldBounds(&bounds);
	const QVec3 min = ToPhysic(bounds.min), max = ToPhysic(bounds.max);
	dSet4(aabb, min.x, min.y, min.z, -dInfinite);
	dSet4(aabb + 4, max.x, max.y, max.z, dInfinite);
}

// Opens the host's query round the other geom, unless nothing of the level is near.
static i32 IsLevelNear(dxGeom*, dxGeom*, const dReal* aabb) {
	const QVec3 min = ToGame({aabb[0], aabb[1], aabb[2]});
	const QVec3 max = ToGame({aabb[4], aabb[5], aabb[6]});
	const QVec3 half = (max - min) * 0.5f;
	const QVec3 centre = (min + max) * 0.5f;
	const QMatrix4 at = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {centre.x, centre.y, centre.z, 1}}};
	const i32 query = gm->pWorld->CollideBox(&half, &at, nullptr, MAX_QUERY_FACES, 0, 0, 1);
	if (query < 0) {
		return 0;
	}
	s_nQuery = query;
	return 1;
}

static void EndQuery() {
	s_nQuery = 0;
	gm->pWorld->EndCollide();
}

void PhysicRegisterLandscapeClass() {
	if (s_nClass != -1) {
		return;
	}
	dGeomClass description;
	description.collider = FindCollider;
	description.aabb = GetLandscapeBox;
	description.aabb_test = IsLevelNear;
	description.pass_done = EndQuery;
	s_nClass = dCreateGeomClass(description);
}

i32 PhysicGetLandscapeClass() {
	return s_nClass;
}

dxGeom* PhysicCreateLandscape(dxSpace* space) {
	dxGeom* landscape = dCreateGeom(s_nClass);
	if (space) {
		dSpaceAdd(space, landscape);
	}
	dGeomSetCategoryBits(landscape, ECLB_GEOM_STATIC);
	return landscape;
}
