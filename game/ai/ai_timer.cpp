#include "game/ai/ai_timer.h"

f32 g_fAITime = 0.1f;
f32 g_fAIFrameTime = 0;
i32 g_nAIFrame = 0;
bool g_bAIPaused = false;
i32 g_nAITraces = 0;

void PauseAI() {}
void ContinueAI() {}
