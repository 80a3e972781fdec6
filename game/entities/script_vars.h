// The few script variables that an entity can hold.
#pragma once

#include "engine/types.h"

// Four named values at most, each an integer and a text. A new variable beyond them is dropped.
// Names are compared without regard to letter case.
class CScriptVars {
public:
	static constexpr i32 CAPACITY = 4;

	// The texts are copies in the level's memory; a free record has no name.
	struct Record {
		i32 integer = 0;
		char* text = nullptr;
		char* name = nullptr;
	};

	CScriptVars() = default;
	~CScriptVars();
	CScriptVars(const CScriptVars&) = delete;
	CScriptVars& operator=(const CScriptVars&) = delete;

	bool IsSlotUsed(i32 index) const;
	// The record of that name, or null.
	Record* Find(const char* name);
	void SetInteger(const char* name, i32 value);
	void SetText(const char* name, const char* value);

	Record m_Records[CAPACITY];

private:
	Record* FindOrAdd(const char* name);
};
