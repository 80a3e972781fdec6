/*
 * Defines the global debugger pointer, null at first, and an empty Render.
 */
#include "game/ai/brain/tai_debugger.h"

CTAIDebugger* g_pTAIDebugger = nullptr;

void CTAIDebugger::Render() {}
