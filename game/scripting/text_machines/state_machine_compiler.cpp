// Compiles the text of a script into its states.
#include <algorithm>
#include <utility>

#include "engine/game_import.h"
#include "engine/number_text.h"
#include "engine/text.h"
#include "game/core/hash_table.h"
#include "game/core/level_state.h"
#include "game/core/text/text_file.h"
#include "game/scripting/text_machines/sm_tokens.h"
#include "game/scripting/text_machines/state_machine.h"

static constexpr i32 NO_STATE = -1; // what the table of names returns for an unknown state

// --- Words

static bool Is(const TShortString& token, std::string_view word) {
	return word == token.text;
}

static void SetLowered(TShortString& token, std::string_view word) {
	SetText(token, word);
	for (i32 i = 0; i < token.length; i++) {
		token.text[i] = LowerCase(token.text[i]);
	}
}

// Removes the beginning of the text, up to one of these characters, and returns it.
static std::string_view TakeUntil(std::string_view& text, const char* characters) {
	const std::string_view taken = text.substr(0, text.find_first_of(characters));
	text.remove_prefix(taken.size());
	return taken;
}

// The text begins with a quote. A word that also ends with a quote is complete; otherwise the text goes on to the next
// quote or to the end of the line.
static void TakeQuoted(std::string_view& text, size_t wordLength, TShortString& token) {
	if (wordLength > 1 && text[wordLength - 1] == '"') {
		SetText(token, text.substr(1, wordLength - 2));
		text.remove_prefix(wordLength);
		return;
	}
	const size_t end = std::min(text.find_first_of("\"\r\n", wordLength), text.size());
	SetText(token, text.substr(1, end - 1));
	text.remove_prefix(end);
	if (text.starts_with('"')) {
		text.remove_prefix(1);
	}
}

bool CStateMachine::NextToken(std::string_view& text, TShortString& token) {
	static constexpr const char* SEPARATORS = ", :;\n\r\t";
	SetText(token, "");
	while (true) {
		text.remove_prefix(std::min(text.find_first_not_of(SEPARATORS), text.size()));
		if (text.empty()) {
			return false;
		}
		if (text.starts_with("//")) {
			TakeUntil(text, "\r\n");
		} else if (text.starts_with('"')) {
			TakeQuoted(text, std::min(text.find_first_of(SEPARATORS), text.size()), token);
			return true;
		} else {
			SetLowered(token, TakeUntil(text, SEPARATORS));
			return true;
		}
	}
}

// --- Lists

// Writes into one of a state's lists. An entry that doesn't fit is left out completely, because half of it would run as
// something else.
struct CStateMachine::ListWriter {
	SMState& state;
	SMWordList& list;
	const char* operation; // for the report, which is printed once
	i32 firstWord = 0;
	i32 firstString = 0;
	i32 wordsMissing = 0;
	bool stringsFull = false;
	bool reported = false;

	void Begin() {
		firstWord = list.count;
		firstString = state.nStrEnts;
		wordsMissing = 0;
		stringsFull = false;
	}
	void Add(i32 word) { wordsMissing += !list.Append(word); }
	i32 AddToStr(const char* text) {
		if (state.nStrEnts == SMState::MAX_STRINGS) {
			stringsFull = true;
			return SMState::NO_STRING;
		}
		CopyText(state.strings[state.nStrEnts], text);
		return state.nStrEnts++;
	}
	// False when everything written since Begin had to be dropped.
	bool Finish() {
		if (!wordsMissing && !stringsFull) {
			return true;
		}
		if (!reported && wordsMissing) {
			gm->Error(1, "%s : condition code is larger than limits ( %d > %d )", operation, list.count + 1 + wordsMissing,
			          SMWordList::CAPACITY);
		} else if (!reported) {
			gm->Error(1, "AddToStr : nStrEnts is greater than than limit ( %d > %d )", SMState::MAX_STRINGS + 1, SMState::MAX_STRINGS);
		}
		reported = true;
		list.Cut(firstWord);
		for (; state.nStrEnts > firstString; state.nStrEnts--) {
			std::fill_n(state.strings[state.nStrEnts - 1], SMState::STRING_SIZE, '\0');
		}
		return false;
	}
};

