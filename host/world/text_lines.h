// Reads the text files of levels and models: a statement on each line, its words between blanks. A line that
// ends with a backslash goes on in the next one.
#pragma once

#include "host/world/vec.h"

#include <string>
#include <string_view>
#include <vector>

// Thrown by readers of such files and caught where the file is loaded.
struct TextFault {
	std::string message; // "file:line: reason"
};

class TextLines {
public:
	TextLines(std::string file, std::string text) : file(std::move(file)), text(std::move(text)) {}

	// Goes to the next line that says something. What is left of the line before is a fault.
	bool Next();
	[[noreturn]] void Fail(const std::string& reason) const { FailAt(line, reason); }
	// For what shows only later: the line was kept from Line.
	[[noreturn]] void FailAt(i32 line, const std::string& reason) const;
	i32 Line() const { return line; }

	// The words of the line in turn. "what" names a missing or wrong one in the fault.
	bool HasMore() const { return word < words.size(); }
	const std::string& Peek() const; // empty at the end
	bool Take(std::string_view expected);
	std::string Word(const char* what);
	f64 Number(const char* what);
	i32 Integer(const char* what, i32 low, i32 high);
	Vec Place(const char* what);
	QEuler Angles(const char* what);
	bool HasNumber() const; // whether a number comes next
	// The rest of the line as it is written.
	std::string Rest(const char* what);
	// The following lines as they are written, up to one that says "end".
	std::string Block();

private:
	bool ReadLine(std::string_view* line);
	void Split(std::string line);

	std::string file;
	std::string text;
	size_t position = 0;
	i32 line = 0;
	std::string current;
	std::vector<std::string> words;
	std::vector<size_t> starts; // where each word begins in the line
	size_t word = 0;
};
