#include "host/format.h"

#include <cstdio>

std::string FormatV(const char* fmt, va_list arguments) {
	char buffer[512];
	va_list again;
	va_copy(again, arguments);
	int length = std::vsnprintf(buffer, sizeof buffer, fmt, arguments);
	std::string text;
	if (length >= 0 && size_t(length) < sizeof buffer) {
		text.assign(buffer, size_t(length));
	} else if (length > 0) {
		text.resize(size_t(length));
		std::vsnprintf(text.data(), text.size() + 1, fmt, again);
	}
	va_end(again);
	return text;
}

std::string Format(const char* fmt, ...) {
	std::string text;
	FORMAT_ARGUMENTS(text, fmt);
	return text;
}
