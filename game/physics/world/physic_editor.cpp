#include "game/physics/world/physic_editor.h"

CPhysicEditor* g_pPhysicEditor = nullptr;

CPhysicEditor::CPhysicEditor() {}
CPhysicEditor::~CPhysicEditor() {}
void CPhysicEditor::Frame() {}
void CPhysicEditor::Clear() {}
void CPhysicEditor::SaveBody(const char* name) {}
void CPhysicEditor::SaveSystem(const char* name, bool writeComposites, bool embedContents) {}

bool CPhysicEditor::LoadSystem(const char* name) {
	return false;
}

bool CPhysicEditor::LoadBody(const char* name) {
	return false;
}
