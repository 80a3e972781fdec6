// Lets code give an entity settings in the way a level does.
#pragma once

#include <string_view>

#include "engine/types.h"

class CEntity;
class CLuaValue;

// Reads the text like the settings of a level's object.
void ReadSettings(CEntity& entity, std::string_view text);
// Gives the entity the model of that file, and runs the file's lines for the server. The entity must not have a model yet.
void ReadModelSetting(CEntity& entity, const char* file);
// The room that a script's table names for its entity. Reports a missing one, and answers -1.
i32 FindRoomOfTable(const CLuaValue& table);
