// Which collider serves which pair of geom classes.
#include "game/physics/library/collision/collision.h"
#include "game/physics/library/collision/primitives.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/error.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/ode_adapter.h"
#include "game/physics/library/state/state_stream.h"

#include <array>
#include <cstring>

namespace physics {

namespace {

struct Collider {
	dColliderFn* function = nullptr;
	// The function takes the two geoms the other way round.
	bool reversed = false;
};

using ColliderTable = std::array<std::array<Collider, dGeomNumClasses>, dGeomNumClasses>;

dContactGeom* Skip(dContactGeom* contacts, i32 bytes) {
	return reinterpret_cast<dContactGeom*>(reinterpret_cast<char*>(contacts) + bytes);
}

// Each candidate pair goes back to dCollide, and all pairs share one budget, the low 16 bits of
// flags. With a budget of 8 and a first pair that writes 3 contacts, the output pointer moves on
// by 3 * skip, the next pair may write 5, and if nothing more is found the result is 8 - 5 = 3.
i32 dCollideSpaceGeom(dxGeom* geom1, dxGeom* geom2, i32 flags, dContactGeom* contacts, i32 skip) {
	struct Search {
		i32 flags;
		dContactGeom* contacts;
		i32 skip;
	} search = {flags, contacts, skip};
	dSpaceCollide2(geom1, geom2, &search, [](void* data, dxGeom* g1, dxGeom* g2) {
		auto& left = *static_cast<Search*>(data);
		if (!(left.flags & CONTACT_COUNT_MASK))
			return;
		i32 count = dCollide(g1, g2, left.flags, left.contacts, left.skip);
		left.contacts = Skip(left.contacts, count * left.skip);
		left.flags -= count;
	});
	return (flags & CONTACT_COUNT_MASK) - (search.flags & CONTACT_COUNT_MASK);
}

// The child takes the transform's place for the moment.
i32 dCollideTransform(dxGeom* geom1, dxGeom* geom2, i32 flags, dContactGeom* contacts, i32 skip) {
	auto* transform = static_cast<dxGeomTransform*>(geom1);
	if (!transform->obj)
		return 0;
	if (transform->flags & GEOM_AABB_BAD)
		transform->ComputeFinalPose();
	dxGeomTransform::ChildInPlace in_place(transform);
	// The child's class now picks the collider. When geom2 is a transform too, its own turn comes
	// in this nested call.
	i32 count = dCollide(transform->obj, geom2, flags, contacts, skip);
	// The transform came in as geom1, so its name belongs in g1; for a reversed pair dCollide
	// swaps the names afterwards.
	if (transform->infomode)
		for (i32 i = 0; i < count; i++)
			Skip(contacts, i * skip)->g1 = transform;
	return count;
}

dColliderFn dCollideUserGeomWithGeom;

// Enters the pair in both orders: SetPair(table, 0, 1, f) gives table[0][1] = {f, false} and
// table[1][0] = {f, true}. When a equals b, the second test finds the entry just made, so it isn't
// reversed.
void SetPair(ColliderTable& table, i32 a, i32 b, dColliderFn* function) {
	if (!table[a][b].function)
		table[a][b] = {function, false};
	if (!table[b][a].function)
		table[b][a] = {function, true};
}

void SetAll(ColliderTable& table, i32 class_number, dColliderFn* function) {
	for (i32 other = 0; other < dGeomNumClasses; other++)
		SetPair(table, class_number, other, function);
}

// The first entry of a pair stays: spaces go before all others, and transforms before user classes.
ColliderTable MakeTable() {
	// dCollidePrimitives gets the geoms in the order listed here, so a box against a sphere
	// arrives as sphere, box. Pairs not listed, such as two planes or two rays, have no contacts.
	constexpr i32 PRIMITIVES[][2] = {
		{dSphereClass, dSphereClass},   {dSphereClass, dBoxClass},       {dSphereClass, dPlaneClass},  {dBoxClass, dBoxClass},
		{dBoxClass, dPlaneClass},       {dCCylinderClass, dSphereClass}, {dCCylinderClass, dBoxClass}, {dCCylinderClass, dCCylinderClass},
		{dCCylinderClass, dPlaneClass}, {dRayClass, dSphereClass},       {dRayClass, dBoxClass},       {dRayClass, dCCylinderClass},
		{dRayClass, dPlaneClass},
	};
	ColliderTable table;
	SetAll(table, dSimpleSpaceClass, dCollideSpaceGeom);
	SetAll(table, dQuadTreeSpaceClass, dCollideSpaceGeom);
	for (const auto& pair : PRIMITIVES)
		SetPair(table, pair[0], pair[1], dCollidePrimitives);
	SetAll(table, dGeomTransformClass, dCollideTransform);
	return table;
}

ColliderTable colliders = MakeTable();

constexpr i32 MAX_USER_CLASSES = dLastUserClass - dFirstUserClass + 1;
dGeomClass user_classes[MAX_USER_CLASSES];
i32 user_class_count = 0;

dColliderFn* AskClass(dxGeom* geom, i32 other_class) {
	const dGeomClass* description = UserClassOf(geom);
	return description && description->collider ? description->collider(other_class) : nullptr;
}

// For the first collision between two classes, asks the game for the collider and stores it in the table.
i32 dCollideUserGeomWithGeom(dxGeom* geom1, dxGeom* geom2, i32 flags, dContactGeom* contacts, i32 skip) {
	Collider found = {AskClass(geom1, geom2->type), false};
	// If neither class knows a collider, the null is stored as well, so the game isn't asked again
	// and the pair has no contacts from then on.
	if (!found.function && UserClassOf(geom2))
		found = {AskClass(geom2, geom1->type), true};
	// For two geoms of the same class both lines write the same cell. The second has to win, since
	// it holds the order that fits the function.
	colliders[geom2->type][geom1->type] = {found.function, !found.reversed};
	colliders[geom1->type][geom2->type] = found;
	// The table no longer leads back here for this pair, so the recursion ends.
	return dCollide(geom1, geom2, flags, contacts, skip);
}

} // namespace

i32 dCollide(dxGeom* geom1, dxGeom* geom2, i32 flags, dContactGeom* contacts, i32 skip) {
	// Without the null test, two geoms that have no body would count as parts of the same one.
	if (geom1 == geom2 || (geom1->body && geom1->body == geom2->body) || !(flags & CONTACT_COUNT_MASK))
		return 0;
	Collider collider = colliders[geom1->type][geom2->type];
	if (!collider.function)
		return 0;
	if (!collider.reversed)
		return collider.function(geom1, geom2, flags, contacts, skip);
	// The collider saw geom2 as the first geom. Turning the result round restores the caller's
	// view: a normal {0, 0, 1} with g1 = geom2 becomes {0, 0, -1} with g1 = geom1. Position and
	// depth stay as they are.
	i32 count = collider.function(geom2, geom1, flags, contacts, skip);
	for (i32 i = 0; i < count; i++) {
		dContactGeom* contact = Skip(contacts, i * skip);
		for (int axis = 0; axis < 3; axis++)
			contact->normal[axis] = -contact->normal[axis];
		std::swap(contact->g1, contact->g2);
	}
	return count;
}

i32 dCreateGeomClass(const dGeomClass& description) {
	if (user_class_count == MAX_USER_CLASSES)
		dDebug(0, "too many user classes, you must increase the limit and recompile ODE");
	// Numbers follow the order of creation, from 10 to 13. A saved state stores them, so the game
	// has to make the same classes in the same order before it loads one.
	i32 class_number = dFirstUserClass + user_class_count;
	user_classes[user_class_count] = description;
	// Entries that exist stay, so spaces and transforms are still opened first.
	SetAll(colliders, class_number, dCollideUserGeomWithGeom);
	user_class_count++;
	return class_number;
}

const dGeomClass* UserClassOf(const dxGeom* geom) {
	bool user_class = geom->type >= dFirstUserClass && geom->type <= dLastUserClass;
	return user_class ? &user_classes[geom->type - dFirstUserClass] : nullptr;
}

dxUserGeom::dxUserGeom(i32 class_number) : dxGeom(true) {
	type = class_number;
	flags |= GEOM_GROUP;
	AllocateClassData();
}

// The type stays -1 until Serialize reads it, so the class data can't be allocated yet.
dxUserGeom::dxUserGeom(dForLoading) : dxGeom(true) {
	flags |= GEOM_GROUP;
}

dxUserGeom::~dxUserGeom() {
	const dGeomClass* description = UserClassOf(this);
	if (!description)
		return;
	// The class's own function runs first, while the class data still exists.
	if (description->dtor)
		description->dtor(this);
	if (class_data)
		dWorldFree(class_data, description->bytes);
}

void dxUserGeom::AllocateClassData() {
	const dGeomClass* description = UserClassOf(this);
	if (description && description->bytes >= 1) {
		class_data = dWorldAlloc(description->bytes);
		std::memset(class_data, 0, description->bytes);
	}
}

void dxUserGeom::Serialize(dxSerializeContext& context) {
	dxGeom::Serialize(context);
	context.Object(next_candidate, 2);
}

// The content of the class data isn't saved; a loaded geom starts with zeros, like a new one.
void dxUserGeom::LinkLoaded(dxSerializeContext& context) {
	dxGeom::LinkLoaded(context);
	AllocateClassData();
}

void dxUserGeom::computeAABB() {
	if (UserClassOf(this)->aabb)
		UserClassOf(this)->aabb(this, aabb);
}

bool dxUserGeom::AABBTest(dxGeom* other, const dReal* box) {
	auto* test = UserClassOf(this)->aabb_test;
	return !test || test(this, other, box);
}

void dxUserGeom::Dump(FILE* file, int indent) {
	const char* prefix = dDumpIndent(4 * indent);
	fprintf(file, "%s======================\n", prefix);
	fprintf(file, "%sUSER\n", prefix);
	dxGeom::Dump(file, indent);
}

dxGeom* dCreateGeom(i32 class_number) {
	return new dxUserGeom(class_number);
}

// The geom must be a user geom, as the cast checks nothing.
void* dGeomGetClassData(dxGeom* geom) {
	return static_cast<dxUserGeom*>(geom)->class_data;
}

} // namespace physics
