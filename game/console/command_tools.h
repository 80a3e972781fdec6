// Tools for the handlers of console commands.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/console.h"
#include "game/console/command_table.h"

class CEntity;
class CNodeEditor;

// Whether at least that many words follow the command's name. If not, prints the usage.
bool HasWords(const CVarsContainer& words, i32 needed, const char* usage);
// Whether the first of them is a whole number. If not, prints the usage: a name there would count as 0, and mean somebody else.
bool HasNumber(const CVarsContainer& words, const char* usage);
// Whether the word at that place is this one. Word 0 is the command itself.
bool IsWord(const CVarsContainer& words, i32 index, const char* word);
// The place of the word in a list of allowed ones, or -1.
template <size_t count>
i32 FindWord(const char* const (&allowed)[count], const char* word) {
	const auto* found = std::ranges::find(allowed, std::string_view(word));
	return found == std::end(allowed) ? -1 : i32(found - allowed);
}
// Whether the client who gave the command has the rights of the server. If not, he gets the complaint as a message.
bool IsAdmin(const char* complaint);
// The same for commands that reach beyond the player's own body. A single player needs no rights, nor does the game itself.
bool MayReachOthers();
// Runs a console line with the game's own rights, whoever has caused it. The host gives it these rights when it runs in a later
// frame.
void RunOwnLine(const char* line, ExecuteMode mode);
// Whether that model exists. Prints it if not: without its model a new entity would be invisible.
bool HasModel(const std::string& file);
// The body of the client who gave the command, or null.
CEntity* FindCommandEntity();
// The same, with a message to the client when he has no body.
CEntity* GetCommandEntity();
// The entity that the developers' entity aims at. Null, after a message, when it aims only at the level.
CEntity* TraceAimedEntity();
// The open node editor. Null, after a message, when it is closed.
CNodeEditor* GetOpenNodeEditor();
// Prints the lines of a command's help.
void PrintLines(std::initializer_list<const char*> lines);

// Defines a command that only starts an operation of somebody, if he is there:
//     PLAIN_COMMAND(sortlinks, GetOpenNodeEditor(), SortAllLinks())
#define PLAIN_COMMAND(name, who, operation) \
	void Cmd_##name(CVarsContainer& words) { \
		if (auto* found = who) { \
			found->operation; \
		} \
	}
