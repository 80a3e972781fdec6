// Finds the files of the game.
#pragma once

#include <string>

// The path for a name relative to the game folder, which is the current directory. Accepts both kinds of slashes, and
// ignores case. Names that lead out of the folder give an empty path: those with "..", and absolute ones except for saved
// games. For writing, missing folders are made.
std::string GamePath(const char* name, bool forWriting);

// Changes the text to forward slashes, in place.
char* PathToSlashes(char* path);
