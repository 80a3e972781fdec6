// Buffers for short-lived results.
#pragma once

#include "engine/types.h"

// Hands out its buffers in turn.
template <class Character, u32 count, u32 size>
class RotatingBuffers {
public:
	using Buffer = Character[size];

	Buffer& Next() { return buffers[next++ % count]; }

private:
	Buffer buffers[count] = {};
	u32 next = 0;
};
