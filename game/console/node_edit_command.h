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

// The same for commands that also need the entity where the designer stands.
template <class Action>
void EditNodesHere(Action action) {
	CNodeEditor* editor = GetOpenNodeEditor();
	if (CEntity* here = editor ? FindDebugEntity() : nullptr) {
		action(*editor, *here);
	}
}
