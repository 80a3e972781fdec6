// Copies graphs between editor and store. A store measures the heights of a node and its links from the ground, the editor
// from the node itself, so that nodes can be moved. LoadFromStorage subtracts the difference, and AcceptEditNodes measures
// it again and adds it.
#include <algorithm>
#include <bit>
#include <numeric>
#include <vector>

#include "engine/game_import.h"
#include "game/ai/navigation/graph/indexator_memory.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/ai/navigation/obstacles/nav_trace.h"
#include "game/core/ai_timer.h"
#include "game/core/must.h"
#include "game/core/random.h"
#include "game/editors/navigation/node_editor.h"

// Both directions must use the same box to find the ground. Otherwise the heights would change each time.
static BBox GetGroundBox() {
	const f32 side = std::max(nd_autonodeboxside.Float(), 50.0f);
	return {{-side, 0, -side}, {side, 10, side}};
}

// --- From a store

static void MeasureUpperDistance(TEditNode& node) {
	const TraceResult ground = TraceGround(node.pos, GetGroundBox());
	if (ground.startSolid) {
		node.isSelected = true;
		CNodeEditor::Log("Mark node %d in collision", node.id);
		return;
	}
	node.upperDistance = std::floor(node.pos.y - ground.end.y);
	node.height = ToSize(node.height - node.upperDistance);
	CNodeEditor::Log("Node %d, upper distance %f", node.id, node.upperDistance);
}

void CNodeEditor::LoadFromStorage(i32 storeKind) {
	Clear();
	kind = storeKind;
	const CNodeStorage* store = GetStorage();
	for (i32 i = 0; store && i < store->nodeCount; i++) {
		const TNavNode& source = store->nodes[i];
		const i32 id = AllocNode();
		MUST(id == i); // links refer to their target by this id
		TEditNode& node = nodes[id];
		node.id = source.id;
		node.flags = store->GetDesignedFlags(source);
		node.wallDir = source.wallDir;
		node.roomRadius = source.roomRadius;
		node.pos = source.pos;
		node.radius = source.radius;
		node.height = source.height;
		node.SetTactics(source);
		if (!(node.flags & NNF_AIR)) {
			MeasureUpperDistance(node);
		}
		for (const TNavLink* link = source.links; link < source.links + source.linkCount; link++) {
			if (TEditLink* copy = node.AddLink()) {
				static_cast<TNavLink&>(*copy) = store->GetDesignedLink(*link);
				copy->door = link->door; // found at the start of the level, and needed again if this graph is used now
				copy->flags |= NLF_ALL;
				copy->passableHeight = ToSize(link->passableHeight - node.upperDistance);
			}
		}
	}
}

// --- To a store

i32 CNodeEditor::NumberConnectedNodes(i32 start, i32& counter) {
	i32 links = 0;
	AllocIndexatorTag(-1);
	{
		TWorkArray<i32> queue = {start};
		for (size_t next = 0; next < queue.size(); next++) {
			TEditNode& node = nodes[queue[next]];
			node.mark = counter++;
			links += node.linkCount;
			for (const TEditLink* link = node.linkHead; link; link = link->next) {
				static constexpr i32 IN_QUEUE = -2;
				TEditNode* target = GetNode(link->target);
				if (target && target->mark == -1) {
					target->mark = IN_QUEUE;
					queue.push_back(target->id);
				}
			}
		}
	}
	FreeIndexatorTag();
	return links;
}

i32 CNodeEditor::NumberNodes() {
	for (i32 id : nodes) {
		nodes[id].mark = -1;
	}
	i32 links = 0, counter = 0;
	for (i32 id : nodes) {
		if (nodes[id].mark == -1) {
			links += NumberConnectedNodes(id, counter);
		}
	}
	return links;
}

