// What the host does when it gets no script: a player visits a level, and the host reports what happens. In the sample
// level a script from the game folder guides him; in any other level he walks from room to room.
#pragma once

#include "engine/types.h"

#include <string>

class Host;

inline constexpr const char* SAMPLE_LEVEL = "sample";

// Plays the level. Returns the text of an error, or an empty text.
std::string VisitLevel(Host& host, const std::string& level);
