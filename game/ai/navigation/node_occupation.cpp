// Floods through the graph, and who stands where on it.
#include "engine/math/box.h"
#include "game/ai/brain/ai_timer.h"
#include "game/ai/navigation/node_storage.h"
#include "game/ai/navigation/open_list.h"
#include "game/entities/entity.h"

static constexpr f32 OCCUPATION_TIME = 0.1f;
static constexpr i32 EXPIRED_PER_CALL = 500;

// --- Floods

void CNodeStorage::FloodRadius(TNavNode* start, f32 radius, u32 forbiddenFlags) {
	g_nSearchNesting++;
	floodHead = floodTail = 1;
	if (start) {
		floodStamp = searchStamp++;
		TNodeSearchState& state = searchStates[start->id];
		state.stamp = floodStamp;
		state.g = 0;
		state.heapPosition = -1;
		RelaxLinks(*start, radius, forbiddenFlags);
	}
}

TNavNode* CNodeStorage::FloodRadiusNext(f32 radius, u32 forbiddenFlags) {
	if (floodHead == floodTail) {
		return nullptr;
	}
	TNodeSearchState& state = *g_OpenList[floodHead++];
	state.heapPosition = -1;
	TNavNode& node = nodes[&state - searchStates];
	RelaxLinks(node, radius, forbiddenFlags);
	return &node;
}

// A node whose way gets shorter after it was taken queues up again, so that its neighbours' ways do, too.
void CNodeStorage::RelaxLinks(const TNavNode& node, f32 radius, u32 forbiddenFlags) {
	const f32 before = searchStates[node.id].g;
	for (i32 i = 0; i < node.linkCount; i++) {
		const TNavLink& link = node.links[i];
		TNodeSearchState& state = searchStates[link.target];
		const f32 way = before + link.length;
		if (way > radius || (nodes[link.target].flags & forbiddenFlags) || (state.stamp == floodStamp && way >= state.g)) {
			continue;
		}
		const bool queued = state.stamp == floodStamp && state.heapPosition != -1;
		if (!queued && floodTail == OPEN_LIST_SIZE) {
			continue;
		}
		state.stamp = floodStamp;
		state.g = way;
		if (!queued) {
			state.heapPosition = i32(floodTail);
			g_OpenList[floodTail++] = &state;
		}
	}
}

// A whole flood at once, with its start.
template <class Visit>
void CNodeStorage::FloodAround(TNavNode& start, f32 radius, Visit visit) {
	FloodRadius(&start, radius, 0);
	for (TNavNode* node = &start; node; node = FloodRadiusNext(radius, 0)) {
		visit(*node);
	}
	g_nSearchNesting--;
}

// --- Occupation

// Whoever is in cover stands beside the node, unless the wall itself is the cover.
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
		if (IsTakenByStanding(near)) {
			state.SetOccupant(owner, OCCUPATION_TIME);
		}
	});
}

void CNodeStorage::UnpassableNodes(TNavNode* node, f32 radius, f32 duration) {
	if (node) {
		FloodAround(*node, radius, [&](const TNavNode& near) { states[near.id].SetUnPassable(duration, NO_ENTITY); });
	}
}

void CNodeStorage::UnpassableNode(TNavNode* node, CEntity* entity, f32 duration) {
	if (node) {
		states[node->id].SetUnPassable(duration, entity->dwNumber);
		states[node->id].SetOccupant(entity->dwNumber, duration);
	}
}

// Other occupations lapse by themselves when somebody else wants the node.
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
