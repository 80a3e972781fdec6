// Which node is nearest to a place. Only the nodes of the place's cell and of its neighbours count.
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/game_cvars.h"
#include "game/entities/entity.h"

static constexpr i32 MAX_TRACES = 7;
static constexpr f32 REACHED = 0.999f;

// The cell itself first, then its neighbours in their order: of equal distances the first counts.
template <class Visit>
void CNodeStorage::VisitNearNodes(const QVec3& position, Visit visit) {
	const auto visitCell = [&visit](const TNodeCell& cell) {
		for (i32 i = 0; i < cell.nodeCount; i++) {
			visit(*cell.nodes[i]);
		}
	};
	const TNodeCell& cell = GetCell(position);
	visitCell(cell);
	for (i32 i = 0; i < cell.neighbourCount; i++) {
		visitCell(*cell.neighbours[i]);
	}
}

template <class Accept>
TNavNode* CNodeStorage::FindNearest(const QVec3& position, Accept accept) {
	TNavNode* nearest = nullptr;
	f32 best = FLT_MAX;
	if (loaded) {
		VisitNearNodes(position, [&](TNavNode& node) {
			const f32 distance = VectorLengthSquared(node.pos - position);
			if (distance < best && accept(node)) {
				best = distance;
				nearest = &node;
			}
		});
	}
	return nearest;
}

TNavNode* CNodeStorage::FindNode(const QVec3& position) {
	return FindNearest(position, [](const TNavNode& node) { return !(node.flags & NNF_FLY); });
}

TNavNode* CNodeStorage::FindNodeByFlags(const QVec3& position, u32 flags) {
	return FindNearest(position, [flags](const TNavNode& node) { return (node.flags & flags) != 0; });
}

TNavNode* CNodeStorage::FindNodeHeap(const QVec3& position, CEntity* entity) {
	if (!loaded || !entity || g_nSearchNesting) {
		return FindNode(position);
	}
	const QVec3 origin = *entity->GetOriginPtr();
	const BBox box = *entity->GetLocalBox();
	const COpenListUse use;
	openCount = 0;
	VisitNearNodes(position, [&](TNavNode& node) {
		if (!(node.flags & NNF_FLY)) {
			PushCandidate(node, VectorLengthSquared(node.pos - position));
		}
	});
	TNavNode* nearest = nullptr;
	TNavNode* reached = nullptr;
	for (i32 i = 0; i < MAX_TRACES && openCount && !reached; i++) {
		TNavNode* node = PopCandidate();
		if (!nearest) {
			nearest = node;
		}
		const TraceResult trace = NavTrace(origin, node->pos, box, GROUND_MASK);
		if (!trace.startSolid && trace.fraction > REACHED) {
			reached = node;
		}
	}
	openCount = 0;
	return reached ? reached : nearest;
}

static bool IsFreeWay(CEntity& entity, const QVec3& from, const QVec3& to) {
	static constexpr f32 ROUND_HEAD = 100; // may be in a ceiling's edge, for example beside stairs
	BBox box = *entity.GetLocalBox();
	box.min.y += std::max(sv_level_upstep.Float(), 1.0f); // he steps over what is lower
	box.max.y -= ROUND_HEAD;
	const TraceResult trace = NavTrace(from, to, box, GROUND_MASK);
	return !trace.startSolid && trace.fraction > REACHED && !IsBehindRail(entity, from, to, box);
}

bool CNodeStorage::IsInStraightReach(CEntity& entity, const TNavNode& node) {
	return IsFreeWay(entity, entity.origin, node.pos);
}

static constexpr f32 LEAP = 900; // as far as people step down

