// 16-bit texts, as used by the debug display and the text database.
#pragma once

#include <cstdarg>
#include <string>

std::u16string Utf8ToUtf16(const std::string& text);
std::string Utf16ToUtf8(const char16_t* text);
// Formats like printf, but "%S" takes a 16-bit text. Returns UTF-8.
std::string FormatWide(const char16_t* fmt, va_list arguments);
