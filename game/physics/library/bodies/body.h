// A rigid body: mass, pose, velocities and forces, and how it sleeps, collides and hangs on others.
#pragma once

#include "game/physics/library/bodies/attachment.h"
#include "game/physics/library/mass.h"
#include "game/physics/library/world_object.h"

namespace physics {

enum dBodyFlag : u32 {
	dBODY_FINITE_ROTATION = 0x1,
	dBODY_FINITE_ROTATION_AXIS = 0x2,
	// Asleep: not moved, and behind the awake bodies in the world's list.
	dBODY_DISABLED = 0x4,
	dBODY_NO_GRAVITY = 0x8,
	// Already in an island of the running step.
	dBODY_IN_ISLAND = 0x10,
	// Such a body isn't moved, never wakes and never collides. The second bit is set on bodies that a construction fixes.
	dBODY_FROZEN = 0x20,
	dBODY_FIXED = 0x40,
	dBODY_HELD = dBODY_FROZEN | dBODY_FIXED,
	// Within the idle thresholds of level 0; slow lasts one moving step longer.
	dBODY_IDLE = 0x80,
	dBODY_RADIUS_VALID = 0x100,
	dBODY_SLOW = 0x200,
	dBODY_ATTACHED = 0x400,
	// Left out of this step's movement.
	dBODY_TEMP_DISABLED = 0x800,
	// A joint holds it up, so it may sleep without a contact.
	dBODY_JOINT_MARKED = 0x1000,
	dBODY_ACTOR_BODY = 0x2000,
	dBODY_ACTOR_CONTROLLER = 0x4000,
	dBODY_BULLET = 0x8000,
	// Bodies on different sides don't collide.
	dBODY_SIDE_TAGGED = 0x10000,
	dBODY_SIDE_1 = 0x20000,
	dBODY_HAS_JOINT = 0x40000,
	dBODY_LOCKS_NODES = 0x80000,
	dBODY_NO_COLLIDE = 0x100000,
	dBODY_NEAR_NO_COLLIDE = 0x200000,
};

struct dxBody : dxWorldObject<dxBody> {
	dxJointNode* firstjoint = nullptr;
	u32 flags = 0;
	// The list goes on through the geoms' body_next.
	dxGeom* geom = nullptr;
	dMass mass;
	dMatrix3 invI = {};
	dReal invMass = 0;
	dVector3 pos = {};
	dQuaternion q = {};
	dMatrix3 R = {};
	dVector3 lvel = {}, avel = {};
	dVector3 facc = {}, tacc = {};
	dVector3 finite_rot_axis = {};
	// The world's, or the body's own in world memory.
	dReal* gravity = nullptr;
	// The breakable construction that this body carries.
	dxConstruction* construction_node = nullptr;
	dReal ang_damping = 0, lin_damping = 0;
	dAutoDisable* autodisable = nullptr;
	// The pose at which the body began to rest, and the time since then, for the thresholds of levels 0 and 1.
	dQuaternion idle_q0 = {};
	dVector3 idle_pos0 = {};
	dReal idle_time0 = 0;
	dQuaternion idle_q1 = {};
	dVector3 idle_pos1 = {};
	dReal idle_time1 = 0;
	// Stands for the body in the world's ring of active geoms.
	dxGeom* active_geom = nullptr;
	// Game time from which a near-no-collide body may collide again.
	u32 collide_time = 0;
	dxAttachInfo* attach_info = nullptr;
	// First body attached to this one; the list goes on through their attach_info.
	dxBody* attached_list = nullptr;
	char* name = nullptr;
	dxForceStorage* force_storage = nullptr;
	// Around pos; valid with dBODY_RADIUS_VALID.
	dReal radius = 0;
	// Never 0, and no other body of the process has it.
	i32 id = dNextObjectId();

	explicit dxBody(dxWorld* world);
	explicit dxBody(dForLoading) : dxWorldObject(true) {}

