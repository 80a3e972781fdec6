// How the clock is saved.
#include "engine/stream/media.h"
#include "engine/sys_timer.h"

// The counts mean nothing in another process, so they are computed from the seconds.
void CSysTimer::Archive(CMedia& media) {
	media.Mark("CSysTimer");
	media.ArchiveSigned(fixedFrameTime);
	media.Archive(paused);
	media.ArchiveSigned(t);
	media.ArchiveSigned(dt);
	media.Archive(f);
	media.Archive(df);
	media.ArchiveSigned(pausedT);
	media.ArchiveSigned(pausedDt);
	media.Archive(timeScale);
	if (!media.saving) {
		RestoreCounts();
	}
}
