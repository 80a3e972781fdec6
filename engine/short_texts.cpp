#include "engine/client_records.h"
#include "engine/text.h"

void TShortString::Set(const char* newText) {
	SetText(*this, newText);
}

void ResName::Set(const char* newText) {
	SetText(*this, newText);
}

void ClientFXRecord::SetText(const char* newText) {
	textLength = CopyText(text, newText);
	flags |= FXF_TEXT;
}
