// The arguments of a command or condition.
#pragma once

#include "game/scripting/text_machines/sm_state.h"
#include "game/scripting/text_machines/sm_tokens.h"

// Reads the arguments from the list, and leaves it at the next code.
class SMArguments {
public:
	SMArguments(const SMToken& token, SMWordList& list, const SMState& state) : m_State(state) {
		for (i32 i = 0; i < token.CountArguments(); i++) {
			m_Words[i] = list.Read();
		}
	}

	const char* Text(i32 index) const { return m_State.GetString(m_Words[index]); }
	i32 Number(i32 index) const { return m_Words[index]; }

private:
	const SMState& m_State;
	i32 m_Words[SM_MAX_ARGUMENTS] = {};
};
