// A menu closes when something is chosen from it, so editing a tactic opens a new menu for each step. Each menu has its own
// copy of the tactic, which the host returns exactly once. The copies are in memory that outlives the editor, because it
// may be closed while a menu is open.
#include "game/editors/navigation/node_menus.h"

#include <cstring>

#include "game/ai/navigation/graph/tactic_flags.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/text_tools.h"
#include "game/editors/menu_texts.h"
#include "game/editors/navigation/node_editor.h"

static constexpr struct {
	const char* key;
	const char* name;
} NODE_FLAGS[] = {
	// In the order of the bits, from bit 0.
	{"F", "flee"},    {"D", "duck"},    {"C", "cover"},       {"O", "door"},     {"J", "air"},    {"N", "nostop"},
	{"A", "action"},  {"S", "sloping"}, {"E", "forced"},      {"U", "accurate"}, {"M", "master"}, {"P", "camper"},
	{"Z", "analyze"}, {"G", "edge"},    {"T", "telekinetic"}, {"L", "fly"},
};
static constexpr i32 NODE_FLAG_COUNT = i32(std::size(NODE_FLAGS));

u16 GetNodeFlagByName(const char* name) {
	for (i32 i = 0; name && i < NODE_FLAG_COUNT; i++) {
		if (!std::strcmp(NODE_FLAGS[i].name, name)) {
			return u16(1 << i);
		}
	}
	return 0;
}

u32 GetTacticFlagByName(const char* name) {
	for (i32 i = 0; name && i < TACTIC_MENU_FLAGS; i++) {
		if (!std::strcmp(TACTIC_FLAG_NAMES[i].menu, name)) {
			return TACTIC_FLAG_NAMES[i].flag;
		}
	}
	return 0;
}

// --- Tactics

static constexpr i32 LEFT = 20;

static void FreeMenuRecord(intptr_t user) {
	auto* tactic = reinterpret_cast<TNodeFileTactic*>(user);
	DeleteObject(tactic);
}

static bool ShowWithCopy(const MenuTexts& texts, const TNodeFileTactic& tactic, PopupMenuRecord menu, bool hasKeys) {
	auto* copy = MakeObject<TNodeFileTactic>(TAG_PERMANENT, tactic);
	menu.release = FreeMenuRecord;
	menu.user = reinterpret_cast<intptr_t>(copy);
	const bool isShown = copy && texts.Show(menu, hasKeys);
	if (!isShown) {
		DeleteObject(copy);
	}
	return isShown;
}

static i32 TacticSlotMenuCallback(i32 item, intptr_t user) {
	const TNodeFileTactic tactic = *reinterpret_cast<const TNodeFileTactic*>(user);
	if (g_pNodeEditor && item >= 0 && item < MAX_NODE_TACTICS) {
		g_pNodeEditor->ApplyTactic(tactic, item);
	} else if (g_pNodeEditor && item == MAX_NODE_TACTICS) {
		ShowTacticFlagMenu(tactic);
	}
	return 1;
}

static void ShowTacticSlotMenu(const TNodeFileTactic& tactic) {
	MenuTexts texts;
	for (i32 slot = 0; slot < MAX_NODE_TACTICS; slot++) {
		texts.Add(nullptr, MakeText("Tactic #%d", slot).text);
	}
	texts.Add(nullptr, "Else flag");
	texts.Add(nullptr, "Cancel");
	ShowWithCopy(texts, tactic, {.callback = TacticSlotMenuCallback, .left = LEFT, .top = 150}, false);
}

static i32 TacticFlagMenuCallback(i32 item, intptr_t user) {
	TNodeFileTactic tactic = *reinterpret_cast<const TNodeFileTactic*>(user);
	if (!g_pNodeEditor || item < 0 || item > TACTIC_MENU_FLAGS) {
		return 1;
	}
	if (item == TACTIC_MENU_FLAGS) {
		ShowTacticSlotMenu(tactic);
		return 1;
	}
	// The latest choice overrides earlier ones, even if it was switched off.
	const u32 chosen = TACTIC_FLAG_NAMES[item].flag;
	TNavTactic changed{.flags = tactic.flags ^ chosen};
	for (const TTacticRule& rule : TACTIC_RULES) {
		changed.flags &= rule.flag == chosen ? ~rule.excluded : ~0u;
	}
	changed.ValidateFlags();
	tactic.flags = changed.flags;
	ShowTacticFlagMenu(tactic);
	return 1;
}

bool ShowTacticFlagMenu(const TNodeFileTactic& tactic) {
	MenuTexts texts;
	for (i32 i = 0; i < TACTIC_MENU_FLAGS; i++) {
		const TTacticFlagName& row = TACTIC_FLAG_NAMES[i];
		texts.AddFlag(row.key, row.menu, tactic.flags & row.flag, "\\$FFFF0000$\\%s: %s");
	}
	texts.Add("RETURN", "ENTER: Accept");
	texts.Add("ESCAPE", "ESC: Cancel");
	return ShowWithCopy(texts, tactic, {.callback = TacticFlagMenuCallback, .left = LEFT, .top = 100}, true);
}

// --- Nodes

static i32 NodeFlagMenuCallback(i32 item, intptr_t use) {
	if (!g_pNodeEditor || item < 0 || item >= NODE_FLAG_COUNT) {
		return 1;
	}
	const u16 flag = u16(1 << item);
	if (TEditNode* node = g_pNodeEditor->GetNode(i32(use))) {
		node->flags ^= flag;
		return 1;
	}
	for (i32 id : g_pNodeEditor->nodes) {
		TEditNode& node = g_pNodeEditor->nodes[id];
		if (node.isSelected && use == NFMU_SET_AT_SELECTED) {
			node.flags |= flag;
		} else if (node.isSelected && use == NFMU_CLEAR_AT_SELECTED) {
			node.flags &= u16(~flag);
		}
	}
	return 1;
}

bool ShowNodeFlagMenu(intptr_t use, u16 present) {
	MenuTexts texts;
	for (i32 i = 0; i < NODE_FLAG_COUNT; i++) {
		texts.AddFlag(NODE_FLAGS[i].key, NODE_FLAGS[i].name, present & (1 << i), "%s: \\$FFFF0000$\\%s");
	}
	texts.Add("ESCAPE", "ESC: Cancel");
	return texts.Show({.callback = NodeFlagMenuCallback, .user = use, .left = LEFT, .top = 150}, true);
}

void CNodeEditor::OpenNodeFlagMenu() {
	if (const TEditNode* node = GetNode(currentNode)) {
		ShowNodeFlagMenu(currentNode, node->flags);
	}
}

void CNodeEditor::OpenGroupFlagMenu(bool set) {
	ShowNodeFlagMenu(set ? NFMU_SET_AT_SELECTED : NFMU_CLEAR_AT_SELECTED, 0);
}
