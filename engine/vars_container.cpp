// The arguments of an event, or the words of a line.
#include <cmath>
#include <cstring>

#include "engine/event_args.h"
#include "engine/game_import.h"
#include "engine/text.h"

static constinit const CEventVar s_Absent;

CVarsContainer& CVarsContainer::operator=(const CVarsContainer& source) {
	for (i32 i = 0; i < source.count; i++) {
		values[i] = source.values[i];
	}
	count = source.count;
	return *this;
}

const CEventVar& CVarsContainer::Get(i32 index) const {
	return index >= 0 && index < count ? values[index] : s_Absent;
}

void CVarsContainer::Add(const CEventVar& value) {
	if (count < MAX_VALUES) {
		values[count++] = value;
	}
}

void CVarsContainer::AddInt(i32 value) {
	if (count < MAX_VALUES) {
		values[count++].SetInt(value);
	}
}

void CVarsContainer::AddFloat(f32 value) {
	if (count < MAX_VALUES) {
		values[count++].SetFloat(value);
	}
}

void CVarsContainer::AddVector(const QVec3& value) {
	if (count < MAX_VALUES) {
		values[count++].SetVector(value);
	}
}

void CVarsContainer::AddString(const char* text) {
	if (count < MAX_VALUES) {
		values[count++].SetString(text);
	}
}

void CVarsContainer::Tokenize(const char* line) {
	if (!line) {
		return;
	}
	while (count < MAX_VALUES) {
		line += std::strspn(line, "\t\n ,");
		const char* begin = line;
		const char* end;
		if (*line == '\0') {
			return;
		}
		if (*line == '(') {
			begin = ++line;
			for (i32 depth = 0; *line && !(*line == ')' && depth == 0); line++) {
				depth += *line == '(' ? 1 : *line == ')' ? -1 : 0;
			}
			end = line;
			line += *line == ')';
		} else if (*line == '"') {
			begin = ++line;
			end = line += std::strcspn(line, "\"");
			line += *line == '"';
		} else {
			end = line += std::strcspn(line, "\t\n ,(");
		}
		values[count++].SetString(begin, end - begin);
	}
}

bool CVarsContainer::SelfCheck() const {
	if (count < 0 || count > MAX_VALUES) {
		gm->DPrintf("CVarsContainer::SelfCheck : incorrect number of elements (%d aka 0x%08X)", count, count);
		return false;
	}
	for (i32 i = 0; i < count; i++) {
		if (!values[i].SelfCheck()) {
			gm->DPrintf("CVarsContainer::SelfCheck : variable %d is corrupted", i);
			return false;
		}
	}
	return true;
}

void CVarsContainer::Dump(FILE* out) const {
	CLocaleScope locale;
	std::fprintf(out, "\t Number of arguments %d \n", count);
	for (i32 i = 0; i < count; i++) {
		const CEventVar& value = values[i];
		const QVec3& v = value.vector;
		switch (value.type) {
		case EVT_STRING: std::fprintf(out, "\t\t string: %s \n", value.GetString()); break;
		case EVT_VECTOR:
			std::fprintf(out, "\t\t vector: [%f %f %f], length %f \n", v.x, v.y, v.z, std::sqrt(v.x * v.x + v.y * v.y + v.z * v.z));
			break;
		case EVT_INTEGER: std::fprintf(out, "\t\t integer: %d, ( 0x%x ) \n", value.integer, value.integer); break;
		case EVT_FLOAT: std::fprintf(out, "\t\t float: %f \n", value.number); break;
		default: std::fprintf(out, "\t\t <BAD ARGUMENT> \n"); break;
		}
	}
}
