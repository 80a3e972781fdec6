#include "game/editors/entities/entity_editor.h"

CEntityEditor* g_pEntityEditor = nullptr;

CEntityEditor::CEntityEditor() {}
CEntityEditor::~CEntityEditor() {}
void CEntityEditor::Draw() {}
void CEntityEditor::WriteSpawnCalls(const char* path) {}

bool CreateEntityEditor() {
	return false;
}

bool DeleteEntityEditor() {
	return false;
}

void RegisterEntityEditorVars() {}
