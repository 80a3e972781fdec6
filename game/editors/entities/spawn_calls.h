// Writes real entities as script lines that make them again.
#pragma once

#include <string>

class CSound;

// The only kind of line that the game itself understands. The others call functions of the level's scripts.
std::string MakeSoundCall(CSound& sound);
