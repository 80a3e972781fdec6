#include "game/scripting/text_machines/state_machine.h"

#include "engine/stream/media.h"
#include "game/core/events/sm_object.h"
#include "game/core/game_clock.h"
#include "game/scripting/text_machines/sm_tokens.h"

// --- The step

void CStateMachine::Step(CSMObject& object, CSMObject* trace) {
	const i32 current = m_nCurrentState;
	SMState& state = m_States[current];
	state.ResetCursors();
	if (trace) {
		trace->DebugPrintf("%s", state.name.text);
	}
	if (m_bEntered) {
		EnterState(state, object, trace);
	}
	m_bTimeDone = GetScriptMoment() > m_fDeadline2;

	const i32 target = CheckConditions(state.transitions, state, object, trace);
	if (target == SMWordList::END || target == current) {
		return;
	}
	if (target == PREVIOUS_STATE) {
		m_nCurrentState = m_nPreviousState;
	} else {
		m_nPreviousState = current;
		m_nCurrentState = target;
	}
	m_bEntered = true;
	if (trace) {
		trace->DebugPrintf("ON_EXIT");
	}
	RunCommands(state.exitCommands, state, object, trace);
}

void CStateMachine::EnterState(SMState& state, CSMObject& object, CSMObject* trace) {
	m_fDeadline1 = GetScriptMoment() + state.time1;
	m_fDeadline2 = GetScriptMoment() + state.time2;
	if (trace) {
		trace->DebugPrintf("ON_ENTRY");
	}
	RunCommands(state.entryCommands, state, object, trace);

	if (trace) {
		trace->DebugPrintf("ANIMATIONS");
	}
	const i32 animation = CheckConditions(state.animations, state, object, trace);
	if (animation != SMWordList::END) {
		const char* name = state.GetString(animation);
		if (trace) {
			trace->DebugPrintf("   ANIM: '%s'", name);
		}
		object.Post(MakeEvent(ET_SetAnim, name));
		object.ResetAnimDone();
	}
	m_bEntered = false;
}

i32 CStateMachine::CheckConditions(SMWordList& list, const SMState& state, CSMObject& object, CSMObject* trace) {
	while (true) {
		const i32 entry = list.cursor, value = list.Read();
		if (value == SMWordList::END) {
			return value;
		}
		const i32 length = list.Read(), conditions = list.Read();
		const bool holds = CheckEntry(list, conditions, state, object);
		if (trace) {
			trace->DebugPrintf(" EXP: 0x%03X %s", u32(value), holds ? "TRUE" : "FALSE");
		}
		if (holds) {
			return value;
		}
		list.cursor = entry + length;
	}
}

// Stops at the first condition that fails.
bool CStateMachine::CheckEntry(SMWordList& list, i32 conditions, const SMState& state, CSMObject& object) {
	for (i32 i = 0; i < conditions; i++) {
		const i32 code = list.Read();
		const bool inverted = code & 1;
		if (EvalCondition(code & ~1, list, state, object) == inverted) {
			return false;
		}
		if (const SMToken* command = code > SM_LAST_CONDITION + 1 ? FindSMToken(code) : nullptr) {
			list.cursor += command->CountArguments();
		}
	}
	return true;
}

void CStateMachine::RunCommands(SMWordList& list, const SMState& state, CSMObject& object, CSMObject* trace) {
	for (i32 code = list.Read(); code != SMWordList::END; code = list.Read()) {
		if (trace) {
			trace->DebugPrintf(" CMD 0x%03X", u32(code));
		}
		ExecCommand(code, list, state, object);
	}
}

// --- Saving

// The numbers of states are unsigned in the file.
void CStateMachine::Archive(CMedia& media) {
	MarkClass(media, "CStateMachine");
	ArchiveGameSeconds(media, m_fDeadline1);
	ArchiveGameSeconds(media, m_fDeadline2);
	media.Archive(m_bTimeDone);

	i32 count = m_States.GetCount();
	media.ArchiveUnsigned(count);
	if (!media.saving) {
		m_States.Allocate(media.failed ? 0 : count, TAG_LEVEL);
	}
	// Without memory for the states they are read and dropped, so that the rest of the game can be loaded.
	for (i32 i = 0; i < count && !media.failed; i++) {
		SMState passed;
		media.ArchiveRaw(m_States.Has(i) ? &m_States[i] : &passed, sizeof(SMState));
	}
	media.ArchiveUnsigned(m_nStartState);
	media.ArchiveUnsigned(m_nPreviousState);
	media.ArchiveUnsigned(m_nCurrentState);
	media.Archive(m_bEntered);
	media.Archive(m_bFinished);
	media.Archive(m_ScriptName);
}

bool CStateMachine::IsSound() const {
	for (i32 i = 0; i < m_States.GetCount(); i++) {
		if (!m_States[i].IsSound(m_States.GetCount())) {
			return false;
		}
	}
	return m_States.Has(m_nStartState) && m_States.Has(m_nPreviousState) && m_States.Has(m_nCurrentState);
}
