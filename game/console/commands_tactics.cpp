// Safe places and other tactical points of the graph in the node editor.
#include <algorithm>
#include <bit>
#include <cstring>
#include <string_view>

#include "engine/game_import.h"
#include "game/ai/navigation/graph/tactic_flags.h"
#include "game/ai/navigation/search/tactic_angle.h"
#include "game/console/node_edit_command.h"

// 0 for another word.
static u32 GetFlag(const char* word) {
	const auto* row =
		std::ranges::find_if(TACTIC_FLAG_NAMES, [word](const TTacticFlagName& row) { return !std::strcmp(row.command, word); });
	return row == std::end(TACTIC_FLAG_NAMES) ? 0 : row->flag;
}

namespace {

// The flags to look for or to set, and the flags that must not be there or that are to be cleared. The words "include" and
// "exclude" say which of them the following flags belong to.
struct FlagMasks {
	u32 include = 0;
	u32 exclude = 0;
	bool isExcluding = false;

	bool Read(const char* word) {
		const u32 flag = GetFlag(word);
		if (flag) {
			(isExcluding ? exclude : include) |= flag;
			return true;
		}
		const bool isExclude = !std::strcmp(word, "exclude");
		isExcluding = isExclude;
		return isExclude || !std::strcmp(word, "include");
	}
};

} // namespace

void Cmd_selsafersbyflags(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		if (!HasWords(words, 1, "Need parametrs")) {
			return;
		}
		FlagMasks masks;
		bool needsAll = false;
		for (i32 i = 1; i < words.count; i++) {
			const std::string_view word = words.GetString(i);
			if (word == "all") {
				editor.SelectSafersByFlags(NTF_SAFERS, 0, false);
				return;
			}
			if (word == "?") {
				PrintLines({"selsafersbyflags include <flag> exclude <flag> [or and]",
				            "flag: [ wallsafer_enable, ducksafer_enable, lowsafer_enable, reloadsafer_enable ]",
				            "flag: [ left, right, duck, random_duck, hide, shoot_only, grenade_only, noarmattack ]",
				            "flag: [ angle_15, angle_25, angle_35, angle_45, angle_60, angle_75, angle_90 ]",
				            "flag \"all\" for select all safers"});
				return;
			}
			if (word == "and" || word == "or") {
				needsAll = word == "and";
			} else if (!masks.Read(words.GetString(i))) {
				gm->Printf("Bad param \"%s\"", words.GetString(i));
				return;
			}
		}
		editor.SelectSafersByFlags(masks.include, masks.exclude, needsAll);
	});
}

void Cmd_editsafergroup(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		if (!HasWords(words, 1, "Need parametrs")) {
			return;
		}
		FlagMasks masks;
		for (i32 i = 1; i < words.count; i++) {
			if (IsWord(words, i, "?")) {
				gm->Printf("editsafergroup <safer_type> include <include flags> exclude <exclude flags>");
				return;
			}
			if (!masks.Read(words.GetString(i))) {
				gm->Printf("Bad param \"%s\"", words.GetString(i));
				return;
			}
		}
		const u32 angles = masks.include & NTF_ANGLES;
		if (!std::has_single_bit(masks.include & NTF_SAFERS)) {
			gm->Printf("Need 1 safertype");
		} else if (angles && !std::has_single_bit(angles)) {
			gm->Printf("Need 1 angle");
		} else {
			editor.EditSaferGroup(masks.include, masks.exclude);
		}
	});
}

// Without any words the menu asks for everything.
static void SetupSafer(CNodeEditor& editor, CEntity& here, const CVarsContainer& words) {
	const TEditNode* node = editor.GetNode(editor.currentNode);
	if (!node) {
		gm->Printf("node is not set");
		return;
	}
	i32 slot = -1, next = 1;
	if (words.count > 1) {
		const char digit = words.GetString(1)[0];
		if (digit >= '0' && digit <= '3') {
			slot = words.GetInt(next++);
		} else {
			const auto* free = std::ranges::find(node->tactics, 0u, &TNodeFileTactic::flags);
			if (free == std::end(node->tactics)) {
				gm->Printf("Enter #tactic");
				return;
			}
			slot = i32(free - node->tactics);
		}
	}
	u32 flags = 0;
	for (; next < words.count; next++) {
		const u32 flag = GetFlag(words.GetString(next));
		if (!flag) {
			gm->Printf("Bad param \"%s\"", words.GetString(next));
			return;
		}
		flags |= flag;
	}
	QVec3 forward;
	here.GetForward(forward);
	editor.SetupSafer(forward, here.origin, flags, slot);
}

void Cmd_setupsafer(CVarsContainer& words) {
	EditNodesHere([&](CNodeEditor& editor, CEntity& here) {
		if (words.count > 1 && IsWord(words, 1, "?")) {
			PrintLines({"setupsafer [# tactic] <safer type>",
			            "[ left, right, duck, random_duck, hide, shoot_only, grenade_only, noarmattack, ",
			            "angle_15(25, 35, 45, 60, 75, 90) ]", "  # tactic: 0, 1, 2, 3", "  safer types: wallsafer_enable",
			            "               ducksafer_enable", "               lowsafer_enable", "               reloadsafer_enable"});
		} else {
			SetupSafer(editor, here, words);
		}
	});
}

void Cmd_setreloadnode(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, CEntity& here) {
		QVec3 forward;
		here.GetForward(forward);
		editor.SetReloadTactic(forward);
	});
}

PLAIN_COMMAND(setupcamper, GetNodeEditorHere(), SetupCamper(GetDebugEntity()->origin))
PLAIN_COMMAND(settacticradius, GetNodeEditorHere(), SetTacticRadius(GetDebugEntity()->origin))
PLAIN_COMMAND(packtactics, GetOpenNodeEditor(), PackTactics())

void Cmd_setsafeanglelimit(CVarsContainer& words) {
	if (HasWords(words, 2, "Usage: setsafeanglelimit <angle for common safer> <angle for anim safer>")) {
		SetSafeAngleLimit(words.GetFloat(1), words.GetFloat(2));
	}
}
