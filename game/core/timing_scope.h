// Reports how long a stretch of work took.
#pragma once

#include "game/core/game_clock.h"

// Measures from construction to destruction.
class CTimingScope {
public:
	explicit CTimingScope(const char* label) : m_Label(label) {}
	~CTimingScope() { PrintTiming(f64(ReadSteadyCounter() - m_nStart) * 1e-9, m_Label); }
	CTimingScope(const CTimingScope&) = delete;

private:
	const char* const m_Label;
	const u64 m_nStart = ReadSteadyCounter();
};
