#include "game/physics/objects/physic_geom_record.h"

#include <memory>

#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/physics/world/stepper.h"

PhysicGeomRecord::~PhysicGeomRecord() {
	TaggedDelete(attachment);
}

PhysicGeomRecord* PhysicGeomRecord::NewArray(i32 count) {
	void* block = count > 0 ? TaggedNew(sizeof(PhysicGeomRecord) * size_t(count), TAG_LEVEL) : nullptr;
	auto* first = static_cast<PhysicGeomRecord*>(block);
	std::uninitialized_value_construct_n(first, first ? count : 0);
	return first;
}

void PhysicGeomRecord::DeleteArray(PhysicGeomRecord*& first, i32& count) {
	std::destroy_n(first, first ? count : 0);
	TaggedDelete(first);
	first = nullptr;
	count = 0;
}

void PhysicGeomRecord::Archive(CMedia& media) {
	PhysicArchiveGeomPtr(geom, media);
	for (QVec3& axis : rotation) {
		media.Archive(axis);
	}
	media.Archive(position);
	media.Archive(localBox);
	for (f32& value : localRotation) {
		media.Archive(value);
	}
	media.ArchiveBuffer(TAG_LEVEL, attachment);
	media.Archive(kind);
}
