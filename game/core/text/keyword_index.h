// Finds many keywords of one text.
#pragma once

#include <string_view>

#include "engine/types.h"

class CScript;

// Reads the text once and then finds each of its words at once. Make one on the stack; the text must not change
// meanwhile, and the index lives no longer than its script.
class CKeywordIndex {
public:
	explicit CKeywordIndex(CScript& script);

	// Goes behind the first occurrence of the keyword, as CScript::FindKeyword does from the start; false, without a move,
	// when it doesn't come.
	bool GoBehind(const char* keyword);

private:
	static constexpr u32 SLOTS = 1024; // a power of two
	static constexpr i32 MOST_WORDS = SLOTS * 3 / 4;

	struct Word {
		std::string_view text; // empty in a free slot
		i32 end = 0;
		i32 line = 0;
	};

	Word& FindSlot(std::string_view text);

	CScript& m_Script;
	bool m_bWhole = true; // all words are here
	Word m_Words[SLOTS];
};
