#include "engine/cvar_record.h"

#include "engine/number_text.h"
#include "engine/text.h"

i32 CVarRecord::SetInt(i32 newValue) {
	FormatText(text, sizeof text, "%i", newValue);
	value = f32(newValue);
	return integer = newValue;
}

f32 CVarRecord::SetFloat(f32 newValue) {
	integer = FloatToInt(newValue);
	if (f32(integer) == newValue) {
		FormatText(text, sizeof text, "%i", integer);
	} else {
		FormatText(text, sizeof text, "%f", newValue);
	}
	return value = newValue;
}

void CVarRecord::SetString(const char* newText) {
	CopyText(text, newText);
	value = ParseFloat(text);
	integer = ParseInt(text);
}

void CVarRecord::Init(i32 newId, i32 newValue, i32 newFlags) {
	id = newId;
	SetInt(newValue);
	flags = newFlags;
}

void CVarRecord::Init(i32 newId, f32 newValue, i32 newFlags) {
	id = newId;
	SetFloat(newValue);
	flags = newFlags;
}

void CVarRecord::Init(i32 newId, const char* newValue, i32 newFlags) {
	id = newId;
	SetString(newValue);
	flags = newFlags;
}
