// Geoms: the shapes and groups of shapes that the collision detection works on. A geom may stand alone or be
// carried by a body, whose position and rotation it then shares.
#pragma once

#include "game/physics/library/object.h"

#include <cstdio>

namespace physics {

struct dxQuadTreeBlock;

// The class number of a geom; the collider table is indexed by it.
enum dGeomClassNumber : i32 {
	dSphereClass = 0,
	dBoxClass = 1,
	dCCylinderClass = 2,
	dPlaneClass = 4,
	dRayClass = 5,
	dGeomTransformClass = 6,
	dSimpleSpaceClass = 8,
	dQuadTreeSpaceClass = 9,
	dFirstUserClass = 10,
	dLastUserClass = 13,
	dGeomNumClasses = 14,
};

enum dGeomFlag : u32 {
	// Moved, and the parent space has not looked at it since.
	GEOM_DIRTY = 0x1,
	// The stored box is stale.
	GEOM_AABB_BAD = 0x2,
	GEOM_PLACEABLE = 0x4,
	// Takes part in collisions.
	GEOM_ENABLED = 0x8,
	// A mark on spaces that no operation reads.
	GEOM_SELF_COLLIDE = 0x10,
	GEOM_MARKERED = 0x20,
	// Skipped as the second geom of a pair in the collision pass.
	GEOM_STATIC = 0x40,
	// Wakes the sleeping bodies that touch it.
	GEOM_AUTO_ACTIVATE = 0x80,
	GEOM_FORCE_FIELD = 0x100,
	// Owns a dxTempDisabledInfo.
	GEOM_TEMP_DISABLED = 0x200,
	// Held by value in another object, so that dGeomDestroy leaves it alone.
	GEOM_OWNED = 0x400,
	// Collided through its space; clear while it is in the world's active ring.
	GEOM_IN_SPACE = 0x800,
	// The next collision pass will tell the spaces that the geom has moved.
	GEOM_MOVE_LATER = 0x1000,
	GEOM_SPACE = 0x2000,
	// Set on spaces and user geoms, read by nobody.
	GEOM_GROUP = 0x4000,
	// Told of each contact joint made for it.
	GEOM_TRACK_CONTACTS = 0x8000,
	GEOM_BODY_DESTROYED = 0x10000,

	RAY_FIRST_CONTACT = 0x10000,
	RAY_BACKFACE_CULL = 0x20000,
	RAY_CLOSEST_HIT = 0x40000,

	// User classes judge the space as a whole.
	SPACE_USER_CLASS_WHOLE = 0x20000,
	// A user class closes its query before its geom meets the space's children.
	SPACE_USER_CLASS_FIRST = 0x40000,

	GEOM_TESTED_IN_SPACE = GEOM_ENABLED | GEOM_IN_SPACE,
};

// A request from a breakable construction to the geoms of its parts.
struct dConstructionRequest {
	enum Kind : i32 {
		// Express the geom in the new frame, add its mass and forget the construction node.
		REBASE = 0,
		// Add the mass of the geom's shape.
		MASS = 1,
		// Move the geom by minus the offset.
		OFFSET = 2,
		// Attach the geom to the body and add its mass.
		ATTACH = 3,
	};
	Kind kind;
	// For all kinds but OFFSET.
	dMass* mass = nullptr;
	// For OFFSET: a vector.
	const dReal* offset = nullptr;
	// For REBASE and ATTACH.
	dxBody* body = nullptr;
	// For REBASE: a position (4 floats), then a rotation (12 floats).
	const dReal* frame = nullptr;
};

// Keeps a geom that overlaps others by design, such as a torn-off limb, from colliding for a while.
struct dxTempDisabledInfo : dxSerializable {
	// A geom that keeps this one switched off as long as it is so itself.
	dxGeom* link = nullptr;
	// Next record with the same link.
	dxTempDisabledInfo* next_linked = nullptr;
	// World step in which the state was last confirmed.
	u32 stamp = 0;

