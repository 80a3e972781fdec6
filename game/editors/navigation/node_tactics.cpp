// Cover and places for campers. Each node has four slots for them, and any of these may be empty until PackTactics has run.
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/editors/navigation/node_editor.h"
#include "game/editors/navigation/node_menus.h"

static constexpr u32 KINDS = NTF_SAFERS | NTF_CAMPER; // a slot with one of them is in use

void CNodeEditor::SetupSafer(const QVec3& direction, const QVec3& position, u32 tacticFlags, i32 slot) {
	const TEditNode* node = GetNode(currentNode);
	if (!node) {
		return;
	}
	appliesToSelection = false;
	TNavTactic tactic{Normalized(direction), Distance(node->pos, position), tacticFlags};
	if (slot < 0 || slot >= MAX_NODE_TACTICS) {
		ShowTacticFlagMenu({tactic.dir, tactic.distance, tactic.flags});
		return;
	}
	tactic.ValidateFlags();
	ApplyTactic({tactic.dir, tactic.distance, tactic.flags}, slot);
}

// The menu has no entry for the camper's flag, so the tactic already has it at the start.
void CNodeEditor::SetupCamper(const QVec3& position) {
	appliesToSelection = true;
	ShowTacticFlagMenu({position, 0, NTF_CAMPER});
}

static void ApplyToNode(TEditNode& node, const TNodeFileTactic& tactic, i32 slot) {
	if (tactic.flags & NTF_SAFERS) {
		node.flags |= NNF_COVER;
		node.tactics[slot] = tactic;
	} else if (tactic.flags & NTF_CAMPER) {
		const QVec3 way = tactic.dir - node.pos; // here it holds a point
		node.flags |= NNF_CAMPER;
		node.tactics[slot] = {Normalized(way), VectorLength(way), tactic.flags};
	} else {
		node.tactics[slot] = {};
		if (std::ranges::none_of(node.tactics, [](const TNodeFileTactic& other) { return other.flags & KINDS; })) {
			node.flags &= u16(~(NNF_COVER | NNF_CAMPER));
		}
	}
}

void CNodeEditor::ApplyTactic(const TNodeFileTactic& tactic, i32 slot) {
	if (!appliesToSelection) {
		if (TEditNode* node = GetNode(currentNode)) {
			ApplyToNode(*node, tactic, slot);
		}
		return;
	}
	for (i32 id : nodes) {
		if (nodes[id].isSelected) {
			ApplyToNode(nodes[id], tactic, slot);
		}
	}
}

void CNodeEditor::SetReloadTactic(const QVec3& direction) {
	if (!GetNode(currentNode)) {
		gm->Printf("Node is not selected");
	} else if (!SetNodeTactic(currentNode, 0, "reload_safer_enable", direction, 0)) {
		gm->Printf("Can't set reload tactic");
	}
}

bool CNodeEditor::SetNodeTactic(i32 id, i32 slot, const char* flagName, const QVec3& direction, f32 distance) {
	TEditNode* node = GetNode(id);
	if (!node || slot < 0 || slot >= MAX_NODE_TACTICS) {
		return false;
	}
	const u32 flag = GetTacticFlagByName(flagName);
	node->flags |= NNF_COVER;
	node->tactics[slot] = flag ? TNodeFileTactic{Normalized(direction), distance, flag} : TNodeFileTactic();
	return true;
}

void CNodeEditor::SetTacticRadius(const QVec3& position) {
	TEditNode* node = GetNode(currentNode);
	const i32 slot = nd_tacticnumber.Int();
	if (node && slot >= 0 && slot < std::min(node->tacticCount, MAX_NODE_TACTICS) && (node->tactics[slot].flags & KINDS)) {
		node->tactics[slot].distance = Distance(node->pos, position);
	}
}

// --- Many tactics at once. Both skip tactics without a distance, such as places for reloading

void CNodeEditor::EditSaferGroup(u32 setFlags, u32 clearFlags) {
	for (i32 id : nodes) {
		if (!nodes[id].isSelected || !(nodes[id].flags & NNF_COVER)) {
			continue;
		}
		for (TNodeFileTactic& tactic : nodes[id].tactics) {
			if (tactic.distance != 0 && (tactic.flags & setFlags & NTF_SAFERS)) {
				tactic.flags = (tactic.flags & ~clearFlags) | setFlags;
			}
		}
	}
}

void CNodeEditor::SelectSafersByFlags(u32 mustHave, u32 mustNotHave, bool all) {
	const auto matches = [&](const TNodeFileTactic& tactic) {
		const u32 wanted = tactic.flags & mustHave, unwanted = tactic.flags & mustNotHave;
		return tactic.distance != 0 && (all ? wanted == mustHave && (!mustNotHave || unwanted != mustNotHave) : wanted && !unwanted);
	};
	for (i32 id : nodes) {
		nodes[id].isSelected |= (nodes[id].flags & NNF_COVER) && std::ranges::any_of(nodes[id].tactics, matches);
	}
}

void CNodeEditor::PackTactics() {
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		const auto isFree = [](const TNodeFileTactic& tactic) { return !(tactic.flags & KINDS); };
		const auto rest = std::ranges::remove_if(node.tactics, isFree);
		node.tacticCount = i32(rest.begin() - node.tactics);
		std::ranges::fill(rest, TNodeFileTactic());
		node.flags |= node.tacticCount ? NNF_COVER : 0;
	}
}