// The token of a condition or command. A "!" selects the next code, which is the opposite of the condition.
static const SMToken* FindFunction(const TShortString& word, bool negated) {
	const SMToken* token = FindSMToken(word.text + negated);
	if (!token || !negated) {
		return token;
	}
	const SMToken* next = FindSMToken(token->code + 1);
	return next && next->arguments == token->arguments ? token : nullptr;
}

// Writes a condition or command with its arguments; false for an unknown one.
bool CStateMachine::ImportFunction(ListWriter& writer, const TShortString& name, std::string_view& text) {
	const bool negated = name.text[0] == '!';
	const SMToken* token = FindFunction(name, negated);
	if (!token) {
		gm->DPrintf("*** CStateMachine::ImportFunction() : Unknown token '%s'", name.text);
		gm->Error(0, "Unknown token '%s'", name.text);
		NoteMistake(text);
		return false;
	}
	writer.Add(token->code + negated);
	const i32 count = token->CountArguments();
	if (count == 0) {
		return true;
	}
	i32 given = 0;
	for (TShortString argument; NextToken(text, argument) && argument.text[0] != ')';) {
		if (argument.text[0] == '(') {
			continue;
		}
		if (given < count) {
			writer.Add(token->arguments[given] == 'F' ? FloatToInt(ParseDouble(argument.text)) : writer.AddToStr(argument.text));
		}
		given++;
	}
	if (given != count) {
		gm->DPrintf("*** CStateMachine::ImportFunction() : Actual arguments quantity for token '%s' mismatch with prototype "
		            "(%d specified, %d in prototype)",
		            token->name, given, count);
		gm->Error(0, "Arguments mismatch in expression '%s' (%d instead of %d)", token->name, given, count);
		NoteMistake(text);
	}
	// Missing arguments become empty, so that the following words aren't taken for them.
	for (; given < count; given++) {
		writer.Add(token->arguments[given] == 'F' ? 0 : SMState::NO_STRING);
	}
	return true;
}

// The rest of the line holds the entry's conditions.
void CStateMachine::ImportEntry(ListWriter& writer, i32 value, std::string_view& text) {
	static constexpr size_t LONGEST_LINE = 799;
	std::string_view line = TakeUntil(text, "\r\n").substr(0, LONGEST_LINE);
	const i32 entry = writer.list.count;
	writer.Add(value);
	writer.Add(0);
	writer.Add(0);
	i32 conditions = 0;
	for (TShortString name; NextToken(line, name);) {
		conditions += ImportFunction(writer, name, line);
	}
	if (writer.Finish()) {
		writer.list.words[entry + 1] = writer.list.count - entry;
		writer.list.words[entry + 2] = conditions;
	}
}

// --- Blocks

void CStateMachine::ImportAnim(SMState& state, std::string_view& text) {
	ListWriter writer{state, state.animations, "CStateMachine::ImportAnim"};
	for (TShortString name; NextToken(text, name) && !Is(name, "}");) {
		if (!Is(name, "{")) {
			writer.Begin();
			ImportEntry(writer, writer.AddToStr(name.text), text);
		}
	}
	state.animations.Close();
}

void CStateMachine::ImportStates(const CHashTable& names, SMState& state, std::string_view& text) {
	ListWriter writer{state, state.transitions, "CStateMachine::ImportStates"};
	for (TShortString name; NextToken(text, name) && !Is(name, "}");) {
		if (Is(name, "{")) {
			continue;
		}
		const i32 target = i32(names.Find(name.text, NO_STATE));
		if (target == NO_STATE) {
			gm->DPrintf("*** CStateMachine::ImportStates() : Incorrect state name '%s'", name.text);
			gm->Error(0, "Unknown state '%s'", name.text);
			NoteMistake(text);
			TakeUntil(text, "\r\n");
			continue;
		}
		writer.Begin();
		ImportEntry(writer, target, text);
	}
	state.transitions.Close();
}

void CStateMachine::ImportCommands(SMState& state, SMWordList& list, std::string_view& text) {
	ListWriter writer{state, list, "CStateMachine::ImportFunction"};
	for (TShortString name; NextToken(text, name) && !Is(name, "}");) {
		if (!Is(name, "{")) {
			writer.Begin();
			ImportFunction(writer, name, text);
			writer.Finish();
		}
	}
	list.Close();
}

