// Texts of any length in the manner of printf.
#pragma once

#include <cstdarg>
#include <string>

std::string Format(const char* fmt, ...) __attribute__((format(printf, 1, 2)));
std::string FormatV(const char* fmt, va_list arguments);

// In a function with variable arguments after fmt: writes them into the text.
#define FORMAT_ARGUMENTS(text, fmt) \
	do { \
		va_list arguments; \
		va_start(arguments, fmt); \
		(text) = FormatV(fmt, arguments); \
		va_end(arguments); \
	} while (0)
