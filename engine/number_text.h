// Numbers as text, read and written the same under every locale.
#pragma once

#include "engine/types.h"

// The decimal number at the start of a text: leading blanks and a sign are allowed, reading stops at
// the first character that doesn't fit, and no number gives 0 with end at the text's start. An
// integer out of range gives the nearest one.
i32 ParseInt(const char* text, const char** end = nullptr);
f32 ParseFloat(const char* text, const char** end = nullptr);
f64 ParseDouble(const char* text, const char** end = nullptr);

// Truncated toward zero. The nearest integer when it is out of range, and 0 for NaN.
i32 FloatToInt(f64 value);

// Writes a float with six decimals, as "%f" does in the C locale, and a zero; answers the place of
// the zero. The text takes at most FLOAT_TEXT_SIZE characters with it.
inline constexpr size_t FLOAT_TEXT_SIZE = 48;
char* WriteFloat(char* out, f32 value);
