#include "game/ai/tai_debugger.h"

CTAIDebugger* g_pTAIDebugger = nullptr;

void CTAIDebugger::Update() {}
void CTAIDebugger::Render() {}
