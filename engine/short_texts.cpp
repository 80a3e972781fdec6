#include <cstring>

#include "engine/client_records.h"

// Copies as much as fits before the closing zero, and answers the length.
template <size_t Size>
static i32 CopyBounded(char (&to)[Size], const char* from) {
	size_t length = from ? strnlen(from, Size - 1) : 0;
	memmove(to, from ? from : "", length);
	to[length] = 0;
	return i32(length);
}

void TShortString::Set(const char* newText) {
	length = CopyBounded(text, newText);
}

void ResName::Set(const char* newText) {
	length = CopyBounded(text, newText);
}

void ClientFXRecord::SetText(const char* newText) {
	textLength = CopyBounded(text, newText);
	flags |= FXF_TEXT;
}
