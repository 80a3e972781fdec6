#include "game/ai/navigation/node_path.h"

CNodePath* g_pDebugPath = nullptr;

void CNodePath::Print(u32 colour) {}
