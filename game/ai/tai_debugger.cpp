#include "game/ai/tai_debugger.h"

CTAIDebugger* g_pTAIDebugger = nullptr;
i32 g_nNavigatorNode = -1;

void CTAIDebugger::Update() {}
void CTAIDebugger::Render() {}
