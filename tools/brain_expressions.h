// Ratings and tests as words of a line.
#pragma once

#include <map>

#include "host/world/text_lines.h"
#include "tools/brain_bytes.h"

// The numbers of what has a name. Names may be used before the line that gives them: so the text is read twice, and
// in the first reading an unknown name counts as 0.
class BrainNames {
public:
	void Give(const std::string& kind, const std::string& name, i32 number) { m_Numbers[kind + " " + name] = number; }
	i32 Take(TextLines& lines, const std::string& kind) const { return Find(lines, kind, lines.Word(kind.c_str())); }
	i32 Find(TextLines& lines, const std::string& kind, const std::string& name) const;

	bool m_bAllKnown = false;

private:
	std::map<std::string, i32> m_Numbers;
};

// A whole expression: a composite. The flags are those that the file tells of a template's questions.
Bytes ReadExpression(TextLines& lines, const BrainNames& names, bool isTest, u32 flags = 0);
