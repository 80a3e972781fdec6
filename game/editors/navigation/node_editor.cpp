#include "game/editors/navigation/node_editor.h"

CNodeEditor* g_pNodeEditor = nullptr;

void CNodeEditor::AnalyzeStep() {}
void CNodeEditor::Render() {}

void ShutdownNodeEditor() {}
