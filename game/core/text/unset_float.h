// Optional floats in settings files.
#pragma once

#include <bit>

#include "engine/types.h"

// Marks a value that the file doesn't set. It is a NaN, so compare its bits and never compute with it.
inline constexpr u32 UNSET_BITS = 0xFFFFFFFF;
inline constexpr f32 UNSET_FLOAT = std::bit_cast<f32>(UNSET_BITS);

constexpr bool IsSet(const f32& value) {
	return std::bit_cast<u32>(value) != UNSET_BITS;
}
