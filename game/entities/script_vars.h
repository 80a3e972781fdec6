// The few script variables that an entity or a script's state machine can hold.
#pragma once

#include "game/core/tagged_array.h"

class CMedia;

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

	CScriptVars() { m_Records.Allocate(CAPACITY, TAG_LEVEL); }
	~CScriptVars();
	CScriptVars(const CScriptVars&) = delete;
	CScriptVars& operator=(const CScriptVars&) = delete;

	bool IsSlotUsed(i32 index) const { return m_Records.Has(index) && m_Records[index].name; }
	// The record of that name, or null.
	Record* Find(const char* name);
	void SetInteger(const char* name, i32 value);
	void SetText(const char* name, const char* value);

	// --- For an owner, whose variables are null until the first is set ---
	static i32 GetInteger(CScriptVars* vars, const char* name);
	static const char* GetText(CScriptVars* vars, const char* name); // or null
	static void SetInteger(CScriptVars*& vars, const char* name, i32 value);
	static void SetText(CScriptVars*& vars, const char* name, const char* value);
	// Those without any have none after loading.
	static void Archive(CMedia& media, CScriptVars*& vars);

	// A saved game may hold more than can be made.
	TTaggedArray<Record> m_Records;

private:
	Record* FindOrAdd(const char* name);
	Record* FindFree();
	void Take(i32 slot, Record& loaded);
};

// Whether there is a text, and the text. A loaded one takes the place of the owner's.
void ArchiveOwnedText(CMedia& media, char*& owned);