static void ImportTime(SMState& state, std::string_view& text) {
	TShortString token;
	while (CStateMachine::NextToken(text, token) && !Is(token, "(")) {
	}
	f32* const values[] = {&state.time1, &state.time2};
	for (i32 given = 0; CStateMachine::NextToken(text, token) && !Is(token, ")"); given++) {
		if (given < 2) {
			*values[given] = ParseFloat(token.text);
		}
	}
}

void CStateMachine::ConvertState(const CHashTable& names, std::string_view& text) {
	TShortString name;
	NextToken(text, name);
	const i32 index = i32(names.Find(name.text, NO_STATE));
	if (index < 0) {
		return;
	}
	SMState& state = m_States[index];
	state.name = name;
	for (TShortString word; NextToken(text, word) && !Is(word, "}");) {
		if (Is(word, "animation")) {
			ImportAnim(state, text);
		} else if (Is(word, "states")) {
			ImportStates(names, state, text);
		} else if (Is(word, "time")) {
			ImportTime(state, text);
		} else if (Is(word, "on_entry")) {
			ImportCommands(state, state.entryCommands, text);
		} else if (Is(word, "on_exit")) {
			ImportCommands(state, state.exitCommands, text);
		} else if (!Is(word, "{")) {
			gm->DPrintf("*** CStateMachine::ConvertState() : Unrecognized token '%s' !", word.text);
			gm->Error(0, "Unrecognized token '%s'", word.text);
			NoteMistake(text);
		}
	}
}

// --- Files

// Enters the names and numbers of the states, and returns how many there are.
static i32 CollectStates(CHashTable& names, std::string_view text) {
	i32 count = 0;
	for (TShortString token; CStateMachine::NextToken(text, token);) {
		if (Is(token, "state") && CStateMachine::NextToken(text, token)) {
			names.Insert(token.text, count++);
		}
	}
	names.Insert("_previous", CStateMachine::PREVIOUS_STATE);
	return count;
}

bool CStateMachine::LoadStates(std::string_view text) {
	CHashTable names;
	const i32 count = CollectStates(names, text);
	if (count == 0) {
		gm->DPrintf("*** CStateMachine::LoadStates() : no states in the file (corrupted one?)");
		gm->Error(0, "Corrupted state file (no states)");
		NoteMistake(text);
		return false;
	}
	if (!m_States.Allocate(count + 1, TAG_LEVEL)) {
		return false;
	}
	for (TShortString word; NextToken(text, word);) {
		if (Is(word, "state")) {
			ConvertState(names, text);
		} else if (Is(word, "startfrom")) {
			NextToken(text, word);
			m_nStartState = i32(names.Find(word.text, NO_STATE));
			if (m_nStartState < 0) {
				m_nStartState = 0;
				gm->DPrintf("*** CStateMachine::LoadStates() : Unknown state specified in 'startfrom'");
				gm->Error(0, "Unknown state specified in 'startfrom'");
				NoteMistake(text);
			}
			m_nCurrentState = m_nStartState;
		} else {
			gm->DPrintf("*** CStateMachine::LoadStates() : Unknown keyword '%s' (unsupported extension?)", word.text);
			gm->Error(0, "Unknown keyword '%s'", word.text);
			NoteMistake(text);
		}
	}
	return true;
}

TPathString CStateMachine::SourcePath(const char* name) {
	TPathString path;
	path.length = FormatText(path.text, sizeof path.text, "%s\\scripts\\%s", GetMapDirectory(), name);
	return path;
}

// Called with the text that follows the mistake.
void CStateMachine::NoteMistake(std::string_view rest) {
	if (!m_pFirstMistake) {
		m_pFirstMistake = rest.data();
	}
}

bool CStateMachine::Compile(const char* name) {
	static constexpr std::string_view BYTE_ORDER_MARK = "\xEF\xBB\xBF";
	m_ScriptName.Set(name);
	const TextPtr file = LoadTextFile(SourcePath(m_ScriptName.text).text, TAG_LEVEL);
	if (!file) {
		return false;
	}
	std::string_view text = file.get();
	text.remove_prefix(text.starts_with(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK.size() : 0);
	const bool hasStates = LoadStates(text);
	if (const char* mistake = std::exchange(m_pFirstMistake, nullptr)) {
		gm->Warning(0, "%s/scripts/%s:%d: the first mistake of this script", GetMapDirectory(), m_ScriptName.text,
		            1 + i32(std::count(text.data(), mistake, '\n')));
	}
	return hasStates;
}
