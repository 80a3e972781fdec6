// Links that a designer makes and changes himself.
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/graph/nav_drawing.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/editors/navigation/links/link_tools.h"
#include "game/editors/navigation/links/passage.h"
#include "game/editors/navigation/node_editor.h"

static void PrintLink(const TEditNode& from, const TEditNode& to) {
	if (const TEditLink* link = from.FindLink(to)) {
		gm->Printf("Link %d -> %d; len: %.0f; width: %.0f; height: %.0f; flags %s", from.id, to.id, link->length, f32(link->passableWidth),
		           f32(link->passableHeight), LinkFlagNames(*link));
	}
}

static void ChangeFlags(const TEditNode& from, const TEditNode& to, u16 set, u16 clear) {
	if (TEditLink* link = from.FindLink(to)) {
		link->flags = u16((link->flags | set) & ~clear);
	}
}

static void ChangeLink(LinkOperation operation, TEditNode& from, TEditNode& to, f32 width, f32 height, u16 linkFlags) {
	switch (operation) {
	case LOP_UNSET: from.DeleteLink(to); break;
	case LOP_SET_FLAGS: ChangeFlags(from, to, linkFlags, 0); break;
	case LOP_UNSET_FLAGS: ChangeFlags(from, to, 0, linkFlags); break;
	case LOP_PRINT_INFO: PrintLink(from, to); break;
	default: WriteLink(from, to, width, height, linkFlags);
	}
}

void CNodeEditor::SetNodeLink(LinkOperation operation, bool isOneWay, u16 linkFlags) {
	TEditNode* node = GetNode(currentNode);
	if (!node) {
		return;
	}
	for (i32 id : nodes) {
		TEditNode& other = nodes[id];
		if (!other.isSelected || &other == node) {
			continue;
		}
		f32 width = 0, height = 0;
		if (operation == LOP_SET) {
			MeasureLinkWithEmulate(*node, other, height, width);
		} else if (operation == LOP_SET_FAST_TESTED) {
			EmulateLink(*node, other, height, width, false);
		}
		if (!isOneWay) {
			ChangeLink(operation, other, *node, width, height, linkFlags);
		}
		ChangeLink(operation, *node, other, width, height, linkFlags);
	}
}

// --- Links between heights: for stairs, ledges and drops that the automatic test refuses

static bool IsCandidate(const TEditNode& node, const TEditNode& other, LinkHeightMode mode, u16 linkFlags) {
	const f32 rise = other.pos.y - node.pos.y;
	if (std::abs(rise) < std::abs(nd_linkautoheightdiff.Float())) {
		return false;
	}
	if (mode == LHM_CLEAR) {
		return node.FindLink(other, linkFlags) != nullptr;
	}
	return (mode != LHM_DOWN || rise <= 0) && (mode != LHM_UP || rise >= 0) && !node.FindLink(other);
}

void CNodeEditor::LinkSelectedNodes(LinkHeightMode mode, u16 linkFlags) {
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		TEditNode* nearest = nullptr;
		for (i32 otherId : nodes) {
			TEditNode& other = nodes[otherId];
			if (node.isSelected && other.isSelected && id != otherId && IsCandidate(node, other, mode, linkFlags) &&
			    (!nearest || Distance(node.pos, other.pos) < Distance(node.pos, nearest->pos))) {
				nearest = &other;
			}
		}
		if (nearest && mode == LHM_CLEAR) {
			node.DeleteLink(*nearest, linkFlags);
		} else if (nearest) {
			SetMeasuredLink(node, *nearest, linkFlags);
		}
	}
}
