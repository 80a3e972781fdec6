/*
 * Keeps the state that the geom classes share consistent: flags, pose, and the links to a body, a
 * space and the world's ring of active geoms. pos and R point either at the body's arrays or at
 * the geom's own, and joining or leaving a body switches them. Setting a pose goes to the body if
 * there is one; otherwise it changes the geom's own pose and calls dGeomMoved, which marks the
 * geom and the spaces above it. On loading, Serialize reads fields and pointers, and LinkLoaded
 * then checks that they fit together.
 */
#include "game/physics/library/collision/geom.h"

#include "game/physics/library/aabb.h"
#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/error.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/rotation.h"
#include "game/physics/library/state/state_stream.h"
#include "game/physics/library/world.h"

#include <iterator>

namespace physics {

namespace {

u32 default_category = 0xFFFFFFFF;
u32 default_collide = 0xFFFFFFFF;

// Determined by the geom's class, so a saved state can't change these.
constexpr u32 CLASS_FLAGS = GEOM_PLACEABLE | GEOM_SPACE | GEOM_GROUP | GEOM_OWNED;

// Saved spaces that are nested deeper are damaged.
constexpr int MAX_SPACE_DEPTH = 100;

// The step counter of the world that is being loaded.
u32 LoadedStep(dxSerializeContext& context) {
	// The result is at least 1, because LinkLoaded takes a stamp of 0 as the sign of a record that
	// no geom has claimed yet.
	for (dxSerializable* object = context.registry->first; object; object = object->registry_next)
		if (object->GetType() == dTypeWorld)
			return std::max(static_cast<dxWorld*>(object)->step_count, 1u);
	return 1;
}

void PointAtOwnPose(dxGeom* geom) {
	bool placeable = geom->flags & GEOM_PLACEABLE;
	geom->pos = placeable ? geom->own_pos : nullptr;
	geom->R = placeable ? geom->own_R : nullptr;
}

void PointAtBodyPose(dxGeom* geom, dxBody* body) {
	geom->pos = body->pos;
	geom->R = body->R;
}

// The geom must have left its former body, since body_next is overwritten here; MoveToBody sees to
// that.
void JoinBody(dxGeom* geom, dxBody* body) {
	geom->body = body;
	geom->body_next = body->geom;
	body->geom = geom;
	body->flags &= ~dBODY_RADIUS_VALID;
}

void LeaveBody(dxGeom* geom) {
	dxBody* body = geom->body;
	if (!body)
		return;
	if (body->active_geom == geom) {
		body->active_geom = nullptr;
		// Without a world nobody else would ever take it out of the ring.
		if (geom->ring_world && geom->ring_next)
			geom->ring_world->RemoveActiveGeom(geom);
	}
	body->flags &= ~dBODY_RADIUS_VALID;
	for (dxGeom** link = &body->geom; *link; link = &(*link)->body_next)
		if (*link == geom) {
			*link = geom->body_next;
			// The loop has to stop here: if the last geom was taken out, *link is now null and the
			// next step would read through it.
			break;
		}
	geom->body = nullptr;
	geom->body_next = nullptr;
}

void MoveToBody(dxGeom* geom, dxBody* body) {
	if (geom->body == body)
		return;
	LeaveBody(geom);
	JoinBody(geom, body);
}

// A geom whose body was destroyed has no rotation. It needs one before it is placed again.
void RestoreRotation(dxGeom* geom) {
	// dGeomReleaseBody fills the matrix with zeros, while each row of a rotation has length 1, so
	// testing the first row is enough.
	if (!dDot3(geom->own_R, geom->own_R))
		dSetIdentity(geom->own_R);
}

// Whether the geom, or a space around it, is the construction part that it names. The shape in a transform names the
// transform's part, which the transform tests.
bool NamesItsPart(const dxGeom* geom) {
	const dxConstructionNode* part = geom->construction_node;
	if (!part || (!geom->body && !geom->parent_space && !(geom->flags & GEOM_SPACE)))
		return true;
	// The climb ends only if the spaces form no circle, which LinkLoaded checks before it calls
	// this.
	while (geom && part->geom != geom)
		geom = geom->parent_space;
	return geom != nullptr;
}

} // namespace

dxGeom::dxGeom(bool placeable) : dxSerializable(true) {
	flags = GEOM_DIRTY | GEOM_AABB_BAD | GEOM_ENABLED | GEOM_IN_SPACE;
	if (placeable)
		flags |= GEOM_PLACEABLE;
	category_bits = default_category;
	collide_bits = default_collide;
	AabbSetEmpty(aabb);
	dSetIdentity(own_R);
	PointAtOwnPose(this);
}

dxGeom::~dxGeom() {
	if (parent_space)
		parent_space->remove(this);
	LeaveBody(this);
	if (ring_world && ring_next)
		ring_world->RemoveActiveGeom(this);
	delete temp_disabled;
	// The loop relies on SetLink to take the record off this list. Records left on it would point
	// at a deleted geom.
	while (linked_by)
		linked_by->SetLink(nullptr);
}

void dxGeom::Serialize(dxSerializeContext& context) {
	i32 stored_type = type;
	context.Int(stored_type, 1);
	if (context.Loading() && context.InStage(1) && context.Ok()) {
		// A user geom is created for loading with type -1 and takes its class number from the
		// state; any other geom must already have the stored type.
		bool user_class = type == -1 && stored_type >= dFirstUserClass && stored_type <= dLastUserClass;
		if (user_class)
			type = stored_type;
		else if (type != stored_type)
			context.Error("%s has a wrong geom type %d", GetName(), stored_type);
	}
	u32 class_flags = flags & CLASS_FLAGS;
	i32 stored_flags = static_cast<i32>(flags);
	context.Int(stored_flags, 1);
	// The class bits come from the object and the rest from the state. CLASS_FLAGS is 0x6404, so a
	// geom that has only 0x4 of them and reads 0x2809 ends with 0x0809 | 0x4 = 0x080D.
	flags = (static_cast<u32>(stored_flags) & ~CLASS_FLAGS) | class_flags;
	context.Bounds(aabb, 1);
	context.UInt(ring_stamp, 1);
	context.ULong(category_bits, 1);
	context.ULong(collide_bits, 1);

	context.Object(body, 2);
	context.Object(body_next, 2);
	// The body has to be read before this test, because it decides what follows in the state. No
	// pose is stored for a geom that has a body or can't be placed.
	if (!(flags & GEOM_PLACEABLE) || body) {
		context.Mark("GBP", 2);
		if (context.Loading() && body)
			PointAtBodyPose(this, body);
	} else {
		// pos and R need no change here, as the constructor pointed them at the geom's own pose.
		context.Mark("GPP", 2);
		context.Vector(own_pos, 2);
		context.Matrix(own_R, 2);
	}
	context.Object(next, 2);
	context.Object(parent_space, 2);
	context.Object(construction_node, 2);
	context.Object(temp_disabled, 2);
	context.Object(ring_next, 2);
	context.Object(ring_prev, 2);
	context.Object(ring_world, 2);

	context.UserData(data, 3);
}

void dxGeom::LinkLoaded(dxSerializeContext& context) {
	int depth = 0;
	// This check comes first and returns on failure, since NamesItsPart climbs the same chain and
	// would never leave a circle. A depth of 100 passes, 101 is an error.
	for (dxSpace* space = parent_space; space; space = space->parent_space)
		if (++depth > MAX_SPACE_DEPTH) {
			context.Error("The spaces around %s stand in a circle", GetName());
			return;
		}
	if (!NamesItsPart(this))
		context.Error("%s names a construction part that isn't its own", GetName());
	const dxGeom* listed = body ? body->geom : nullptr;
	while (listed && listed != this)
		listed = listed->body_next;
	if (body && !listed) {
		context.Error("%s names a body that doesn't list it", GetName());
		body = nullptr;
	}
	if (!temp_disabled) {
		flags &= ~GEOM_TEMP_DISABLED;
		return;
	}
	// A record without a stamp hasn't met its geom yet; two geoms would both delete it.
	if (temp_disabled->stamp) {
		context.Error("%s shares its pause with another geom", GetName());
		temp_disabled = nullptr;
		return;
	}
	// The length of the pause isn't saved. The pause starts again, so that overlapping limbs don't burst apart.
	temp_disabled->stamp = LoadedStep(context);
}

void dxGeom::Dump(FILE* file, int indent) {
	// The index is the number of the flag's bit: entry 9, tempdisable, belongs to 0x200. New words
	// must keep to that.
	static constexpr const char* FLAG_WORDS[] = {" dirty",    " aabb_bad", " placeable",    " enabled",    " selfcollidespace",
	                                             " markered", " static",   " autoactivate", " forcefield", " tempdisable"};
	const char* prefix = dDumpIndent(4 * indent);
	fprintf(file, "%s flags:", prefix);
	for (u32 bit = 0; bit < std::size(FLAG_WORDS); bit++)
		if (flags & (1u << bit))
			fputs(FLAG_WORDS[bit], file);
	fputs("\n", file);
	fprintf(file, "%s type = %d\n", prefix, type);
	fprintf(file, "%s body = %p\n", prefix, static_cast<void*>(body));
	fprintf(file, "%s userdata = %p\n", prefix, data);
}

void dxGeom::DebugDraw(int) {
	bool tested = HasAll(GEOM_TESTED_IN_SPACE);
	if (flags & GEOM_AUTO_ACTIVATE)
		dGameDrawAABB(aabb, tested ? 0xFF00FF00 : 0xFF006000);
	else
		dGameDrawAABB(aabb, tested ? 0xFFFF0000 : 0xFF600000);
}

void dxGeom::ConstructionRequest(const dConstructionRequest& request) {
	if (request.kind == dConstructionRequest::REBASE)
		construction_node = nullptr;
}

dReal dxGeom::get_max_radius(const dReal*) {
	dDebug(0, "get_max_radius not implemented");
}

void dGeomDestroy(dxGeom* geom) {
	if ((geom->flags & GEOM_OWNED) || dAreObjectsHeld())
		return;
	// The node points back at the geom and has to let go of it before the delete.
	if (geom->construction_node && geom->construction_node->geom == geom)
		geom->construction_node->ReleaseGeom();
	delete geom;
}

void dGeomSetBody(dxGeom* geom, dxBody* body) {
	if (body) {
		PointAtBodyPose(geom, body);
		dGeomMoved(geom);
		MoveToBody(geom, body);
	} else if (geom->body) {
		// The pose is copied while geom->body is still set. The geom stays where it was, so the
		// spaces needn't hear of a move.
		dCopy4(geom->own_pos, geom->body->pos);
		dCopy12(geom->own_R, geom->body->R);
		PointAtOwnPose(geom);
		LeaveBody(geom);
	}
}

dxBody* dGeomGetBody(dxGeom* geom) {
	return geom ? geom->body : nullptr;
}

dxGeom* dGeomGetBodyNext(dxGeom* geom) {
	return geom->body_next;
}

void dGeomAttachToBody(dxGeom* geom, dxBody* body) {
	PointAtBodyPose(geom, body);
	MoveToBody(geom, body);
}

void dGeomReleaseBody(dxGeom* geom) {
	if (!geom->body)
		return;
	// These zeros are what RestoreRotation looks for when the geom is given a position again.
	std::fill_n(geom->own_pos, 4, 0.0f);
	std::fill_n(geom->own_R, 12, 0.0f);
	PointAtOwnPose(geom);
	LeaveBody(geom);
	geom->flags |= GEOM_BODY_DESTROYED;
}

void dGeomSetPosition(dxGeom* geom, dReal x, dReal y, dReal z) {
	if (geom->body) {
		dBodySetPositionFromGeom(geom->body, x, y, z);
		return;
	}
	RestoreRotation(geom);
	dSet4(geom->own_pos, x, y, z);
	dGeomMoved(geom);
}

void dGeomSetRotation(dxGeom* geom, const dReal* R) {
	if (geom->body) {
		dBodySetRotation(geom->body, R);
		return;
	}
	dCopy12(geom->own_R, R);
	dGeomMoved(geom);
}

void dGeomSetQuaternion(dxGeom* geom, const dReal* q) {
	if (geom->body) {
		dBodySetQuaternion(geom->body, q);
		return;
	}
	dRfromQ(geom->own_R, q);
	dGeomMoved(geom);
}

const dReal* dGeomGetPosition(dxGeom* geom) {
	return geom->pos;
}

const dReal* dGeomGetRotation(dxGeom* geom) {
	return geom->R;
}

void dGeomMoved(dxGeom* geom) {
	// Above a geom in the active ring, the spaces get GEOM_DIRTY alone. Take a ball in space A,
	// which lies in space B, both with GEOM_IN_SPACE set: if the ball is in the ring, it gets 0x3
	// and the spaces 0x1; if it isn't, all three get 0x3.
	u32 changes = GEOM_DIRTY | GEOM_AABB_BAD;
	const auto mark = [&changes](dxGeom* moved) {
		moved->flags |= changes;
		// The box of a space leaves out what is awake, and computing it again would take long.
		if (!(moved->flags & GEOM_IN_SPACE))
			changes = GEOM_DIRTY;
	};
	dxSpace* parent = geom->parent_space;
	// Stops at the first geom that was dirty already, or at the top. The rest still need their
	// marks, because RefreshAABB clears GEOM_AABB_BAD but not GEOM_DIRTY, so a dirty space may
	// have a box that counts as current.
	while (parent && !(geom->flags & GEOM_DIRTY)) {
		mark(geom);
		parent->dirty(geom);
		geom = parent;
		parent = parent->parent_space;
	}
	// The spaces from here on know already that something below them moved.
	for (; geom; geom = geom->parent_space)
		mark(geom);
}

void dGeomSetData(dxGeom* geom, void* data) {
	geom->data = data;
}

void* dGeomGetData(dxGeom* geom) {
	return geom->data;
}

dxSpace* dGeomGetSpace(dxGeom* geom) {
	return geom->parent_space;
}

void dGeomEnable(dxGeom* geom) {
	geom->flags |= GEOM_ENABLED;
}

void dGeomDisable(dxGeom* geom) {
	geom->flags &= ~GEOM_ENABLED;
}

bool dGeomIsEnabled(dxGeom* geom) {
	return geom->flags & GEOM_ENABLED;
}

void dGeomSetStatic(dxGeom* geom) {
	geom->flags |= GEOM_STATIC;
}

void dGeomSetAutoActivate(dxGeom* geom) {
	geom->flags |= GEOM_AUTO_ACTIVATE;
}

bool dGeomIsAutoActivate(dxGeom* geom) {
	return geom->flags & GEOM_AUTO_ACTIVATE;
}

void dGeomSetMarkered(dxGeom* geom) {
	geom->flags |= GEOM_MARKERED;
}

bool dGeomIsMarkered(dxGeom* geom) {
	return geom->flags & GEOM_MARKERED;
}

void dGeomSetForceField(dxGeom* geom) {
	geom->flags |= GEOM_FORCE_FIELD;
}

i32 dGeomForceFieldSide(dxGeom* geom1, dxGeom* geom2) {
	bool first = geom1->flags & GEOM_FORCE_FIELD;
	bool second = geom2->flags & GEOM_FORCE_FIELD;
	return first && second ? -1 : first ? 1 : second ? 2 : 0;
}

bool dGeomIsSpace(dxGeom* geom) {
	return geom->flags & GEOM_SPACE;
}

bool dGeomEitherIsSpace(dxGeom* geom1, dxGeom* geom2) {
	return (geom1->flags | geom2->flags) & GEOM_SPACE;
}

void dGeomEnableContactCallback(dxGeom* geom, dReal threshold) {
	geom->flags |= GEOM_TRACK_CONTACTS;
	geom->EnableContactTracking(threshold);
}

void dGeomDisableContactCallback(dxGeom* geom) {
	geom->flags &= ~GEOM_TRACK_CONTACTS;
}

i32 dGeomGetGroundId(dxGeom* geom) {
	return geom->GetGroundId();
}

i32 dGeomGetGroundState(dxGeom* geom) {
	return geom->GetGroundTime();
}

// On a space this changes its own bits alone, until dGeomUpdateCollideMask hands them on.
void dGeomSetCategoryBits(dxGeom* geom, u32 bits) {
	geom->category_bits = bits;
}

u32 dGeomGetCategoryBits(dxGeom* geom) {
	return geom->category_bits;
}

void dGeomSetCollideBits(dxGeom* geom, u32 bits) {
	geom->collide_bits = bits;
}

u32 dGeomGetCollideBits(dxGeom* geom) {
	return geom->collide_bits;
}

void dGeomUpdateCollideMask(dxGeom* geom) {
	geom->UpdateCollideMask();
}

void dSetGeomDefaultBits(u32 category, u32 collide) {
	default_category = category;
	default_collide = collide;
}

// GEOM_AABB_BAD stays as it is, so a later RefreshAABB computes a stale box once more.
const dReal* dGeomComputeAABB(dxGeom* geom) {
	geom->computeAABB();
	return geom->aabb;
}

void dGeomGetAABB(dxGeom* geom, dReal aabb[8]) {
	std::copy_n(geom->aabb, 8, aabb);
}

dReal* dGeomGetAABBPtr(dxGeom* geom) {
	return geom->aabb;
}

// The signature is that of dGeomClass::aabb, so a user class without bounds can name this function
// there. The first four values are the lower bounds, the last four the upper ones.
void dAABBSetInfinite(dxGeom*, dReal aabb[8]) {
	std::fill_n(aabb, 4, -dInfinite);
	std::fill_n(aabb + 4, 4, dInfinite);
}

void dGeomDebugDraw(dxGeom* geom) {
	geom->DebugDraw(1);
}

void dGeomDumpToFile(dxGeom* geom, FILE* file) {
	geom->Dump(file, 0);
}

void dBodyAddForceBetweenGeoms(dxGeom* geom1, dxGeom* geom2, dxBody* body, dReal factor) {
	if (body->Has(dBODY_HELD) || !geom1->pos || !geom2->pos)
		return;
	dVector3 way;
	for (int i = 0; i < 4; i++)
		way[i] = geom2->pos[i] - geom1->pos[i];
	// From here on the distance doesn't matter, only the direction: from {0, 0, 0} to {0, 0, 5}
	// with a factor of 10, the body's force grows by 10 along the third axis. A negative factor
	// turns the push round.
	dNormalize3(way);
	for (int i = 0; i < 4; i++)
		body->facc[i] += factor * way[i];
	if (body->Has(dBODY_DISABLED)) {
		dBodyStampTempDisabled(body);
		dBodyEnableInternal(body, 1);
	}
}

} // namespace physics
