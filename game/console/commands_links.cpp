// Links of the navigation graph, in the node editor.
#include <cstring>

#include "engine/game_import.h"
#include "game/ai/navigation/graph/nav_drawing.h"
#include "game/console/node_edit_command.h"

// Reads the names of flags from that word on; "all" ends the list. False when a word isn't a flag.
static bool ReadLinkFlags(const CVarsContainer& words, i32 first, u16& flags) {
	flags = 0;
	for (i32 i = first; i < words.count; i++) {
		if (IsWord(words, i, "all")) {
			flags = 0xFFFF;
			return true;
		}
		const u16 flag = LinkFlagByName(words.GetString(i));
		if (!flag) {
			return false;
		}
		flags |= flag;
	}
	return true;
}

// The number of the row with that name, or -1.
template <size_t count>
static i32 FindName(const char* const (&names)[count], const char* name) {
	for (size_t i = 0; i < count; i++) {
		if (strcmp(names[i], name) == 0) {
			return i32(i);
		}
	}
	return -1;
}

void Cmd_setnodelink(CVarsContainer& words) {
	// In the order of LinkOperation.
	static constexpr const char* OPERATIONS[] = {"unset", "set", "setfasttested", "setnontested", "setflags", "unsetflags", "printinfo"};
	CNodeEditor* editor = GetOpenNodeEditor();
	if (!editor) {
		return;
	}
	const i32 operation = FindName(OPERATIONS, words.GetString(1));
	const bool isOneWay = words.count < 3 || IsWord(words, 2, "oneway");
	u16 flags;
	if (operation == -1 || !(isOneWay || IsWord(words, 2, "twoway")) || !ReadLinkFlags(words, 3, flags)) {
		gm->Printf("Usage: setnodelink {set|unset|setnontested|setfasttested|setflags|printinfo|unsetflags} {oneway|twoway} [link flags]");
		gm->Printf("Allowed link flags: jump|auto|cool|door|diff|fake|idle|climblow|climbhi|climbhiwide");
		return;
	}
	editor->SetNodeLink(LinkOperation(operation), isOneWay, flags);
}

void Cmd_linkselectednodes(CVarsContainer& words) {
	// In the order of LinkHeightMode.
	static constexpr const char* MODES[] = {"clear", "updown", "downup", "both"};
	CNodeEditor* editor = GetOpenNodeEditor();
	if (!editor || !HasWords(words, 1, "Usage: linkselectednodes updown|downup|both|clear [flags1|flags2|...]")) {
		return;
	}
	const i32 mode = FindName(MODES, words.GetString(1));
	u16 flags;
	if (mode == -1) {
		gm->Printf("Incorrect mode allowed updown|downup|both|clear");
	} else if (!ReadLinkFlags(words, 2, flags)) {
		gm->Printf("Incorrect flags");
	} else {
		editor->LinkSelectedNodes(LinkHeightMode(mode), flags);
	}
}

void Cmd_linknodes(CVarsContainer& words) {
	CNodeEditor* editor = GetOpenNodeEditor();
	if (editor && words.count > 1 && !IsWord(words, 1, "onlymarkered")) {
		gm->Printf("Usage: linknodes [onlymarkered]");
	} else if (editor) {
		editor->LinkSelectedNodes(words.count > 1);
	}
}

void Cmd_recalclinks(CVarsContainer& words) {
	bool full = false, isDeleting = true;
	for (i32 i = 1; i < words.count; i++) {
		full |= IsWord(words, i, "full");
		isDeleting &= !IsWord(words, i, "nodelete");
	}
	EditNodes([&](CNodeEditor& editor) { editor.RecalcLinks(full, isDeleting); });
}

void Cmd_filterlinks(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) { editor.FilterLinks(IsWord(words, 1, "exact"), words.GetInt(2) != 0); });
}

void Cmd_linkallnodes(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.LinkAllNodes(); });
}

void Cmd_linkflynodes(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) { editor.LinkFlyNodes(IsWord(words, 1, "selected")); });
}

void Cmd_linkotherlink(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) { editor.LinkOtherLink(IsWord(words, 1, "testdiff")); });
}

void Cmd_recalclinksfordoor(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.RecalcDoorLinks(); });
}

void Cmd_delonewaylinks(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.DeleteOneWayLinks(NLF_AUTO); });
}

void Cmd_delalllinks(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.DeleteAllLinks(); });
}

void Cmd_delduplinks(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.DeleteDuplicateLinks(); });
}

void Cmd_sortlinks(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.SortAllLinks(); });
}

void Cmd_filterdoorlinks(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.FilterDoorLinks(); });
}

void Cmd_filterairlinks(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.FilterAirLinks(); });
}

void Cmd_checkdifflinks(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.CheckDiffLinks(); });
}
