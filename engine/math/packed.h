// Small number formats.
#pragma once

#include <bit>

#include "engine/types.h"

// A float that kept only its upper 16 bits.
constexpr f32 HalfToFloat(u16 half) {
	return std::bit_cast<f32>(u32(half) << 16);
}

constexpr u32 PackRGB(u8 first, u8 second, u8 third) {
	return first | u32(second) << 8 | u32(third) << 16;
}
