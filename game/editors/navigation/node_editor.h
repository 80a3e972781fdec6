// Builds the navigation graphs inside the running game.
#pragma once

class CNodeEditor {
public:
	void AnalyzeStep(); // in each AI frame
	void Render();
};

// Null while the editor isn't open.
extern CNodeEditor* g_pNodeEditor;

// Closes the editor when it is open.
void ShutdownNodeEditor();
