// Console variables as the module holds them.
#pragma once

#include "engine/console.h"

// Reads the host's record at every use, so that a change at the console takes effect at once. A variable that the host
// doesn't have reads as 0 and as an empty text.
class ConsoleVar {
public:
	i32 Int() const { return m_pRecord ? m_pRecord->integer : 0; }
	f32 Float() const { return m_pRecord ? m_pRecord->value : 0.0f; }
	const char* Text() const { return m_pRecord ? m_pRecord->text : ""; }
	explicit operator bool() const { return Int() != 0; }

	// Null when the host doesn't know the variable.
	CVarRecord* Record() const { return m_pRecord; }
	void Bind(CVarRecord* record) { m_pRecord = record; }

private:
	CVarRecord* m_pRecord = nullptr;
};

// To add a setting, add one row with its unit and its effect to the list of its family: game_cvars.h here, ai_cvars.h,
// nav_cvars.h or physic_cvars.h.
//
// Each family of variables is one list FOR_EACH_...(X) with rows X(name, Int|Float|String, default, flags). These three
// macros make the module's handles from the list and register them in its order.
#define DECLARE_CONSOLE_VAR(name, kind, value, flags) extern ConsoleVar name;
#define DEFINE_CONSOLE_VAR(name, kind, value, flags) ConsoleVar name;
#define REGISTER_CONSOLE_VAR(name, kind, value, flags) name.Bind(gm->pConsole->Register##kind(#name, value, flags));
