#include "game/core/text/tokenizer.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>

#include "engine/game_import.h"
#include "engine/number_text.h"
#include "engine/text.h"
#include "game/core/text/text_file.h"

static constexpr const char* EXPECTING_TOKEN = "Expecting token";

// The game's texts are compared byte by byte as signed characters, so everything beyond ASCII counts as blank.
static bool IsSeparator(char c, bool quoteOption) {
	return i8(c) <= ' ' || (quoteOption && (c == '\'' || c == '"' || c == ';' || c == ','));
}

static bool IsControl(char c) {
	return c == '\t' || c == '\n' || c == '\r' || c == 0;
}

static bool IsBlank(char c) {
	return c == ' ' || IsControl(c);
}

bool CScript::LoadFile(const char* name, i32 tag) {
	if (std::strlen(name) >= sizeof fileName) {
		return false; // a shortened path would name another file
	}
	CopyText(fileName, name);
	i32 length;
	TextPtr loaded = LoadTextFile(fileName, tag, &length);
	if (!loaded) {
		return false;
	}
	Close();
	LoadMemory(loaded.get(), length);
	fileText = std::move(loaded);
	return true;
}

void CScript::LoadMemory(const char* newText, i32 newSize) {
	text = newText;
	size = newText ? std::max(newSize, 0) : 0;
	line = 0;
	end = false;
	bool hasByteOrderMark = size > 2 && std::memcmp(text, "\xEF\xBB\xBF", 3) == 0;
	position = hasByteOrderMark ? 3 : 0;
}

void CScript::LoadSame(const CScript& other) {
	Close();
	CopyText(fileName, other.fileName);
	LoadMemory(other.text, other.size);
	fileText = other.fileText;
}

void CScript::Close() {
	if (!fileText) {
		return;
	}
	fileText.reset();
	text = nullptr;
	size = position = line = 0;
	end = true;
}

bool CScript::AtEnd() const {
	return std::all_of(text + position, text + size, IsBlank);
}

void CScript::Rewind() {
	position = line = 0;
	end = !text;
}

char CScript::ReadByte() {
	if (position >= size) {
		end = true;
		return 0;
	}
	char c = text[position++];
	line += c == '\n';
	return c;
}

void CScript::SkipTo(i32 newPosition) {
	line += i32(std::count(text + position, text + newPosition, '\n'));
	position = newPosition;
}

// The token lies in the text itself; the separator behind it stays to be read.
std::string_view CScript::NextToken(bool quoteOption) {
	while (true) {
		while (position < size && IsSeparator(text[position], quoteOption)) {
			line += text[position++] == '\n';
		}
		i32 start = position;
		while (position < size && !IsSeparator(text[position], quoteOption)) {
			position++;
		}
		end = end || position >= size;
		std::string_view token(text + start, size_t(position - start));
		if (!token.starts_with("//")) {
			return token;
		}
		const void* lineEnd = std::memchr(text + position, '\n', size_t(size - position));
		if (!lineEnd) {
			SkipTo(size);
			end = true;
			ErrorAt(EXPECTING_TOKEN, "");
			return {};
		}
		SkipTo(i32(static_cast<const char*>(lineEnd) - text) + 1);
	}
}

void CScript::MatchToken(const char* expected) {
	if (NextToken(false) != expected) {
		ErrorAt(EXPECTING_TOKEN, expected);
	}
}

TShortString& CScript::ReadString(TShortString& out, bool quoteOption) {
	SetText(out, NextToken(quoteOption));
	return out;
}

f32 CScript::ReadFloat() {
	char token[128];
	GetToken(token);
	return ParseFloat(token);
}

bool CScript::ReadSetting(const char* keyword, f32& value) {
	const bool exists = FindKeyword(keyword, true);
	value = exists ? ReadFloat() : value;
	return exists;
}

bool CScript::ReadSetting(const char* keyword, i32& value) {
	const bool exists = FindKeyword(keyword, true);
	value = exists ? ReadInt() : value;
	return exists;
}

i32 CScript::ReadInt() {
	char token[128];
	GetToken(token);
	return ParseInt(token);
}

QVec3& CScript::ReadVector(QVec3& out) {
	out.x = ReadFloat();
	out.y = ReadFloat();
	out.z = ReadFloat();
	return out;
}

// Words inside a name, as in 'the model shop', are no settings. Moves behind the name that begins with this token, if it
// ends on the same line.
void CScript::SkipQuoted(std::string_view token) {
	if (token.empty() || token[0] != '\'' || token.find('\'', 1) != token.npos) {
		return;
	}
	const std::string_view rest = std::string_view(text, size_t(size)).substr(size_t(position));
	const size_t close = rest.find_first_of("'\n");
	if (close != rest.npos && rest[close] == '\'') {
		SkipTo(position + i32(close) + 1);
	}
}

