// Named settings of a client or of the server.
#pragma once

#include "engine/types.h"

struct TConfigVar {
	TShortString name;
	TShortString value;
};

// A list of settings with a fixed capacity. Names must match exactly.
class TConfigVarTable {
public:
	explicit TConfigVarTable(i32 capacity);
	~TConfigVarTable();
	TConfigVarTable(const TConfigVarTable&) = delete;
	TConfigVarTable& operator=(const TConfigVarTable&) = delete;

	TConfigVar* Find(const char* name);
	// Null when the table is full.
	TConfigVar* Add(const char* name, const char* value);

	TConfigVar* m_pVars = nullptr;
	i32 m_nCapacity = 0;
	i32 m_nCount = 0;
};
