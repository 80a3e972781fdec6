#include "game/weapons/weapon_parameters.h"

#include "engine/file_writer.h"
#include "engine/number_text.h"
#include "game/core/text/tokenizer.h"

// Reads the word behind the name. A word that isn't a number is reported, and the value stays unchanged.
bool CWeaponParameters::ReadNumber(const char* name, char (&out)[128]) {
	if (!m_pScript || !m_Keywords->GoBehind(name)) {
		return false;
	}
	m_pScript->GetToken(out);
	const char* end;
	ParseFloat(out, &end);
	if (end == out || *end) {
		m_pScript->ErrorAt("Expecting a number behind", name);
		return false;
	}
	return true;
}

void CWeaponParameters::Process(const char* name, f32& value) {
	char text[128];
	if (m_pOutput) {
		m_pOutput->Print("\t%-50s\t%5.2f\n", name, f64(value));
	} else if (ReadNumber(name, text)) {
		value = ParseFloat(text);
	}
}

void CWeaponParameters::Process(const char* name, i32& value) {
	char text[128];
	if (m_pOutput) {
		m_pOutput->Print("\t%-50s\t%d\n", name, value);
	} else if (ReadNumber(name, text)) {
		value = ParseInt(text);
	}
}

void CWeaponParameters::Process(const char* name, i32& value, i32 least, i32 most) {
	i32 number = value;
	Process(name, number);
	if (number >= least && number <= most) {
		value = number;
	} else if (m_pScript) {
		m_pScript->ErrorAt("Number out of range behind", name);
	}
}

void CWeaponParameters::Process(const char* name, bool& value) {
	i32 number = value;
	Process(name, number);
	value = number != 0;
}

bool CWeaponParameters::ReadText(const char* name, TShortString& out) {
	if (!m_pScript || !m_Keywords->GoBehind(name)) {
		return false;
	}
	m_pScript->ReadQuoted(out, '"');
	return true;
}

void CWeaponParameters::WriteText(const char* name, const char* text) {
	if (m_pOutput) {
		m_pOutput->Print("\t%-50s\t\"%s\"\n", name, text);
	}
}
