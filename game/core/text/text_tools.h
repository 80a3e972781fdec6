// Small services for texts. Those that make a new text put it into one of a few buffers of their own,
// so a result stays valid only until the buffers have gone round once more.
#pragma once

#include "engine/types.h"

// In the manner of printf; 16 results of up to 1023 characters, and of up to 2047 for the long form.
const char* TempFormat(const char* fmt, ...) __attribute__((format(printf, 1, 2)));
const char* TempFormatLong(const char* fmt, ...) __attribute__((format(printf, 1, 2)));

// Takes all blanks out of a text that begins with one; others are returned as they are. 4 results.
const char* StripSpaces(const char* text);

// The text behind the first occurrence of the word, or the whole text without one.
const char* FindSubstring(const char* word, const char* text);
// Drops what stands before the first occurrence of the word, in place; false without one.
bool RemoveSubstring(char* text, const char* word);
// Passes the characters that the text shares with the prefix.
const char* SkipCommonPrefix(const char* prefix, const char* text);
// Digits only, or also one other character for the point. An empty text counts as a number.
bool IsNumber(const char* text, bool digitsOnly);
