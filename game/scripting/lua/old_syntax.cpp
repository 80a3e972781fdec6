#include "game/scripting/lua/old_syntax.h"

#include <algorithm>
#include <vector>

#include "engine/types.h"

static bool IsWordCharacter(char c) {
	return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || u8(c) >= 0x80;
}

namespace {

class Converter {
public:
	explicit Converter(std::string_view text) : text(text) { result.reserve(text.size() + text.size() / 16); }

	std::string Run();

private:
	char At(size_t place) const { return place < text.size() ? text[place] : 0; }
	// Copies the source up to that place.
	void CopyTo(size_t place) {
		result.append(text, copied, place - copied);
		copied = place;
	}
	// The number of equal signs between two brackets at that place, or -1.
	i32 CountLevel(size_t place) const;
	void PassQuoted();
	void PassLine();
	// Skips the long text or comment at that place; false when there is none.
	bool PassLong();
	void PassLevelled(i32 level);
	void PassNested();
	void PassWord();

	std::string_view text;
	std::string result;
	size_t at = 0;
	size_t copied = 0;
	i32 depth = 0;          // of blocks
	std::vector<i32> loops; // the block depths of loops that still wait for their "do"
};

i32 Converter::CountLevel(size_t place) const {
	if (At(place) != '[') {
		return -1;
	}
	size_t end = place + 1;
	while (At(end) == '=') {
		end++;
	}
	return At(end) == '[' ? i32(end - place - 1) : -1;
}

void Converter::PassQuoted() {
	const char quote = text[at++];
	while (at < text.size() && text[at] != quote && text[at] != '\n') {
		at += text[at] == '\\' ? 2 : 1;
	}
	at++;
}

void Converter::PassLine() {
	while (at < text.size() && text[at] != '\n') {
		at++;
	}
}

void Converter::PassLevelled(i32 level) {
	const size_t end = text.find(']' + std::string(size_t(level), '=') + ']', at);
	at = end == text.npos ? text.size() : end + size_t(level) + 2;
}

// Inner brackets come in pairs. If there are any, the outer ones become brackets of a level that the text doesn't contain.
void Converter::PassNested() {
	const size_t begin = at + 2;
	i32 open = 1;
	bool isNested = false;
	for (at = begin; at + 1 < text.size() && open > 0; at++) {
		if (text[at] == text[at + 1] && (text[at] == '[' || text[at] == ']')) {
			open += text[at] == '[' ? 1 : -1;
			isNested |= open > 1;
			at++;
		}
	}
	if (!isNested || open > 0) {
		if (open > 0) {
			at = text.size();
		}
		return;
	}
	const std::string_view inner = text.substr(begin, at - 2 - begin);
	std::string level = "=";
	while (inner.find("]" + level + "]") != inner.npos) {
		level += '=';
	}
	CopyTo(begin - 2);
	result.append("[" + level + "[").append(inner).append("]" + level + "]");
	copied = at;
}

bool Converter::PassLong() {
	const i32 level = CountLevel(at);
	if (level == 0) {
		PassNested();
	} else if (level > 0) {
		PassLevelled(level);
	}
	return level >= 0;
}

void Converter::PassWord() {
	const size_t begin = at;
	while (IsWordCharacter(At(at))) {
		at++;
	}
	const std::string_view word = text.substr(begin, at - begin);
	if (word == "in") {
		CopyTo(at);
		result.append(" (\"\").").append(LOOP_FUNCTION).append("(");
		loops.push_back(depth);
	} else if (word == "do") {
		if (!loops.empty() && loops.back() == depth) {
			CopyTo(begin);
			result.append(") ");
			loops.pop_back();
		}
		depth++;
	} else if (word == "function" || word == "if" || word == "repeat") {
		depth++;
	} else if (word == "end" || word == "until") {
		depth--;
	}
}

std::string Converter::Run() {
	if (At(0) == '#') {
		PassLine();
		copied = at;
	}
	while (at < text.size()) {
		const char c = text[at];
		if (c == '"' || c == '\'') {
			PassQuoted();
		} else if (c == '-' && At(at + 1) == '-') {
			at += 2;
			if (!PassLong()) {
				PassLine();
			}
		} else if (IsWordCharacter(c)) {
			PassWord();
		} else if (c != '[' || !PassLong()) {
			at++;
		}
	}
	at = std::min(at, text.size());
	CopyTo(text.size());
	return std::move(result);
}

} // namespace

std::string ConvertScriptText(std::string_view text) {
	const bool isCompiled = !text.empty() && text[0] == '\033';
	return isCompiled ? std::string(text) : Converter(text).Run();
}
