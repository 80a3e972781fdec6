#include "game/core/game_clock.h"

#include <algorithm>

#include "engine/game_import.h"
#include "engine/stream/media.h"

CSysTimer* g_pSysTimer = nullptr;
i64 g_nPausedTime = 0;

static TMoment now;
// Milliseconds that the seconds are ahead: what the clock of a loaded game had counted before it last wrapped around.
static i64 earlier = 0;

void SetGameTime(u32 time) {
	g_pSysTimer->SetTime(time);
	now = {time};
	earlier = 0;
}

static TMoment ReadClock() {
	const u32 time = g_pSysTimer ? g_pSysTimer->t : 0;
	const i32 passed = i32(time - u32(now.milliseconds));
	now = passed < 0 ? TMoment{time} : now + passed; // a new clock begins at 0
	return now;
}

TMoment GetGameTime() {
	return ReadClock() - g_nPausedTime;
}

f64 GetGameMoment() {
	return f64(GetGameTime().milliseconds + earlier) * 0.001;
}

f64 GetScriptMoment() {
	return f64(ReadClock().milliseconds + earlier) * 0.001;
}

void ArchiveGameClock(CMedia& media) {
	g_pSysTimer->Archive(media);
	if (!media.saving) {
		now = {g_pSysTimer->t};
		earlier = 0;
	}
}

void ArchiveClockWraps(CMedia& media) {
	u32 wraps = u32((GetGameTime().milliseconds + earlier) >> 32);
	media.Archive(wraps);
	if (!media.saving) {
		earlier = i64(wraps) << 32;
	}
}

// --- Moments

static constexpr u32 SAVED_NEVER = 0xFFFFFFFF;

u32 TMoment::ToClock() const {
	static constexpr i64 FARTHEST = 0x7FFFFFFF;
	if (*this == NEVER || *this == TMoment()) {
		return *this == NEVER ? SAVED_NEVER : 0;
	}
	const TMoment present = GetGameTime();
	return u32(std::clamp(*this, present - FARTHEST, present + FARTHEST).milliseconds);
}

TMoment TMoment::FromClock(u32 time) {
	if (time == SAVED_NEVER || time == 0) {
		return time == 0 ? TMoment() : NEVER;
	}
	const TMoment present = GetGameTime();
	return present + i32(time - u32(present.milliseconds));
}

void ArchiveGameTime(CMedia& media, TMoment& moment, bool isUnsigned) {
	u32 time = moment.ToClock();
	isUnsigned ? media.Archive(time) : media.ArchiveSigned(time);
	if (!media.saving) {
		moment = TMoment::FromClock(time);
	}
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
