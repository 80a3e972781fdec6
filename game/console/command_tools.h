// What the handlers of console commands share.
#pragma once

#include "game/console/command_table.h"

class CEntity;

// Whether so many words stand behind the command's name; tells the usage when they don't.
bool HasWords(const CVarsContainer& words, i32 needed, const char* usage);
// The body of the client who gave the command, or null.
CEntity* FindCommandEntity();
// The same, and tells him when he has none.
CEntity* GetCommandEntity();
// The entity on which the developers' commands act: the chosen one, or else the first client's body.
// Null when it doesn't exist.
CEntity* GetDebugEntity();
// What that entity aims at; null, after a message, when that is nothing but the level.
CEntity* TraceAimedEntity();

// Commands of parts that the game lacks only say so.
void PrintNotAvailable(const CVarsContainer& words);
#define COMMAND_NOT_AVAILABLE(name) \
	void Cmd_##name(CVarsContainer& words) { PrintNotAvailable(words); }
