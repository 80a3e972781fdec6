// Optional floats of settings files.
#pragma once

#include <bit>

#include "engine/types.h"

// Stands for a value that the file doesn't give. It is no number, so it is recognised by its bits and
// never computed with.
inline constexpr u32 UNSET_BITS = 0xFFFFFFFF;
inline constexpr f32 UNSET_FLOAT = std::bit_cast<f32>(UNSET_BITS);

constexpr bool IsSet(const f32& value) {
	return std::bit_cast<u32>(value) != UNSET_BITS;
}
