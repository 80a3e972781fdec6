#include "game/editors/physics/physic_editor.h"

#include "engine/game_import.h"
#include "engine/text.h"
#include "game/core/tagged_memory.h"
#include "game/physics/files/physic_composite_script.h"
#include "game/physics/files/physic_file.h"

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

void CPhysicEditor::Frame() {}

void CPhysicEditor::Clear() {
	zeroMatrix = IDENTITY_MATRIX;
	currentJoint = currentBody = selectedBody = -1;
	bodies.Clear();
	joints.Clear();
}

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
	if (!bodies.IsUsed(currentBody)) {
		currentBody = bodies.Allocate();
	}
	if (CPhysicEditorBody* body = bodies.Get(currentBody)) {
		body->LoadFromComposite(name, shapes);
	}
	return true;
}
