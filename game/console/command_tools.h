// What the handlers of console commands share.
#pragma once

#include <initializer_list>

#include "engine/console.h"
#include "game/console/command_table.h"

class CEntity;
class CNodeEditor;

// Whether so many words stand behind the command's name; tells the usage when they don't.
bool HasWords(const CVarsContainer& words, i32 needed, const char* usage);
// Whether the word at that place is this one; 0 is the command itself.
bool IsWord(const CVarsContainer& words, i32 index, const char* word);
// Whether the client who gave the command has the rights of the server; else he reads the complaint.
bool IsAdmin(const char* complaint);
// The same for commands that reach beyond the player's own body. A single player needs no rights, nor does the game itself.
bool MayReachOthers();
// Runs a console line as the game's own, whoever has caused it. One that waits for the next frame is his.
void RunOwnLine(const char* line, ExecuteMode mode);
// The body of the client who gave the command, or null.
CEntity* FindCommandEntity();
// The same, and tells him when he has none.
CEntity* GetCommandEntity();
// What the developers' entity aims at; null, after a message, when that is nothing but the level.
CEntity* TraceAimedEntity();
// The open node editor; null, after telling so, without one.
CNodeEditor* GetOpenNodeEditor();
// The lines of a command's help.
void PrintLines(std::initializer_list<const char*> lines);
