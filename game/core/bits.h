#pragma once

#include <bit>

#include "engine/types.h"

// The number of the lowest set bit, -1 for 0. Turns a type bit into an index.
constexpr i32 LowestSetBit(u32 mask) {
	return mask ? std::countr_zero(mask) : -1;
}

// Sets the bits in a word of flags, or clears them.
template <class Word, class Bits>
constexpr void SetBits(Word& word, Bits bits, bool on) {
	if (on) {
		word = Word(word | Word(bits));
	} else {
		word = Word(word & ~Word(bits));
	}
}