	bool Has(u32 bits) const { return (flags & bits) != 0; }

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxBody"; }
	dObjectType GetType() const override { return dTypeBody; }
};

// Life and name
dxBody* dBodyCreate(dxWorld* world);
void dBodyDestroy(dxBody* body);
void dBodySetName(dxBody* body, const char* name);
// "<nodesc>" for a nameless body.
const char* dBodyGetName(dxBody* body);
void dBodySetData(dxBody* body, void* userdata);
void* dBodyGetData(dxBody* body);
// Null for a body destroyed lately.
dxWorld* dBodyGetWorld(const dxBody* body);
// Whether each body that is given still belongs to a world.
bool dBodiesInWorld(const dxBody* a, const dxBody* b);
void dBodyCreateForceStorage(dxBody* body);
const dReal* dBodyGetStoredForce(dxBody* body);
const dReal* dBodyGetStoredTorque(dxBody* body);

// Pose and motion. Setting a pose also moves the geoms and counts as the pose in which the body idles.
void dBodySetPosition(dxBody* body, dReal x, dReal y, dReal z);
void dBodySetPositionVector(dxBody* body, const dReal* position);
void dBodySetPositionFromGeom(dxBody* body, dReal x, dReal y, dReal z);
void dBodySetRotation(dxBody* body, const dReal* R);
void dBodySetQuaternion(dxBody* body, const dReal* q);
// After a direct change of the matrix.
void dBodyNormalizeRotation(dxBody* body);
void dBodySetLinearVel(dxBody* body, dReal x, dReal y, dReal z);
void dBodySetAngularVel(dxBody* body, dReal x, dReal y, dReal z);
void dBodySetLinearVelVector(dxBody* body, const dReal* velocity);
const dReal* dBodyGetPosition(dxBody* body);
const dReal* dBodyGetRotation(dxBody* body);
const dReal* dBodyGetQuaternion(dxBody* body);
const dReal* dBodyGetLinearVel(dxBody* body);
const dReal* dBodyGetAngularVel(dxBody* body);
const dReal* dBodyGetForce(dxBody* body);
const dReal* dBodyGetTorque(dxBody* body);
// A mass that isn't a number above 0 is ignored.
void dBodySetMass(dxBody* body, const dMass* mass);
void dBodyGetMass(dxBody* body, dMass* mass);
dReal dBodyGetMassValue(dxBody* body);
void dBodySetGravity(dxBody* body, const dReal* gravity);
int dBodyGetGravityMode(dxBody* body);
void dBodySetDamping(dxBody* body, dReal angular, dReal linear);
void dBodySetFiniteRotationMode(dxBody* body, int mode);
int dBodyGetFiniteRotationMode(dxBody* body);
void dBodySetFiniteRotationAxis(dxBody* body, dReal x, dReal y, dReal z);
void dBodyGetFiniteRotationAxis(dxBody* body, dReal* axis);
void dBodyGetRelPointVel(dxBody* body, dReal x, dReal y, dReal z, dReal* velocity);
void dBodyGetPosRelPoint(dxBody* body, dReal x, dReal y, dReal z, dReal* point);
void dBodyVectorToWorld(dxBody* body, dReal x, dReal y, dReal z, dReal* vector);
void dBodyVectorFromWorld(dxBody* body, dReal x, dReal y, dReal z, dReal* vector);

// Forces act in the next step. A call with a component that is infinite or no number does nothing.
bool dIsValidVector(const dReal* vector);
void dBodyAddForce(dxBody* body, dReal x, dReal y, dReal z);
void dBodyAddTorque(dxBody* body, dReal x, dReal y, dReal z);
void dBodyAddRelForce(dxBody* body, dReal x, dReal y, dReal z);
void dBodyAddRelTorque(dxBody* body, dReal x, dReal y, dReal z);
void dBodyAddForceAtPos(dxBody* body, dReal fx, dReal fy, dReal fz, dReal px, dReal py, dReal pz);
void dBodyAddForceAtRelPos(dxBody* body, dReal fx, dReal fy, dReal fz, dReal px, dReal py, dReal pz);
void dBodyAddRelForceAtPos(dxBody* body, dReal fx, dReal fy, dReal fz, dReal px, dReal py, dReal pz);
void dBodyAddForceAndTorque(dxBody* body, const dReal* force, const dReal* torque);
// The point becomes relative to the body.
void dBodyGetTorqueOfForceAtPos(dxBody* body, dReal* point, const dReal* force, dReal* torque);
// These only work while the body is awake.
void dBodySetForce(dxBody* body, dReal x, dReal y, dReal z);
void dBodySetTorque(dxBody* body, dReal x, dReal y, dReal z);

// Sleep and flags
// 0 for a body that is frozen or has no world.
int dBodyEnable(dxBody* body);
void dBodyDisable(dxBody* body);
bool dBodyIsEnabled(const dxBody* body);
void dBodyFreeze(dxBody* body);
void dBodyUnfreeze(dxBody* body);
bool dBodyIsFrozen(const dxBody* body);
bool dBodyIsSlow(const dxBody* body);
bool dBodyIsTempDisabled(const dxBody* body);
void dBodyClearTempDisabled(dxBody* body);
void dBodySetActorFlag(dxBody* body);
void dBodyClearActorFlag(dxBody* body);
void dBodySetActorBodyFlag(dxBody* body);
void dBodySetBulletFlag(dxBody* body);
void dBodySetCollideSide(dxBody* body);
void dBodySetLockNode(dxBody* body);
void dBodyClearLockNode(dxBody* body);
// For a carried object: switches off gravity and removes its active geom from the given categories, or restores both.
// Returns the collide bits that the geom had.
u32 dBodySetCollideMask(dxBody* body, int on, dReal massLimit, u32 bits);
// Null brings back the world's default; 0 for a name that the world doesn't have.
int dBodySetAutoDisable(dxBody* body, const char* name);
// Lets the body count as just moved.
void dBodyResetAutoDisable(dxBody* body);
void dBodyCopySavedState(dxBody* woken, const dxBody* neighbour);
// Always keeps the body able to sleep without a contact.
void dBodySetActiveGeom(dxBody* body, dxGeom* geom, int always);
dxGeom* dBodyGetActiveGeom(dxBody* body);
void dBodyProlongActiveGeomWake(dxBody* body);
bool dBodyConstructionIsIdle(dxBody* body);
void dBodyComputeRadius(dxBody* body);
dReal dBodyGetRadius(dxBody* body);

// Collisions
bool dBodyCanCollideNow(dxBody* body);
// Attaches a new contact to those of the two bodies that it may push, and wakes them.
void dBodyPairContactWake(dxJoint* contact, dxBody* b1, dxBody* b2);
int dBodyPairAutoActivate(dxBody* b1, dxBody* b2, dxGeom* g1, dxGeom* g2);

// Attachment: the body follows its carrier until the load on it exceeds the strength.
int dBodyAttach(dxBody* body, dxBody* carrier, dReal strength);
int dBodyAttachApplyLoad(dxBody* body, const dReal* load);
int dBodyDetach(dxBody* body);
dxBody* dBodyGetAttachedTo(dxBody* body);

// Joints
i32 dBodyGetNumJoints(dxBody* body);
dxJoint* dBodyGetJoint(dxBody* body, i32 index);
dxJoint* dConnectingJoint(dxBody* a, dxBody* b);
// Writes the joints between the two bodies to out, and returns their number.
i32 dConnectingJointList(dxBody* a, dxBody* b, dxJoint** out);

// For the steps, joints, constructions and saved states.
// Lets the body point at a gravity of its own, or at the world's.
void dBodyOwnGravity(dxBody* body, bool own);
// Mark: the active geom is moved only by the next collision pass.
void dBodyEnableInternal(dxBody* body, int mark);
void dBodyDisableInternal(dxBody* body);
// Tells every geom of the body that it has moved.
void dBodyMoved(dxBody* body);
// Renews the pauses of collision of the body's geoms, as it is woken.
void dBodyStampTempDisabled(dxBody* body);
void dBodyDetachAllJoints(dxBody* body);
void removeJointReferencesFromAttachedBodies(dxJoint* joint);
// Bring dBODY_NO_COLLIDE and dBODY_NEAR_NO_COLLIDE in line with the body's joints.
void dBodyRefreshNoCollide(dxBody* body);
void dBodyRefreshNear(dxBody* body);

} // namespace physics
