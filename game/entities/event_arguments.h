// Checks and reads an event's arguments.
#pragma once

#include "engine/types.h"

class CEntity;
class CEvent;

// False, with a warning that names the entity, when there is another number of arguments.
bool HasArguments(const CEntity& entity, const CEvent& event, i32 count, const char* eventName);
// False when there are fewer arguments. Reports this as a mistake in the settings of a "Monster" or "Player".
bool HasLeastArguments(const CEvent& event, i32 count, i32 errorLevel, const char* owner, const char* setting);
