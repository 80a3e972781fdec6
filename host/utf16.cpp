#include "host/utf16.h"

#include "engine/types.h"
#include "host/format.h"

std::u16string Utf8ToUtf16(const std::string& text) {
	std::u16string out;
	for (size_t i = 0; i < text.size();) {
		u8 first = u8(text[i++]);
		int more = first < 0x80 ? 0 : first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
		u32 code = more == 0 ? first : first & (0x3F >> more);
		for (; more > 0 && i < text.size() && (text[i] & 0xC0) == 0x80; more--) {
			code = code << 6 | (u8(text[i++]) & 0x3F);
		}
		if (more > 0 || code > 0x10FFFF) {
			code = 0xFFFD;
		}
		if (code >= 0x10000) {
			out += char16_t(0xD800 + ((code - 0x10000) >> 10));
			code = 0xDC00 + ((code - 0x10000) & 0x3FF);
		}
		out += char16_t(code);
	}
	return out;
}

std::string Utf16ToUtf8(const char16_t* text) {
	std::string out;
	for (; *text; text++) {
		u32 code = *text;
		if (code >= 0xD800 && code < 0xDC00 && text[1] >= 0xDC00 && text[1] < 0xE000) {
			code = 0x10000 + ((code - 0xD800) << 10) + (*++text - 0xDC00);
		}
		if (code < 0x80) {
			out += char(code);
		} else if (code < 0x800) {
			out += {char(0xC0 | code >> 6), char(0x80 | (code & 0x3F))};
		} else if (code < 0x10000) {
			out += {char(0xE0 | code >> 12), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
		} else {
			out += {char(0xF0 | code >> 18), char(0x80 | (code >> 12 & 0x3F)), char(0x80 | (code >> 6 & 0x3F)), char(0x80 | (code & 0x3F))};
		}
	}
	return out;
}

// Formats one part after the other, so that each value is read with the width that its letter requires.
std::string FormatWide(const char16_t* fmt, va_list arguments) {
	std::string format = Utf16ToUtf8(fmt), out;
	for (size_t i = 0; i < format.size();) {
		if (format[i] != '%') {
			out += format[i++];
			continue;
		}
		size_t end = format.find_first_of("diuxXcsSfgeEGp%", i + 1);
		if (end == format.npos) {
			return out + format.substr(i);
		}
		std::string part = format.substr(i, end + 1 - i);
		i = end + 1;
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
		switch (part.back()) {
		case '%': out += '%'; break;
		case 'S': {
			const char16_t* text = va_arg(arguments, const char16_t*);
			part.back() = 's';
			out += Format(part.c_str(), text ? Utf16ToUtf8(text).c_str() : "");
			break;
		}
		case 's': {
			const char* text = va_arg(arguments, const char*);
			out += Format(part.c_str(), text ? text : "");
			break;
		}
		case 'p': out += Format(part.c_str(), va_arg(arguments, void*)); break;
		case 'f':
		case 'g':
		case 'e':
		case 'E':
		case 'G': out += Format(part.c_str(), va_arg(arguments, double)); break;
		default: out += Format(part.c_str(), va_arg(arguments, int)); break;
		}
#pragma GCC diagnostic pop
	}
	return out;
}
