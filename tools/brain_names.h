// The lines of a brain's text, and the numbers of the things that they name.
#pragma once

#include <map>

#include "host/world/text_lines.h"

// Also finds the mistakes that the game would only find when it loads the brain.
class BrainLines : public TextLines {
public:
	BrainLines(const std::string& file, const std::string& text, bool isChecked) : TextLines(file, text), m_bChecked(isChecked) {}

	bool IsChecked() const { return m_bChecked; }
	void Require(bool holds, const std::string& reason) const { RequireAt(Line(), holds, reason); }
	void RequireAt(i32 line, bool holds, const std::string& reason) const {
		if (!holds && m_bChecked) {
			FailAt(line, reason);
		}
	}
	f32 NumberWithin(const char* what, i32 low, i32 high);
	f32 NumberFrom(const char* what, i32 low);
	i32 WholeNumber(const char* what, i32 low, i32 high);

private:
	bool m_bChecked;
};

// What an expression or test consists of, and so what the game has to evaluate for it.
struct BrainContent {
	i32 nodes = 0;
	std::vector<std::string> others; // the conditions or tests in it, with their kinds
	bool isAboutFriend = false;      // it asks about a role's friend, or his enemy
};

// Finds the numbers of named things. A name may be used before the line that defines it. So the text is read twice, and in
// the first reading an unknown name counts as 0.
class BrainNames {
public:
	void Give(const BrainLines& lines, const std::string& kind, const std::string& name, i32 number);
	void Set(const std::string& kind, const std::string& name, i32 number) { m_Numbers[kind + " " + name] = number; }
	i32 Take(TextLines& lines, const std::string& kind) const { return Find(lines, kind, lines.Word(kind.c_str())); }
	i32 Find(const TextLines& lines, const std::string& kind, const std::string& name) const;

	void SetContent(const std::string& kind, const std::string& name, const BrainContent& content) {
		m_Contents[kind + " " + name] = content;
	}
	// Whether the game can evaluate it in time. Something that contains itself would never end.
	bool IsBounded(const BrainContent& content) const;
	// Whether it, or anything in it, is about a friend. False when it isn't bounded.
	bool IsAboutFriend(const BrainContent& content) const;

	bool m_bAllKnown = false;

private:
	// Subtracts the number of nodes that one evaluation can visit from the number that is left.
	bool FitsBudget(const BrainContent& content, i32& nodesLeft, bool& isAboutFriend) const;

	std::map<std::string, i32> m_Numbers;
	std::map<std::string, BrainContent> m_Contents;
};
