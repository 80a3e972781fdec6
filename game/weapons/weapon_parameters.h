// The parameter files of weapons: named values, one on each line.
#pragma once

#include <optional>

#include "game/core/text/keyword_index.h"

class CFileWriter;
class CScript;

// With this a weapon lists its values once, for reading and for writing. Their names in the file are those in the code:
//
// parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fShotTime));
//
// When reading, values that the file doesn't name stay unchanged. When writing, the file follows the order of the list.
#define PARAMETER(value) #value, value

class CWeaponParameters {
public:
	explicit CWeaponParameters(CScript& script) : m_pScript(&script) { m_Keywords.emplace(script); }
	explicit CWeaponParameters(CFileWriter& output) : m_pOutput(&output) {}

	bool IsReading() const { return m_pScript != nullptr; }

	void Process(const char* name, f32& value);
	void Process(const char* name, i32& value);
	void Process(const char* name, i32& value, i32 least, i32 most); // other numbers are reported, and the value stays unchanged
	void Process(const char* name, bool& value);                     // 0 or another number in the file
	// For values that are texts in the file. False when the file doesn't have the name.
	bool ReadText(const char* name, TShortString& out);
	void WriteText(const char* name, const char* text);

private:
	bool ReadNumber(const char* name, char (&out)[128]);

	CScript* m_pScript = nullptr;
	CFileWriter* m_pOutput = nullptr;
	std::optional<CKeywordIndex> m_Keywords;
};
