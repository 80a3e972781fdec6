// Which node is nearest to a place. Only the nodes of the place's cell and of its neighbours count.
#include <cfloat>

#include "engine/math/vector.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/ai/navigation/search/open_list.h"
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
