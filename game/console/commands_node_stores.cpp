// The navigation graphs of the running level as a whole.
#include <cstring>

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/console/command_tools.h"
#include "game/entities/manager/entity_manager.h"

static bool HasNodes() {
	if (!g_pGroundNodes) {
		gm->Printf("Node system not loaded!");
	}
	return g_pGroundNodes;
}

// Null stands for the level's own file; so does the word "none".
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
		// The level runs, and its start was when links found their doors.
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
