// The clock of the AI, which can stand still while the game goes on.
#pragma once

#include "engine/types.h"

extern f32 g_fAITime; // seconds
extern f32 g_fAIFrameTime;
extern i32 g_nAIFrame;
extern bool g_bAIPaused;
// Traces through the world that the AI has caused since its last frame.
extern i32 g_nAITraces;

void PauseAI();
void ContinueAI();
