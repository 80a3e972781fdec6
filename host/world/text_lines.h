// Reads the text files of levels and models. Each line is a statement whose words are separated by blanks. A line that ends
// with a backslash continues on the next one.
#pragma once

#include "host/world/vec.h"

#include <string>
#include <string_view>
#include <vector>

// Thrown by the readers of such files, and caught where a file is loaded.
struct TextFault {
	std::string message; // "file:line: reason"
};

class TextLines {
public:
	TextLines(std::string file, std::string text) : file(std::move(file)), text(std::move(text)) {}

	// Moves to the next line that isn't empty. Unread words on the line before are a fault.
	bool Next();
	[[noreturn]] void Fail(const std::string& reason) const { FailAt(line, reason); }
	// Reports a fault that shows only later. The line number is from Line.
	[[noreturn]] void FailAt(i32 line, const std::string& reason) const;
	i32 Line() const { return line; }

	// Read the words of the line one after the other. "what" describes the word in the message when it is missing or wrong.
	bool HasMore() const { return word < words.size(); }
	const std::string& Peek() const; // empty at the end
	bool Take(std::string_view expected);
	std::string Word(const char* what);
	f64 Number(const char* what);
	i32 Integer(const char* what, i32 low, i32 high);
	Vec Place(const char* what);
	QEuler Angles(const char* what);
	bool HasNumber() const; // whether a number comes next
	// The unchanged rest of the line.
	std::string Rest(const char* what);
	// The following lines, unchanged, up to one that says "end".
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
	std::vector<size_t> starts; // where each word begins
	size_t word = 0;
};
