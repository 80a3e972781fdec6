// The menus in which designers choose flags of nodes and of their tactics.
#pragma once

#include "game/ai/navigation/graph/node_file_records.h"

// 0 for a name that no flag has, and for null.
u16 GetNodeFlagByName(const char* name);
// By the names that the menu shows.
u32 GetTacticFlagByName(const char* name);

// The flags of a tactic, then the slot of the node that gets it. False when the host shows no menu.
bool ShowTacticFlagMenu(const TNodeFileTactic& tactic);

// What a flag from the menu of node flags is for, beside the id of a node that it shall be flipped at.
enum NodeFlagMenuUse : intptr_t { NFMU_SET_AT_SELECTED = -1, NFMU_CLEAR_AT_SELECTED = -2 };
// Shows which of these flags are there already.
bool ShowNodeFlagMenu(intptr_t use, u16 present);
