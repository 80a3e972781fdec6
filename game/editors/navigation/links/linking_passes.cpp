// Passes that give nodes their automatic links.
#include "engine/game_import.h"
#include "engine/skip_bits.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/core/timing_scope.h"
#include "game/editors/navigation/links/link_tools.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/manager/entity_manager.h"

// Shows developers the progress, because these passes take long.
static void CountLinked(i32& count) {
	if (++count % 100 == 0) {
		gm->DPrintf("Progress: %d node linked", count);
	}
}

void CNodeEditor::LinkAllNodes() {
	const CTimingScope timing("Link time");
	CGroundPoints ground;
	i32 linked = 0;
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		node.DeleteLinksByFlags(NLF_AUTO);
		if (!(node.flags & NNF_FLY)) {
			TestNodeLinks(node, NLF_AUTO, false, ground);
			CountLinked(linked);
		}
	}
}

void CNodeEditor::LinkSelectedNodes(bool onlySelected) {
	CGroundPoints ground;
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		if (!node.isSelected) {
			continue;
		}
		for (TEditLink *link = onlySelected ? nullptr : node.linkHead, *next; link; link = next) {
			next = link->next;
			if (link->flags & NLF_AUTO) {
				TEditNode* target = GetNode(link->target);
				if (target && target != &node) {
					target->DeleteLink(node, NLF_AUTO);
				}
				node.RemoveLink(link);
			}
		}
		TestNodeLinks(node, NLF_AUTO, onlySelected, ground);
	}
}

// --- Fly nodes, which need no ground but a free cube

static constexpr u16 FLY_LINK = 0x800;    // marks links through the air; unused so far
static constexpr i32 MOST_FLY_LINKS = 16; // beyond this number only shorter links are added

static bool CanFly(const QVec3& from, const QVec3& to, const BBox& cube) {
	TraceResult trace{};
	g_pEM->TraceEx(&trace, nullptr, from, to, cube, LETS_PHYSICS_PASS, 1, true);
	return !trace.startSolid && trace.fraction == 1;
}

static void LinkByAir(TEditNode& node, const TEditNode& target, const TLinkSizes& sizes) {
	const f32 side = sizes.width / 2;
	const BBox cube = {{-side, -side, -side}, {side, side, side}};
	CNodeEditor::Log("Fast test link from %d to %d", node.id, target.id);
	TEditLink* link = node.FindLink(target);
	if (link) {
		CNodeEditor::Log("  link already exist");
	}
	const f32 length = Distance(node.pos, target.pos), longest = nd_linklengthmax.Float();
	if (longest > 0 && length > longest) {
		CNodeEditor::Log("  Link exceed link length limit %f - link rejected", length);
		if (link) {
			CNodeEditor::Log("  link deleted");
			node.RemoveLink(link);
		}
		return;
	}
	if (!link && node.linkCount >= MOST_FLY_LINKS && length >= node.linkTail->length) {
		return;
	}
	if (!CanFly(node.pos, target.pos, cube)) {
		if (link) {
			CNodeEditor::Log("  Link deleted");
			node.RemoveLink(link);
		}
		return;
	}
	const bool isNew = !link;
	if (isNew) {
		link = InsertLinkByLength(node, length);
	}
	if (!link) {
		return;
	}
	link->target = i16(target.id);
	link->length = length;
	link->flags |= isNew ? NLF_DIFF | FLY_LINK : NLF_DIFF;
	SetPassage(*link, sizes.width, sizes.height);
	if (isNew) {
		CNodeEditor::Log("  Link accepted");
	} else if (IsOutOfOrder(*link)) {
		node.SortLinks();
	}
}

void CNodeEditor::TestFlyNodeLinks(TEditNode& node) {
	if (!(node.flags & NNF_FLY)) {
		return;
	}
	const TLinkSizes sizes;
	node.SortLinks();
	for (i32 id : nodes) {
		if ((nodes[id].flags & NNF_FLY) && id != node.id) {
			LinkByAir(node, nodes[id], sizes);
		}
	}
}

void CNodeEditor::LinkFlyNodes(bool onlySelected) {
	const CTimingScope timing("Link fly nodes time");
	i32 linked = 0;
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		if ((node.flags & NNF_FLY) && (node.isSelected || !onlySelected)) {
			TestFlyNodeLinks(node);
			CountLinked(linked);
		}
	}
}
