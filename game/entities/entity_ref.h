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
class TEntityRef {
public:
	EntityUid uid = EntityUid::None;

	TEntityRef() = default;
	TEntityRef(i32 index, EntityUid uid) : uid(uid), m_nIndex(index) {}
	explicit TEntityRef(const CEntity* entity); // null gives an empty reference
	// The entity that has this index now, as events, scripts and traces name it. Only NO_ENTITY gives an empty reference.
	static TEntityRef At(i32 index);

	// Whether it names nobody. It still names an entity that no longer exists.
	bool IsEmpty() const { return IsAt(NO_ENTITY); }
	// Whether that is its index, or was, which only matters for news of those who are gone.
	bool IsAt(i32 index) const { return m_nIndex == index; }

	// The entity, or null when it no longer exists. Don't keep the result beyond the call.
	CEntity* Get() const;
	// Its index for events, scripts and clients; NO_ENTITY when it no longer exists.
	i32 GetIndex() const { return Get() ? m_nIndex : NO_ENTITY; }
	bool operator==(const TEntityRef&) const = default;

	friend void ArchiveRef(TEntityRef& ref, CMedia& media);
	friend void ArchiveSignedRef(TEntityRef& ref, CMedia& media);
	friend void ArchiveUidFirst(TEntityRef& ref, CMedia& media);
	// These save only the index, where the file has no room for the id. Loading takes the entity that has the index, so the table
	// must be there already.
	friend void ArchiveIndex(TEntityRef& ref, CMedia& media);
	friend void ArchiveUnsignedIndex(TEntityRef& ref, CMedia& media);

private:
	void ArchiveIndexAs(void (CMedia::*archive)(i32&), CMedia& media);

	i32 m_nIndex = NO_ENTITY; // another entity may have it by now
};
