// Who is in the area of a trigger or an automatic door.
#pragma once

#include <algorithm>

#include "engine/stream/media.h"
#include "game/entities/entity_ref.h"

class CEvent;
struct BBox;
struct TEntityList;

// Entities in the order in which they were added. When the list is full, further ones are ignored.
template <i32 capacity>
class TEntityRefs {
public:
	i32 GetCount() const { return m_nCount; }
	bool IsEmpty() const { return m_nCount == 0; }
	bool Has(const TEntityRef& entity) const { return std::find(begin(), end(), entity) != end(); }
	void Add(const TEntityRef& entity) {
		if (m_nCount < capacity) {
			m_Refs[m_nCount++] = entity;
		}
	}
	// Returns whether it was in the list.
	bool Remove(const TEntityRef& entity) {
		const i32 before = m_nCount;
		m_nCount = i32(std::remove(m_Refs, m_Refs + m_nCount, entity) - m_Refs);
		return m_nCount < before;
	}
	void Clear() { m_nCount = 0; }
	const TEntityRef* begin() const { return m_Refs; }
	const TEntityRef* end() const { return m_Refs + m_nCount; }

	// Surplus entries of a save are read and dropped.
	void Archive(CMedia& media) {
		i32 count = m_nCount;
		media.ArchiveUnsigned(count);
		if (!media.saving && !media.failed) {
			m_nCount = 0;
		}
		for (i32 i = 0; i < count && !media.failed; i++) {
			TEntityRef entity = media.saving ? m_Refs[i] : TEntityRef();
			ArchiveIndex(entity, media);
			if (!media.saving && !entity.IsEmpty()) {
				Add(entity);
			}
		}
	}

private:
	TEntityRef m_Refs[capacity];
	i32 m_nCount = 0;
};

// The list of those who are inside. The frame calls OnEnter and OnLeave for everybody who walks in or out. An event tells of those
// who come or go in another way: who is made, dies, is hidden, deleted or put elsewhere (see CEntity::RescanTriggers and
// LeaveTriggers). They end in OnAppear and OnGone. Who is hidden for a scene stays in the list. Otherwise the trigger that has hidden
// him would begin the scene anew when he is shown.
class CVisitedArea {
public:
	static constexpr i32 MOST_ACTIVATORS = 64;

	// Whether a player is there, or a vehicle with somebody in it. Either makes the trigger or door "crewed".
	bool HasPlayerActivator() const;
	// The first one that has one of those types, or null.
	CEntity* FindActivatorOfType(u32 typeMask) const;

	TEntityRefs<MOST_ACTIVATORS> m_aActivators;

protected:
	// How the list names it. The body of somebody who is knocked down has his number, and counts as himself.
	static TEntityRef GetListed(const CEntity& entity);
	// Whether the entity counts while it is inside.
	virtual bool Counts(const CEntity& entity) const = 0;
	virtual void OnAppear(CEntity& newcomer) = 0;
	// Removes it from the list, if it is there.
	virtual void OnGone(const TEntityRef& entity) = 0;

	// For the events that tell of one entity. A hidden trigger or door needn't review it: it counts everybody when it is shown.
	void ReviewOne(const CEvent& event, const BBox& area);
	void RemoveOne(const CEvent& event);
	void ForgetAbsent(const BBox& area);
};

// Everybody of those types who is alive and visible in that area now.
void FindPresent(const BBox& area, u32 typeMask, TEntityList& found);
