// References to entities that outlive a call.
#pragma once

#include "engine/types.h"

class CEntity;
class CMedia;

// Each entity gets the next number, which never comes again in a level. A type of its own, so that
// it can't pass for an index of the entity table.
enum class EntityUid : i32 { None = 0 };
void ArchiveUid(EntityUid& uid, CMedia& media);

// Names an entity by its place in the table and its unique id, so that a later entity in the same
// place is never taken for it.
struct TEntityRef {
	i32 index = NO_ENTITY;
	EntityUid uid = EntityUid::None;

	TEntityRef() = default;
	TEntityRef(i32 index, EntityUid uid) : index(index), uid(uid) {}
	explicit TEntityRef(const CEntity* entity); // null gives an empty reference

	// The entity, or null when it is gone. Don't keep the result beyond the call.
	CEntity* Get() const;
	bool operator==(const TEntityRef&) const = default;
};
// The index comes first; who saved the id first uses ArchiveUid.
void ArchiveRef(TEntityRef& ref, CMedia& media);
