// Reads and writes numbers as text, in the same way under every locale.
#pragma once

#include "engine/types.h"

// Reads a decimal number at the start of a text, after optional blanks and a sign. Reading stops at the first character
// that doesn't fit. Without a number the result is 0 and end is the start of the text. An integer out of range gives the
// nearest one.
i32 ParseInt(const char* text, const char** end = nullptr);
f32 ParseFloat(const char* text, const char** end = nullptr);
f64 ParseDouble(const char* text, const char** end = nullptr);

// Truncates toward zero. Out of range it gives the nearest integer, and 0 for NaN.
i32 FloatToInt(f64 value);

// Writes a float with six decimals, as "%f" does in the C locale, and a terminating zero. Returns the position of the zero.
// The text needs at most FLOAT_TEXT_SIZE characters, including the zero.
inline constexpr size_t FLOAT_TEXT_SIZE = 48;
char* WriteFloat(char* out, f32 value);
