#include "engine/event_args.h"

#include <cmath>
#include <cstring>

#include "engine/game_import.h"
#include "engine/memory_manager.h"
#include "engine/number_text.h"
#include "engine/string_pool.h"

namespace {

constexpr u16 ALL_STALE = 31;

// The text of a value that has no buffer. Nobody writes to it.
char s_EmptyText[1] = "";

struct VectorReading {
	QVec3 vector;
	bool complete = false;
};

// Reads up to three numbers separated by blanks, after an optional bracket. Missing ones are 0.
VectorReading ReadVector(const char* text) {
	f32 parts[3] = {};
	i32 count = 0;
	for (text += *text == '('; count < 3; count++) {
		const char* end;
		parts[count] = ParseFloat(text, &end);
		if (end == text) {
			break;
		}
		text = end;
	}
	return {{parts[0], parts[1], parts[2]}, count == 3};
}

} // namespace

CEventVar::CEventVar(const char* newText) {
	SetString(newText);
}

CEventVar::CEventVar(const TShortString& newText) {
	SetString(newText.text, newText.length);
}

CEventVar::CEventVar(const CEventVar& source)
	: type(source.type), stale(source.stale), vector(source.vector), integer(source.integer), number(source.number) {
	if (source.text) {
		StoreText(source.text, std::strlen(source.text));
	}
}

CEventVar& CEventVar::operator=(const CEventVar& source) {
	if (this == &source) {
		return *this;
	}
	switch (source.type) {
	case EVT_STRING:
		if (source.text) {
			StoreText(source.text, std::strlen(source.text));
		}
		break;
	case EVT_VECTOR: vector = source.vector; break;
	case EVT_INTEGER: integer = source.integer; break;
	case EVT_FLOAT: number = source.number; break;
	default: break;
	}
	SetCurrent(static_cast<EventVarType>(source.type));
	return *this;
}

void CEventVar::SetInt(i32 value) {
	ReleaseText();
	integer = value;
	SetCurrent(EVT_INTEGER);
}

void CEventVar::SetFloat(f32 value) {
	ReleaseText();
	number = value;
	SetCurrent(EVT_FLOAT);
}

void CEventVar::SetVector(const QVec3& value) {
	ReleaseText();
	vector = value;
	SetCurrent(EVT_VECTOR);
}

void CEventVar::SetString(const char* newText) {
	SetStringRaw(newText);
	SetCurrent(EVT_STRING);
}

void CEventVar::SetString(const char* newText, size_t length) {
	StoreText(newText, length);
	SetCurrent(EVT_STRING);
}

void CEventVar::SetStringRaw(const char* newText) {
	StoreText(newText ? newText : "", newText ? std::strlen(newText) : 0);
}

void CEventVar::SetCurrent(EventVarType newType) {
	type = newType;
	stale = ALL_STALE & ~(1u << newType);
}

// The slot's buffer never shrinks, so a value that changes often soon stops allocating.
void CEventVar::StoreText(const char* newText, size_t length) const {
	IStringPool& pool = *gm->pStrings;
	StringSlot* slot = nullptr;
	if (stringHandle != NO_STRING_HANDLE) {
		slot = pool.GetString(stringHandle);
	} else if ((slot = pool.AllocString())) {
		stringHandle = pool.GetHandle(slot);
	}
	if (!slot) {
		gm->Error(2, "Can't alloc string from pool");
		text = nullptr;
		return;
	}
	if (length > 0 && static_cast<i64>(length) + 1 > slot->capacity) {
		// The new text may be part of the old buffer.
		char* buffer = static_cast<char*>(im->Alloc(length + 1, TAG_TEXTS));
		if (!buffer) {
			gm->Error(2, "Can't alloc string from pool");
			length = 0;
		} else {
			std::memcpy(buffer, newText, length);
			im->Free(slot->buffer);
			slot->buffer = buffer;
			slot->capacity = static_cast<i32>(length) + 1;
		}
	} else if (length > 0) {
		std::memmove(slot->buffer, newText, length);
	}
	if (slot->buffer) {
		slot->buffer[length] = '\0';
	}
	text = slot->buffer ? slot->buffer : s_EmptyText;
}

