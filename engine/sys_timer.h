// The clock that host and module share.
#pragma once

#include "engine/types.h"

// Counts nanoseconds and shows them as milliseconds (t, dt) and seconds (f, df). A clock with a
// parent follows the parent's elapsed time, scaled; it stands still while paused.
class CSysTimer {
public:
	CSysTimer();
	virtual ~CSysTimer() = default;

	u64 startCount;
	u64 previousElapsed;
	u64 elapsed;
	u64 now;
	u64 delta;
	u64 pausedDelta;
	u64 pausedElapsed;
	CSysTimer* parent;
	u32 t;
	u32 dt;
	u32 pausedT;
	u32 pausedDt;
	f32 f;
	f32 df;
	f32 timeScale;
	bool paused;
	u32 fixedFrameTime;   // milliseconds for each frame; 0 follows the real time
};

static_assert(sizeof(CSysTimer) == 112);
