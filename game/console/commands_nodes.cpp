// Single nodes of the graph in the node editor: making, moving, selecting and grouping them.
#include <algorithm>

#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/console/node_edit_command.h"
#include "game/entities/manager/entity_manager.h"

// --- Making, moving, deleting

void Cmd_addnode(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, const CEntity& here) { editor.AddNode(here.origin + QVec3{0, 200, 0}); });
}

void Cmd_delnode(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, const CEntity& here) {
		const i32 id = editor.FindNearestNode(here.origin);
		if (editor.DeleteNode(id)) {
			gm->Printf("Node id:%d is deleted", id);
		} else {
			gm->Printf("Can`t find node");
		}
	});
}

void Cmd_delselnodes(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.DeleteSelectedNodes(); });
}

void Cmd_movenode(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, const CEntity& here) { editor.MoveNearestNode(here.origin); });
}

void Cmd_exactmovenode(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.ToggleExactMove(); });
}

void Cmd_modifynodespos(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		if (HasWords(words, 1, "Too small parameters")) {
			const QVec3 offset = words.GetVector(1);
			gm->Printf("Shift marked nodes to %f %f %f", offset.x, offset.y, offset.z);
			editor.ShiftSelectedNodes(offset);
		}
	});
}

void Cmd_fakenodeoperations(CVarsContainer& words) {
	EditNodesHere([&](CNodeEditor& editor, const CEntity&) { editor.FakeNodeOperation(words.GetString(1)); });
}

// --- Selecting

void Cmd_setcurnode(CVarsContainer& words) {
	EditNodesHere([&](CNodeEditor& editor, const CEntity& here) {
		const bool isFirst = IsWord(words, 1, "first");
		if (isFirst || IsWord(words, 1, "second")) {
			editor.PickNode(here.origin, isFirst);
		}
	});
}

static f32 GetRadius(const CVarsContainer& words) {
	return words.count > 1 ? words.GetFloat(1) : 3000;
}

void Cmd_selnodesaround(CVarsContainer& words) {
	EditNodesHere([&](CNodeEditor& editor, const CEntity& here) { editor.SelectNodesAround(here.origin, GetRadius(words)); });
}

void Cmd_selnodesinsphere(CVarsContainer& words) {
	EditNodesHere([&](CNodeEditor& editor, const CEntity& here) { editor.SelectNodesInSphere(here.origin, GetRadius(words)); });
}

void Cmd_unselectnormalnodes(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.UnselectNormalNodes(); });
}

void Cmd_set_nodeeditor_dbgent(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		if (!HasWords(words, 1, "Entity name?????")) {
			return;
		}
		if (const CEntity* entity = g_pEM->FindEntityByName(words.GetString(1))) {
			editor.debugEntity = entity->GetRef();
		} else {
			gm->Printf("Entity \"%s\" not exist!!!", words.GetString(1));
		}
	});
}

static void SelectByNumber(CNodeEditor& editor, const CVarsContainer& words) {
	if (words.count <= 2) {
		return;
	}
	if (TEditNode* node = editor.GetNode(words.GetInt(2))) {
		node->isSelected = !node->isSelected;
	} else {
		gm->Printf("Invalid node number");
	}
}

void Cmd_selectnodes(CVarsContainer& words) {
	// In the order of NodeSelectionMode.
	static constexpr const char* MODES[] = {"selectall",     "unselectall",        "invert",
	                                        "selectbyflag",  "unselectbyflag",     "invertbyflag",
	                                        "selectinvalid", "selectwithoutlinks", "selectindbgent"};
	EditNodes([&](CNodeEditor& editor) {
		if (IsWord(words, 1, "bynumber")) {
			SelectByNumber(editor, words);
			return;
		}
		const auto* found = std::ranges::find_if(MODES, [&](const char* mode) { return IsWord(words, 1, mode); });
		if (found == std::end(MODES)) {
			PrintLines({"", "", "Allowed switches:", "  selectall", "  unselectall", "  invert", "  selectinvalid",
			            "  selectbyflag <node flag>", "  unselectbyflag <node flag>", "  invertbyflag <node flag>",
			            "  bynumber <node number>", "  selectwithoutlinks", "  selectindbgent", ""});
			return;
		}
		const auto mode = NodeSelectionMode(found - MODES);
		const bool needsFlag = mode >= NSM_SELECT_BY_FLAG && mode <= NSM_INVERT_BY_FLAG;
		if (mode == NSM_SELECT_IN_DEBUG_ENTITY && !editor.debugEntity.Get()) {
			gm->Printf("!!!Debug entity is not set!!!");
		} else if (!needsFlag || words.count > 2) {
			editor.SelectNodes(mode, words.GetString(2));
		}
	});
}

// --- Flags and groups

void Cmd_setnodeflag(CVarsContainer& words) {
	EditNodes([](CNodeEditor& editor) { editor.OpenNodeFlagMenu(); });
}

void Cmd_setnodegroupflag(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		const bool isSet = IsWord(words, 1, "set");
		if (isSet || IsWord(words, 1, "unset")) {
			editor.OpenGroupFlagMenu(isSet);
		}
	});
}

void Cmd_setgroupnodes(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, const CEntity&) { editor.SetGroupNodes(); });
}

void Cmd_ungroupnodes(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, const CEntity&) { editor.UngroupNodes(); });
}

void Cmd_selectgroupnodes(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, const CEntity&) { editor.SelectGroupNodes(); });
}

void Cmd_addnodestogroup(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, const CEntity&) { editor.AddNodesToGroup(); });
}

void Cmd_selectnodesingroup(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, const CEntity&) { editor.SelectNodesInGroup(); });
}

void Cmd_addgroupnodes(CVarsContainer& words) {
	EditNodesHere([](CNodeEditor& editor, CEntity& here) { editor.AddGroupNodes(here); });
}
