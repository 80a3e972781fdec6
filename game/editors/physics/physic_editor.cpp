#include "game/editors/physics/physic_editor.h"

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/math/angles.h"
#include "engine/text.h"
#include "game/core/tagged_memory.h"
#include "game/editors/physics/drawn_shapes.h"
#include "game/editors/physics/editor_keys.h"
#include "game/physics/files/physic_composite_script.h"
#include "game/physics/files/physic_file.h"
#include "game/physics/world/physic_cvars.h"

CPhysicEditor* g_pPhysicEditor = nullptr;

CPhysicEditor* PhysicGetEditor() {
	if (!g_pPhysicEditor) {
		g_pPhysicEditor = MakeObject<CPhysicEditor>(TAG_PERMANENT);
	}
	if (!g_pPhysicEditor) {
		gm->Printf("Physic editor not loaded");
	}
	return g_pPhysicEditor;
}

// --- A frame

static void PrintMode(PhysicEditorMode mode) {
	static constexpr const char* NAMES[PEM_COUNT] = {"'body editor'", "'joint editor'", "'zero editor'"};
	if (IScreenText* text = gm->GetHostServices()->pScreenText) {
		text->PrintAt(10, 48, "mode %s", mode >= 0 && mode < PEM_COUNT ? NAMES[mode] : "unknow");
	}
}

void CPhysicEditor::Frame() {
	static constexpr f32 SELECTION_RADIUS = 100;
	static constexpr u32 SELECTION = 0xFF601010;
	if (!game_physic_editor_enable || !gm->pRender) {
		return;
	}
	for (i32 i : bodies) {
		CPhysicEditorBody& body = *bodies.Get(i);
		if (mode == PEM_BODIES && (i == currentBody || game_physic_editor_group_mode)) {
			body.EditFrame(*this);
		}
		body.Draw(i == currentBody, mode == PEM_BODIES);
		if (i == selectedBody) {
			EditorDrawSphere(MatrixGetTranslation(body.matrix) * game_physic_editor_scale.Float(), SELECTION_RADIUS, SELECTION);
		}
	}
	for (i32 i : joints) {
		PhysicJointDesc& joint = joints.Get(i)->desc;
		if (mode == PEM_JOINTS && i == currentJoint) {
			EditJoint(joint);
		}
		DrawJoint(joint, i == currentJoint);
	}
	switch (mode) {
	case PEM_BODIES: BodyModeKeys(); break;
	case PEM_JOINTS: JointModeKeys(); break;
	default: EditZeroFrame();
	}
	if (EditorKeyPressed(KEY_SCROLL_LOCK)) {
		mode = PhysicEditorMode((mode + 1) % PEM_COUNT);
	}
	PrintMode(mode);
	DrawZeroFrame();
}

// The record after the current one. After the last one, or without a current one, the first.
template <class Pool>
static i32 GetNextOf(const Pool& pool, i32 current) {
	const i32 next = pool.IsUsed(current) ? pool.GetNext(current) : -1;
	return next == -1 ? pool.GetFirst() : next;
}

void CPhysicEditor::BodyModeKeys() {
	if (EditorKeyPressed(KEY_TAB)) {
		currentBody = GetNextOf(bodies, currentBody);
	}
	const CPhysicEditorBody* body = bodies.Get(currentBody);
	if (body && !body->items.IsUsed(body->currentItem) && EditorKeyPressed(KEY_PAD_ENTER)) {
		selectedBody = selectedBody == currentBody ? -1 : currentBody;
	}
	if (EditorKeyPressed(KEY_MINUS)) {
		DeleteCurrentBody();
	}
	if (EditorKeyPressed(KEY_EQUALS)) {
		NewBody();
	}
}

void CPhysicEditor::JointModeKeys() {
	if (EditorKeyPressed(KEY_TAB)) {
		currentJoint = GetNextOf(joints, currentJoint);
	}
	if (EditorKeyPressed(KEY_MINUS)) {
		DeleteCurrentJoint();
	}
	if (EditorKeyPressed(KEY_EQUALS)) {
		NewJoint(PJT_BALL);
	}
}

// --- The origin of the system

static f32 GetScaleOfKeys(i32 more, i32 less) {
	return EditorKeyRepeat(more) ? 1.01f : EditorKeyRepeat(less) ? 0.99f : 1.0f;
}

