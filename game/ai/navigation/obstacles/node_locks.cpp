// Locks links, and finds everything under the box of an object that blocks the way.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/box.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/core/game_cvars.h"
#include "game/entities/traces/trace_request.h"

bool CNodeStorage::LockLink(TNavLink& link) {
	if (link.lockCount == 255) {
		if (g_developer) {
			gm->Printf("Link unpassable counter is overflow");
		}
		return false;
	}
	link.flags |= NLF_LOCKED;
	link.lockCount++;
	return true;
}

// Saving the nodes sets all counters to 0 while lockers still hold their locks.
void CNodeStorage::UnlockLink(TNavLink& link) {
	if (link.lockCount && --link.lockCount == 0) {
		link.flags &= u16(~NLF_LOCKED);
	}
}

void CNodeStorage::ResetLinks() {
	std::for_each(links, links + linkCount, [](TNavLink& link) { link.Reset(); });
}

void CNodeStorage::SetTacticOwner(i32 node, i32 tactic, f32 until) {
	nodes[node].tactics[tactic].owner = until;
}

bool LinkCrossesBox(const TNavLink& link, const QVec3& from, const QVec3& to, const BBox& box) {
	const BBox room = LinkBox(link);
	if (!BBoxOverlaps(BBoxSweep(from, to, room), box)) {
		return false;
	}
	TraceResult result;
	TraceAgainstBox(result, from, to, room, box);
	return IsTraceHit(result);
}

// Calls visit(cell) for the cells that the box touches, until it returns false.
template <class Visit>
void CNodeStorage::VisitCells(const BBox& box, Visit visit) {
	if (!loaded) {
		return;
	}
	const i32 endX = CellX(box.max.x), endZ = CellZ(box.max.z);
	for (i32 x = CellX(box.min.x); x <= endX; x++) {
		for (i32 z = CellZ(box.min.z); z <= endZ; z++) {
			if (!visit(cells[CellNumber(x, z)])) {
				return;
			}
		}
	}
}

void CNodeStorage::CollectNodes(const TNodeCell& cell, const BBox& box, TLockList<i32>& list) const {
	for (i32 i = 0; i < cell.nodeCount && !list.IsFull(); i++) {
		if (BBoxContainsPoint(box, cell.nodes[i]->pos)) {
			list.Add(cell.nodes[i]->id);
		}
	}
}

// A link is in the list of every cell that it crosses. The marks keep it from being counted twice.
void CNodeStorage::CollectLinks(const TNodeCell& cell, const BBox& box, bool segment, TLockList<TNavLink*>& list) {
	for (const TLinkIndex* index = cell.linkIndex; index && index->link != -1 && !list.IsFull(); index++) {
		if (linkMarks[index->link] == linkMarkStamp) {
			continue;
		}
		linkMarks[index->link] = linkMarkStamp;
		TNavLink& link = links[index->link];
		const QVec3& from = nodes[index->source].pos;
		const QVec3& to = nodes[index->target].pos;
		if (segment ? BBoxIntersectsSegment(box, from, to) : LinkCrossesBox(link, from, to, box)) {
			list.Add(&link);
		}
	}
}

void CNodeStorage::CollectBoxNodesAndLinks(TLockList<i32>& nodeList, TLockList<TNavLink*>& linkList, const BBox& box, bool segment) {
	linkMarkStamp++;
	VisitCells(box, [&](const TNodeCell& cell) {
		CollectNodes(cell, box, nodeList);
		CollectLinks(cell, box, segment, linkList);
		return !nodeList.IsFull() || !linkList.IsFull();
	});
}

void CNodeStorage::CollectBoxLinks(TLockList<TNavLink*>& linkList, const BBox& box, bool segment) {
	linkMarkStamp++;
	VisitCells(box, [&](const TNodeCell& cell) {
		CollectLinks(cell, box, segment, linkList);
		return !linkList.IsFull();
	});
}

void CNodeStorage::CollectLinkEnds(TLockList<TLinkIndex>& list, const BBox& box) {
	linkMarkStamp++;
	VisitCells(box, [&](const TNodeCell& cell) {
		for (const TLinkIndex* index = cell.linkIndex; index && index->link != -1 && !list.IsFull(); index++) {
			if (linkMarks[index->link] != linkMarkStamp) {
				linkMarks[index->link] = linkMarkStamp;
				if (BBoxIntersectsSegment(box, nodes[index->source].pos, nodes[index->target].pos)) {
					list.Add(*index);
				}
			}
		}
		return !list.IsFull();
	});
}

void CNodeStorage::CollectBoxNodes(TLockList<i32>& nodeList, const BBox& box) {
	VisitCells(box, [&](const TNodeCell& cell) {
		CollectNodes(cell, box, nodeList);
		return !nodeList.IsFull();
	});
}
