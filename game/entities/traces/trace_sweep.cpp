// Traces through the level and past its entities.
#include <algorithm>
#include <bit>
#include <cfloat>

#include "engine/game_import.h"
#include "engine/world.h"
#include "game/core/work_counts.h"
#include "game/entities/traces/trace_way.h"
#include "game/physics/objects/base/physic.h"

namespace {

// The entities that may be hit, with the nearest on top.
class TraceHeap {
public:
	void Clear() { m_nCount = 0; }

	void Push(CEntity* entity, f32 distance) {
		if (m_nCount < MAX_ENTITIES) {
			m_Candidates[m_nCount++] = {distance, entity};
			std::push_heap(m_Candidates, m_Candidates + m_nCount);
		}
	}

	// False when no entity within the distance is left.
	bool Pop(f32 limit, f32* distance, CEntity** entity) {
		if (m_nCount == 0 || m_Candidates[0].distance > limit) {
			return false;
		}
		std::pop_heap(m_Candidates, m_Candidates + m_nCount);
		*distance = m_Candidates[--m_nCount].distance;
		*entity = m_Candidates[m_nCount].entity;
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

// All traces share one, because they never nest.
static TraceHeap s_Heap;

static bool DoesFilterTake(const TraceRequest& request, CEntity& entity) {
	const TraceFilter& filter = request.filter;
	if ((entity.m_nSurface & 0xFF & request.contentMask) || (entity.dwFlags & filter.passedFlags) || !(entity.m_dwType & filter.typeMask) ||
	    &entity == filter.alsoIgnored || (filter.stateMask && !(entity.m_dwState & filter.stateMask))) {
		return false;
	}
	if (filter.skipLoosePhysic && (entity.m_dwType & (ET_SIMPLEPHYSIC | ET_COMPOSITEPHYSIC)) &&
	    !static_cast<CPhysic&>(entity).IsBlockingNode()) {
		return false;
	}
	const CEntity* ignored = filter.ignored;
	if (!ignored) {
		return true;
	}
	const bool isCarried = entity.GetCarrier() == ignored;
	return entity.dwNumber != ignored->dwNumber && !isCarried && !(filter.skipGround && entity.GetRef() == ignored->m_nGroundEntity);
}

static void CollectEntity(const TraceRequest& request, CEntity& entity) {
	if (!DoesFilterTake(request, entity)) {
		return;
	}
	const BBox& box = *entity.GetWorldBoxCached();
	if (BBoxOverlaps(box, request.sweepBounds) && (!request.isRay || BBoxIntersectsCentredSegment(box, request.segment))) {
		s_Heap.Push(&entity, Distance(entity.m_vWorldCenter, *request.start) - entity.m_fWorldRadius * request.filter.radiusFactor);
	}
}

// Uses only the packed boxes, because the entities themselves are scattered in memory. The filter is asked later, and only
// about the nearest ones.
static void CollectPacked(const TraceRequest& request, const TBoxBlock& block, i32 i) {
	if (!block.IsKnown(i)) {
		CollectEntity(request, *block.entities[i]);
		return;
	}
	const BBox box = block.GetBox(i);
	if (!request.isRay || BBoxIntersectsCentredSegment(box, request.segment)) {
		const QVec3 centre = BBoxCenter(box);
		s_Heap.Push(block.entities[i], Distance(centre, *request.start) - Distance(centre, box.min) * request.filter.radiusFactor);
	}
}

// Collects the entities that the trace can hit.
static void CollectEntitiesInWay(const TraceRequest& request) {
	const TraceWay way(request);
	WalkRoomsOnWay(request, way, [&](i32 room) {
		g_pEM->m_Boxes.Walk(room, [&](const TBoxBlock& block) {
			for (u32 chosen = way.Choose(block); chosen; chosen &= chosen - 1) {
				CollectPacked(request, block, std::countr_zero(chosen));
			}
		});
	});
}

// Collects all entities that touch the bounds of the way, in the order of the rooms' lists.
static void CollectAllEntities(const TraceRequest& request) {
	const TraceWay way(request);
	WalkRoomsOnWay(request, way, [&request](i32 room) {
		for (CEntity* entity = g_pEM->m_Rooms[room].m_pFirstEntity; entity; entity = entity->m_pRoomNext) {
			CollectEntity(request, *entity);
		}
	});
}

// Tests the trace against the collected entities, nearest first. When two equally near entities would both be hit, the
// order in the heap decides, and that depends on all entities. If only some were collected, the answer is then false.
static bool TraceCollected(TraceRequest& request, bool areAll) {
	TraceResult& result = *request.result;
	TraceResult beforeHit;
	f32 limit = FLT_MAX, hitDistance = -FLT_MAX, distance;
	CEntity* entity;
	while (s_Heap.Pop(limit, &distance, &entity)) {
		if (!DoesFilterTake(request, *entity)) {
			continue;
		}
		const bool isTied = distance == hitDistance && !areAll;
		const TraceResult before = result;
		if (isTied) {
			result = beforeHit;
		}
		const f32 fraction = result.fraction;
		entity->TraceAgainst(request);
		if (result.startSolid && request.filter.skipAroundStart) {
			result = before;
			continue;
		}
		const bool isHit = result.startSolid || result.fraction != fraction;
		if (isTied) {
			result = before;
			if (isHit) {
				return false;
			}
		} else if (isHit) {
			beforeHit = before;
			hitDistance = distance;
			// A trace that starts inside an entity gets no farther.
			limit = result.startSolid ? distance : Distance(entity->m_vWorldCenter, *request.start) + entity->m_fWorldRadius;
		}
		if (result.startSolid && areAll) {
			return true;
		}
	}
	return true;
}

// The bounds reach to where the result ends so far.
static void SetSweepBounds(TraceRequest& request) {
	const QVec3& end = request.result->end;
	request.sweepBounds = BBoxSweep(*request.start, end, *request.box);
	request.isRay = BBoxEquals(*request.box, {});
	if (request.isRay) {
		request.segment = SegmentToCentreExtent(*request.start, end);
	}
	s_Heap.Clear();
}

static void SweepFurther(TraceRequest& request) {
	TraceResult& result = *request.result;
	SetSweepBounds(request);
	if (request.filter.only) {
		CollectEntity(request, const_cast<CEntity&>(*request.filter.only));
	} else {
		CollectEntitiesInWay(request);
	}
	const TraceResult before = result;
	if (!TraceCollected(request, false)) {
		result = before;
		s_Heap.Clear();
		CollectAllEntities(request);
		TraceCollected(request, true);
	}
}

void SweepTraceOverlap(TraceRequest& request) {
	g_WorkCounts.sweeps++;
	TraceResult& result = *request.result;
	ResetTraceResult(result);
	gm->pWorld->Trace(&result, request.start, request.end, request.box, request.contentMask);
	if (request.worldCopy) {
		*request.worldCopy = result;
	}
	const bool mayMeetGoal = !request.goal || result.fraction >= 1 ||
	                         BBoxOverlaps(*request.goal->GetWorldBoxCached(), BBoxSweep(*request.start, result.end, *request.box));
	if (!result.startSolid && result.fraction != 0 && mayMeetGoal) {
		SweepFurther(request);
	}
}

void NavTraceBox(TraceRequest& request) {
	ResetTraceResult(*request.result);
	request.result->end = *request.end;
	SweepFurther(request);
}

void SweepLadders(TraceRequest& request) {
	TraceResult& result = *request.result;
	ResetTraceResult(result);
	result.end = *request.end;
	request.filter.passedFlags = 0;
	SetSweepBounds(request);
	for (i32 i = 0; i < g_pEM->m_nRooms; i++) {
		CRoom& room = g_pEM->m_Rooms[i];
		if (room.m_pListHead[RL_LADDER] && IsRoomNear(room, request.sweepBounds, RB_ENTITIES)) {
			for (CEntity* entity = room.m_pListHead[RL_LADDER]; entity; entity = entity->m_pListNext[RL_LADDER]) {
				CollectEntity(request, *entity);
			}
		}
	}
	TraceCollected(request, true);
}

void CEntityManager::Trace(TraceResult* out, CEntity* ignore, u32 typeMask, const QVec3* start, const QVec3* end, const BBox* box,
                           i32 mask) {
	TraceRequest request{out, start, end, box, mask};
	request.filter.ignored = ignore;
	request.filter.typeMask = typeMask;
	SweepTraceOverlap(request);
}

void CEntityManager::TraceEx(TraceResult* out, const CEntityState* ignore, QVec3 start, QVec3 end, BBox box, i32 mask, i32 unused,
                             bool skipGround) {
	TraceRequest request{out, &start, &end, &box, mask};
	// The host may pass a copy of the state, so only its index counts.
	request.filter.ignored = ignore ? GetEntityAt(ignore->dwNumber) : nullptr;
	request.filter.skipGround = skipGround;
	SweepTraceOverlap(request);
}
