// One compiled state of a state-machine script.
#pragma once

#include "engine/types.h"

// A list of words with a reading position. It ends with the word -1, which is also read beyond the end.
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
	// Removes the words from that place on.
	void Cut(i32 newCount);
};

// Saved games hold it byte for byte.
struct SMState {
	static constexpr i32 MAX_STRINGS = 64;
	static constexpr i32 STRING_SIZE = 64;
	static constexpr i32 NO_STRING = -1; // reads as an empty text
	static constexpr f32 NEVER = 10000000.0f;

	// Animations and transitions are lists of entries: a value, the entry's length in words, the number of its conditions,
	// then the conditions. The value is the animation's name, as the number of a string, or the next state.
	SMWordList animations;
	SMWordList transitions;
	// A command or condition is its code, followed by a word for each argument: the number of a string, or the number
	// itself.
	SMWordList entryCommands;
	SMWordList exitCommands;
	char strings[MAX_STRINGS][STRING_SIZE] = {};
	i32 nStrEnts = 0;
	f32 time1 = 0;
	f32 time2 = NEVER;
	TShortString name;

	const char* GetString(i32 number) const { return number >= 0 && number < nStrEnts ? strings[number] : ""; }
	void ResetCursors();
	// Whether a state from a file can run in a machine with that many states.
	bool IsSound(i32 stateCount) const;
};

static_assert(sizeof(SMState) == 6320 && offsetof(SMState, strings) == 2080 && offsetof(SMState, name) == 6188);
