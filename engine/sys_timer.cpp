#include "engine/sys_timer.h"

#include <algorithm>
#include <chrono>
#include <cmath>

static constexpr f64 COUNTS_PER_SECOND = 1e9;
static constexpr f64 COUNTS_PER_MILLISECOND = 1e6;

u64 ReadSteadyCounter() {
	return u64(std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count());
}

// The time scale can be anything, so the value may be out of range.
static u32 WholeMilliseconds(f64 milliseconds) {
	return milliseconds > 0 ? u32(std::min(milliseconds, 4294967295.0)) : 0;
}

CSysTimer::CSysTimer(CSysTimer* parentClock)
	: previousElapsed(0), elapsed(0), now(0), delta(0), pausedDelta(0), pausedElapsed(0), parent(parentClock), t(0), dt(0), pausedT(0),
	  pausedDt(0), f(0), df(0), timeScale(1), paused(false), fixedFrameTime(0) {
	startCount = ReadCounter();
}

u64 CSysTimer::ReadCounter() const {
	return parent ? parent->elapsed : ReadSteadyCounter();
}

bool CSysTimer::Update(u32 minimum) {
	if (paused) {
		return true;
	}
	now = ReadCounter();
	elapsed = now - startCount;
	delta = elapsed - previousElapsed;

	f64 scale = parent ? timeScale * parent->timeScale : timeScale;
	if (std::fabs(scale - 1) <= 0.0001) {
		scale = 1;
	}
	u32 step = parent ? std::max(fixedFrameTime, parent->fixedFrameTime) : fixedFrameTime;
	if (step) {
		f64 milliseconds = step * scale;
		dt = WholeMilliseconds(milliseconds);
		df = f32(milliseconds * 0.001);
		t += dt;
		f += df;
		previousElapsed = elapsed;
		return true;
	}

	// Counts only whole milliseconds. The remainder of each update is dropped, but an update takes at least one
	// millisecond.
	dt = WholeMilliseconds(f64(delta) / COUNTS_PER_MILLISECOND);
	df = f32(f64(delta) / COUNTS_PER_SECOND);
	if (dt < minimum) {
		return false;
	}
	dt = WholeMilliseconds(f64(delta) * scale / COUNTS_PER_MILLISECOND);
	df = f32(f64(delta) * scale / COUNTS_PER_SECOND);
	if (dt == 0) {
		dt = 1;
		df = 0.001f;
	}
	t += dt;
	f = f32(t * 0.001);
	previousElapsed = elapsed;
	return true;
}

void CSysTimer::Pause() {
	if (paused) {
		return;
	}
	Update(0);
	pausedT = t;
	pausedDt = dt;
	pausedElapsed = elapsed;
	pausedDelta = delta;
	paused = true;
}

// Ignores the time since Pause, and measures the last update before it once more.
void CSysTimer::Resume() {
	if (!paused) {
		return;
	}
	t = pausedT;
	dt = pausedDt;
	elapsed = pausedElapsed;
	delta = pausedDelta;
	startCount = ReadCounter() - pausedElapsed;
	previousElapsed = pausedElapsed - pausedDelta;
	f = f32(t * 0.001);
	df = f32(dt * 0.001);
	paused = false;
	Update(0);
}

static u64 SecondsToCounts(f32 seconds) {
	return seconds > 0 && seconds < 1e9f ? u64(seconds * COUNTS_PER_SECOND) : 0;
}

void CSysTimer::SetTime(u32 milliseconds) {
	t = milliseconds;
	f = f32(t * 0.001);
	dt = 0;
	df = 0;
	RestoreCounts();
}

void CSysTimer::RestoreCounts() {
	elapsed = SecondsToCounts(f);
	delta = SecondsToCounts(df);
	startCount = ReadCounter() - elapsed;
	previousElapsed = elapsed; // the last frame has been measured
	if (paused) {
		pausedT = t;
		pausedDt = dt;
		pausedElapsed = elapsed;
		pausedDelta = delta;
	}
}