	dxTempDisabledInfo() : dxSerializable(true) {}
	explicit dxTempDisabledInfo(dForLoading) : dxSerializable(true) {}
	~dxTempDisabledInfo() override { SetLink(nullptr); }
	void SetLink(dxGeom* geom);
	const char* GetName() const override { return "dxTempDisabledInfo"; }
};

struct dxGeom : dxSerializable {
	i32 type = -1;
	// The search for pairs reads these five of every geom, so they lie together.
	u32 flags;
	u32 category_bits;
	u32 collide_bits;
	// Next geom in the list of the space or block.
	dxGeom* next = nullptr;
	dBounds aabb;
	// The game's; see dGameHooks.
	void* data = nullptr;
	dxBody* body = nullptr;
	// Next geom of the same body.
	dxGeom* body_next = nullptr;
	// Position and rotation, the body's or the geom's own. Null for a geom that can't be placed.
	dReal* pos = nullptr;
	dReal* R = nullptr;
	// The pointer in the list of the space or block that points here.
	dxGeom** tome = nullptr;
	// The block that holds the geom, in a quad-tree space.
	dxQuadTreeBlock* block = nullptr;
	dxSpace* parent_space = nullptr;
	dxConstructionNode* construction_node = nullptr;
	dxTempDisabledInfo* temp_disabled = nullptr;
	// Records that name this geom as their link.
	dxTempDisabledInfo* linked_by = nullptr;
	// Last world step in which something supported the geom; all ones: always.
	u32 ring_stamp = 0;
	// The world's ring of active geoms; null outside of it.
	dxGeom* ring_next = nullptr;
	dxGeom* ring_prev = nullptr;
	dxWorld* ring_world = nullptr;
	// Only set during a collision pass.
	dxGeom* next_candidate = nullptr;
	// The pose of a geom without a body.
	dVector3 own_pos = {};
	dMatrix3 own_R = {};
	// Never 0, and no other geom of the process has it.
	i32 id = dNextObjectId();

	explicit dxGeom(bool placeable);
	~dxGeom() override;

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	dObjectType GetType() const override { return dTypeGeom; }

	// Bring the stored box up to date: the first one with that of every child, the second one only where
	// it is stale. Neither changes the geom's flags.
	virtual void ComputeAABBForced() = 0;
	virtual void computeAABB() = 0;
	virtual bool AABBTest(dxGeom* other, const dReal* box) { return true; }
	virtual void Dump(FILE* file, int indent);
	virtual void DebugDraw(int depth);
	// A contact joint was made with the other geom (null: with nothing); up is the normal's share upwards.
	virtual void OnContact(dxWorld* world, dxGeom* other, dReal up) {}
	virtual i32 GetGroundTime() const { return -1; }
	virtual i32 GetGroundId() const { return -1; }
	virtual void EnableContactTracking(dReal threshold) {}
	virtual void ConstructionRequest(const dConstructionRequest& request);
	virtual void SetConstructionNode(dxConstructionNode* node) { construction_node = node; }
	// Distance from the point to the farthest point that the geom may reach in any rotation.
	virtual dReal get_max_radius(const dReal* point);
	virtual void UpdateCollideMask() {}

