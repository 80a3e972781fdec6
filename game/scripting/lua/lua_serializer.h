// Writes the scripts' values into a file.
#pragma once

#include <string>
#include <vector>

#include "game/scripting/lua/lua_closures.h"
#include "game/scripting/lua/lua_value.h"

// The file is a script that makes all global values again. It holds every number, text, boolean, table and script function
// that can be reached from the global table, each table and function once, and functions share their captured variables as
// before. It leaves out classes and libraries, which the module makes itself, and also objects, native functions,
// coroutines, metatables, and a field that holds its own table. Captured variables may hold native functions and classes as
// well.
class LuaStateSerializer {
public:
	explicit LuaStateSerializer(CLuaState& owner);

	// Writes through the owner's open file. The name is only for reports. False when writing fails.
	bool Save(const char* fileName);

private:
	// Finds everything that has to be written.
	void Collect(lua_State* L);
	void AddKnownObjects(lua_State* L);
	void Describe(lua_State* L, const char* description);
	void AddObject(lua_State* L);
	void CollectTable(lua_State* L);
	void CollectFunction(lua_State* L, i32 function);
	void RestoreVariables(lua_State* L);

	void Write(lua_State* L);
	void WriteFunctions(lua_State* L);
	void WriteVariables(lua_State* L);
	void WriteTable(lua_State* L, const std::string& name);
	// The file's text for the value on top; empty when the value is left out.
	std::string GetText(lua_State* L, bool isCaptured);
	void BeginEntry();
	void EndPart();

	CLuaState& m_Owner;
	CLuaValue m_Objects;                // number -> table or function
	CLuaValue m_Numbers;                // table or function -> its number, or how the file finds it, or false to leave it out
	CLuaValue m_Variables;              // number of a captured variable -> value
	std::vector<i32> m_Places;          // number of an object -> its place among the tables or functions
	std::vector<i32> m_FunctionNumbers; // the reverse for functions
	LuaClosures m_Closures;
	i32 m_nTables = 0;
	i32 m_nEntries = 0; // in the part that is being written
	std::string m_Text;
	bool m_bGood = true;
};

// Call this after libraries and bindings have been registered, so that captured functions of theirs can be found again
// after loading.
void RememberNativeFunctions(CLuaState& state);
