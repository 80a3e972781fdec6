// The first steps of every console command of the node editor.
#pragma once

#include "game/console/command_tools.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// Acts on the open editor, or prints a message when it is closed.
template <class Action>
void EditNodes(Action action) {
	if (CNodeEditor* editor = GetOpenNodeEditor()) {
		action(*editor);
	}
}

// For commands that also need the entity where the designer stands. Null, after a message, without either.
inline CNodeEditor* GetNodeEditorHere() {
	CNodeEditor* editor = GetOpenNodeEditor();
	return editor && FindDebugEntity() ? editor : nullptr;
}

template <class Action>
void EditNodesHere(Action action) {
	if (CNodeEditor* editor = GetNodeEditorHere()) {
		action(*editor, *GetDebugEntity());
	}
}
