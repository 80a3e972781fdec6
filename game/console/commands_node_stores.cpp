// The navigation graphs of the running level as a whole, and copying them into the node editor and back.
#include <cstring>
#include <string_view>

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/navigation/obstacles/link_locker.h"
#include "game/console/node_edit_command.h"
#include "game/entities/manager/entity_manager.h"

static bool HasNodes() {
	if (!g_pGroundNodes) {
		gm->Printf("Node system not loaded!");
	}
	return g_pGroundNodes != nullptr;
}

// Null, and also the word "none", means the level's own file.
static const char* FileWord(const CVarsContainer& words) {
	return words.count > 1 && !EqualNoCase(words.GetString(1), "none") ? words.GetString(1) : nullptr;
}

void Cmd_savenodes(CVarsContainer& words) {
	if (!HasNodes()) {
		return;
	}
	if (!g_pGroundNodes->SaveStorage(FileWord(words))) {
		gm->Printf("Can`t save nodes");
	}
	if (g_pFlyNodes && g_pFlyNodes->nodeCount > 0 && !g_pFlyNodes->SaveStorage(FileWord(words))) {
		gm->Printf("Can`t save fly nodes");
	}
}

void Cmd_loadnodes(CVarsContainer& words) {
	if (!HasNodes()) {
		return;
	}
	if (!g_pGroundNodes->LoadStorage(FileWord(words))) {
		gm->Printf("Can`t load nodes");
	} else if (g_pEM->GetEntityCount() > 0) {
		// Links find their doors when a level starts, but this one is running already.
		g_pGroundNodes->CheckDoorLinks();
	}
	if (!g_pFlyNodes || !g_pFlyNodes->LoadStorage(FileWord(words))) {
		gm->Printf("Can`t load fly nodes");
	}
}

void Cmd_indexnodes(CVarsContainer& words) {
	if (HasNodes()) {
		g_pGroundNodes->IndexNodes(words.count < 2 || strcmp(words.GetString(1), "nofilter") != 0);
	}
}

void Cmd_checklinksfordoor(CVarsContainer& words) {
	if (HasNodes()) {
		g_pGroundNodes->ReportDoorLinks();
	}
}

void Cmd_badlinkstat(CVarsContainer& words) {
	if (HasNodes()) {
		g_pGroundNodes->BadLinkStat();
	}
}

// --- The node editor's copy of a graph

void Cmd_begineditnodes(CVarsContainer& words) {
	if (g_pNodeEditor) {
		gm->Printf("Already edited");
	} else if (!CNodeEditor::Create()) {
		gm->Printf("Cant start node editor");
	}
}

void Cmd_endeditnodes(CVarsContainer& words) {
	EditNodes([](CNodeEditor&) { CNodeEditor::Destroy(); });
}

static i32 GetStoreKind(const CVarsContainer& words, i32 index) {
	return words.count > index && EqualNoCase(words.GetString(index), "fly") ? NSK_FLY : NSK_GROUND;
}

PLAIN_COMMAND(loadeditnodes, GetOpenNodeEditor(), LoadFromStorage(GetStoreKind(words, 1)))

void Cmd_accepteditnodes(CVarsContainer& words) {
	static constexpr const char* NUMBERINGS[] = {"sort", "unsort", "random"}; // in the order of NodeNumbering
	if (!HasNodes()) {
		return;
	}
	EditNodes([&](CNodeEditor& editor) {
		const i32 numbering = FindWord(NUMBERINGS, words.count > 1 ? words.GetString(1) : "unsort");
		if (numbering == -1) {
			PrintLines({"", "", "Allowed switches:", " *unsort", "  sort", "  random"});
		} else if (CNodeStorage* store = editor.GetStorage()) {
			store->AcceptEditNodes(NodeNumbering(numbering));
		}
	});
}

void Cmd_saveeditorsnodes(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		if (!editor.SaveEditorFile(words.GetString(1))) {
			gm->Printf("Cant save nodes from node editor");
		}
	});
}

void Cmd_loadeditorsnodes(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		if (!editor.LoadEditorFile(FileWord(words), GetStoreKind(words, 2))) {
			gm->Printf("Cant load nodes for node editor");
		}
	});
}

void Cmd_nodesinfo(CVarsContainer& words) {
	const std::string_view what = words.GetString(1);
	if (what == "resetbad") {
		if (HasNodes()) {
			// Entities that rest on links continue to block them.
			CLinkLocker::UnlockAll(NSK_GROUND);
			g_pGroundNodes->ResetLinks();
			CLinkLocker::LockAll(NSK_GROUND);
		}
	} else if (what == "nodeditor" || (g_pNodeEditor && what != "worknodes")) {
		EditNodes([](const CNodeEditor& editor) { editor.PrintInfo(); });
	} else if (HasNodes()) {
		g_pGroundNodes->PrintInfo();
	}
}
