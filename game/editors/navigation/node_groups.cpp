// Groups of nodes that move together, and moving them with the mouse.
#include <cstring>

#include "engine/game_import.h"
#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "engine/render.h"
#include "game/ai/navigation/nav_cvars.h"
#include "game/core/must.h"
#include "game/core/tagged_memory.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

i32 CNodeEditor::NewGroup() {
	auto* members = MakeObject<TIndexList<i32>>(TAG_NAVIGATION_TEMP, MAX_EDIT_NODES, TAG_NAVIGATION_TEMP);
	const i32 group = members && members->GetCapacity() ? groups.Take() : -1;
	if (group == -1) {
		gm->Printf("No room for another group");
		DeleteObject(members);
	} else {
		groups[group].members = members;
	}
	return group;
}

void CNodeEditor::JoinGroup(TEditNode& node, i32 group) {
	MUST(node.group == -1); // a node is in one group at most
	node.group = group;
	node.member = groups[group].members->Take();
	(*groups[group].members)[node.member] = node.id;
}

void CNodeEditor::RemoveFromGroup(TEditNode& node) {
	groups[node.group].members->Release(node.member);
	node.group = node.member = -1;
}

void CNodeEditor::FreeGroup(i32 group) {
	DeleteObject(groups[group].members);
	groups.Release(group);
}

void CNodeEditor::DeleteGroup(i32 group) {
	MUST(groups[group].members->GetCount() == 0); // otherwise nodes would still refer to the group
	FreeGroup(group);
	if (group == currentGroup) {
		currentGroup = -1;
	}
	if (group == fakeGroup) {
		fakeGroup = -1;
	}
}

void CNodeEditor::SetGroupNodes() {
	const i32 group = NewGroup();
	if (group == -1) {
		return;
	}
	for (i32 id : nodes) {
		if (!nodes[id].isSelected) {
			continue;
		}
		if (nodes[id].group != -1) {
			gm->Printf("Node %d has already group...", id);
		} else {
			JoinGroup(nodes[id], group);
		}
	}
	if (groups[group].members->GetCount() == 0) {
		DeleteGroup(group);
		gm->Printf("No selected nodes!!!");
	}
}

void CNodeEditor::UngroupNodes() {
	if (currentGroup == -1) {
		return;
	}
	const TIndexList<i32>& members = *groups[currentGroup].members;
	for (i32 member : members) {
		RemoveFromGroup(nodes[members[member]]);
	}
	DeleteGroup(currentGroup);
}

void CNodeEditor::AddNodesToGroup() {
	for (i32 id : nodes) {
		if (currentGroup != -1 && nodes[id].isSelected && nodes[id].group == -1) {
			JoinGroup(nodes[id], currentGroup);
		}
	}
}

void CNodeEditor::SelectNodesInGroup() {
	if (currentGroup == -1) {
		return;
	}
	const TIndexList<i32>& members = *groups[currentGroup].members;
	for (i32 member : members) {
		nodes[members[member]].isSelected = true;
	}
}

static QEuler GetViewAngles(CEntity& viewer) {
	QVec3 forward;
	viewer.GetForward(forward);
	return VectorToAngles(forward);
}

void CNodeEditor::AddGroupNodes(CEntity& viewer) {
	const i32 count = nd_groupnodecount.Int();
	const i32 group = count > 0 ? NewGroup() : -1;
	if (group == -1) {
		return;
	}
	const f32 step = nd_groupgridstep.Float();
	const QEuler view = GetViewAngles(viewer);
	const QVec3 ahead = AngleForward(view) * step, aside = AngleSideVector(view) * step;
	static constexpr QVec3 ABOVE_GROUND = {0, 200, 0}; // as for a single node: the feet may be slightly below the floor
	const QVec3 corner = viewer.origin + ABOVE_GROUND + (ahead + aside) * (0.5f * f32(count - 1));
	for (i32 i = 0; i < count && nodes.GetCount() < MAX_EDIT_NODES; i++) {
		for (i32 j = 0; j < count; j++) {
			if (TEditNode* node = AddNode(corner - aside * f32(i) - ahead * f32(j))) {
				JoinGroup(*node, group);
			}
		}
	}
	if (groups[group].members->GetCount() == 0) {
		DeleteGroup(group);
	}
}

// --- The node under the view ray, and the mouse

void CNodeEditor::FakeNodeOperation(const char* operation) {
	TEditNode* node = GetNode(fakeNode);
	if (!std::strcmp(operation, "selectsecond")) {
		SelectSecondNode(!node || fakeNode == currentNode ? NO_NODE : fakeNode);
	} else if (node && !std::strcmp(operation, "selectfirst")) {
		node->isSelected = !node->isSelected;
	} else if (node && !std::strcmp(operation, "delnode")) {
		DeleteNode(fakeNode);
	}
}

void CNodeEditor::ToggleExactMove() {
	isExactMove = !isExactMove;
	if (isExactMove) {
		gm->BeginEditorInput();
	} else {
		gm->EndEditorInput();
	}
}

void CNodeEditor::MoveWithMouse() {
	static constexpr i32 KEY_UPWARDS = 252;
	static constexpr f32 UNITS_PER_STEP = 5;
	CEntity* viewer = GetDebugEntity();
	if (!isExactMove || !viewer || !gm->pInput) {
		return;
	}
	QVec3 ahead, up, aside;
	AngleVectors(GetViewAngles(*viewer), &ahead, &up, &aside);
	const QVec3 offset = aside * (-UNITS_PER_STEP * f32(gm->pInput->GetMouseX())) +
	                     (gm->pInput->IsKeyDown(KEY_UPWARDS) ? up : ahead) * (-UNITS_PER_STEP * f32(gm->pInput->GetMouseY()));
	if (currentGroup != -1) {
		const TIndexList<i32>& members = *groups[currentGroup].members;
		for (i32 member : members) {
			nodes[members[member]].pos += offset;
		}
	} else if (TEditNode* node = GetNode(currentNode)) {
		node->pos += offset;
	} else {
		ShiftSelectedNodes(offset);
	}
}