void CEventVar::ReleaseText() {
	if (stringHandle != NO_STRING_HANDLE) {
		gm->pStrings->FreeString(stringHandle);
		stringHandle = NO_STRING_HANDLE;
	}
	text = nullptr;
}

const char* CEventVar::GetStringOrNull() const {
	if (!IsStale(EVT_STRING)) {
		return text;
	}
	char buffer[3 * FLOAT_TEXT_SIZE + 8];
	char* end = buffer;
	switch (type) {
	case EVT_VECTOR:
		*end++ = '(';
		end = WriteFloat(end, vector.x);
		*end++ = ',';
		*end++ = ' ';
		end = WriteFloat(end, vector.y);
		*end++ = ',';
		*end++ = ' ';
		end = WriteFloat(end, vector.z);
		*end++ = ')';
		break;
	case EVT_INTEGER: end += std::snprintf(buffer, sizeof buffer, "%d", integer); break;
	case EVT_FLOAT: end = WriteFloat(end, number); break;
	default: return s_EmptyText; // an empty value needs no slot
	}
	StoreText(buffer, end - buffer);
	stale &= ~(1u << EVT_STRING);
	return text;
}

const char* CEventVar::GetString() const {
	const char* result = GetStringOrNull();
	return result ? result : "";
}

i32 CEventVar::GetInt() const {
	if (IsStale(EVT_INTEGER)) {
		switch (type) {
		case EVT_STRING: integer = text ? ParseInt(text) : 0; break;
		case EVT_FLOAT: integer = FloatToInt(number); break;
		default: integer = 0; break;
		}
		stale &= ~(1u << EVT_INTEGER);
	}
	return integer;
}

f32 CEventVar::GetFloat() const {
	if (IsStale(EVT_FLOAT)) {
		switch (type) {
		case EVT_STRING: number = text ? ParseFloat(text) : 0; break;
		case EVT_INTEGER: number = static_cast<f32>(integer); break;
		default: number = 0; break;
		}
		stale &= ~(1u << EVT_FLOAT);
	}
	return number;
}

const QVec3& CEventVar::GetVector() const {
	if (IsStale(EVT_VECTOR)) {
		vector = type == EVT_STRING && text ? ReadVector(text).vector : QVec3();
		stale &= ~(1u << EVT_VECTOR);
	}
	return vector;
}

void CEventVar::DetectType() {
	if (type != EVT_STRING || !text) {
		return;
	}
	const char* textEnd = text + std::strlen(text);
	const char* end;
	if (const VectorReading reading = ReadVector(text); reading.complete) {
		vector = reading.vector;
		type = EVT_VECTOR;
	} else if (const i32 whole = ParseInt(text, &end); end == textEnd) {
		integer = whole;
		type = EVT_INTEGER;
	} else if (const f32 fraction = ParseFloat(text, &end); end == textEnd) {
		number = fraction;
		type = EVT_FLOAT;
	}
	stale &= ~(1u << type);
}

bool CEventVar::Equals(const CEventVar& other) const {
	if (type != other.type) {
		return false;
	}
	switch (type) {
	case EVT_STRING: return text && other.text ? std::strcmp(text, other.text) == 0 : text == other.text;
	case EVT_VECTOR: {
		const f32 x = vector.x - other.vector.x, y = vector.y - other.vector.y, z = vector.z - other.vector.z;
		return x * x + y * y + z * z < 1e-6f;
	}
	case EVT_INTEGER: return integer == other.integer;
	case EVT_FLOAT: return std::fabs(static_cast<f64>(number) - other.number) < static_cast<f64>(1e-5f);
	case EVT_EMPTY: return true;
	default: return false;
	}
}

bool CEventVar::SelfCheck() const {
	if (type > EVT_EMPTY) {
		gm->DPrintf("CEventVar::SelfCheck : Incorrect type %d (0x%08X)", type, type);
		return false;
	}
	if (!IsStale(EVT_STRING) && text) {
		const i32 length = static_cast<i32>(std::strlen(text));
		if (length > 100000) {
			gm->DPrintf("CEventVar::SelfCheck : Suspicious string (%d is too long)", length);
			return false;
		}
	}
	return true;
}
