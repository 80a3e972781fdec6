// Events with a wrong number of arguments.
#pragma once

#include "engine/types.h"

class CEntity;
class CEvent;

// Warns, with the entity's name, of another number than that, and answers false.
bool HasArguments(const CEntity& entity, const CEvent& event, i32 count, const char* eventName);
// Reports fewer as a mistake in the settings of a "Monster" or "Player", and answers false.
bool HasLeastArguments(const CEvent& event, i32 count, i32 errorLevel, const char* owner, const char* setting);
