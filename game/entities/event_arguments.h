// Checks and reads an event's arguments.
#pragma once

#include "engine/types.h"

class CEntity;
class CEvent;
struct BBox;

// False, with a warning that names the entity, when there is another number of arguments.
bool HasArguments(const CEntity& entity, const CEvent& event, i32 count, const char* eventName);
// False when there are fewer arguments. Reports this as a mistake in the settings of a "Monster" or "Player".
bool HasLeastArguments(const CEvent& event, i32 count, i32 errorLevel, const char* owner, const char* setting);
// The entity that an ET_RescanActivators is about (see CEntity::RescanTriggers), if it is visible and present in that area. Otherwise null.
CEntity* FindRescanned(const CEvent& event, const BBox& area);
