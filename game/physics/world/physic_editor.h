// Builds physics systems inside the running game.
#pragma once

// Made by the first of its console commands, then g_pPhysicEditor until ShutdownGame.
class CPhysicEditor {
public:
	CPhysicEditor();
	~CPhysicEditor();

	// Editing and display, once for each rendered frame.
	void Frame();
	void Clear();
	void SaveBody(const char* name);
	bool LoadBody(const char* name);
	void SaveSystem(const char* name, bool writeComposites, bool embedContents);
	bool LoadSystem(const char* name);
};

extern CPhysicEditor* g_pPhysicEditor;
