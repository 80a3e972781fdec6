// A message to scripts from another part of the game.
#pragma once

#include <string>

#include "engine/text.h"
#include "engine/types.h"

// What kind of event it is, by a name of up to 127 characters; it asks for no memory, as soldiers send such events in fights.
struct ScriptEventType {
	ScriptEventType(const char* name = "") { CopyText(text, name); }
	operator std::string_view() const { return text; }

	char text[128];
};

// Empty texts read as nil.
struct CLuaSMEvent {
	ScriptEventType type;
	i32 ent_id = NO_ENTITY;
	std::string string;
	i32 number = 0;
};
