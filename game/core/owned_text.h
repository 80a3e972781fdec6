// A text in the host's memory that belongs to its object.
#pragma once

#include <cstring>
#include <string_view>

#include "game/core/tagged_memory.h"

class COwnedText {
public:
	COwnedText() = default;
	~COwnedText() { TaggedDelete(m_pszText); }
	COwnedText(const COwnedText&) = delete;
	COwnedText& operator=(const COwnedText&) = delete;

	// Replaces the text. Without memory the text becomes empty, and the answer is false.
	bool Set(std::string_view text, i32 tag) {
		TaggedDelete(std::exchange(m_pszText, nullptr));
		if (text.empty()) {
			return true;
		}
		m_pszText = static_cast<char*>(TaggedNew(text.size() + 1, tag));
		if (!m_pszText) {
			return false;
		}
		memcpy(m_pszText, text.data(), text.size());
		m_pszText[text.size()] = 0;
		return true;
	}
	const char* Text() const { return m_pszText ? m_pszText : ""; }
	explicit operator bool() const { return m_pszText; }

private:
	char* m_pszText = nullptr;
};
