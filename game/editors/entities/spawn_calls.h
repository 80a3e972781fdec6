// Real entities as lines of a script that makes them again.
#pragma once

#include <string>

class CSound;

// The one kind of line that the game itself understands; the others call functions of the level's scripts.
std::string MakeSoundCall(CSound& sound);
