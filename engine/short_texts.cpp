// How records that hold a text themselves take a new one.
#include "engine/client_records.h"
#include "engine/text.h"

void TShortString::Set(const char* newText) {
	SetText(*this, newText);
}

void ResName::Set(const char* newText) {
	SetText(*this, newText);
}

ClientFXRecord& ClientFXRecord::SetText(const char* newText) {
	textLength = CopyText(text, newText);
	return Mark(FXF_TEXT);
}
