// The lines of a brain's text, and what they name.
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

// What the game must visit to evaluate an expression or a test.
struct BrainContent {
	i32 nodes = 0;
	std::vector<std::string> others; // the conditions or tests in it, with their kinds
	bool isAboutFriend = false;      // it asks about a role's friend, or his enemy
};

// The numbers of what has a name. Names may be used before the line that gives them: so the text is read twice, and
// in the first reading an unknown name counts as 0.
class BrainNames {
public:
	void Give(const BrainLines& lines, const std::string& kind, const std::string& name, i32 number);
	void Set(const std::string& kind, const std::string& name, i32 number) { m_Numbers[kind + " " + name] = number; }
	i32 Take(TextLines& lines, const std::string& kind) const { return Find(lines, kind, lines.Word(kind.c_str())); }
	i32 Find(const TextLines& lines, const std::string& kind, const std::string& name) const;

	void SetContent(const std::string& kind, const std::string& name, const BrainContent& content) {
		m_Contents[kind + " " + name] = content;
	}
	// Whether the game can evaluate it in time. What contains itself never ends.
	bool IsBounded(const BrainContent& content) const;
	// With all that it contains. False for what isn't bounded.
	bool IsAboutFriend(const BrainContent& content) const;

	bool m_bAllKnown = false;

private:
	// Takes the nodes that one evaluation can visit from those that are left.
	bool FitsBudget(const BrainContent& content, i32& nodesLeft, bool& isAboutFriend) const;

	std::map<std::string, i32> m_Numbers;
	std::map<std::string, BrainContent> m_Contents;
};
