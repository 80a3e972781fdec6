// The descriptions of one kind that level scripts have registered.
#pragma once

#include "game/scripting/lua/lua_state.h"
#include "game/scripting/lua_machines/lua_sm_desc.h"

class CMedia;

// The tables themselves are kept in a global table of the scripts, so that they are saved with the script state. That state
// must outlive the descriptions.
class CLuaSMDescs {
public:
	static constexpr i32 CAPACITY = 128;

	CLuaSMDescs(const char* tableName, bool ignoresCase) : m_pszTableName(tableName), m_bIgnoresCase(ignoresCase) {}
	~CLuaSMDescs();
	CLuaSMDescs(const CLuaSMDescs&) = delete;
	CLuaSMDescs& operator=(const CLuaSMDescs&) = delete;

	void CreateTable(CLuaState& state) const { state.globals.CreateTable(m_pszTableName); }
	// Keeps a copy of the table. The base is the name of another description, or null. A name that is registered already
	// keeps its first description. Descriptions beyond the capacity are left out.
	void Register(CLuaState& state, const CLuaValue& table, const char* name, const char* baseName);
	const CLuaSMDesc* Find(const char* name) const { return Get(FindIndex(name)); } // or null
	i32 FindIndex(const char* name) const;                                          // -1 without one
	const CLuaSMDesc* Get(i32 index) const { return index >= 0 && index < m_nDescs ? m_pDescs[index] : nullptr; }
	// The scripts' table of that description.
	CLuaValue GetTable(CLuaState& state, const char* name) const { return state.GetGlobal(m_pszTableName).GetField(name); }
	void Archive(CMedia& media, CLuaState* state);

private:
	const char* m_pszTableName;
	bool m_bIgnoresCase; // when comparing names
	CLuaSMDesc* m_pDescs[CAPACITY] = {};
	i32 m_nDescs = 0;
};
