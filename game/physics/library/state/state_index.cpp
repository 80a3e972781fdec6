#include "game/physics/library/state/state_index.h"

#include "game/physics/library/bodies/body.h"
#include "game/physics/library/collision/space.h"
#include "game/physics/library/error.h"
#include "game/physics/library/joints/joint.h"
#include "game/physics/library/joints/joint_group.h"
#include "game/physics/library/world.h"

namespace physics {

static constexpr size_t BUCKET_COUNT = 65536;

static size_t bucket_of(const dxSerializable* object) {
	// Spreads addresses that are all multiples of 32 over the buckets.
	u32 address = static_cast<u32>(reinterpret_cast<uintptr_t>(object));
	u32 h = ((address >> 24) << 26) + (((address >> 8) & 0xFF) << 9) + (address & 0xFF) + ((address >> 16) & 0xFF) * 0x30000u;
	return (h >> 16) ^ (h & 0xFFFF);
}

dxSerializeHash::dxSerializeHash(const dxSerializeRegistry& registry) : buckets(BUCKET_COUNT, -1) {
	objects.reserve(static_cast<size_t>(registry.count));
	chained.reserve(static_cast<size_t>(registry.count));
	for (dxSerializable* object = registry.first; object; object = object->registry_next) {
		i32& head = buckets[bucket_of(object)];
		chained.push_back(head);
		head = Count();
		objects.push_back(object);
	}
}

i32 dxSerializeHash::IndexOf(const dxSerializable* object) const {
	i32 index = buckets[bucket_of(object)];
	while (index >= 0 && objects[static_cast<size_t>(index)] != object)
		index = chained[static_cast<size_t>(index)];
	return index;
}

dxSerializable* dxSerializeHash::ObjectAt(i32 index) const {
	return index >= 0 && index < Count() ? objects[static_cast<size_t>(index)] : nullptr;
}

void dxSerializeHash::Forget(const dxSerializable* object) {
	i32 index = IndexOf(object);
	if (index >= 0) {
		objects[static_cast<size_t>(index)] = nullptr;
		lost_one = true;
	}
}

bool dxSerializeHash::IsCurrent(const dxSerializeRegistry& registry) const {
	return !lost_one && Count() == registry.count;
}

dxSerializable* dFindByIndex(i32 index) {
	const dxSerializeRegistry* registry = g_pPhysicsRegistry;
	if (!registry || index < 0)
		return nullptr;
	if (registry->hash)
		return registry->hash->ObjectAt(index);
	dxSerializable* object = registry->first;
	while (object && index-- > 0)
		object = object->registry_next;
	return object;
}

i32 get_index_by_object(dxSerializable* object) {
	if (!object)
		return -1;
	dxSerializeRegistry* registry = g_pPhysicsRegistry;
	dxSerializeContext context;
	context.registry = registry;
	if (registry->hash) {
		i32 index = registry->hash->IndexOf(object);
		if (index < 0)
			context.Error("get_index_by_object hash fail");
		return index;
	}
	i32 index = 0;
	for (dxSerializable* other = registry->first; other; other = other->registry_next, index++)
		if (other == object)
			return index;
	context.Error("get_index_by_object fail");
	return -1;
}

dxSerializable* get_object_by_index(i32 index) {
	if (index == -1)
		return nullptr;
	dxSerializable* object = dFindByIndex(index);
	if (object)
		return object;
	const dxSerializeHash* hash = g_pPhysicsRegistry->hash;
	if (hash && (index < 0 || index >= hash->Count()))
		dDebug(0, "dxSerializeHash::get_object( int index ) bad index");
	dxSerializeContext context;
	context.registry = g_pPhysicsRegistry;
	context.Error(hash ? "get_object_by_index hash fail" : "get_object_by_index fail");
	return nullptr;
}

static i32 index_of(dxSerializable* object) {
	if (g_pPhysicsRegistry && !g_pPhysicsRegistry->hash)
		g_pPhysicsRegistry->hash = new dxSerializeHash(*g_pPhysicsRegistry);
	return get_index_by_object(object);
}

i32 dSerializeWorldGetIndex(dxWorld* world) {
	return index_of(world);
}

i32 dSerializeJointGroupGetIndex(dxJointGroup* group) {
	return index_of(group);
}

i32 dSerializeJointGetIndex(dxJoint* joint) {
	return index_of(joint);
}

i32 dSerializeSpaceGetIndex(dxSpace* space) {
	return index_of(space);
}

i32 dSerializeBodyGetIndex(dxBody* body) {
	return index_of(body);
}

i32 dSerializeGeomGetIndex(dxGeom* geom) {
	return index_of(geom);
}

static bool is_of_type(const dxSerializable* object, dObjectType type) {
	return object->GetType() == type || (type == dTypeGeom && object->GetType() == dTypeSpace);
}

bool dSerializeIsIndexOf(i32 index, dObjectType type) {
	if (index == -1)
		return true;
	const dxSerializable* object = dFindByIndex(index);
	return object && is_of_type(object, type);
}

template <class T>
static T* object_at(i32 index, dObjectType type, const char* operation, const char* typeName) {
	dxSerializable* object = get_object_by_index(index);
	if (object && !is_of_type(object, type))
		dDebug(0, "%s can't convert index %d to %s", operation, index, typeName);
	return static_cast<T*>(object);
}

dxWorld* dSerializeWorldGetPtr(i32 index) {
	return object_at<dxWorld>(index, dTypeWorld, "dSerializeWorldGetPtr", "world");
}

dxJointGroup* dSerializeJointGroupGetPtr(i32 index) {
	return object_at<dxJointGroup>(index, dTypeJointGroup, "dSerializeJointGroupGetPtr", "joint group");
}

dxJoint* dSerializeJointGetPtr(i32 index) {
	return object_at<dxJoint>(index, dTypeJoint, "dSerializeJointGetPtr", "joint");
}

dxSpace* dSerializeSpaceGetPtr(i32 index) {
	return object_at<dxSpace>(index, dTypeSpace, "dSerializeSpaceGetPtr", "space");
}

dxBody* dSerializeBodyGetPtr(i32 index) {
	return object_at<dxBody>(index, dTypeBody, "dSerializeBodyGetPtr", "body");
}

dxGeom* dSerializeGeomGetPtr(i32 index) {
	return object_at<dxGeom>(index, dTypeGeom, "dSerializeGeomGetPtr", "geom");
}

} // namespace physics
