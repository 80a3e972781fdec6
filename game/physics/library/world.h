// A physics world: its bodies and joints, the parameters that all of them share, and the ring of geoms that take part
// in the collision pass.
#pragma once

#include "game/physics/library/bodies/auto_disable.h"
#include "game/physics/library/object.h"

namespace physics {

// Parameters of the motion joints.
struct dMotionParams {
	dReal cfm = 1e-5f;
	dReal erp = 0.4f;
	dReal angle_erp = 0.8f;
	dReal fmax = 1000.0f;
};

struct dxWorld : dxSerializable {
	// All awake bodies first, then all that sleep.
	dxBody* firstbody = nullptr;
	// The next field of the last body, asleep or not.
	dxBody** body_tail = &firstbody;
	dxJoint* firstjoint = nullptr;
	i32 nb = 0;
	i32 nj = 0;
	dVector3 gravity = {};
	dReal global_erp = 0.2f;
	dReal global_cfm = 1e-5f;
	i32 reserved = 4;
	// Number of the running step. It stamps joints, contacts and pauses of collision; compare it unsigned.
	u32 step_count = 1;
	dxConstructionManager* construction_manager = nullptr;
	// Simulated time in seconds. The sum is a double, because a float would stop growing after some days.
	dReal clock = 0;
	double clock_sum = 0;
	// Added to both damping factors of slow bodies.
	dReal slow_damping = 0.3f;
	dMotionParams motion_params;
	dReal contact_max_vel = dInfinite;
	dReal contact_surface_layer = 0;
	i32 qs_iterations = 20;
	dReal qs_w = 1.3f;
	// The head is the default of all bodies.
	dAutoDisable* autodisable_templates = nullptr;
	// Box around the active geoms in the last collision pass.
	dBounds bounds = {-dInfinite, -dInfinite, -dInfinite, -dInfinite, dInfinite, dInfinite, dInfinite, dInfinite};
	// Taken off the idle timers of a body that a neighbour woke.
	dReal wake_time_offset = 0.05f;
	dReal max_angular_speed = 30.0f;
	dReal max_linear_speed = 200.0f;
	dReal max_angle_cos = 0.8660254f;
	// Bodies between the two limits around the centre are not moved while the region is enabled.
	dVector3 region_centre = {1, 1, 1, 1};
	dReal region_outer = -1;
	dReal region_inner = -1;
	i32 region_enabled = 0;
	// The frame number that the game passed to the last step.
	i32 last_frame = -1;
	u32 last_time = 0;
	// Bodies that the last step moved.
	i32 enabled_body_count = 0;
	// Circular list through the geoms' ring_next and ring_prev.
	dxGeom* active_ring = nullptr;
	i32 active_ring_count = 0;

	dxWorld() : dxSerializable(true) {}
	explicit dxWorld(dForLoading) : dxSerializable(true) {}

	// Geoms of awake bodies collide through the ring, all others through their spaces.
	void AddActiveGeom(dxGeom* geom);
	void RemoveActiveGeom(dxGeom* geom);

	void Serialize(dxSerializeContext& context) override;
	void LinkLoaded(dxSerializeContext& context) override;
	const char* GetName() const override { return "dxWorld"; }
	dObjectType GetType() const override { return dTypeWorld; }
};

dxWorld* dWorldCreate();
// Also releases both memory arenas, and with them every object of the library.
void dWorldDestroy(dxWorld* world);
// Ends the process with a report when a list or link of the world is broken.
void dWorldCheck(dxWorld* world);

void dWorldSetGravity(dxWorld* world, dReal x, dReal y, dReal z);
void dWorldGetGravity(dxWorld* world, dReal* gravity);
void dWorldSetERP(dxWorld* world, dReal erp);
void dWorldSetCFM(dxWorld* world, dReal cfm);
i32 dWorldGetQuickStepNumIterations(dxWorld* world);
void dWorldSetQuickStepNumIterations(dxWorld* world, i32 iterations);
dReal dWorldGetQuickStepW(dxWorld* world);
void dWorldSetQuickStepW(dxWorld* world, dReal w);
dReal dWorldGetContactSurfaceLayer(dxWorld* world);
void dWorldSetContactSurfaceLayer(dxWorld* world, dReal depth);
void dWorldSetVelocityLimits(dxWorld* world, dReal maxAngularSpeed, dReal maxLinearSpeed);
void dWorldSetMaxAngle(dxWorld* world, dReal radians);
dMotionParams* dWorldGetMotionParams(dxWorld* world);
dReal* dWorldGetBounds(dxWorld* world);
dxConstructionManager* dWorldGetConstructionManager(dxWorld* world);
void dWorldSetTempDisableRegion(dxWorld* world, const dReal* centre, dReal outer, dReal inner);
void dWorldClearTempDisableRegion(dxWorld* world);

i32 dWorldGetActiveGeomCount(dxWorld* world);
i32 dWorldGetEnabledBodyCount(dxWorld* world);
bool dWorldHasEnabledBodies(dxWorld* world);
void dWorldDisableAllBodies(dxWorld* world);
// Place of the body in the world's list, counted from 1; 0 when it isn't there.
i32 dWorldGetBodyIndex(dxWorld* world, dxBody* body);
void dWorldResizeTempMemory(i32 bytes);
[[noreturn]] void dWorldNotImplemented();

// Templates, by exact name. A null name means the world's default.
dAutoDisable* dWorldFindAutoDisable(dxWorld* world, const char* name);
// Changes the template, or makes it: 1 when it is new.
int dWorldSetAutoDisable(dxWorld* world, const dAutoDisableParams& params, const char* name);
// 0, and no change, when there is one of this name.
int dWorldAddAutoDisable(dxWorld* world, const dAutoDisableParams& params, const char* name);
// 0 when there is none of this name.
int dWorldSetAutoDisableParams(dxWorld* world, const dAutoDisableParams& params, const char* name);
int dWorldGetAutoDisableParams(dxWorld* world, dAutoDisableParams& params, const char* name);

} // namespace physics
