/*
 * Cuts a text into lines and words and hands out the words one by one, with a fault that names
 * file and line when one doesn't fit. Next loads a statement through ReadLine and Split; the
 * reading methods then advance the word index until the line is used up, which the following Next
 * insists on. Block bypasses the words and takes raw lines from the same position.
 */
#include "host/world/text_lines.h"

#include <charconv>

void TextLines::FailAt(i32 at, const std::string& reason) const {
	throw TextFault{file + ":" + std::to_string(at) + ": " + reason};
}

bool TextLines::ReadLine(std::string_view* out) {
	if (position >= text.size()) {
		return false;
	}
	// The last line may lack its newline; the position then ends one past the text, which the test
	// above allows for.
	size_t end = std::min(text.find('\n', position), text.size());
	*out = std::string_view(text).substr(position, end - position);
	if (out->ends_with('\r')) {
		out->remove_suffix(1);
	}
	position = end + 1;
	line++;
	return true;
}

void TextLines::Split(std::string from) {
	current = std::move(from);
	words.clear();
	starts.clear();
	word = 0;
	for (size_t i = 0; i < current.size();) {
		if (current[i] == ' ' || current[i] == '\t') {
			i++;
			continue;
		}
		if (current[i] == '#') {
			// Cutting the comment off here keeps it out of Rest as well. Only a # at the start of
			// a word begins one, so a#b stays a word.
			current.resize(i);
			break;
		}
		starts.push_back(i);
		if (current[i] == '"') {
			size_t end = current.find('"', i + 1);
			if (end == std::string::npos) {
				Fail("a quotation mark is missing");
			}
			words.push_back(current.substr(i + 1, end - i - 1));
			i = end + 1;
		} else {
			size_t end = std::min(current.find_first_of(" \t", i), current.size());
			words.push_back(current.substr(i, end - i));
			i = end;
		}
	}
}

bool TextLines::Next() {
	if (HasMore()) {
		Fail("\"" + Peek() + "\" is not understood here");
	}
	std::string_view next;
	while (ReadLine(&next)) {
		Split(std::string(next));
		// The backslash has to be a word of its own. It is cut off, and the joined text is split
		// anew. A quotation can't continue on the next line, since splitting the first piece
		// already fails.
		while (!words.empty() && words.back() == "\\" && ReadLine(&next)) {
			Split(current.substr(0, starts.back()) + std::string(next));
		}
		if (!words.empty()) {
			return true;
		}
	}
	return false;
}

const std::string& TextLines::Peek() const {
	static const std::string none;
	return HasMore() ? words[word] : none;
}

bool TextLines::Take(std::string_view expected) {
	if (HasMore() && words[word] == expected) {
		word++;
		return true;
	}
	return false;
}

std::string TextLines::Word(const char* what) {
	if (!HasMore()) {
		Fail(std::string(what) + " is missing");
	}
	return words[word++];
}

static bool ReadNumber(const std::string& from, f64* out) {
	const char *begin = from.data(), *end = begin + from.size();
	if (begin != end && *begin == '+') {
		begin++;
	}
	auto [stopped, error] = std::from_chars(begin, end, *out);
	// from_chars also reads inf and nan, which the limit rejects; the limit keeps whole numbers
	// within an i32 too. A word such as 12px isn't accepted, because the reading stops before its
	// end.
	return error == std::errc() && stopped == end && std::fabs(*out) < 1e9;
}

bool TextLines::HasNumber() const {
	f64 number;
	return HasMore() && ReadNumber(words[word], &number);
}

f64 TextLines::Number(const char* what) {
	std::string from = Word(what);
	f64 number = 0;
	if (!ReadNumber(from, &number)) {
		Fail(std::string(what) + " should be a number, not \"" + from + "\"");
	}
	return number;
}

i32 TextLines::Integer(const char* what, i32 low, i32 high) {
	f64 number = Number(what);
	if (number != std::floor(number) || number < low || number > high) {
		Fail(std::string(what) + " should be a whole number from " + std::to_string(low) + " to " + std::to_string(high));
	}
	return i32(number);
}

Vec TextLines::Place(const char* what) {
	Vec place;
	for (i32 axis = 0; axis < 3; axis++) {
		if (axis > 0 && !HasMore()) {
			Fail(std::string(what) + " should be three numbers");
		}
		place[axis] = Number(what);
	}
	return place;
}

QEuler TextLines::Angles(const char* what) {
	Vec angles = Place(what);
	return {f32(angles.x), f32(angles.y), f32(angles.z)};
}

std::string TextLines::Rest(const char* what) {
	if (!HasMore()) {
		Fail(std::string(what) + " is missing");
	}
	// Taken from the line and not from the words, so quotation marks and inner blanks remain.
	std::string rest = current.substr(starts[word]);
	rest.resize(rest.find_last_not_of(" \t") + 1);
	word = words.size();
	return rest;
}

std::string TextLines::Block() {
	std::string block;
	i32 begin = line;
	std::string_view next;
	while (ReadLine(&next)) {
		size_t first = next.find_first_not_of(" \t"), last = next.find_last_not_of(" \t");
		if (first != next.npos && next.substr(first, last - first + 1) == "end") {
			return block;
		}
		block += next;
		block += '\n';
	}
	// Points the message at the line before the text, not at the end of the file.
	line = begin;
	Fail("the line \"end\" that closes this text is missing");
}
