#include "game/physics/library/object.h"

#include <algorithm>
#include <new>

#include "game/physics/library/constructions/construction.h"
#include "game/physics/library/error.h"
#include "game/physics/library/game_hooks.h"
#include "game/physics/library/memory.h"
#include "game/physics/library/state/state_index.h"

namespace physics {

dxSerializeRegistry* g_pPhysicsRegistry = nullptr;

static dxSerializable* unregistered() {
	return reinterpret_cast<dxSerializable*>(~uintptr_t(0));
}

dxSerializable::dxSerializable(bool registered) : registry_prev(unregistered()), registry_next(unregistered()) {
	dxSerializeRegistry* registry = g_pPhysicsRegistry;
	if (!registered || !registry)
		return;
	registry_prev = registry->last;
	registry_next = nullptr;
	(registry->last ? registry->last->registry_next : registry->first) = this;
	registry->last = this;
	registry->count++;
}

dxSerializable::~dxSerializable() {
	dxSerializeRegistry* registry = g_pPhysicsRegistry;
	if (!IsRegistered() || !registry)
		return;
	(registry_prev ? registry_prev->registry_next : registry->first) = registry_next;
	(registry_next ? registry_next->registry_prev : registry->last) = registry_prev;
	registry->count--;
	if (registry->hash)
		registry->hash->Forget(this);
	registry_prev = registry_next = unregistered();
}

bool dxSerializable::IsRegistered() const {
	return registry_prev != unregistered();
}

void* dxSerializable::operator new(size_t size) {
	return dWorldAlloc(size);
}

void dxSerializable::operator delete(void* block, size_t size) {
	dWorldFree(block, size);
}

void dCreatePhysicsRegistry() {
	if (g_pPhysicsRegistry)
		return;
	void* block = LibAlloc(sizeof(dxSerializeRegistry));
	if (!block)
		dDebug(0, "Not enough memory %zu, %d", sizeof(dxSerializeRegistry), 0);
	g_pPhysicsRegistry = new (block) dxSerializeRegistry;
}

void dHoldObjects(bool hold) {
	if (g_pPhysicsRegistry)
		g_pPhysicsRegistry->held = hold;
}

bool dAreObjectsHeld() {
	return g_pPhysicsRegistry && g_pPhysicsRegistry->held;
}

void dForgetAllObjects() {
	dConstructionPoolForget();
	dxSerializeRegistry* registry = g_pPhysicsRegistry;
	if (!registry)
		return;
	delete registry->hash;
	registry->hash = nullptr;
	registry->first = registry->last = nullptr;
	registry->count = 0;
}

void dClosePhysicsRegistry() {
	if (!g_pPhysicsRegistry)
		return;
	delete g_pPhysicsRegistry->hash;
	TaggedDelete(g_pPhysicsRegistry);
	g_pPhysicsRegistry = nullptr;
}

static i32 last_id = 0;

i32 dNextObjectId() {
	last_id = last_id == 0x7FFFFFFF ? 1 : last_id + 1;
	return last_id;
}

void dReserveObjectId(i32 id) {
	last_id = std::max(last_id, id);
}

} // namespace physics
