// One compiled state of a state-machine script.
#pragma once

#include "engine/types.h"

// Words with a place for reading. The lists end with the word -1, and behind the end they read so, too.
struct SMWordList {
	static constexpr i32 CAPACITY = 128;
	static constexpr i32 END = -1;

	i32 words[CAPACITY] = {};
	i32 count = 0;
	i32 cursor = 0;

	i32 Read() { return cursor < count ? words[cursor++] : END; }
	// False when the word would leave no room for the end.
	bool Append(i32 word);
	void Close();
	// Drops the words from there on.
	void Cut(i32 newCount);
};

// Saved games hold it byte for byte.
struct SMState {
	static constexpr i32 MAX_STRINGS = 64;
	static constexpr i32 STRING_SIZE = 64;
	static constexpr i32 NO_STRING = -1; // reads as an empty text
	static constexpr f32 NEVER = 10000000.0f;

	// Animations and transitions are entries: a value, the entry's length in words, the number of its
	// conditions, then these. The value is the string of an animation's name, or the next state.
	SMWordList animations;
	SMWordList transitions;
	// Commands and conditions are their code with a word for each argument: the number of a string, or
	// the number itself.
	SMWordList entryCommands;
	SMWordList exitCommands;
	char strings[MAX_STRINGS][STRING_SIZE] = {};
	i32 nStrEnts = 0;
	f32 time1 = 0;
	f32 time2 = NEVER;
	TShortString name;

	const char* GetString(i32 number) const { return number >= 0 && number < nStrEnts ? strings[number] : ""; }
	void ResetCursors();
	// Whether a state that was read from a file can be run in a machine of so many states.
	bool IsSound(i32 stateCount) const;
};

static_assert(sizeof(SMState) == 6320 && offsetof(SMState, strings) == 2080 && offsetof(SMState, name) == 6188);
