// Where the files of the game lie.
#pragma once

#include <string>

// The file with a name relative to the game folder, which is the current directory. Both slashes
// serve, and the case of letters doesn't matter. Names that lead out of the folder give an empty
// path: absolute ones, but for those of saved games, and those with "..". For writing, the
// missing folders are made.
std::string GamePath(const char* name, bool forWriting);

// The same text with forward slashes, in place.
char* PathToSlashes(char* path);
