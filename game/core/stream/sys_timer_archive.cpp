#include "engine/sys_timer.h"
#include "game/core/stream/media.h"

static void ArchiveAsInteger(CMedia& media, u32& value) {
	i32 stored = i32(value);
	media.Archive(stored);
	value = u32(stored);
}

// The counts themselves mean nothing in another process: they are made anew from the seconds.
void CSysTimer::Archive(CMedia& media) {
	media.Mark("CSysTimer");
	ArchiveAsInteger(media, fixedFrameTime);
	media.Archive(paused);
	ArchiveAsInteger(media, t);
	ArchiveAsInteger(media, dt);
	media.Archive(f);
	media.Archive(df);
	ArchiveAsInteger(media, pausedT);
	ArchiveAsInteger(media, pausedDt);
	media.Archive(timeScale);
	if (!media.saving) {
		RestoreCounts();
	}
}
