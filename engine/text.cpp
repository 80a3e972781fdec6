#include "engine/text.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

CLocaleScope::CLocaleScope() {
	static locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
	before = uselocale(plain);
}

CLocaleScope::~CLocaleScope() {
	uselocale(before);
}

i32 FormatTextV(char* out, size_t size, const char* fmt, va_list arguments) {
	if (size == 0) {
		return 0;
	}
	CLocaleScope locale;
	i32 length = std::vsnprintf(out, size, fmt, arguments);
	if (length < 0) {
		*out = 0;
		return 0;
	}
	return std::min(length, i32(size) - 1);
}

i32 FormatText(char* out, size_t size, const char* fmt, ...) {
	va_list arguments;
	va_start(arguments, fmt);
	i32 length = FormatTextV(out, size, fmt, arguments);
	va_end(arguments);
	return length;
}

i32 CopyText(char* out, size_t size, const char* text) {
	return CopyText(out, size, text ? std::string_view(text) : std::string_view());
}

i32 CopyText(char* out, size_t size, std::string_view text) {
	if (size == 0) {
		return 0;
	}
	size_t length = std::min(text.size(), size - 1);
	if (length) {
		std::memmove(out, text.data(), length); // the text may lie in the same buffer
	}
	out[length] = 0;
	return i32(length);
}

void MakePrintable(std::span<char> text) {
	static constexpr char DELETE = 127;
	std::ranges::replace_if(
		text, [](char c) { return (u8(c) < ' ' && c != '\t') || c == DELETE; }, '_');
}

char LowerCase(char c) {
	return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c;
}

i32 CompareNoCase(std::string_view a, std::string_view b) {
	size_t shared = std::min(a.size(), b.size());
	for (size_t i = 0; i < shared; i++) {
		i32 difference = u8(LowerCase(a[i])) - u8(LowerCase(b[i]));
		if (difference) {
			return difference;
		}
	}
	return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

bool EqualNoCase(std::string_view a, std::string_view b) {
	return a.size() == b.size() && CompareNoCase(a, b) == 0;
}
