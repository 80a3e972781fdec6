// References to entities that stay safe beyond a single call.
#pragma once

#include "engine/types.h"

class CEntity;
class CMedia;

// Each entity gets the next number, which is never used again in a level. It has a type of its own so that it can't be
// confused with an index of the entity table.
enum class EntityUid : i32 { None = 0 };
void ArchiveUid(EntityUid& uid, CMedia& media);

// Names an entity by its place in the table and its unique id, so that it can't be mistaken for a later entity in the same
// place.
struct TEntityRef {
	i32 index = NO_ENTITY;
	EntityUid uid = EntityUid::None;

	TEntityRef() = default;
	TEntityRef(i32 index, EntityUid uid) : index(index), uid(uid) {}
	explicit TEntityRef(const CEntity* entity); // null gives an empty reference
	// The entity that has this index now, as events, scripts and traces name it. Only NO_ENTITY gives an empty reference.
	static TEntityRef At(i32 index);

	// Whether it names nobody. It still names an entity that no longer exists.
	bool IsEmpty() const { return index == NO_ENTITY; }

	// The entity, or null when it no longer exists. Don't keep the result beyond the call.
	CEntity* Get() const;
	// Its index for events, scripts and clients; NO_ENTITY when it no longer exists.
	i32 GetIndex() const { return Get() ? index : NO_ENTITY; }
	bool operator==(const TEntityRef&) const = default;
};
// Saves the index first. ArchiveUid is for records that hold the id first.
void ArchiveRef(TEntityRef& ref, CMedia& media);
// These save only the index, where the file has no room for the id. Loading takes the entity that has the index, so the table must
// be there already.
void ArchiveIndex(TEntityRef& ref, CMedia& media);
void ArchiveUnsignedIndex(TEntityRef& ref, CMedia& media);