// Cells only list the nodes that can be the nearest ones, so this looks at all.
TNavNode* CNodeStorage::FindWay(const QVec3& here, CEntity& entity, QVec3* corner, const TNavNode* joined, bool leaps) {
	static constexpr i32 CANDIDATES = 20; // in a nook the nearest ones may all be behind its walls
	static constexpr f32 FAR_AROUND[] = {1500, 3000, 6000};
	const f32 step = std::max(sv_level_upstep.Float(), 1.0f);
	const auto canWalkTo = [&](const QVec3& place) { // nobody walks up more steeply, for example to the upper stop of a lift
		const f32 rise = place.y - here.y;
		return rise >= NODE_HEIGHT - LEAP && rise <= NODE_HEIGHT + step + std::hypot(place.x - here.x, place.z - here.z);
	};
	const auto isJoined = [&](const TNavNode& node, f32 distanceSquared) {
		static constexpr f32 BESIDE = 6000;
		return distanceSquared < BESIDE * BESIDE && AreJoined(node, *joined);
	};
	const COpenListUse use;
	openCount = 0;
	for (i32 i = 0; i < nodeCount; i++) {
		const TNavNode& node = nodes[i];
		const f32 distance = VectorLengthSquared(node.pos - here);
		if ((!joined || isJoined(node, distance)) && !(node.flags & NNF_FLY) && node.linkCount && canWalkTo(node.pos)) {
			PushCandidate(node, distance);
		}
	}
	TNavNode* near[CANDIDATES];
	i32 count = 0;
	while (count < CANDIDATES && openCount) {
		near[count++] = PopCandidate();
	}
	openCount = 0;
	// Seen from a boat or gangway the quay would lie above a ledge, because traces only meet the level.
	const bool isOnGround = TraceGround(here + QVec3{0, step, 0}, *entity.GetLocalBox()).end.y > here.y - step;
	const auto isOverEdge = [isOnGround](const QVec3& from, const QVec3& to) { // or across a pit, or up a ledge
		static constexpr QVec3 FROM_FLOOR = {0, NODE_HEIGHT, 0};
		return IsBelowEdge(from, to) || (isOnGround && IsLedgeBetween(from, to)) || IsLedgeBetween(to - FROM_FLOOR, from + FROM_FLOOR);
	};
	const auto isFree = [&](const QVec3& from, const QVec3& to) { return IsFreeWay(entity, from, to) && (leaps || !isOverEdge(from, to)); };
	const auto findFrom = [&](const QVec3& from) {
		TNavNode** const end = near + count;
		TNavNode** const node = std::find_if(
			near, end, [&](const TNavNode* each) { return isFree(from, each->pos) && !(joined && IsLedgeBetween(from, each->pos)); });
		return node == end ? nullptr : *node;
	};
	if (TNavNode* node = findFrom(here); node || !corner) {
		return node;
	}
	for (const f32 distance : FAR_AROUND) {
		for (f32 yaw = 0; yaw < 360; yaw += 22.5f) {
			const QVec3 place = here + AngleForward({0, yaw, 0}) * distance;
			const bool isGround = TraceGround(place, {}).end.y > here.y - (leaps ? LEAP : step) && isFree(here, place);
			if (TNavNode* node = isGround ? findFrom(place) : nullptr) {
				*corner = place;
				return node;
			}
		}
	}
	return nullptr;
}

TNavNode* CNodeStorage::FindWayOut(const QVec3& here, CEntity& entity, QVec3* corner, const TNavNode* joined) {
	for (const bool leaps : {false, true}) {
		if (TNavNode* node = FindWay(here, entity, corner, joined, leaps)) {
			return node;
		}
	}
	return joined ? FindFoot(here, *joined, true, &entity) : nullptr;
}

TNavNode* CNodeStorage::FindFoot(const QVec3& place, const TNavNode& other, bool isJoined, CEntity* passenger) {
	static constexpr f32 STEP = 350, HIGHEST = 2000, BESIDE = 4000;
	const f32 floor = place.y + NODE_HEIGHT, height = isJoined ? floor : std::max(other.pos.y, floor);
	const QVec3 from = place + QVec3{0, STEP, 0};
	TNavNode* foot = nullptr;
	f32 nearest = BESIDE;
	for (i32 i = 0; i < nodeCount; i++) {
		TNavNode& node = nodes[i];
		const f32 rise = height - node.pos.y;
		if (rise <= (isJoined ? -STEP : STEP) || rise >= HIGHEST) { // this is asked for all nodes, and the distance takes longer
			continue;
		}
		const QVec3 above = {node.pos.x, from.y, node.pos.z};
		const f32 way = Distance(from, above);
		if (way < nearest && !(node.flags & NNF_FLY) && AreJoined(node, other) == isJoined &&
		    NavTrace(from, above, {}, GROUND_MASK).fraction == 1 && !IsLedgeBetween(place, node.pos) &&
		    !(passenger && IsBehindRail(*passenger, from, above, {}))) {
			nearest = way;
			foot = &node;
		}
	}
	return foot;
}

// A file may name a cell among its neighbours more than once.
void CNodeStorage::PushCandidate(const TNavNode& node, f32 key) {
	if (openCount < OPEN_LIST_SIZE - 1) {
		searchStates[node.id].f = key;
		OpenListPush(openCount, {node.id, key});
	}
}

TNavNode* CNodeStorage::PopCandidate() {
	return &nodes[OpenListPop<HT_LEFT>(openCount--)];
}
