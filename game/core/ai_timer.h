// The clock of the AI, which can stand still while the game goes on.
#pragma once

#include "engine/types.h"

class CMedia;

extern f32 g_fAITime;      // seconds; those of the game plus an offset, but for the pauses
extern f32 g_fAIFrameTime; // of the last frame; at least 0.0001 and at most 0.05, however far the time moved
extern f32 g_fAIFps;
extern i32 g_nAIFrame;
extern bool g_bAIPaused;
// Traces through the world that the AI has caused since its last frame.
extern i32 g_nAITraces;

// Begins an AI frame.
void UpdateAITimer();
// Follows the game's clock from where that has been set.
void ResetAITimer();
void PauseAI();
void ContinueAI();
// Lets ai_framepausedelay frames pass, and pauses then.
void SetAIFramePause();
// A loaded clock stands still until the game goes on.
void ArchiveAITimer(CMedia& media);
