// A script state: one interpreter with the module's bindings.
#pragma once

#include <initializer_list>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "game/scripting/lua/lua_memory.h"
#include "game/scripting/lua/lua_stack.h"

// The result of loading or running a script.
enum LuaStatus : i32 { LS_DONE = 0, LS_RUN_ERROR = 1, LS_FILE_ERROR = 2, LS_SYNTAX_ERROR = 3, LS_MEMORY_ERROR = 4, LS_HANDLER_ERROR = 5 };

enum class LuaCall {
	MISSING, // there is no such function
	FAILED,  // its message went to the developer print
	DONE
};

// Scripts may be written for version 5.0 of the language, see old_syntax.h and old_library.cpp.
//
// Everything in the interpreter that can fail runs protected. An error in a script therefore never reaches the code that
// called it, and nothing stays on the stack. An error unwinds module code that runs inside a script like an exception.
class CLuaState {
public:
	CLuaState();
	virtual ~CLuaState();
	CLuaState(const CLuaState&) = delete;
	CLuaState& operator=(const CLuaState&) = delete;

	// --- Files and texts ---
	virtual LuaStatus RunFile(const char* fileName);
	// Leaves the compiled file on the stack, or the text of an error.
	virtual LuaStatus LoadFile(const char* fileName) { return LoadFileText(fileName); }
	LuaStatus DoString(const char* text) { return DoBuffer(text, text); }
	LuaStatus DoBuffer(std::string_view text, const char* chunkName);
	LuaStatus LoadString(const char* text) { return LoadText(text, text); }

	// --- Reports ---
	virtual i32 Message(const char* text) { return 0; }
	virtual i32 Error(const char* text) { return 0; }
	// "file:line: " for a level of the call stack, where 1 is the script function that called the running function of the
	// module. Empty when there is none. Valid until the next call.
	const char* Where(i32 level);
	// Reports a failed argument check when the message begins with "#f" and the function's name, or "#v" for a value.
	// Prints other messages unchanged.
	void ReportError(const char* message, const LuaArgError& error);

	// --- Life ---
	virtual void Open();
	virtual void Close();
	// Gives the scripts the functions of a derived state. Called again after the scripts were loaded from a save.
	virtual void RegisterFunctions() {}
	// One bounded step of the interpreter's collector.
	virtual void CollectGarbage();
	void OpenLibraries();
	bool IsOpen() const { return m_pMain != nullptr; }

	// --- Saving: writes a script that makes all global values again ---
	bool SaveState(const char* fileName);
	virtual bool OpenFile(const char* fileName) { return false; }
	virtual bool WriteFile(const void* data, size_t size) { return false; }
	// Deletes the file when it isn't complete. Returns whether the file exists.
	virtual bool CloseFile(bool isWhole) { return false; }

	// --- Values ---
	// Ignores global properties, like every reading of a field.
	CLuaValue GetGlobal(const char* name) { return globals.GetField(name); }
	CLuaValue NewTable(i32 arraySize = 0, i32 hashSize = 0);
	// For values that would otherwise be made for each call.
	CLuaValue NewValue(const LuaArgument& source);
	// Moves on to the entry after the key; start with nil. False, with both nil, at the end. Fields may be changed and
	// cleared during the iteration, but not added.
	bool Next(const CLuaValue& table, CLuaValue& key, CLuaValue& value);

	// Calls a function of the scripts by its global name, or as a value:
	//     CLuaValue allowed;
	//     state.Call("IsSavingAllowed", {}, &allowed);
	//     state.Call("OnActivate_door", {trigger, activator, 1});
	// The result is nil unless the call returns DONE.
	LuaCall Call(std::string_view function, std::initializer_list<LuaArgument> arguments, CLuaValue* result = nullptr);
	LuaCall Call(const CLuaValue& function, std::initializer_list<LuaArgument> arguments, CLuaValue* result = nullptr);

	// --- Script classes ---
	// Makes the class a global table with a copy of all members that its base has at that moment. So complete a base before
	// you register a class that derives from it. Numbers run from 1 to MAX_LUA_CLASS.
	CLuaValue RegisterClass(i32 classId, const char* name, const char* baseName = nullptr);
	// Nil, with a report, when there is no such class.
	CLuaValue GetClassTable(const char* name);
	CLuaValue GetClassTable(i32 classId);
	const char* GetClassName(i32 classId); // or null
	// For an object that will belong to scripts alone. Pass the result to the scripts. When the last script value of the
	// object is gone, the collector runs once, with the object as its light argument.
	template <class T>
	LuaView<T> CloneToCollect(T* object, LuaBinding collector) {
		RegisterCollector(object, collector);
		LuaView<T> view{};
		view.object = {LuaObject::COLLECTED, LuaClassId<T>, 0, 0, 0, {}};
		view.object.address = object;
		return view;
	}

	CLuaValue globals;
	CLuaStack stack{*this};
	static f32 s_fLongestRun; // a script that runs for more seconds ends with an error; there is a similar limit for memory (lua_watch.cpp)
	static i32 s_nMostMegabytes;
	bool m_bMessages = true;     // messages of the interpreter are printed
	CLuaValue user_type_storage; // class number -> class
	CLuaValue user_type_gc;      // address -> collector

	// --- For the binding itself, see lua_internals.h ---
	// The running coroutine, or the main one.
	lua_State* GetThread() const { return m_pThread; }
	bool IsProtected() const { return m_nProtected > 0; }
	// Runs the work as a function of the interpreter, so that its errors end there. The text of an error is returned if
	// asked for. Otherwise it goes to the developer print and, the first time, to standard error.
	LuaStatus RunProtected(void (*work)(void* context, lua_State* L), void* context, std::string* error);
	// Compiles for the scripts' own loading functions, and leaves the function or the text of an error.
	LuaStatus LoadText(std::string_view text, const char* chunkName);
	LuaStatus LoadFileText(const char* fileName);
	// Pops the value on top of the stack and keeps it alive.
	LuaAnchor* TakeAnchor();
	void ReleaseAnchor(LuaAnchor* anchor);
	// Called for each script value of a COLLECTED object.
	void CountCollected(void* object) { m_Collected[object]++; }
	void ReleaseCollected(void* object);

private:
	friend class LuaThreadScope;

	static void WatchRun(lua_State* L, lua_Debug*);
	void StartWatch(lua_State* L);

	template <class Load>
	LuaStatus LoadAndRun(Load load);
	void Alert(const std::string& message);
	void TellError(const char* message);
	template <class Find>
	LuaCall CallFunction(Find find, std::initializer_list<LuaArgument> arguments, CLuaValue* result);
	void RegisterCollector(void* object, LuaBinding collector);
	void RunCollector(void* object);

	CLuaMemory m_Memory;
	std::set<std::string> m_ToldErrors;
	lua_State* m_pMain = nullptr;
	lua_State* m_pThread = nullptr;
	i32 m_nProtected = 0;
	f32 m_fRunStart = -1;  // time of the watch's first check in the present run
	bool m_bEnding = true; // the watch checks at every instruction, or hasn't checked yet
	LuaAnchor* m_pAnchors = nullptr;
	LuaAnchor* m_pSpareAnchors = nullptr; // for the next values, as scripts are called all the time
	std::vector<i32> m_FreeSlots;
	i32 m_nNextSlot = 0;
	i32 m_nNextRound = 0; // kilobytes that the scripts must use before the collector's next round begins
	std::unordered_map<void*, i32> m_Collected;
};
