// Single nodes of the graph in the node editor: making, moving, selecting and grouping them.
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/console/node_edit_command.h"
#include "game/entities/manager/entity_manager.h"

// --- Making, moving, deleting

PLAIN_COMMAND(addnode, GetNodeEditorHere(), AddNode(GetDebugEntity()->origin + QVec3{0, 200, 0}))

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

PLAIN_COMMAND(delselnodes, GetOpenNodeEditor(), DeleteSelectedNodes())
PLAIN_COMMAND(movenode, GetNodeEditorHere(), MoveNearestNode(GetDebugEntity()->origin))
PLAIN_COMMAND(exactmovenode, GetOpenNodeEditor(), ToggleExactMove())

void Cmd_modifynodespos(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		if (HasWords(words, 1, "Too small parameters")) {
			const QVec3 offset = words.GetVector(1);
			gm->Printf("Shift marked nodes to %f %f %f", offset.x, offset.y, offset.z);
			editor.ShiftSelectedNodes(offset);
		}
	});
}

PLAIN_COMMAND(fakenodeoperations, GetNodeEditorHere(), FakeNodeOperation(words.GetString(1)))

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

PLAIN_COMMAND(selnodesaround, GetNodeEditorHere(), SelectNodesAround(GetDebugEntity()->origin, GetRadius(words)))
PLAIN_COMMAND(selnodesinsphere, GetNodeEditorHere(), SelectNodesInSphere(GetDebugEntity()->origin, GetRadius(words)))
PLAIN_COMMAND(unselectnormalnodes, GetOpenNodeEditor(), UnselectNormalNodes())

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
		const auto mode = NodeSelectionMode(FindWord(MODES, words.GetString(1)));
		if (mode == -1) {
			PrintLines({"", "", "Allowed switches:", "  selectall", "  unselectall", "  invert", "  selectinvalid",
			            "  selectbyflag <node flag>", "  unselectbyflag <node flag>", "  invertbyflag <node flag>",
			            "  bynumber <node number>", "  selectwithoutlinks", "  selectindbgent", ""});
			return;
		}
		const bool needsFlag = mode >= NSM_SELECT_BY_FLAG && mode <= NSM_INVERT_BY_FLAG;
		if (mode == NSM_SELECT_IN_DEBUG_ENTITY && !editor.debugEntity.Get()) {
			gm->Printf("!!!Debug entity is not set!!!");
		} else if (!needsFlag || words.count > 2) {
			editor.SelectNodes(mode, words.GetString(2));
		}
	});
}

// --- Flags and groups

PLAIN_COMMAND(setnodeflag, GetOpenNodeEditor(), OpenNodeFlagMenu())

void Cmd_setnodegroupflag(CVarsContainer& words) {
	EditNodes([&](CNodeEditor& editor) {
		const bool isSet = IsWord(words, 1, "set");
		if (isSet || IsWord(words, 1, "unset")) {
			editor.OpenGroupFlagMenu(isSet);
		}
	});
}

PLAIN_COMMAND(setgroupnodes, GetNodeEditorHere(), SetGroupNodes())
PLAIN_COMMAND(ungroupnodes, GetNodeEditorHere(), UngroupNodes())
PLAIN_COMMAND(selectgroupnodes, GetNodeEditorHere(), SelectGroupNodes())
PLAIN_COMMAND(addnodestogroup, GetNodeEditorHere(), AddNodesToGroup())
PLAIN_COMMAND(selectnodesingroup, GetNodeEditorHere(), SelectNodesInGroup())
PLAIN_COMMAND(addgroupnodes, GetNodeEditorHere(), AddGroupNodes(*GetDebugEntity()))