// Stores each node's future id as its mark.
static void NumberFor(CNodeEditor& editor, NodeNumbering numbering) {
	CEditNodeList& nodes = editor.nodes;
	if (numbering == NN_UNSORTED) {
		i32 next = 0;
		for (i32 id : nodes) {
			nodes[id].mark = next++;
		}
		return;
	}
	editor.NumberNodes();
	if (numbering != NN_RANDOM || nodes.GetCount() < 2) {
		return;
	}
	static constexpr i32 SWAPS = 10000;
	std::vector<i32> order(size_t(nodes.GetCount()));
	std::iota(order.begin(), order.end(), 0);
	SeedRandom(std::bit_cast<u32>(g_fAITime));
	for (i32 swaps = 0; swaps < SWAPS;) {
		const i32 first = RandomBelow(i32(order.size())), second = RandomBelow(i32(order.size()));
		if (first != second) {
			std::swap(order[size_t(first)], order[size_t(second)]);
			swaps++;
		}
	}
	for (i32 id : nodes) {
		nodes[id].mark = order[size_t(nodes[id].mark)];
	}
}

// A store has only a byte for a node's number of links.
static i32 CountAcceptedLinks(TEditNode& node) {
	if (node.linkCount > MAX_NODE_LINKS) {
		CNodeEditor::Log("Node %d has %d links, and the %d shortest are accepted", node.id, node.linkCount, MAX_NODE_LINKS);
		node.SortLinks();
	}
	return std::min(node.linkCount, MAX_NODE_LINKS);
}

bool CNodeStorage::TakeEditNodes(CNodeEditor& editor) {
	i32 newLinks = 0, newTactics = 0;
	for (i32 id : editor.nodes) {
		newLinks += CountAcceptedLinks(editor.nodes[id]);
		newTactics += editor.nodes[id].tacticCount;
	}
	if (!AllocateNodes(editor.nodes.GetCount()) || !AllocateLinks(newLinks) || !AllocateTactics(newTactics)) {
		return false;
	}
	const BBox box = GetGroundBox();
	TNavLink* nextLink = links;
	TNavTactic* nextTactic = tactics;
	for (i32 id : editor.nodes) {
		TEditNode& source = editor.nodes[id];
		TNavNode& node = nodes[source.mark];
		source.upperDistance = node.LoadFromFile(source, &box);
		node.id = i16(source.mark);
		node.linkCount = u8(std::min(source.linkCount, MAX_NODE_LINKS));
		node.links = node.linkCount ? nextLink : nullptr;
		const TEditLink* link = source.linkHead;
		for (i32 i = 0; i < node.linkCount; i++, link = link->next, nextLink++) {
			MUST(editor.GetNode(link->target)); // deleting a node also deletes the links to it
			*nextLink = *link;
			nextLink->target = i16(editor.nodes[link->target].mark);
			nextLink->passableHeight = ToSize(link->passableHeight + source.upperDistance);
		}
		node.tactics = node.tacticCount ? nextTactic : nullptr;
		for (i32 i = 0; i < node.tacticCount; i++, nextTactic++) {
			*nextTactic = {source.tactics[i].dir, source.tactics[i].distance, source.tactics[i].flags};
			nextTactic->ValidateFlags();
		}
	}
	return true;
}

void CNodeStorage::AcceptEditNodes(NodeNumbering numbering) {
	if (!g_pNodeEditor) {
		return;
	}
	CNodeEditor& editor = *g_pNodeEditor;
	if (editor.nodes.GetCount() > MAX_NODES) {
		gm->Printf("Can't accept %d nodes, only %d", editor.nodes.GetCount(), MAX_NODES);
		return;
	}
	editor.PackTactics();
	NumberFor(editor, numbering);
	ReleaseUsers();
	Clear();
	if (TakeEditNodes(editor)) {
		IndexNodes(true);
		StartUsing();
		nodeCrc = 0xFFFFFFFF; // they don't come from a file
	} else {
		gm->Printf("No memory for %d nodes", editor.nodes.GetCount());
		Clear();
	}
	RestoreUsers();
}
