// A running state-machine script.
#pragma once

#include <string_view>

#include "game/core/tagged_array.h"
#include "game/scripting/text_machines/sm_state.h"

class CHashTable;
class CMedia;
class CSMObject;
class SMArguments;

// A script consists of states. A state has commands for its beginning and its end, animations, a time limit, and
// transitions to other states, each with conditions:
//
//     state closed {
//         on_entry { close_self debugprint ( "shut" ) }
//         time ( 0 2.5 )
//         states {
//             open time_done !locked
//         }
//     }
//
// In a step the machine can leave one state. It enters the next one in the following step.
class CStateMachine {
public:
	static constexpr i32 PREVIOUS_STATE = -2; // when it is the target of a transition

	// Reads a script of the level. False when there is none or when it has no states. Mistakes in it are reported, and the
	// faulty parts are left out.
	bool Compile(const char* name);
	bool LoadStates(std::string_view text);
	// The next word of a script, without its quotes; false at the end.
	static bool NextToken(std::string_view& text, TShortString& token);

	// Runs a step for the object that the machine drives. The traced form prints what it does.
	void ProcessState(CSMObject& object) { Step(object, nullptr); }
	void ProcessStateTraced(CSMObject& object) { Step(object, &object); }

	void Archive(CMedia& media);
	// False for a machine that was loaded from a damaged save.
	bool IsSound() const;

	const char* GetScriptName() const { return m_ScriptName.text; }
	// Whether a command has ended the script.
	bool IsFinished() const { return m_bFinished; }
	const TTaggedArray<SMState>& GetStates() const { return m_States; }
	i32 GetCurrentState() const { return m_nCurrentState; }

private:
	struct ListWriter;

	static TPathString SourcePath(const char* name);

	// --- The compiler ---
	void ConvertState(const CHashTable& names, std::string_view& text);
	void ImportAnim(SMState& state, std::string_view& text);
	void ImportStates(const CHashTable& names, SMState& state, std::string_view& text);
	void ImportEntry(ListWriter& writer, i32 value, std::string_view& text);
	void ImportCommands(SMState& state, SMWordList& list, std::string_view& text);
	bool ImportFunction(ListWriter& writer, const TShortString& name, std::string_view& text);
	void NoteMistake(std::string_view rest);

	// --- The step; a trace object is told what happens ---
	void Step(CSMObject& object, CSMObject* trace);
	void EnterState(SMState& state, CSMObject& object, CSMObject* trace);
	// The value of the first entry whose conditions all hold, or -1.
	i32 CheckConditions(SMWordList& list, const SMState& state, CSMObject& object, CSMObject* trace);
	bool CheckEntry(SMWordList& list, i32 conditions, const SMState& state, CSMObject& object);
	void RunCommands(SMWordList& list, const SMState& state, CSMObject& object, CSMObject* trace);

	// Both read their arguments from the list. A code that isn't theirs does nothing, or gives false.
	void ExecCommand(i32 code, SMWordList& list, const SMState& state, CSMObject& object);
	void ExecEntityCommand(const char* name, SMWordList& list, const SMState& state);
	bool EvalCondition(i32 code, SMWordList& list, const SMState& state, CSMObject& object);

	TTaggedArray<SMState> m_States; // the last one is empty
	TShortString m_ScriptName;
	const char* m_pFirstMistake = nullptr; // in the text, while that is read
	f64 m_fDeadline1 = 0;                  // seconds of the game clock
	f64 m_fDeadline2 = 0;
	bool m_bTimeDone = false; // the second deadline has passed
	i32 m_nStartState = 0;
	i32 m_nPreviousState = 0;
	i32 m_nCurrentState = 0;
	bool m_bEntered = true; // the present state is new: its entry is due
	bool m_bFinished = false;
};
