#include "game/entities/script_vars.h"

#include "engine/text.h"
#include "game/core/tagged_memory.h"

CScriptVars::~CScriptVars() {
	for (Record& record : m_Records) {
		TaggedDelete(record.name);
		TaggedDelete(record.text);
	}
}

bool CScriptVars::IsSlotUsed(i32 index) const {
	return index >= 0 && index < CAPACITY && m_Records[index].name;
}

CScriptVars::Record* CScriptVars::Find(const char* name) {
	for (Record& record : m_Records) {
		if (record.name && EqualNoCase(record.name, name)) {
			return &record;
		}
	}
	return nullptr;
}

CScriptVars::Record* CScriptVars::FindOrAdd(const char* name) {
	if (Record* known = Find(name)) {
		return known;
	}
	for (Record& record : m_Records) {
		if (!record.name) {
			AssignOwnedText(record.name, name, TAG_LEVEL);
			return record.name ? &record : nullptr;
		}
	}
	return nullptr;
}

void CScriptVars::SetInteger(const char* name, i32 value) {
	if (Record* record = FindOrAdd(name)) {
		record->integer = value;
	}
}

void CScriptVars::SetText(const char* name, const char* value) {
	if (Record* record = FindOrAdd(name)) {
		AssignOwnedText(record->text, value, TAG_LEVEL);
	}
}
