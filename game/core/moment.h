// A moment of the game. The clock's milliseconds wrap around after 49.7 days, and turn negative after 25 when taken for signed numbers.
// Moments count on. So any two can be compared and subtracted, however long the level has run: keep them in this type, never as
// numbers. A duration is a plain number of milliseconds.
#pragma once

#include <compare>

#include "engine/types.h"

class CMedia;

struct TMoment {
	i64 milliseconds = 0; // since the clock began; by default long ago

	// The clock's own 32 bits, for whoever knows no more: saved games, the host, the physics library. 0 stands for long ago, and
	// all bits for NEVER. Back again they give the moment that is nearest to the present.
	u32 ToClock() const;
	static TMoment FromClock(u32 time);

	TMoment operator+(i64 duration) const { return {milliseconds + duration}; }
	TMoment operator-(i64 duration) const { return {milliseconds - duration}; }
	i64 operator-(TMoment other) const { return milliseconds - other.milliseconds; }
	auto operator<=>(const TMoment&) const = default;
};

// Later than all others.
inline constexpr TMoment NEVER{i64(1) << 62};

// As the clock's bits. The last argument is for values whose tag in the file is the unsigned one.
void ArchiveGameTime(CMedia& media, TMoment& moment, bool isUnsigned = false);
