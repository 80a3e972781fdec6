// Formats texts of any length, like printf.
#pragma once

#include "engine/types.h"

#include <cstdarg>
#include <string>

std::string Format(const char* fmt, ...) __attribute__((format(printf, 1, 2)));
std::string FormatV(const char* fmt, va_list arguments);

// A number without the trailing zeros of "%f" and the exponents of "%g". Three numbers are separated by commas.
std::string NumberText(f32 value);
std::string TripleText(f32 a, f32 b, f32 c);
std::string BoxText(const BBox& box);

inline const char* OrEmpty(const char* text) {
	return text ? text : "";
}

// For functions with variable arguments after fmt: formats them into the text.
#define FORMAT_ARGUMENTS(text, fmt) \
	do { \
		va_list arguments; \
		va_start(arguments, fmt); \
		(text) = FormatV(fmt, arguments); \
		va_end(arguments); \
	} while (0)
