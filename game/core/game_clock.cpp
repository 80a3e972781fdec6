#include "game/core/game_clock.h"

#include "engine/game_import.h"
#include "engine/stream/media.h"

CSysTimer* g_pSysTimer = nullptr;

static u64 milliseconds = 0; // of GetGameMoment: the clock's, and above them how often those have wrapped around

void SetGameTime(u32 time) {
	g_pSysTimer->SetTime(time);
	milliseconds = time;
}

f64 GetGameMoment() {
	const u32 now = GetGameTime(), passed = now - u32(milliseconds);
	// A new clock begins at 0.
	const bool isBack = i32(passed) < 0;
	milliseconds = isBack ? now : milliseconds + passed;
	return f64(milliseconds) * 0.001;
}

void ArchiveGameClock(CMedia& media) {
	g_pSysTimer->Archive(media);
	if (!media.saving) {
		milliseconds = GetGameTime();
	}
}

void ArchiveClockWraps(CMedia& media) {
	GetGameMoment();
	u32 wraps = u32(milliseconds >> 32);
	media.Archive(wraps);
	milliseconds = u64(wraps) << 32 | GetGameTime();
}

void ArchiveGameSeconds(CMedia& media, f64& seconds) {
	f32 saved = f32(seconds);
	media.Archive(saved);
	media.Forget([&seconds, saved] { seconds = saved; });
}

void PrintTiming(f64 seconds, const char* label) {
	gm->Printf("%s TIMING: %f", label, seconds);
	gm->DPrintf("%s TIMING: %f", label, seconds);
}
