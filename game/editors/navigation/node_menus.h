// Menus for the flags of nodes and of their tactics.
#pragma once

#include "game/ai/navigation/graph/node_file_records.h"

// 0 when no flag has that name, and for null.
u16 GetNodeFlagByName(const char* name);
// Uses the names in the menu.
u32 GetTacticFlagByName(const char* name);

// Asks for the flags of a tactic, and then for the slot of the node. False when the host can't show a menu.
bool ShowTacticFlagMenu(const TNodeFileTactic& tactic);

// What to do with a flag from the menu of node flags. Any other value is the id of a node whose flag is toggled.
enum NodeFlagMenuUse : intptr_t { NFMU_SET_AT_SELECTED = -1, NFMU_CLEAR_AT_SELECTED = -2 };
// Marks the flags that are set already.
bool ShowNodeFlagMenu(intptr_t use, u16 present);
