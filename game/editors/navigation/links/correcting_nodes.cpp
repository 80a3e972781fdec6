// Finds links that run so close to a node that they should lead through it.
#include "engine/math/vector.h"
#include "game/editors/navigation/node_editor.h"

// Whether no other node is nearer to the place. Tries the nearest node of the last call first, because it is usually still
// the nearest.
static bool IsNearest(const CNodeEditor& editor, const TEditNode& node, const QVec3& place, i32& nearer) {
	const f32 distance = VectorLengthSquared(node.pos - place);
	const auto isNearer = [&](i32 id) { return VectorLengthSquared(editor.nodes[id].pos - place) < distance; };
	if (isNearer(nearer)) {
		return false;
	}
	for (i32 id : editor.nodes) {
		if (isNearer(id)) {
			nearer = id;
			return false;
		}
	}
	return true;
}

static void SelectConflicts(CNodeEditor& editor, TEditNode& from, TEditNode& to) {
	const QVec3 way = to.pos - from.pos;
	const f32 length = VectorLength(way);
	if (length < 0.001f) {
		return;
	}
	i32 nearer = from.id;
	for (i32 id : editor.nodes) {
		TEditNode& node = editor.nodes[id];
		if (&node == &from || &node == &to || node.isSelected) {
			continue;
		}
		const f32 along = Dot(node.pos - from.pos, way) / length;
		if (!(along >= 0 && along <= length)) {
			continue;
		}
		// The node must be within 45 degrees of the link, seen from its start.
		const QVec3 foot = from.pos + way * (along / length);
		const f32 distance = Distance(node.pos, foot);
		if (distance <= along && !node.FindLink(to) && IsNearest(editor, node, foot, nearer)) {
			from.isSelected = to.isSelected = node.isSelected = true;
			CNodeEditor::Log("Link from %d to %d, conflicted with node %d", from.id, to.id, id);
			CNodeEditor::Log("Dist %f; Intersect %f", distance, along);
		}
	}
}

void CNodeEditor::AddCorrectingNodes() {
	for (i32 id : nodes) {
		nodes[id].isSelected = false;
	}
	for (i32 id : nodes) {
		TEditNode& node = nodes[id];
		if (node.isSelected) {
			continue;
		}
		Log("Test node %d", id);
		for (const TEditLink* link = node.linkHead; link; link = link->next) {
			TEditNode* target = GetNode(link->target);
			if (target && !target->isSelected) {
				SelectConflicts(*this, node, *target);
			}
		}
	}
}
