#include "game/core/ai_timer.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/host_services.h"
#include "engine/stream/media.h"
#include "game/core/ai_cvars.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"

f32 g_fAITime = 0.1f;
f64 g_fAIMoment = 0.1f;
f32 g_fAIFrameTime = 0;
f32 g_fAIFps = 20;
i32 g_nAIFrame = 0;
bool g_bAIPaused = false;
bool g_bAIHeld = false;
i32 g_nAITraces = 0;

static f32 timeOffset = 0; // AI time minus game time, while the AI runs
static f64 lastMoment = 0; // game time at the last AI frame; a double, because after some days a float can't tell one frame from the next
static u32 framesToPause = 0;

static f32 GetGameSeconds() {
	return f32(GetGameMoment());
}

static void ShowTraces() {
	static constexpr u32 WHITE = 0xFFFFFFFF;
	if (IScreenText* text = gm->pConsole->GetVariableInt("g_trace_logs") ? gm->GetHostServices()->pScreenText : nullptr) {
		text->SetColor(WHITE);
		text->PrintAt(60, 10, "A:%d", g_nAITraces);
	}
}

static void MeasureFps() {
	const u32 frameMs = g_pSysTimer ? g_pSysTimer->dt : 0;
	g_fAIFps = frameMs == 0 ? 0 : 1000.0f / f32(frameMs);
	if (frameMs == 0 && g_developer) {
		gm->Printf("Timer: Zero dt");
	}
}

void UpdateAITimer() {
	static constexpr f32 SHORTEST_STEP = 0.0001f, LONGEST_STEP = 0.05f;
	ShowTraces();
	if (!g_bAIPaused) {
		const f64 now = GetGameMoment();
		g_fAIFrameTime = std::clamp(f32(now - lastMoment), SHORTEST_STEP, LONGEST_STEP);
		lastMoment = now;
		g_fAITime = timeOffset + GetGameSeconds();
		g_fAIMoment = timeOffset + now;
		g_nAIFrame++;
	}
	g_nAITraces = 0;
	MeasureFps();
	if (framesToPause && --framesToPause == 0) {
		g_bAIPaused = g_bAIHeld = true;
	}
}

void ResetAITimer() {
	g_fAITime = GetGameSeconds();
	g_fAIMoment = lastMoment = GetGameMoment();
	timeOffset = 0;
}

void PauseAI() {
	if (!g_bAIPaused) {
		framesToPause = 0;
		g_bAIPaused = true;
	}
}

void ContinueAI() {
	if (!g_bAIPaused) {
		return;
	}
	g_bAIPaused = false;
	lastMoment = GetGameMoment();
	// A pause in which no time has passed, for example while a game is loaded, must not leave a rounding error.
	if (timeOffset + GetGameSeconds() != g_fAITime) {
		timeOffset = g_fAITime - GetGameSeconds();
	}
}

void HoldAI(bool hold) {
	g_bAIHeld = hold;
	hold ? PauseAI() : ContinueAI();
}

void SetAIFramePause() {
	static constexpr i32 FEWEST = 2;
	framesToPause = u32(std::max(ai_framepausedelay.Int(), FEWEST));
	HoldAI(false);
}

void ArchiveAITimer(CMedia& media) {
	media.Archive(g_fAIFrameTime);
	media.Archive(g_fAITime);
	g_fAIMoment = media.saving ? g_fAIMoment : g_fAITime;
	media.Archive(timeOffset);
	media.Archive(g_nAIFrame);
	media.Archive(g_bAIPaused);
	media.Archive(framesToPause);
	g_bAIPaused |= !media.saving;
}

void ArchiveAIHold(CMedia& media) {
	media.Archive(g_bAIHeld);
}
