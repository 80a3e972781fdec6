// Floods through the graph, and the occupation of nodes.
#include "engine/math/box.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/search/link_scan.h"
#include "game/ai/navigation/search/open_list.h"
#include "game/core/ai_timer.h"
#include "game/core/work_counts.h"
#include "game/entities/entity.h"

static constexpr f32 OCCUPATION_TIME = 0.1f;
static constexpr i32 EXPIRED_PER_CALL = 500;

// --- Floods

void CNodeStorage::FloodRadius(TNavNode* start, f32 radius, u32 forbiddenFlags) {
	MUST(g_nSearchNesting == 1); // the caller's COpenListUse
	floodHead = floodTail = 1;
	if (start) {
		floodStamp = searchStamp++;
		ForgetWays();
		g_WorkCounts.floods++;
		ways[start->id] = 0;
		reached[0] = u16(start->id);
		g_OpenPlaces[start->id + 1] = 0;
		RelaxLinks(*start, radius, forbiddenFlags);
	}
}

TNavNode* CNodeStorage::FloodRadiusNext(f32 radius, u32 forbiddenFlags) {
	if (floodHead == floodTail) {
		return nullptr;
	}
	TNavNode& node = nodes[reached[floodHead++]];
	RelaxLinks(node, radius, forbiddenFlags);
	return &node;
}

// A node whose way gets shorter after it was taken queues up again, so that its neighbours' ways do, too.
void CNodeStorage::RelaxLinks(const TNavNode& node, f32 radius, u32 forbiddenFlags) {
	f32* const known = ways;
	const f32 before = known[node.id];
	const auto refuse = [=](const TNavLink* links) {
		const Float4 through = before + ReadLengths(links);
		const u32 tooFar = GetBits(through > radius);
		// In most graphs the links are sorted by length.
		return tooFar == ALL_FOUR ? tooFar : tooFar | GetBits(through >= ReadWays(links, known));
	};
	u32 tail = floodTail;
	for (i32 begin = 0; begin < node.linkCount; begin += LINK_BLOCK) {
		for (u64 chosen = ChooseLinks(node, begin, refuse); chosen; chosen &= chosen - 1) {
			const TNavLink& link = node.links[begin + std::countr_zero(chosen)];
			const TNavNode& target = nodes[link.target];
			const f32 way = before + link.length, old = known[link.target];
			if ((target.flags & forbiddenFlags) || way >= old) {
				continue;
			}
			u16& place = g_OpenPlaces[link.target + 1];
			const bool queued = old != UNREACHED && place >= floodHead;
			if (!queued && tail == OPEN_LIST_SIZE) {
				continue;
			}
			known[link.target] = way;
			if (!queued) {
				place = u16(tail);
				reached[tail++] = u16(link.target);
				__builtin_prefetch(target.links);
			}
		}
	}
	floodTail = reachedCount = tail;
}

// A whole flood at once, with its start.
template <class Visit>
void CNodeStorage::FloodAround(TNavNode& start, f32 radius, Visit visit) {
	const COpenListUse use;
	FloodRadius(&start, radius, 0);
	for (TNavNode* node = &start; node; node = FloodRadiusNext(radius, 0)) {
		visit(*node);
	}
}

// --- Occupation

// A soldier in cover stands beside the node, unless the wall itself is the cover.
static bool IsTakenByStanding(const TNavNode& node) {
	if (!(node.flags & NNF_COVER)) {
		return true;
	}
	for (i32 i = 0; i < node.tacticCount; i++) {
		if (!(node.tactics[i].flags & NTF_WALL_SAFER)) {
			return false;
		}
	}
	return true;
}

void CNodeStorage::OccupyNodes(TNavNode* node, f32 radius, CEntity* entity, bool lockCentre) {
	if (!node) {
		return;
	}
	const BBox box = *entity->GetWorldBoxCached();
	const i32 owner = entity->dwNumber;
	if (lockCentre) {
		states[node->id].SetOccupant(owner, OCCUPATION_TIME);
	}
	FloodAround(*node, radius, [&](const TNavNode& near) {
		TNodeState& state = states[near.id];
		if (BBoxContainsPoint(box, near.pos)) {
			state.SetUnPassable(OCCUPATION_TIME, owner);
		}
		if (entity->m_dwType != ET_TECHNICS && IsTakenByStanding(near)) { // people may stand beside a vehicle
			state.SetOccupant(owner, OCCUPATION_TIME);
		}
	});
}

void CNodeStorage::UnpassableNodes(TNavNode* node, f32 radius, f32 duration) {
	if (node) {
		FloodAround(*node, radius, [&](const TNavNode& near) { states[near.id].SetUnPassable(duration, NO_ENTITY); });
	}
}

i32 CNodeStorage::CollectAround(TNavNode& start, f32 radius, i32* ids, i32 capacity) {
	i32 count = 0;
	FloodAround(start, radius, [&](const TNavNode& near) {
		if (count < capacity) {
			ids[count++] = near.id;
		}
	});
	return count;
}

void CNodeStorage::UnpassableNode(TNavNode* node, CEntity* entity, f32 duration) {
	if (node) {
		states[node->id].SetUnPassable(duration, entity->dwNumber);
		states[node->id].SetOccupant(entity->dwNumber, duration);
	}
}

// Other occupations expire by themselves when somebody else wants the node.
void CNodeStorage::ExpireOccupation() {
	expiryCalls++;
	if (nodeCount == 0) {
		return;
	}
	for (i32 i = 0; i < EXPIRED_PER_CALL; i++) {
		TNodeState& state = states[expiryCursor];
		if (state.lockCount == 0 && (state.flags & NSF_UNPASSABLE) && state.until < g_fAITime) {
			state.flags &= ~NSF_UNPASSABLE;
			state.owner = NO_ENTITY;
		}
		expiryCursor = (expiryCursor + 1) % nodeCount;
	}
}
