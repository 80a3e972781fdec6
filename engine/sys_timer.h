// The clock that host and module share.
#pragma once

#include "engine/types.h"

class CMedia;

// The machine's steady time in nanoseconds, to measure how long something takes.
u64 ReadSteadyCounter();

// Counts nanoseconds, and shows them as milliseconds (t, dt) and seconds (f, df). A clock with a parent follows the
// parent's time, multiplied by a scale. It stands still while paused.
class CSysTimer {
public:
	explicit CSysTimer(CSysTimer* parent = nullptr);
	virtual ~CSysTimer() = default;

	// Adds the time since the last update. False when that is less than the minimum in milliseconds; the time is then
	// counted in a later update.
	bool Update(u32 minimum);
	void Pause();
	void Resume();
	// Continues from that many milliseconds.
	void SetTime(u32 milliseconds);
	// A loaded clock continues from the saved time.
	void Archive(CMedia& media);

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
	u32 fixedFrameTime; // milliseconds for each update; 0 follows the real time

private:
	u64 ReadCounter() const;
	// Computes the counts from f and df.
	void RestoreCounts();
};

static_assert(sizeof(CSysTimer) == 112);
