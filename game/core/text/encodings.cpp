#include "game/core/text/encodings.h"

#include "game/core/text/rotating_buffers.h"

static constexpr u32 BUFFER_SIZE = 2048;
static constexpr char32_t NO_CHARACTER = 0xFFFD;

// Reads one character and moves the text on to the next.
static char32_t DecodeUtf8(const u8*& text) {
	u8 first = *text++;
	if (first < 0x80) {
		return first;
	}
	i32 following = first >= 0xF0 && first < 0xF5 ? 3 : first >= 0xE0 && first < 0xF0 ? 2 : first >= 0xC2 && first < 0xE0 ? 1 : 0;
	if (following == 0) {
		return NO_CHARACTER;
	}
	char32_t character = first & (0x3F >> following);
	const u8* at = text;
	for (i32 i = 0; i < following; i++, at++) {
		if ((*at & 0xC0) != 0x80) {
			return NO_CHARACTER;
		}
		character = character << 6 | (*at & 0x3F);
	}
	constexpr char32_t smallest[] = {0, 0x80, 0x800, 0x10000};
	if (character < smallest[following] || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) {
		return NO_CHARACTER;
	}
	text = at;
	return character;
}

const char16_t* Utf8ToWide(const char* text) {
	static RotatingBuffers<char16_t, 16, BUFFER_SIZE> buffers;
	auto& buffer = buffers.Next();
	u32 length = 0;
	for (const u8* at = reinterpret_cast<const u8*>(text); *at;) {
		char32_t character = DecodeUtf8(at);
		u32 units = character < 0x10000 ? 1 : 2;
		if (length + units >= BUFFER_SIZE) {
			break;
		}
		if (units == 1) {
			buffer[length++] = char16_t(character);
		} else {
			buffer[length++] = char16_t(0xD800 + ((character - 0x10000) >> 10));
			buffer[length++] = char16_t(0xDC00 + ((character - 0x10000) & 0x3FF));
		}
	}
	buffer[length] = 0;
	return buffer;
}

const char16_t* AnsiToWide(const char* text) {
	return Utf8ToWide(text);
}

static char32_t DecodeWide(const char16_t*& text) {
	char32_t first = *text++;
	if (first < 0xD800 || first >= 0xE000) {
		return first;
	}
	bool isPair = first < 0xDC00 && *text >= 0xDC00 && *text < 0xE000;
	return isPair ? 0x10000 + ((first - 0xD800) << 10) + (*text++ - 0xDC00) : U'?';
}

const char* WideToMultiByte(const char16_t* text) {
	static RotatingBuffers<char, 16, BUFFER_SIZE> buffers;
	auto& buffer = buffers.Next();
	u32 length = 0;
	while (*text) {
		char32_t character = DecodeWide(text);
		u32 following = character < 0x80 ? 0 : character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
		if (length + following + 1 >= BUFFER_SIZE) {
			break;
		}
		constexpr u8 firstByte[] = {0, 0xC0, 0xE0, 0xF0};
		buffer[length++] = char(firstByte[following] | character >> 6 * following);
		while (following--) {
			buffer[length++] = char(0x80 | (character >> 6 * following & 0x3F));
		}
	}
	buffer[length] = 0;
	return buffer;
}
