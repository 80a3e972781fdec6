// Finds the folder of saved games.
#pragma once

#include <string>

// The path for a name in the game's folder within the user's documents. With the developer switch (see save_folder.cpp), or
// without such a folder, this is the name itself, relative to the game folder.
std::string SaveFolderChoice(const char* name);
