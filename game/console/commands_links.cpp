// Links of the navigation graph, in the node editor.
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

void Cmd_setnodelink(CVarsContainer& words) {
	// In the order of LinkOperation.
	static constexpr const char* OPERATIONS[] = {"unset", "set", "setfasttested", "setnontested", "setflags", "unsetflags", "printinfo"};
	CNodeEditor* editor = GetOpenNodeEditor();
	if (!editor) {
		return;
	}
	const i32 operation = FindWord(OPERATIONS, words.GetString(1));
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
	const i32 mode = FindWord(MODES, words.GetString(1));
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

PLAIN_COMMAND(filterlinks, GetOpenNodeEditor(), FilterLinks(IsWord(words, 1, "exact"), words.GetInt(2) != 0))
PLAIN_COMMAND(linkallnodes, GetOpenNodeEditor(), LinkAllNodes())
PLAIN_COMMAND(linkflynodes, GetOpenNodeEditor(), LinkFlyNodes(IsWord(words, 1, "selected")))
PLAIN_COMMAND(linkotherlink, GetOpenNodeEditor(), LinkOtherLink(IsWord(words, 1, "testdiff")))
PLAIN_COMMAND(recalclinksfordoor, GetOpenNodeEditor(), RecalcDoorLinks())
PLAIN_COMMAND(delonewaylinks, GetOpenNodeEditor(), DeleteOneWayLinks(NLF_AUTO))
PLAIN_COMMAND(delalllinks, GetOpenNodeEditor(), DeleteAllLinks())
PLAIN_COMMAND(delduplinks, GetOpenNodeEditor(), DeleteDuplicateLinks())
PLAIN_COMMAND(sortlinks, GetOpenNodeEditor(), SortAllLinks())
PLAIN_COMMAND(filterdoorlinks, GetOpenNodeEditor(), FilterDoorLinks())
PLAIN_COMMAND(filterairlinks, GetOpenNodeEditor(), FilterAirLinks())
PLAIN_COMMAND(checkdifflinks, GetOpenNodeEditor(), CheckDiffLinks())
