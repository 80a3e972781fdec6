// What the host does without a script: one player visits a level, and it tells what happens. The visit is a script in the
// game folder; without one he walks from room to room.
#pragma once

#include "engine/types.h"

#include <string>

class Host;

// Plays the level; so many seconds of game time when there is no visit. An error text, or empty.
std::string PlaySample(Host& host, const std::string& level, i32 seconds);
