// Small services for texts.
#pragma once

#include "engine/text.h"
#include "engine/types.h"

// A text of up to 1023 characters that belongs to whoever has it, so that no other call can overwrite it. What it is passed to
// may read ".text" until the end of the statement; who needs it longer keeps the whole thing.
struct TText {
	char text[1024];

	TText(const char* source = "") { CopyText(text, source); }
};

// Like printf.
TText MakeText(const char* fmt, ...) __attribute__((format(printf, 1, 2)));

// Removes all blanks from a text that begins with one; other texts are returned unchanged. Its 4 buffers are used in turn.
const char* StripSpaces(const char* text);

// The text behind the first occurrence of the word, or the whole text without one.
const char* FindSubstring(const char* word, const char* text);
// Removes everything before the first occurrence of the word, in place; false when it doesn't occur.
bool RemoveSubstring(char* text, const char* word);
// Skips the characters that the text has in common with the prefix.
const char* SkipCommonPrefix(const char* prefix, const char* text);
// Accepts digits only, or digits and one other character as the decimal point. An empty text counts as a number.
bool IsNumber(const char* text, bool digitsOnly);