// Apart from moving and turning the origin, keys spread the bodies out from the world's origin or draw them together.
void CPhysicEditor::EditZeroFrame() {
	MatrixSetTranslation(zeroMatrix, MatrixGetTranslation(zeroMatrix) + EditorMoveKeys());
	zeroMatrix = MatrixMultiply(Matrix4FromMatrix3(AxesFromAngles(EditorTurnKeys())), zeroMatrix);
	if (EditorKeyRepeat(KEY_PAD_5)) {
		zeroMatrix = IDENTITY_MATRIX;
	}
	const QVec3 scale = {GetScaleOfKeys(KEY_PAD_7, KEY_PAD_1), GetScaleOfKeys(KEY_UP, KEY_DOWN), GetScaleOfKeys(KEY_LEFT, KEY_RIGHT)};
	if (scale == QVec3{1, 1, 1}) {
		return;
	}
	for (i32 i : bodies) {
		QVec3 position;
		QEuler angles;
		CPhysicEditorBody& body = *bodies.Get(i);
		body.GetPlacement(position, angles);
		body.SetPlacement({position.x * scale.x, position.y * scale.y, position.z * scale.z}, angles);
		body.UpdateMass();
	}
}

void CPhysicEditor::DrawZeroFrame() const {
	static constexpr f32 LENGTH = 100, RADIUS = 10;
	static constexpr u32 CHOSEN = 0xFF4040FF;
	const QVec3 origin = MatrixGetTranslation(zeroMatrix) * game_physic_editor_scale.Float();
	EditorDrawAxes(Matrix4ToAngles(zeroMatrix), origin, LENGTH);
	if (mode == PEM_ZERO) {
		EditorDrawSphere(origin, RADIUS, CHOSEN);
	}
}

// --- Bodies and joints

void CPhysicEditor::Clear() {
	zeroMatrix = IDENTITY_MATRIX;
	currentJoint = currentBody = selectedBody = -1;
	bodies.Reset();
	joints.Reset();
	partlyRead = {};
}

bool CPhysicEditor::NewBody() {
	const i32 body = bodies.Take();
	if (body != -1) {
		currentBody = body;
	}
	return body != -1;
}

void CPhysicEditor::DeleteCurrentBody() {
	if (bodies.IsUsed(currentBody)) {
		bodies.Release(currentBody);
	}
	if (selectedBody == currentBody) {
		selectedBody = -1;
	}
	currentBody = -1;
}

bool CPhysicEditor::NewJoint(i32 type) {
	const i32 joint = type > PJT_NONE && type < PJT_COUNT ? joints.Take() : -1;
	if (joint != -1) {
		joints.Get(joint)->desc.type = type;
		currentJoint = joint;
	}
	return joint != -1;
}

void CPhysicEditor::DeleteCurrentJoint() {
	if (joints.IsUsed(currentJoint)) {
		joints.Release(currentJoint);
	}
	currentJoint = -1;
}

bool CPhysicEditor::GetBodyCentre(i32 index, QVec3& out) const {
	const CPhysicEditorBody* body = bodies.Get(index);
	if (body) {
		out = body->centreOfMass * game_physic_editor_scale.Float();
	}
	return body != nullptr;
}

bool CPhysicEditor::TransferItemToSelected(const PhysicEditorItem& worldItem, const char* name) {
	CPhysicEditorBody* body = bodies.Get(selectedBody);
	return body && body->AddWorldItem(worldItem, name);
}

void CPhysicEditor::AdjustModel() {
	if (CPhysicEditorBody* body = bodies.Get(currentBody)) {
		body->AdjustModel();
	}
}

// --- Files of one body

void CPhysicEditor::SaveBody(const char* name) {
	CPhysicEditorBody* body = bodies.Get(currentBody);
	if (!body) {
		body = bodies.Get(0);
	}
	if (body) {
		body->SaveCph(name);
	} else {
		gm->Printf("ERROR. Cant open file '%s' for writing", name ? name : "");
	}
}

bool CPhysicEditor::LoadBody(const char* name) {
	char path[160];
	FormatText(path, sizeof path, "%s.cph", name);
	PhysicCompositeScript shapes;
	if (!PhysicScript::LoadComposite(shapes, path)) {
		gm->Printf("ERROR. Can't load body from file '%s'", name);
		return false;
	}
	if (bodies.IsUsed(currentBody) || NewBody()) {
		bodies.Get(currentBody)->LoadFromComposite(name, shapes);
	}
	return true;
}
