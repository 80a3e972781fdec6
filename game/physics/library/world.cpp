#include "game/physics/library/world.h"

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/error.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/library_random.h"
#include "game/physics/library/memory.h"

namespace physics {

dxWorld* dWorldCreate() {
	auto* world = new dxWorld;
	world->autodisable_templates = new dAutoDisable("world");
	return world;
}

void dWorldDestroy(dxWorld* world) {
	// Constructions destroy bodies of their own, so they go first.
	dWorldDestroyConstructions(world);
	for (dxBody* body = world->firstbody; body;) {
		dxBody* following = body->next;
		delete body;
		body = following;
	}
	// Joints of a group belong to the group, which must not find dead bodies.
	for (dxJoint* joint = world->firstjoint; joint; joint = joint->next) {
		if (!(joint->flags & dJOINT_INGROUP))
			continue;
		joint->world = nullptr;
		for (dxJointNode& node : joint->node) {
			node.body = nullptr;
			node.next = nullptr;
		}
		dMessage(0, "warning: destroying world containing grouped joints");
	}
	for (dAutoDisable* entry = world->autodisable_templates; entry;) {
		dAutoDisable* following = entry->next;
		delete entry;
		entry = following;
	}
	delete world;
	dDestroyMemoryManagers();
}

void dWorldBeginStep(dxWorld* world, dReal step, i32 frame, u32 time) {
	// Whole steps: the saved float tells which one, and a loaded world goes on with the same times.
	world->clock_sum = (std::round(world->clock_sum / step) + 1) * step;
	world->clock = static_cast<dReal>(world->clock_sum);
	world->last_frame = frame;
	world->last_time = time;
	world->step_count++;
	// The steppers take the joints in a random order, and a loaded world goes on like the saved one.
	dRandSetSeed(u32(world->step_count) * 2654435761u);
	dMemoryBeginStep(step);
}

void dWorldSetGravity(dxWorld* world, dReal x, dReal y, dReal z) {
	dSet4(world->gravity, x, y, z);
}

void dWorldGetGravity(dxWorld* world, dReal* gravity) {
	dSet4(gravity, world->gravity[0], world->gravity[1], world->gravity[2]);
}

void dWorldSetERP(dxWorld* world, dReal erp) {
	world->global_erp = erp;
}

void dWorldSetCFM(dxWorld* world, dReal cfm) {
	world->global_cfm = cfm;
}

i32 dWorldGetQuickStepNumIterations(dxWorld* world) {
	return world->qs_iterations;
}

void dWorldSetQuickStepNumIterations(dxWorld* world, i32 iterations) {
	world->qs_iterations = iterations;
}

dReal dWorldGetQuickStepW(dxWorld* world) {
	return world->qs_w;
}

void dWorldSetQuickStepW(dxWorld* world, dReal w) {
	world->qs_w = w;
}

dReal dWorldGetContactSurfaceLayer(dxWorld* world) {
	return world->contact_surface_layer;
}

void dWorldSetContactSurfaceLayer(dxWorld* world, dReal depth) {
	world->contact_surface_layer = depth;
}

void dWorldSetVelocityLimits(dxWorld* world, dReal maxAngularSpeed, dReal maxLinearSpeed) {
	world->max_angular_speed = maxAngularSpeed;
	world->max_linear_speed = maxLinearSpeed;
}

void dWorldSetMaxAngle(dxWorld* world, dReal radians) {
	world->max_angle_cos = std::cos(radians);
}

dMotionParams* dWorldGetMotionParams(dxWorld* world) {
	return &world->motion_params;
}

dReal* dWorldGetBounds(dxWorld* world) {
	return world->bounds;
}

dxConstructionManager* dWorldGetConstructionManager(dxWorld* world) {
	return world->construction_manager;
}

void dWorldSetTempDisableRegion(dxWorld* world, const dReal* centre, dReal outer, dReal inner) {
	dCopy4(world->region_centre, centre);
	world->region_outer = outer;
	world->region_inner = inner;
	world->region_enabled = 1;
}

void dWorldClearTempDisableRegion(dxWorld* world) {
	world->region_enabled = 0;
}

i32 dWorldGetActiveGeomCount(dxWorld* world) {
	return world->active_ring_count;
}

i32 dWorldGetEnabledBodyCount(dxWorld* world) {
	return world->enabled_body_count;
}

bool dWorldHasEnabledBodies(dxWorld* world) {
	return world->nb && dBodyIsEnabled(world->firstbody);
}

void dWorldDisableAllBodies(dxWorld* world) {
	// Each goes to the end of the list, so the walk ends at the first that slept before.
	while (dWorldHasEnabledBodies(world))
		dBodyDisable(world->firstbody);
}

i32 dWorldGetBodyIndex(dxWorld* world, dxBody* body) {
	i32 index = 1;
	for (dxBody* other = world->firstbody; other; other = other->next, index++)
		if (other == body)
			return index;
	return 0;
}

void dWorldResizeTempMemory(i32 bytes) {
	dResizeTempMemory(bytes);
}

void dWorldNotImplemented() {
	dDebug(0, "NOT implemented");
}

// The geom joins or leaves those that the boxes of its spaces enclose.
static void DropSpaceBoxes(const dxGeom* geom) {
	for (dxSpace* space = geom->parent_space; space; space = space->parent_space)
		space->flags |= GEOM_AABB_BAD;
}

void dxWorld::AddActiveGeom(dxGeom* geom) {
	geom->RefreshAABB();
	DropSpaceBoxes(geom);
	active_ring_count++;
	geom->flags &= ~GEOM_IN_SPACE;
	if (!active_ring) {
		active_ring = geom->ring_next = geom->ring_prev = geom;
		return;
	}
	geom->ring_next = active_ring;
	geom->ring_prev = active_ring->ring_prev;
	geom->ring_prev->ring_next = geom;
	active_ring->ring_prev = geom;
}

void dxWorld::RemoveActiveGeom(dxGeom* geom) {
	active_ring_count--;
	DropSpaceBoxes(geom);
	geom->flags |= GEOM_IN_SPACE;
	if (!active_ring_count) {
		active_ring = nullptr;
	} else {
		if (active_ring == geom)
			active_ring = geom->ring_next;
		geom->ring_prev->ring_next = geom->ring_next;
		geom->ring_next->ring_prev = geom->ring_prev;
	}
	geom->ring_next = geom->ring_prev = nullptr;
}

} // namespace physics
