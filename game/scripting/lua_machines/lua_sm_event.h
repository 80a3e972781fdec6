// What one part of the game tells the scripts of another.
#pragma once

#include <string>

#include "engine/types.h"

// Empty texts read as nil.
struct CLuaSMEvent {
	std::string type;
	i32 ent_id = NO_ENTITY;
	std::string string;
	i32 number = 0;
};
