#include "game/core/text/keyword_index.h"

#include "game/core/text/tokenizer.h"

CKeywordIndex::CKeywordIndex(CScript& script) : m_Script(script) {
	script.Rewind();
	i32 words = 0;
	for (std::string_view text = script.NextToken(false); !text.empty(); text = script.NextToken(false)) {
		Word& word = FindSlot(text);
		if (word.text.empty()) { // the first occurrence counts
			if (++words > MOST_WORDS) {
				m_bWhole = false;
				return;
			}
			word = {text, script.position, script.line};
		}
		script.SkipQuoted(text);
	}
}

// The word's slot, or the free one where it belongs.
CKeywordIndex::Word& CKeywordIndex::FindSlot(std::string_view text) {
	u32 hash = 2166136261u;
	for (char c : text) {
		hash = (hash ^ u8(c)) * 16777619u;
	}
	u32 slot = (hash ^ hash >> 16) % SLOTS;
	while (!m_Words[slot].text.empty() && m_Words[slot].text != text) {
		slot = (slot + 1) % SLOTS;
	}
	return m_Words[slot];
}

bool CKeywordIndex::GoBehind(const char* keyword) {
	const Word& word = FindSlot(keyword);
	if (word.text.empty()) {
		return !m_bWhole && m_Script.FindKeyword(keyword, true);
	}
	m_Script.position = word.end;
	m_Script.line = word.line;
	m_Script.end = false;
	return true;
}
