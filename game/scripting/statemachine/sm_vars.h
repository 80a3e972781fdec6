// Named values that scripts, console, doors and triggers share.
#pragma once

#include "engine/types.h"

class CMedia;

// There is one, g_pSMVars, for each level, made right after the script state, which holds the values.
class CSMVars {
public:
	CSMVars();
	~CSMVars();

	// Makes the variable when it is new; the entity, unless NO_ENTITY, hears of every change.
	void AddVar(const char* name, i32 entity);
	bool VarExists(const char* name);
	i32 GetVarN(const char* name);
	f32 GetVarF(const char* name);
	void GetVarS(const char* name, const char** out);
	void SetVar(const char* name, i32 value);
	void SetVar(const char* name, f32 value);
	void SetVar(const char* name, const char* value);
	void ListVars();
	void Archive(CMedia& media);
};

extern CSMVars* g_pSMVars;
