#include "game/physics/objects/physic_geom_record.h"

#include "game/core/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/physics/world/physic_thread.h"

PhysicGeomRecord::~PhysicGeomRecord() {
	TaggedDelete(attachment);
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
	char* before = attachment;
	media.ArchiveBuffer(TAG_LEVEL, attachment);
	if (attachment != before) {
		TaggedDelete(before);
	}
	media.Archive(kind);
}
