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

std::string NumberText(f32 value) {
	std::string text = Format("%.3f", f64(value));
	if (text.find('.') != text.npos) {
		text.erase(text.find_last_not_of('0') + 1);
		if (text.back() == '.') {
			text.pop_back();
		}
	}
	return text == "-0" ? "0" : text;
}

std::string TripleText(f32 a, f32 b, f32 c) {
	return NumberText(a) + "," + NumberText(b) + "," + NumberText(c);
}

std::string BoxText(const BBox& box) {
	return TripleText(box.min.x, box.min.y, box.min.z) + ".." + TripleText(box.max.x, box.max.y, box.max.z);
}
