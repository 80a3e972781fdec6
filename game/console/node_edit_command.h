// What the console commands of the node editor begin with.
#pragma once

#include "game/console/command_tools.h"
#include "game/editors/navigation/node_editor.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"

// Acts on the open editor, and tells when there is none.
template <class Action>
void EditNodes(Action action) {
	if (CNodeEditor* editor = GetOpenNodeEditor()) {
		action(*editor);
	}
}

// The same for what also needs the entity at which the designer stands.
template <class Action>
void EditNodesHere(Action action) {
	CNodeEditor* editor = GetOpenNodeEditor();
	if (CEntity* here = editor ? FindDebugEntity() : nullptr) {
		action(*editor, *here);
	}
}
