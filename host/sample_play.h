// What the host does without a script: one player walks through a level, and it tells what happens.
#pragma once

#include "engine/types.h"

#include <string>

class Host;

// Plays the level for so many seconds of game time. An error text, or empty.
std::string PlaySample(Host& host, const std::string& level, i32 seconds);
