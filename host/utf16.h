// 16-bit texts, as the debug display and the text database hold them.
#pragma once

#include <cstdarg>
#include <string>

std::u16string Utf8ToUtf16(const std::string& text);
std::string Utf16ToUtf8(const char16_t* text);
// Formats like printf; "%S" takes a 16-bit text. Answers UTF-8.
std::string FormatWide(const char16_t* fmt, va_list arguments);
