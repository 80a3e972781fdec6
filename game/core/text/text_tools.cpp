#include "game/core/text/text_tools.h"

#include <cstdarg>
#include <cstring>

#include "engine/text.h"
#include "game/core/text/rotating_buffers.h"

TText MakeText(const char* fmt, ...) {
	TText result;
	va_list arguments;
	va_start(arguments, fmt);
	FormatTextV(result.text, sizeof result.text, fmt, arguments);
	va_end(arguments);
	return result;
}

const char* StripSpaces(const char* text) {
	if (*text != ' ') {
		return text;
	}
	static RotatingBuffers<char, 4, 520> buffers;
	auto& buffer = buffers.Next();
	size_t length = 0;
	for (; *text && length < sizeof buffer - 1; text++) {
		if (*text != ' ') {
			buffer[length++] = *text;
		}
	}
	buffer[length] = 0;
	return buffer;
}

const char* FindSubstring(const char* word, const char* text) {
	const char* found = text ? std::strstr(text, word) : nullptr;
	if (!found) {
		return text;
	}
	return *word ? found + std::strlen(word) : text + std::strlen(text);
}

bool RemoveSubstring(char* text, const char* word) {
	const char* found = std::strstr(text, word);
	if (!found) {
		return false;
	}
	std::memmove(text, found, std::strlen(found) + 1);
	return true;
}

const char* SkipCommonPrefix(const char* prefix, const char* text) {
	while (*prefix && *prefix == *text) {
		prefix++;
		text++;
	}
	return text;
}

bool IsNumber(const char* text, bool digitsOnly) {
	i32 others = 0;
	for (; *text; text++) {
		others += *text < '0' || *text > '9';
	}
	return others <= (digitsOnly ? 0 : 1);
}
