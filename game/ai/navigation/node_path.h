// A way through the ground graph.
#pragma once

#include "engine/types.h"

class CNodePath {
public:
	// Draws the nodes of the path.
	void Print(u32 colour);
};

// The path that the console command "findpath" has found last, or null.
extern CNodePath* g_pDebugPath;
