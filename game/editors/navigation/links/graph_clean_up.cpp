// Finds and removes what doesn't belong in a graph.
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/editors/navigation/links/edit_path_search.h"
#include "game/editors/navigation/node_editor.h"

i32 CNodeEditor::DeleteOneWayLinks(u16 flagMask) {
	i32 deleted = 0;
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		for (TEditLink *link = node.linkHead, *next; link; link = next) {
			next = link->next;
			const TEditNode* target = GetNode(link->target);
			if ((link->flags & flagMask) && target && !target->FindLink(node)) {
				Log("Find \"one way link\" : from %d to %d", node.id, target->id);
				node.RemoveLink(link);
				deleted++;
			}
		}
	}
	return deleted;
}

// Of two links to the same node, keeps the hand-made one, or otherwise the later one.
static i32 DeleteDuplicates(TEditNode& node) {
	static constexpr i32 MOST_TARGETS = 256; // further ones aren't compared
	TEditLink* kept[MOST_TARGETS];
	i32 keptCount = 0, deleted = 0;
	for (TEditLink *link = node.linkHead, *next; link; link = next) {
		next = link->next;
		TEditLink** twin = std::find_if(kept, kept + keptCount, [link](const TEditLink* other) { return other->target == link->target; });
		if (twin == kept + keptCount) {
			if (keptCount < MOST_TARGETS) {
				kept[keptCount++] = link;
			}
			continue;
		}
		CNodeEditor::Log("Delete duplicated link from %d to %d", node.id, link->target);
		if ((*twin)->flags & NLF_AUTO) {
			std::swap(*twin, link);
		}
		node.RemoveLink(link);
		deleted++;
	}
	return deleted;
}

i32 CNodeEditor::DeleteDuplicateLinks() {
	i32 deleted = 0;
	for (i32 id : nodes) {
		deleted += DeleteDuplicates(nodes[id]);
	}
	return deleted;
}

void CNodeEditor::CheckDiffLinks() {
	static constexpr f32 LONGEST_DETOUR = 2; // as a multiple of the link's length
	CEditPathSearch search(*this);
	for (i32 id : nodes) {
		const TEditNode& node = nodes[id];
		for (const TEditLink* link = node.linkHead; link; link = link->next) {
			const TEditNode* target = link->flags & NLF_DIFF ? GetNode(link->target) : nullptr;
			if (target && !(search.FindShortestPath(*target, node, link) && search.GetCost(id) <= link->length * LONGEST_DETOUR)) {
				gm->Printf("WARNING: detected oneway difference link from %d to %d", id, target->id);
			}
		}
	}
}

void CNodeEditor::DeleteAllLinks() {
	for (i32 id : nodes) {
		nodes[id].DeleteAllLinks();
	}
}

void CNodeEditor::SortAllLinks() {
	for (i32 id : nodes) {
		nodes[id].SortLinks();
	}
}

void CNodeEditor::DeleteBadNodes() {
	for (i32 id = nodes.GetLast(); id >= 0; id--) {
		if (nodes.IsUsed(id) && CheckNode(nodes[id]) != NF_NONE) {
			DeleteNode(id);
		}
	}
}

void CNodeEditor::LowerNodes() {
	Log("***** Lowering nodes *****");
	const f32 side = std::max(nd_autonodeboxside.Float(), 50.0f);
	const BBox box = {{-side, 0, -side}, {side, std::max(nd_autonodeboxheight.Float(), 50.0f), side}};
	for (i32 id : nodes) {
		if (!(nodes[id].flags & (NNF_FLY | NNF_AIR))) {
			LowerNode(nodes[id], box);
		}
	}
}

// --- Walks through the graph

const TEditLink* CNodeEditor::FindFarthestLink(const TEditNode& node) const {
	const TEditLink* farthest = nullptr;
	f32 most = 0;
	for (const TEditLink* link = node.linkHead; link; link = link->next) {
		const f32 distance = nodes.IsUsed(link->target) ? VectorLengthSquared(nodes[link->target].pos - node.pos) : 0;
		if (distance > most) {
			most = distance;
			farthest = link;
		}
	}
	return farthest;
}
