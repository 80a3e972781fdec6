#include "game/physics/library/bodies/body.h"

#include <cstring>

#include "game/physics/library/collision/geom.h"
#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/world.h"

namespace physics {

dxBody::dxBody(dxWorld* owner) : dxWorldObject(true) {
	world = owner;
	mass.mass = 1;
	dSetIdentity(mass.I);
	dSetIdentity(invI);
	invMass = 1;
	q[0] = 1;
	dSetIdentity(R);
	gravity = owner->gravity;
	ang_damping = lin_damping = 0.01f;
	autodisable = owner->autodisable_templates;
	idle_time0 = idle_time1 = owner->clock;
}

dxBody* dBodyCreate(dxWorld* world) {
	auto* body = new dxBody(world);
	if (!world->firstbody)
		world->body_tail = &body->next;
	body->LinkAt(world->firstbody);
	world->nb++;
	return body;
}

static void free_name(dxBody* body) {
	if (body->name)
		dWorldFree(body->name, std::strlen(body->name) + 1);
	body->name = nullptr;
}

void dBodyDestroy(dxBody* body) {
	if (dAreObjectsHeld())
		return;
	dxWorld* world = body->world;
	dConstructionForgetBody(body);
	if (body->active_geom && body->active_geom->ring_next)
		world->RemoveActiveGeom(body->active_geom);
	while (body->geom)
		dGeomReleaseBody(body->geom);
	delete body->force_storage;
	body->force_storage = nullptr;
	free_name(body);
	dBodyDetachAllJoints(body);
	if (body->construction_node)
		dConstructionReleaseBody(body->construction_node);
	if (world->body_tail == &body->next)
		world->body_tail = body->tome;
	body->Unlink();
	world->nb--;
	dBodyDetach(body);
	while (body->attached_list)
		dBodyDetach(body->attached_list);
	dBodyOwnGravity(body, false);
	delete body;
}

void dBodySetName(dxBody* body, const char* name) {
	char* copy = nullptr;
	if (name) {
		size_t bytes = std::strlen(name) + 1;
		copy = static_cast<char*>(dWorldAlloc(bytes));
		std::memcpy(copy, name, bytes);
	}
	free_name(body);
	body->name = copy;
}

const char* dBodyGetName(dxBody* body) {
	return body->name ? body->name : "<nodesc>";
}

void dBodySetData(dxBody* body, void* userdata) {
	body->userdata = userdata;
}

void* dBodyGetData(dxBody* body) {
	return body->userdata;
}

PHYSICS_ASKS_DESTROYED dxWorld* dBodyGetWorld(const dxBody* body) {
	return body->world;
}

bool dBodiesInWorld(const dxBody* a, const dxBody* b) {
	return (!a || dBodyGetWorld(a)) && (!b || dBodyGetWorld(b));
}

void dBodyCreateForceStorage(dxBody* body) {
	delete body->force_storage;
	body->force_storage = new dxForceStorage;
}

const dReal* dBodyGetStoredForce(dxBody* body) {
	return body->force_storage->force;
}

const dReal* dBodyGetStoredTorque(dxBody* body) {
	return body->force_storage->torque;
}

} // namespace physics
