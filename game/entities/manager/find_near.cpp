// Finds the entities near a place, and posts events to them.
#include <algorithm>

#include "engine/game_import.h"
#include "game/core/bits.h"
#include "game/entities/entity_list.h"
#include "game/entities/traces/entity_walk.h"

static bool IsFull(const TEntityList* list) {
	return list && list->count >= TEntityList::CAPACITY;
}

static void AddTo(TEntityList* list, CEntity* entity) {
	if (list && list->count < TEntityList::CAPACITY) {
		list->entities[list->count++] = entity;
	}
}

// The usual conditions of a query.
struct EntityFilter {
	u32 typeMask;
	u32 exclusionMask;    // the entity may not have any of these dwFlags
	u32 requiredMask = 0; // the entity must have at least one of these, unless this is 0

	bool Takes(const CEntity* entity) const {
		return (entity->m_dwType & typeMask) && !(entity->dwFlags & exclusionMask) && (!requiredMask || (entity->dwFlags & requiredMask));
	}
};

// Calls take(entity) for each entity that passes the filter and whose box overlaps the given one.
template <class Take>
static void CollectInBox(CEntityManager& em, const BBox& box, const EntityFilter& filter, Take take) {
	WalkEntitiesNear(em, box, [&](CEntity* entity) {
		if (filter.Takes(entity) && BBoxOverlaps(*entity->GetWorldBoxCached(), box)) {
			return take(entity);
		}
		return true;
	});
}

i32 CEntityManager::GetEntitiesTouching(CEntity* entity, u32 typeMask, TEntityList* list, bool includeDeleted) {
	const EntityFilter filter{typeMask, EF_HIDDEN};
	const BBox& box = *entity->GetWorldBoxCached();
	i32 count = 0;
	for (CEntity* other : m_Entities) {
		if (filter.Takes(other) && (includeDeleted || !(other->m_dwState & ESB_DELETED)) && other->Touches(box)) {
			AddTo(list, other);
			count++;
		}
	}
	return count;
}

i32 CEntityManager::GetEntitiesInBox(const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList* list) {
	i32 count = 0;
	CollectInBox(*this, box, {typeMask, exclusionMask}, [&](CEntity* entity) {
		AddTo(list, entity);
		count++;
		return true;
	});
	return count;
}

i32 CEntityManager::GetEntitiesTouchingInRooms(CEntity* entity, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList& list) {
	return GetEntitiesInBoxExcept(entity->dwNumber, box, typeMask, exclusionMask, list);
}

i32 CEntityManager::GetEntitiesInBoxExcept(i32 index, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList& list) {
	i32 count = 0;
	if (IsFull(&list)) {
		return 0;
	}
	CollectInBox(*this, box, {typeMask, exclusionMask}, [&](CEntity* entity) {
		if (entity->dwNumber != index) {
			AddTo(&list, entity);
			count++;
		}
		return !IsFull(&list);
	});
	return count;
}

// The nearest entities to a point, as a heap with the farthest on top.
class NearestEntities {
public:
	explicit NearestEntities(i32 wanted) : m_nWanted(std::clamp(wanted, 0, TEntityList::CAPACITY)) {}

	void Offer(CEntity* entity, f32 distance) {
		if (m_nCount == m_nWanted) {
			if (m_nWanted == 0 || !(distance < m_Heap[0].distance)) {
				return;
			}
			RemoveFarthest();
		}
		m_Heap[m_nCount++] = {entity, distance};
		std::push_heap(m_Heap, m_Heap + m_nCount, IsNearer);
	}

	CEntity* RemoveFarthest() {
		std::pop_heap(m_Heap, m_Heap + m_nCount, IsNearer);
		return m_Heap[--m_nCount].entity;
	}

	i32 GetCount() const { return m_nCount; }

private:
	struct Entry {
		CEntity* entity;
		f32 distance;
	};
	static bool IsNearer(const Entry& a, const Entry& b) { return a.distance < b.distance; }

	Entry m_Heap[TEntityList::CAPACITY];
	i32 m_nWanted;
	i32 m_nCount = 0;
};

