// Selects nodes, and changes all selected ones at once.
#include "engine/game_import.h"
#include "engine/math/vector.h"
#include "game/ai/navigation/graph/indexator_memory.h"
#include "game/editors/navigation/node_editor.h"
#include "game/editors/navigation/node_menus.h"
#include "game/entities/entity.h"

void CNodeEditor::PickNode(const QVec3& position, bool first) {
	const i32 nearest = FindNearestNode(position);
	if (nearest == NO_NODE) {
		return;
	}
	if (first) {
		nodes[nearest].isSelected ^= true;
	} else {
		SelectSecondNode(nearest == currentNode ? NO_NODE : nearest);
	}
}

static bool IsStrictlyInside(const BBox& box, const QVec3& point) {
	return point.x > box.min.x && point.y > box.min.y && point.z > box.min.z && point.x < box.max.x && point.y < box.max.y &&
	       point.z < box.max.z;
}

void CNodeEditor::SelectNodes(NodeSelectionMode mode, const char* flagName) {
	const u16 flag = GetNodeFlagByName(flagName);
	if (mode >= NSM_SELECT_BY_FLAG && mode <= NSM_INVERT_BY_FLAG && !flag) {
		gm->Printf("Invalid node flag");
		return;
	}
	CEntity* entity = debugEntity.Get();
	if (mode == NSM_SELECT_IN_DEBUG_ENTITY && !entity) {
		return;
	}
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		const bool wasSelected = node.isSelected, hasFlag = node.flags & flag;
		switch (mode) {
		case NSM_SELECT_ALL: node.isSelected = true; break;
		case NSM_UNSELECT_ALL: node.isSelected = false; break;
		case NSM_INVERT: node.isSelected = !wasSelected; break;
		case NSM_SELECT_BY_FLAG: node.isSelected = wasSelected || hasFlag; break;
		case NSM_UNSELECT_BY_FLAG: node.isSelected = wasSelected && !hasFlag; break;
		case NSM_INVERT_BY_FLAG: node.isSelected = wasSelected != hasFlag; break;
		case NSM_SELECT_INVALID: node.isSelected = CheckNode(node) != NF_NONE; break;
		case NSM_SELECT_WITHOUT_LINKS: node.isSelected = node.linkCount == 0; break;
		case NSM_SELECT_IN_DEBUG_ENTITY: node.isSelected = wasSelected || IsStrictlyInside(*entity->GetWorldBoxCached(), node.pos); break;
		}
	}
}

void CNodeEditor::SelectNodesAround(const QVec3& position, f32 radius) {
	static constexpr i32 QUEUE_MEMORY = 262144;
	const i32 start = FindNearestNode(position);
	if (start == NO_NODE) {
		return;
	}
	for (i32 id : nodes) {
		nodes[id].mark = -1;
	}
	AllocIndexatorTag(QUEUE_MEMORY);
	{
		TWorkArray<i32> reached = {start};
		nodes[start].mark = 0;
		for (size_t next = 0; next < reached.size(); next++) {
			for (const TEditLink* link = nodes[reached[next]].linkHead; link; link = link->next) {
				TEditNode* target = GetNode(link->target);
				if (target && target->mark == -1 && !(link->flags & NLF_DOOR) && Distance(target->pos, position) <= radius) {
					target->mark = 0;
					reached.push_back(target->id);
				}
			}
		}
		for (i32 id : reached) {
			nodes[id].isSelected = true;
			nodes[id].mark = -1;
		}
	}
	FreeIndexatorTag();
}

void CNodeEditor::SelectNodesInSphere(const QVec3& position, f32 radius) {
	for (i32 id : nodes) {
		nodes[id].isSelected |= Distance(nodes[id].pos, position) < radius;
	}
}

void CNodeEditor::ShiftSelectedNodes(const QVec3& offset) {
	for (i32 id : nodes) {
		if (nodes[id].isSelected) {
			nodes[id].pos += offset;
		}
	}
}

void CNodeEditor::DeleteSelectedNodes() {
	for (i32 id : nodes) {
		if (nodes[id].isSelected) {
			DeleteNode(id);
		}
	}
}