bool CScript::FindKeyword(const char* keyword, bool fromStart, bool byToken) {
	if (!text) {
		return false;
	}
	if (keywords) {
		keywords->insert(keyword);
	}
	i32 oldPosition = position;
	i32 oldLine = line;
	bool oldEnd = end;
	if (fromStart) {
		Rewind();
	}
	if (byToken) {
		while (!end) {
			const std::string_view token = NextToken(false);
			if (token == keyword) {
				return true;
			}
			SkipQuoted(token);
		}
	} else {
		size_t found = std::string_view(text, size_t(size)).find(keyword, size_t(position));
		if (found != std::string_view::npos) {
			SkipTo(i32(found));
			NextToken(false);
			return true;
		}
	}
	position = oldPosition;
	line = oldLine;
	end = oldEnd;
	return false;
}

std::vector<std::string> CScript::FindUnread() {
	std::vector<std::string> unread;
	i32 depth = 0;
	i32 lastLine = -1;
	for (Rewind(); !AtEnd(); lastLine = line) {
		const std::string_view token = NextToken(false);
		const bool isSetting = depth == 0 && line != lastLine && !token.empty() && std::isalpha(u8(token[0])); // and no value or brace
		if (isSetting && !keywords->contains(token)) {
			unread.emplace_back(token);
		}
		depth += (token == "{") - (token == "}");
		SkipQuoted(token);
	}
	return unread;
}

void CScript::ReadUntil(char* out, size_t outSize, char delimiter, i32 limit, bool dropControls) {
	size_t length = 0;
	char c = ReadByte();
	while (!end && IsBlank(c)) {
		c = ReadByte();
	}
	if (end || c != delimiter) {
		ErrorAt(EXPECTING_TOKEN, "\"");
	} else {
		i32 stored = 0;
		for (c = ReadByte(); !end && c != delimiter && (limit <= 0 || stored < limit - 1); c = ReadByte()) {
			if (dropControls && IsControl(c)) {
				continue;
			}
			stored++;
			if (length + 1 < outSize) {
				out[length++] = c;
			}
		}
	}
	out[length] = 0;
}

TShortString& CScript::ReadQuoted(TShortString& out, char delimiter) {
	ReadUntil(out.text, sizeof out.text, delimiter);
	out.length = i32(std::strlen(out.text));
	return out;
}

TPathString& CScript::ReadLongString(TPathString& out, char delimiter) {
	ReadUntil(out.text, sizeof out.text, delimiter);
	out.length = i32(std::strlen(out.text));
	return out;
}

void CScript::ReadLine(char* out, size_t outSize) {
	while (position < size && (text[position] == ' ' || text[position] == '\t')) {
		position++;
	}
	auto isLineEnd = [](char c) { return c == '\n' || c == '\r' || c == 0; };
	size_t length = 0;
	while (length + 1 < outSize && position < size && !isLineEnd(text[position])) {
		out[length++] = text[position++];
	}
	out[length] = 0;
	if (length + 1 < outSize) {
		ReadByte(); // the end of the line, unless the buffer is full: then the rest of the line is read next
	}
}

TShortString& CScript::ReadBlockText(TShortString& out) {
	char rest[1023];
	ReadLine(rest, sizeof rest);
	SetText(out, rest);
	return out;
}

bool CScript::ReadBytes(char* out, i32 count) {
	i32 left = size - position;
	if (left == 0 && count > 0) {
		*out = 0;
	}
	i32 taken = std::clamp(count, 0, left);
	std::copy_n(text + position, taken, out);
	SkipTo(position + taken);
	end = end || taken < count;
	return end;
}

// A number between blanks; comments aren't recognised here.
f32 CScript::ReadNumberWord() {
	char word[128];
	size_t length = 0;
	char c = ReadByte();
	while (!end && IsSeparator(c, false)) {
		c = ReadByte();
	}
	while (!end && !IsSeparator(c, false)) {
		if (length + 1 < sizeof word) {
			word[length++] = c;
		}
		c = ReadByte();
	}
	word[length] = 0;
	return ParseFloat(word);
}

void CScript::ReadNamedVector(TShortString& name, QVec3& out) {
	ReadString(name);
	out.x = ReadNumberWord();
	out.y = ReadNumberWord();
	out.z = ReadNumberWord();
}

f32 CScript::ReadKeyedFloat(const char* key) {
	while (!end && NextToken(false) != key) {
		ErrorAt(EXPECTING_TOKEN, key);
	}
	return ReadNumberWord();
}

void CScript::ErrorAt(const char* message, const char* detail) {
	if (fileText) {
		gm->Warning(0x10, "CScript::ErrorAt : %s : %s : in line %d, filed script %s", message, detail, line, fileName);
	} else {
		std::string whole(text ? text : "", size_t(size));
		gm->Warning(0x10, "CScript::ErrorAt : %s : %s : in line %d, memory script :\n %s", message, detail, line, whole.c_str());
	}
}

i32 NextWord(const char* source, char* out, size_t size) {
	size_t start = std::strspn(source, " ");
	size_t length = std::strcspn(source + start, " ");
	CopyText(out, size, std::string_view(source + start, length));
	return i32(start + length);
}