i32 CEntityManager::GetEntitiesInRadius(i32 index, const QVec3& centre, f32 radius, u32 typeMask, u32 exclusionMask, TEntityList& list,
                                        i32 wanted) {
	const QVec3 half{radius, radius, radius};
	NearestEntities nearest(wanted);
	CollectInBox(*this, {centre - half, centre + half}, {typeMask, exclusionMask}, [&](CEntity* entity) {
		const f32 distance = Distance(centre, entity->origin);
		if (entity->dwNumber != index && distance < radius) {
			nearest.Offer(entity, distance);
		}
		return true;
	});
	const i32 count = nearest.GetCount();
	while (nearest.GetCount() > 0) {
		AddTo(&list, nearest.RemoveFarthest());
	}
	return count;
}

CEntity* CEntityManager::FindNearestEntityOfType(const BBox& box, u32 type, f32 radius, bool useVisibility, u32 stateExclusion,
                                                 bool skipDeleted) {
	// Within this distance it doesn't matter which entity is the nearest.
	static constexpr f32 NEAR_ENOUGH = 1000;
	if (type == 0) {
		return nullptr;
	}
	const u32 excluded = stateExclusion | (skipDeleted ? u32(ESB_DELETED) : 0);
	f32 bestDistance = radius * radius;
	CEntity* best = nullptr;
	for (CEntity* entity = m_pTypeHead[LowestSetBit(type)]; entity; entity = entity->m_pTypeNext) {
		if ((entity->dwFlags & EF_HIDDEN) || (entity->m_dwState & excluded)) {
			continue;
		}
		const f32 distance = VectorLengthSquared(BBoxDistanceVector(box, *entity->GetWorldBoxCached()));
		if (useVisibility && distance > entity->GetVisibilityDistanceSq()) {
			continue;
		}
		if (distance < bestDistance) {
			bestDistance = distance;
			best = entity;
			if (distance < NEAR_ENOUGH * NEAR_ENOUGH) {
				break;
			}
		}
	}
	return best;
}

i32 CEntityManager::GetListEntitiesInBox(CEntity* skip, const BBox& box, u32 typeMask, u32 exclusionMask, TEntityList* list) {
	const EntityFilter filter{typeMask, exclusionMask};
	i32 count = 0;
	WalkRoomsNear(*this, box, RB_TOUCH, [&](CRoom& room) {
		for (CEntity* entity = room.m_pListHead[RL_TOUCH]; entity; entity = entity->m_pListNext[RL_TOUCH]) {
			const bool isGone = entity->m_dwState & ESB_DELETED; // nobody may pick it up or burn in it any more
			if (entity == skip || isGone || !filter.Takes(entity) || !BBoxOverlaps(*entity->m_pWorldBox, box)) {
				continue;
			}
			AddTo(list, entity);
			count++;
			if (IsFull(list)) {
				return false;
			}
		}
		return true;
	});
	return count;
}

bool CEntityManager::PostEventInBox(const BBox& box, u32 typeMask, EventPtr event, u32 exclusionMask) {
	return PostEventInBoxFlags(box, typeMask, std::move(event), exclusionMask, 0);
}

bool CEntityManager::PostEventInBoxFlags(const BBox& box, u32 typeMask, EventPtr event, u32 exclusionMask, u32 requiredMask) {
	if (!event) {
		return false;
	}
	const EntityFilter filter{typeMask, exclusionMask, requiredMask};
	bool reached = false;
	WalkBoxesNear(*this, box, [&](CEntity* entity) {
		if (filter.Takes(entity) && BBoxOverlaps(*entity->GetWorldBoxCached(), box)) {
			entity->Post(event->Clone());
			reached = true;
		}
	});
	return reached;
}

void CEntityManager::SetStateFlagsInBox(const BBox& box, u32 typeMask, u32 bits, bool set, u32 exclusionMask, u32 requiredMask) {
	CollectInBox(*this, box, {typeMask, exclusionMask, requiredMask}, [&](CEntity* entity) {
		gm->Printf("CHANGE FLAG FOR %d", entity->dwNumber);
		SetBits(entity->m_dwState, bits, set);
		return true;
	});
}
