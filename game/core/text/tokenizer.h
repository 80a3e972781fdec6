// Reads the game's plain settings and script texts word by word.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/text.h"

// Holds a text, a position in it and the line number there. It knows no grammar: the caller looks for its keywords and
// reads the values behind them. A value that can't be read gives an empty text or 0, with a warning that names the line and
// the file.
//
// Tokens are separated by blanks, control characters and everything that isn't ASCII; "//" at the start of a token begins a
// comment up to the end of the line.
//
// This class reads map objects and the settings in models, templates, weapon parameters (*.prm), AI scripts (*.ai),
// difficulties (*.dfl, *.dfs), the items table, and ammo_settings.cfg, actorpain.cfg and attackbrain.cfg. Other files
// follow the stricter rules of CStructParser.
class CScript {
public:
	CScript() = default;
	explicit CScript(std::string_view text) { LoadMemory(text.data(), i32(text.size())); }
	~CScript() { Close(); }
	CScript(const CScript&) = delete;

	// Reads a whole file into memory of that tag. False, without a message, when there is no such file.
	bool LoadFile(const char* name, i32 tag);
	// Reads the caller's text without copying it, so the text must outlive the reading.
	void LoadMemory(const char* newText, i32 newSize);
	// Reads the same text as another script, independently and from the start. The text of a file is shared.
	void LoadSame(const CScript& other);
	// Releases the text of a file.
	void Close();
	bool IsLoaded() const { return text != nullptr; }
	const char* GetFileName() const { return fileName; }
	// Whether only blanks are left.
	bool AtEnd() const;
	void Rewind();

	// The next token; empty at the end. What doesn't fit into the buffer is dropped. With the quote option quotes,
	// semicolons and commas separate tokens too.
	template <size_t outSize>
	void GetToken(char (&out)[outSize], bool quoteOption = false) {
		CopyText(out, NextToken(quoteOption));
	}
	void MatchToken(const char* expected); // warns about any other token
	TShortString& ReadString(TShortString& out, bool quoteOption = false);
	f32 ReadFloat();
	i32 ReadInt();
	QVec3& ReadVector(QVec3& out);

	// Moves behind the keyword, or stays here when it isn't found. By token it must be a word of its own outside comments.
	// Otherwise any occurrence counts, and the position is then behind the word that contains it.
	bool FindKeyword(const char* keyword, bool fromStart, bool byToken = true);
	// Reads the number behind the keyword. False without it, and then the value stays.
	bool ReadSetting(const char* keyword, f32& value);
	bool ReadSetting(const char* keyword, i32& value);

	// The settings that nobody has looked for since NoteKeywords: each is the first word of a line outside of braces.
	void NoteKeywords() { keywords.emplace(); }
	std::vector<std::string> FindUnread();

	// Reads the text between two delimiters. It ends after limit characters (0 or less: no limit), and what doesn't fit
	// into the buffer is dropped. Controls are tabs and line ends.
	void ReadUntil(char* out, size_t size, char delimiter, i32 limit = 0, bool dropControls = false);
	TShortString& ReadQuoted(TShortString& out, char delimiter);
	TPathString& ReadLongString(TPathString& out, char delimiter);

	// The rest of the line without leading blanks. After a line that ends with CR LF the LF remains, as an empty line.
	void ReadLine(char* out, size_t size);
	TShortString& ReadBlockText(TShortString& out);

	// Copies bytes unchanged; true when the text has ended.
	bool ReadBytes(char* out, i32 count);
	void ReadNamedVector(TShortString& name, QVec3& out);
	// Warns about each token before the key.
	f32 ReadKeyedFloat(const char* key);

	void ErrorAt(const char* message, const char* detail);

private:
	friend class CKeywordIndex;

	char ReadByte();
	std::string_view NextToken(bool quoteOption);
	void SkipTo(i32 newPosition);
	void SkipQuoted(std::string_view token);
	f32 ReadNumberWord();

	char fileName[260] = {};
	const char* text = nullptr;
	std::shared_ptr<const char> fileText; // null for a text in the caller's memory
	i32 size = 0;
	i32 position = 0;
	i32 line = 0;    // line feeds before the position
	bool end = true; // reading has gone past the end
	std::optional<std::set<std::string, std::less<>>> keywords;
};

// The next word of a line, where only spaces separate words. Returns the position behind it.
i32 NextWord(const char* source, char* out, size_t size);
