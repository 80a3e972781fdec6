// Places and arranges a level's scripted objects while the level runs.
#pragma once

#include "game/core/console_var.h"

class CEntity;

enum EntityEditorMode : i32 {
	EEM_ROTATE,
	EEM_MOVE,
	EEM_RESIZE,
	EEM_SELECT
};

// Its existence, g_pEntityEditor, is the edit mode: scripts then stand still, and spawn scripts make
// fake entities.
class CEntityEditor {
public:
	CEntityEditor();
	~CEntityEditor();

	void Draw();
	// Writes the edited objects as a script that spawns them; without a path into the level's object script.
	void WriteSpawnCalls(const char* path);

	i32 m_nCurrent = -1; // entity index
	i32 m_nMode = EEM_SELECT;
};

extern CEntityEditor* g_pEntityEditor;

// The lines of the animation frames that the entity has just passed, on the screen.
void DrawEntityAnimationEvents(const CEntity& entity);

bool CreateEntityEditor();
// False when there was none.
bool DeleteEntityEditor();

#define FOR_EACH_ENTITY_EDITOR_CVAR(X) \
	X(ee_defaultactormifname, String, "UNKNOWN", 0xA10) /* model of new actors, and of the node editor's marker */ \
	X(ee_defaultitemmifname, String, "UNKNOWN", 0xA10)  /* model of new items */

FOR_EACH_ENTITY_EDITOR_CVAR(DECLARE_CONSOLE_VAR)
void RegisterEntityEditorVars();
