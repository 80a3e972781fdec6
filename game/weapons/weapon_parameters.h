// The parameter files of weapons: named values, one a line.
#pragma once

#include <optional>

#include "game/core/text/keyword_index.h"

class CFileWriter;
class CScript;

// Lets a weapon list its values once for both directions, under the names that they have in the code:
//
//	parameters.Process(PARAMETER(m_ShotInfo[EWM_PRIMARY].m_fShotTime));
//
// When it reads, values whose names the file doesn't hold stay as they are. Files are written in the order of the list.
#define PARAMETER(value) #value, value

class CWeaponParameters {
public:
	explicit CWeaponParameters(CScript& script) : m_pScript(&script) { m_Keywords.emplace(script); }
	explicit CWeaponParameters(CFileWriter& output) : m_pOutput(&output) {}

	bool IsReading() const { return m_pScript != nullptr; }

	void Process(const char* name, f32& value);
	void Process(const char* name, i32& value);
	void Process(const char* name, i32& value, i32 least, i32 most); // others are reported, and the value stays
	void Process(const char* name, bool& value);                     // 0 or another number in the file
	// For values that are texts in the file. False when the file doesn't hold the name.
	bool ReadText(const char* name, TShortString& out);
	void WriteText(const char* name, const char* text);

private:
	bool ReadNumber(const char* name, char (&out)[128]);

	CScript* m_pScript = nullptr;
	CFileWriter* m_pOutput = nullptr;
	std::optional<CKeywordIndex> m_Keywords;
};
