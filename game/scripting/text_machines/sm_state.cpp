#include "game/scripting/text_machines/sm_state.h"

#include <algorithm>
#include <cstring>

#include "game/scripting/text_machines/state_machine.h"

bool SMWordList::Append(i32 word) {
	if (count >= CAPACITY - 1) {
		return false;
	}
	words[count++] = word;
	return true;
}

void SMWordList::Close() {
	if (count < CAPACITY) {
		words[count++] = END;
	}
}

void SMWordList::Cut(i32 newCount) {
	std::fill(words + newCount, words + count, 0);
	count = newCount;
}

void SMState::ResetCursors() {
	for (SMWordList* list : {&animations, &transitions, &entryCommands, &exitCommands}) {
		list->cursor = 0;
	}
}

static bool IsClosed(const SMWordList& list) {
	return list.count == 0 || (list.count > 0 && list.count <= SMWordList::CAPACITY && list.words[list.count - 1] == SMWordList::END);
}

// Whether each entry leads to the next one and its value is at least the lowest and below the limit.
static bool AreEntriesSound(const SMWordList& list, i32 lowest, i32 limit) {
	static constexpr i32 HEADER = 3;
	if (!IsClosed(list)) {
		return false;
	}
	for (i32 entry = 0; entry < list.count && list.words[entry] != SMWordList::END;) {
		const i32 value = list.words[entry], length = entry + 1 < list.count ? list.words[entry + 1] : 0;
		if (value < lowest || value >= limit || length < HEADER || length >= list.count - entry) {
			return false;
		}
		entry += length;
	}
	return true;
}

bool SMState::IsSound(i32 stateCount) const {
	if (nStrEnts < 0 || nStrEnts > MAX_STRINGS || name.length < 0 || name.length >= i32(sizeof name.text)) {
		return false;
	}
	const auto isTerminated = [](const char(&text)[STRING_SIZE]) { return std::memchr(text, 0, STRING_SIZE) != nullptr; };
	return std::all_of(strings, strings + MAX_STRINGS, isTerminated) && name.text[name.length] == 0 &&
	       AreEntriesSound(animations, 0, nStrEnts) && AreEntriesSound(transitions, CStateMachine::PREVIOUS_STATE, stateCount) &&
	       IsClosed(entryCommands) && IsClosed(exitCommands);
}
