// A few script variables for an entity or for a script's state machine.
#pragma once

#include "game/core/tagged_array.h"

class CMedia;

// At most four named values, each an integer and a text. Further variables are dropped. Names ignore case.
class CScriptVars {
public:
	static constexpr i32 CAPACITY = 4;

	// The texts are copies in the level's memory. A free record has no name.
	struct Record {
		i32 integer = 0;
		char* text = nullptr;
		char* name = nullptr;
	};

	CScriptVars() { m_Records.Allocate(CAPACITY, TAG_LEVEL); }
	~CScriptVars();
	CScriptVars(const CScriptVars&) = delete;
	CScriptVars& operator=(const CScriptVars&) = delete;

	bool IsSlotUsed(i32 index) const { return m_Records.Has(index) && m_Records[index].name; }
	// The record with that name, or null.
	Record* Find(const char* name);
	void SetInteger(const char* name, i32 value);
	void SetText(const char* name, const char* value);

	// --- For owners whose variables are null until the first one is set ---
	static i32 GetInteger(CScriptVars* vars, const char* name);
	static const char* GetText(CScriptVars* vars, const char* name); // or null
	static void SetInteger(CScriptVars*& vars, const char* name, i32 value);
	static void SetText(CScriptVars*& vars, const char* name, const char* value);
	// Loading gives null when there were no variables.
	static void Archive(CMedia& media, CScriptVars*& vars);

	// A saved game may hold more variables than a script can make.
	TTaggedArray<Record> m_Records;

private:
	Record* FindOrAdd(const char* name);
	Record* FindFree();
	void Take(i32 slot, Record& loaded);
};

// Saves whether there is a text, and the text. A loaded text replaces the owner's.
void ArchiveOwnedText(CMedia& media, char*& owned);
