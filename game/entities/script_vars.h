// The few script variables that an entity can hold.
#pragma once

#include "engine/types.h"

// Four named values at most, each an integer and a text. A new variable beyond them is dropped.
// Names are compared without regard to letter case.
class CScriptVars {
public:
	static constexpr i32 CAPACITY = 4;

	struct Record {
		i32 integer;
		char* text;
		char* name;
		i32 free;      // next free record, -1 while in use
		i32 next;
		i32 previous;
	};

	CScriptVars();
	~CScriptVars();
	CScriptVars(const CScriptVars&) = delete;
	CScriptVars& operator=(const CScriptVars&) = delete;

	bool IsSlotUsed(i32 index) const;
	// The record of that name, or null.
	Record* Find(const char* name);
	void SetInteger(const char* name, i32 value);
	void SetText(const char* name, const char* value);

	i32 m_nFirst = -1;
	i32 m_nLast = -1;
	i32 m_nFree = 0;
	i32 m_nCapacity = CAPACITY;
	i32 m_nCount = 0;
	Record* m_pRecords = nullptr;

private:
	Record* FindOrAdd(const char* name);
};
