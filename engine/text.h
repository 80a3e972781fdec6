// Texts in buffers. Every function respects the size and ends the text with a zero.
#pragma once

#include <clocale>
#include <cstdarg>
#include <span>
#include <string_view>

#include "engine/types.h"

// While this exists, the C library reads and writes numbers with a decimal point on this thread.
class CLocaleScope {
public:
	CLocaleScope();
	~CLocaleScope();
	CLocaleScope(const CLocaleScope&) = delete;

private:
	locale_t before;
};

// Like printf, but the same under every locale. Returns how many characters were kept.
i32 FormatText(char* out, size_t size, const char* fmt, ...) __attribute__((format(printf, 3, 4)));
i32 FormatTextV(char* out, size_t size, const char* fmt, va_list arguments);
// A null text counts as empty.
i32 CopyText(char* out, size_t size, const char* text);
i32 CopyText(char* out, size_t size, std::string_view text);

template <size_t size>
i32 CopyText(char (&out)[size], const char* text) {
	return CopyText(out, size, text);
}
template <size_t size>
i32 CopyText(char (&out)[size], std::string_view text) {
	return CopyText(out, size, text);
}

// What players write comes to everybody's console, where line feeds and escape codes would pass for the words of others.
void MakePrintable(std::span<char> text);

// For TShortString, TPathString and ResName.
template <class Text>
void SetText(Text& out, const char* text) {
	out.length = CopyText(out.text, text);
}
template <class Text>
void SetText(Text& out, std::string_view text) {
	out.length = CopyText(out.text, text);
}

// Ignores the case of the letters A to Z.
char LowerCase(char c);
i32 CompareNoCase(std::string_view a, std::string_view b); // below 0, 0 or above 0
bool EqualNoCase(std::string_view a, std::string_view b);