	bool BitsMatch(const dxGeom* other) const { return (category_bits & other->collide_bits) && (other->category_bits & collide_bits); }
	bool HasAll(u32 mask) const { return (flags & mask) == mask; }
	// Brings a stale box up to date and says so in the flags.
	void RefreshAABB() {
		if (flags & GEOM_AABB_BAD) {
			computeAABB();
			flags &= ~GEOM_AABB_BAD;
		}
	}
};

// Destruction and bodies
void dGeomDestroy(dxGeom* geom);
// With null the geom keeps its place but no longer belongs to a body.
void dGeomSetBody(dxGeom* geom, dxBody* body);
dxBody* dGeomGetBody(dxGeom* geom);
dxGeom* dGeomGetBodyNext(dxGeom* geom);
// Like dGeomSetBody, without telling the spaces that the geom moved.
void dGeomAttachToBody(dxGeom* geom, dxBody* body);
// The geom's body is being destroyed. The geom stays, without a shape that touches anything until it is placed.
void dGeomReleaseBody(dxGeom* geom);

// Pose: of the body, where the geom has one
void dGeomSetPosition(dxGeom* geom, dReal x, dReal y, dReal z);
void dGeomSetRotation(dxGeom* geom, const dReal* R);
void dGeomSetQuaternion(dxGeom* geom, const dReal* q);
const dReal* dGeomGetPosition(dxGeom* geom);
const dReal* dGeomGetRotation(dxGeom* geom);
// Tells the spaces above that the geom moved.
void dGeomMoved(dxGeom* geom);

void dGeomSetData(dxGeom* geom, void* data);
void* dGeomGetData(dxGeom* geom);
dxSpace* dGeomGetSpace(dxGeom* geom);

// Flags
void dGeomEnable(dxGeom* geom);
void dGeomDisable(dxGeom* geom);
bool dGeomIsEnabled(dxGeom* geom);
void dGeomSetStatic(dxGeom* geom);
void dGeomSetAutoActivate(dxGeom* geom);
bool dGeomIsAutoActivate(dxGeom* geom);
void dGeomSetMarkered(dxGeom* geom);
bool dGeomIsMarkered(dxGeom* geom);
void dGeomSetForceField(dxGeom* geom);
// Which of two geoms alone is a force field: 1 or 2; -1 for both, 0 for neither.
i32 dGeomForceFieldSide(dxGeom* geom1, dxGeom* geom2);
bool dGeomIsSpace(dxGeom* geom);
bool dGeomEitherIsSpace(dxGeom* geom1, dxGeom* geom2);

// Support by the ground: spheres and capped cylinders remember the last contact whose normal pointed upwards by
// more than the threshold.
void dGeomEnableContactCallback(dxGeom* geom, dReal threshold);
void dGeomDisableContactCallback(dxGeom* geom);
i32 dGeomGetGroundId(dxGeom* geom);
i32 dGeomGetGroundState(dxGeom* geom); // the world's time value at that contact

// The category bits say what a geom is, and the collide bits what it can touch. Two geoms collide when each one's category
// is among the other's collide bits.
void dGeomSetCategoryBits(dxGeom* geom, u32 bits);
u32 dGeomGetCategoryBits(dxGeom* geom);
void dGeomSetCollideBits(dxGeom* geom, u32 bits);
u32 dGeomGetCollideBits(dxGeom* geom);
void dGeomUpdateCollideMask(dxGeom* geom); // a space hands its bits to all geoms in it
void dSetGeomDefaultBits(u32 category, u32 collide);

// Boxes
const dReal* dGeomComputeAABB(dxGeom* geom);
void dGeomGetAABB(dxGeom* geom, dReal aabb[8]);
dReal* dGeomGetAABBPtr(dxGeom* geom);
void dAABBSetInfinite(dxGeom*, dReal aabb[8]);

// Switching collisions off for a few steps
void dGeomSetTempDisabled(dxGeom* geom, dxWorld* world, dxGeom* link);
bool dGeomIsTempDisabled(dxGeom* geom);
dxGeom* dGeomGetTempDisabledLink(dxGeom* geom);
// Whether the geom is still switched off at that step; ends the state when it is not.
bool dGeomCheckTempDisabled(dxGeom* geom, u32 now);
// Whether either geom of a touching pair is switched off; touching prolongs the state.
bool dGeomPairTempDisableCheck(dxGeom* geom1, dxGeom* geom2, dxWorld* world);

void dGeomDebugDraw(dxGeom* geom);
void dGeomDumpToFile(dxGeom* geom, FILE* file);

// Pushes the body along the line from geom1 to geom2, and wakes it.
void dBodyAddForceBetweenGeoms(dxGeom* geom1, dxGeom* geom2, dxBody* body, dReal factor);

} // namespace physics
