// Traces through the level and past its entities.
#include <algorithm>
#include <cfloat>

#include "engine/game_import.h"
#include "engine/world.h"
#include "game/entities/entity_walk.h"
#include "game/entities/trace_request.h"

namespace {

// The entities that may stand in the way, the nearest on top.
class TraceHeap {
public:
	void Clear() { m_nCount = 0; }

	void Push(CEntity* entity, f32 distance) {
		if (m_nCount < MAX_ENTITIES) {
			m_Candidates[m_nCount++] = {distance, entity};
			std::push_heap(m_Candidates, m_Candidates + m_nCount);
		}
	}

	// False when none within the distance is left.
	bool Pop(f32 limit, CEntity** out) {
		if (m_nCount == 0 || m_Candidates[0].distance > limit) {
			return false;
		}
		std::pop_heap(m_Candidates, m_Candidates + m_nCount);
		*out = m_Candidates[--m_nCount].entity;
		return true;
	}

private:
	struct Candidate {
		f32 distance;
		CEntity* entity;
		bool operator<(const Candidate& other) const { return distance > other.distance; }
	};

	Candidate m_Candidates[MAX_ENTITIES];
	i32 m_nCount = 0;
};

} // namespace

// One for all traces, as they never nest.
static TraceHeap s_Heap;

static bool DoesFilterTake(const TraceRequest& request, const CEntity& entity) {
	const TraceFilter& filter = request.filter;
	if ((entity.m_nSurface & 0xFF & request.contentMask) || (entity.dwFlags & EF_NOT_COUNTED) ||
	    !(entity.m_dwType & filter.typeMask) || &entity == filter.alsoIgnored) {
		return false;
	}
	const CEntity* ignored = filter.ignored;
	return !ignored || (entity.dwNumber != ignored->dwNumber &&
	                    !(filter.skipGround && entity.dwNumber == ignored->m_nGroundEntity));
}

static void CollectEntity(const TraceRequest& request, CEntity& entity) {
	if (!DoesFilterTake(request, entity)) {
		return;
	}
	const BBox& box = *entity.GetWorldBoxCached();
	if (BBoxOverlaps(box, request.sweepBounds) && (!request.isRay || BBoxIntersectsCentredSegment(box, request.segment))) {
		s_Heap.Push(&entity, Distance(entity.m_vWorldCenter, *request.start) - entity.m_fWorldRadius);
	}
}

static void CollectEntities(const TraceRequest& request) {
	s_Heap.Clear();
	if (request.filter.only) {
		CollectEntity(request, const_cast<CEntity&>(*request.filter.only));
		return;
	}
	WalkRoomsNear(*g_pEM, request.sweepBounds, &CRoom::m_CountedBox, [&request](CRoom& room) {
		// A single entity is as quickly tested as the room.
		if (room.m_nCountedEntities == 1 || DoesTraceMeetBox(request, room.m_CountedBox)) {
			for (CEntity* entity = room.m_pFirstEntity; entity; entity = entity->m_pRoomNext) {
				CollectEntity(request, *entity);
			}
		}
		return true;
	});
}

// Goes on to where the result ends so far.
static void SweepFurther(TraceRequest& request) {
	TraceResult& result = *request.result;
	request.sweepBounds = BBoxSweep(*request.start, result.end, *request.box);
	request.isRay = BBoxEquals(*request.box, {});
	if (request.isRay) {
		request.segment = SegmentToCentreExtent(*request.start, result.end);
	}
	CollectEntities(request);

	f32 limit = FLT_MAX;
	CEntity* entity;
	while (s_Heap.Pop(limit, &entity)) {
		const f32 before = result.fraction;
		entity->TraceAgainst(request);
		if (result.startSolid) {
			return;
		}
		if (result.fraction != before) {
			limit = Distance(entity->m_vWorldCenter, *request.start) + entity->m_fWorldRadius;
		}
	}
}

void SweepTraceOverlap(TraceRequest& request) {
	TraceResult& result = *request.result;
	ResetTraceResult(result);
	gm->pWorld->Trace(&result, request.start, request.end, request.box, request.contentMask);
	if (request.worldCopy) {
		*request.worldCopy = result;
	}
	if (!result.startSolid && result.fraction != 0) {
		SweepFurther(request);
	}
}

void NavTraceBox(TraceRequest& request) {
	ResetTraceResult(*request.result);
	request.result->end = *request.end;
	SweepFurther(request);
}

void CEntityManager::Trace(TraceResult* out, CEntity* ignore, u32 typeMask, const QVec3* start, const QVec3* end,
                           const BBox* box, i32 mask) {
	TraceRequest request;
	request.result = out;
	request.start = start;
	request.end = end;
	request.box = box;
	request.contentMask = mask;
	request.filter.ignored = ignore;
	request.filter.typeMask = typeMask;
	SweepTraceOverlap(request);
}

void CEntityManager::TraceEx(TraceResult* out, const CEntityState* ignore, QVec3 start, QVec3 end, BBox box, i32 mask,
                             i32 unused, bool skipGround) {
	TraceRequest request;
	request.result = out;
	request.start = &start;
	request.end = &end;
	request.box = &box;
	request.contentMask = mask;
	// The host may hold a copy of the state, so only its index counts.
	request.filter.ignored = ignore ? GetEntityAt(ignore->dwNumber) : nullptr;
	request.filter.skipGround = skipGround;
	SweepTraceOverlap(request);
}
