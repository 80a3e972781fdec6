// Finds many keywords in one text.
#pragma once

#include <string_view>

#include "engine/types.h"

class CScript;

// Reads the text once, after which each word is found without a search. Make one on the stack; the text must not change
// meanwhile, and the script must outlive the index.
class CKeywordIndex {
public:
	explicit CKeywordIndex(CScript& script);

	// Moves the script behind the first occurrence of the keyword, as CScript::FindKeyword does from the start. False,
	// without a move, when there is none.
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
	bool m_bWhole = true; // all words of the text fit in
	Word m_Words[SLOTS];
};
