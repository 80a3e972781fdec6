// Applies the keys to a body: to its current and marked shapes, or to the whole body when no shape is current.
#include <array>

#include "engine/math/angles.h"
#include "game/editors/physics/editor_keys.h"
#include "game/editors/physics/physic_editor.h"

void CPhysicEditorBody::EditFrame(CPhysicEditor& editor) {
	UpdateCentroid();
	EditorAdjustSteps();
	if (EditorKeyPressed(KEY_PAD_0)) {
		if (EditorKeyDown(KEY_CTRL)) {
			DuplicateItems();
		} else {
			currentItem = NewItem();
		}
	}
	if (items.IsUsed(currentItem)) {
		for (i32 i : items) {
			if (IsEdited(i)) { // the edit may delete the shape
				EditItem(i, editor);
			}
		}
	} else {
		RotateBody();
		EditorKeyDown(KEY_CTRL) ? MoveModelOffset() : MoveBody();
	}
	SelectKeys();
	UpdateMass();
}

// The copies are in the same places as their originals, and become the new group.
void CPhysicEditorBody::DuplicateItems() {
	std::array<i32, MOST_ITEMS> sources;
	i32 count = 0;
	for (i32 i : items) {
		if (IsEdited(i)) {
			items.Get(i)->marked = false;
			sources[size_t(count++)] = i;
		}
	}
	const i32 current = currentItem;
	for (i32 i = 0; i < count; i++) {
		const i32 source = sources[size_t(i)], copy = NewItem();
		if (copy == -1) {
			return;
		}
		*items.Get(copy) = *items.Get(source);
		items.Get(copy)->marked = true;
		if (source == current) {
			currentItem = copy;
		}
	}
}

// --- One shape

// A single shape turns around its own axes; a group turns around its centre, along the axes of the body.
void CPhysicEditorBody::TurnItem(PhysicEditorItem& item) const {
	const QMatrix3 turn = AxesFromAngles(EditorTurnKeys()), axes = AxesFromAngles(item.angles);
	if (markedCount < 2) {
		item.angles = Matrix3ToAngles(Matrix3Multiply(turn, axes));
	} else {
		item.angles = Matrix3ToAngles(Matrix3Multiply(axes, turn));
		item.position = RotateVector(item.position - centroid, turn) + centroid;
	}
}

// Mirrors the shape at one of the body's planes. A shape can't be turned inside out, so its third axis is computed from the
// others.
static void MirrorItem(PhysicEditorItem& item) {
	static constexpr i32 KEYS[3][2] = {{KEY_PAD_7, KEY_PAD_1}, {KEY_UP, KEY_DOWN}, {KEY_LEFT, KEY_RIGHT}};
	QMatrix3 axes = AxesFromAngles(item.angles);
	for (i32 plane = 0; plane < 3; plane++) {
		if (EditorKeyPressed(KEYS[plane][0]) || EditorKeyPressed(KEYS[plane][1])) {
			const auto mirror = [plane](QVec3& vector) { Component(vector, plane) = 0 - Component(vector, plane); };
			mirror(item.position);
			for (QVec3& axis : axes.rows) {
				mirror(axis);
			}
		}
	}
	axes.rows[0] = Normalized(axes.rows[0]);
	axes.rows[2] = Normalized(Cross(axes.rows[0], axes.rows[1]));
	axes.rows[1] = Normalized(Cross(axes.rows[2], axes.rows[0]));
	item.angles = Matrix3ToAngles(axes);
}

static void ResizeItem(PhysicEditorItem& item) {
	item.sizes[2] += EditorKeyStep(KEY_LEFT, KEY_RIGHT, g_fEditorLinearStep);
	item.sizes[1] += EditorKeyStep(KEY_UP, KEY_DOWN, g_fEditorLinearStep);
	item.sizes[0] += EditorKeyStep(KEY_PAD_7, KEY_PAD_1, g_fEditorLinearStep);
}

static PhysicShapeKind GetNextKind(PhysicShapeKind kind) {
	return kind == PSH_SPHERE ? PSH_BOX : kind == PSH_BOX ? PSH_CAPSULE : PSH_SPHERE;
}

void CPhysicEditorBody::EditItem(i32 index, CPhysicEditor& editor) {
	PhysicEditorItem& item = *items.Get(index);
	if (EditorKeyPressed(KEY_PAD_POINT)) {
		// Without room in the other body the shape stays here.
		if (!EditorKeyDown(KEY_CTRL) || TransferItem(index, editor)) {
			FreeItem(index);
		}
		return;
	}
	item.position += EditorMoveKeys();
	TurnItem(item);
	EditorKeyDown(KEY_CTRL) ? MirrorItem(item) : ResizeItem(item);
	item.mass += EditorKeyStep(KEY_PAD_MULTIPLY, KEY_PAD_DIVIDE, g_fEditorAngularStep);
	if (EditorKeyPressed(KEY_PAD_ENTER)) {
		item.kind = GetNextKind(item.kind);
	}
}

// --- The whole body

// Turns around the body's own origin and axes.
void CPhysicEditorBody::RotateBody() {
	matrix = MatrixMultiply(Matrix4FromMatrix3(AxesFromAngles(EditorTurnKeys())), matrix);
}

// The model is placed at minus the offset, so this makes it follow the keys.
void CPhysicEditorBody::MoveModelOffset() {
	modelOffset = modelOffset - EditorMoveKeys();
}

void CPhysicEditorBody::MoveBody() {
	if (EditorKeyPressed(KEY_PAD_5)) {
		CentreItems();
	}
	MatrixSetTranslation(matrix, MatrixGetTranslation(matrix) + EditorMoveKeys());
}

// Moves the shapes so that their centre of mass is at the body's origin.
void CPhysicEditorBody::CentreItems() {
	QMatrix3 intoBody = Matrix3FromMatrix4(matrix);
	Matrix3Transpose(intoBody);
	const QVec3 way = RotateVector(centreOfMass - MatrixGetTranslation(matrix), intoBody);
	for (i32 i : items) {
		items.Get(i)->position = items.Get(i)->position - way;
	}
}

// Goes through the shapes. After the last one the whole body is edited.
void CPhysicEditorBody::SelectKeys() {
	if (PhysicEditorItem* item = items.Get(currentItem); item && EditorKeyPressed(KEY_SPACE)) {
		item->marked = !item->marked;
	}
	if (EditorKeyDown(KEY_CTRL) || EditorKeyDown(KEY_SHIFT)) {
		return; // these keys then change the steps
	}
	if (EditorKeyPressed(KEY_PAD_MINUS)) {
		currentItem = items.IsUsed(currentItem) ? items.GetPrevious(currentItem) : items.GetLast();
	}
	if (EditorKeyPressed(KEY_PAD_PLUS)) {
		currentItem = items.IsUsed(currentItem) ? items.GetNext(currentItem) : items.GetFirst();
	}
}
