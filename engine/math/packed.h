// Small number formats.
#pragma once

#include <bit>

#include "engine/types.h"

// Converts a float of which only the upper 16 bits were kept.
constexpr f32 HalfToFloat(u16 half) {
	return std::bit_cast<f32>(u32(half) << 16);
}

constexpr u32 PackRGB(u8 first, u8 second, u8 third) {
	return first | u32(second) << 8 | u32(third) << 16;
}
