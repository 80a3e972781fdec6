// The clock of the AI, which can stand still while the game goes on.
#pragma once

#include "engine/types.h"

class CMedia;

extern f32 g_fAITime; // seconds: game time plus an offset, without the pauses
// The same, exactly. Within days the float above becomes too coarse to tell one frame from the next.
extern f64 g_fAIMoment;
extern f32 g_fAIFrameTime; // length of the last AI frame: at least 0.0001 and at most 0.05 seconds, however much time has passed
extern f32 g_fAIFps;
extern i32 g_nAIFrame;
extern bool g_bAIPaused;
extern bool g_bAIHeld; // paused by a script or a developer; the end of a pause of the whole game doesn't end that
// How many traces through the world the AI has run since its last frame.
extern i32 g_nAITraces;

// Begins an AI frame.
void UpdateAITimer();
// Continues from the game clock's present time, after that has been set.
void ResetAITimer();
void PauseAI();
void ContinueAI();
// For scripts and developers.
void HoldAI(bool hold);
// Pauses the AI after ai_framepausedelay more frames.
void SetAIFramePause();
// A loaded clock stands still until the game goes on.
void ArchiveAITimer(CMedia& media);
// What saves have gained since.
void ArchiveAIHold(CMedia& media);
