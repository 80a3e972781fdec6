// Texts of any length in the manner of printf.
#pragma once

#include "engine/types.h"

#include <cstdarg>
#include <string>

std::string Format(const char* fmt, ...) __attribute__((format(printf, 1, 2)));
std::string FormatV(const char* fmt, va_list arguments);

// A number without the useless zeros of "%f" and the exponents of "%g"; three of them with commas between.
std::string NumberText(f32 value);
std::string TripleText(f32 a, f32 b, f32 c);
std::string BoxText(const BBox& box);

inline const char* OrEmpty(const char* text) {
	return text ? text : "";
}

// In a function with variable arguments after fmt: writes them into the text.
#define FORMAT_ARGUMENTS(text, fmt) \
	do { \
		va_list arguments; \
		va_start(arguments, fmt); \
		(text) = FormatV(fmt, arguments); \
		va_end(arguments); \
	} while (0)
