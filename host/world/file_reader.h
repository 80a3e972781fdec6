// How the world and the model store get at files of the game folder.
#pragma once

#include <functional>
#include <string>

// Puts the whole file into the text; false when there is none. Names are relative to the game folder.
using FileReader = std::function<bool(const std::string& name, std::string* text)>;
