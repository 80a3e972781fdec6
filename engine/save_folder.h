// Where saved games lie.
#pragma once

#include <string>

// The name inside the game's folder in the user's documents. With the developer switch on (see
// save_folder.cpp), or without such a folder, the name itself: relative to the game folder.
std::string SaveFolderChoice(const char* name);
