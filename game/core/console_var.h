// Console variables as the module holds them.
#pragma once

#include "engine/console.h"

// Reads the host's record at every use, so that a change at the console counts at once. A variable
// that the host doesn't have reads as 0 and as an empty text.
class ConsoleVar {
public:
	i32 Int() const { return m_pRecord ? m_pRecord->integer : 0; }
	f32 Float() const { return m_pRecord ? m_pRecord->value : 0.0f; }
	const char* Text() const { return m_pRecord ? m_pRecord->text : ""; }
	explicit operator bool() const { return Int() != 0; }

	// Null without a host that knows the variable.
	CVarRecord* Record() const { return m_pRecord; }
	void Bind(CVarRecord* record) { m_pRecord = record; }

private:
	CVarRecord* m_pRecord = nullptr;
};

// One more setting is one row in the list of its family, with its unit and what it does: game_cvars.h here, ai_cvars.h,
// nav_cvars.h or physic_cvars.h.
//
// Each family of variables is one list FOR_EACH_...(X) with rows X(name, Int|Float|String, default,
// flags). These three make the module's handles of it and register them in the order of the list.
#define DECLARE_CONSOLE_VAR(name, kind, value, flags) extern ConsoleVar name;
#define DEFINE_CONSOLE_VAR(name, kind, value, flags) ConsoleVar name;
#define REGISTER_CONSOLE_VAR(name, kind, value, flags) name.Bind(gm->pConsole->Register##kind(#name, value, flags));
