// Small services for texts. Functions that return a new text put it into one of a few rotating buffers, so a result stays
// valid only until all of them have been used again.
#pragma once

#include "engine/types.h"

// Like printf. Keeps 16 results of up to 1023 characters, or 2047 for the long form.
const char* TempFormat(const char* fmt, ...) __attribute__((format(printf, 1, 2)));
const char* TempFormatLong(const char* fmt, ...) __attribute__((format(printf, 1, 2)));

// Removes all blanks from a text that begins with one; other texts are returned unchanged. Keeps 4 results.
const char* StripSpaces(const char* text);

// The text behind the first occurrence of the word, or the whole text without one.
const char* FindSubstring(const char* word, const char* text);
// Removes everything before the first occurrence of the word, in place; false when it doesn't occur.
bool RemoveSubstring(char* text, const char* word);
// Skips the characters that the text has in common with the prefix.
const char* SkipCommonPrefix(const char* prefix, const char* text);
// Accepts digits only, or digits and one other character as the decimal point. An empty text counts as a number.
bool IsNumber(const char* text, bool digitsOnly);
