// What the host does without a script: one player visits a level, and it tells what happens. To the sample level a script in
// the game folder leads him; in any other he walks from room to room.
#pragma once

#include "engine/types.h"

#include <string>

class Host;

inline constexpr const char* SAMPLE_LEVEL = "sample";

// Plays the level. An error text, or empty.
std::string VisitLevel(Host& host, const std::string& level);
