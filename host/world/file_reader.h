// How world and model store read files of the game folder.
#pragma once

#include <functional>
#include <string>

// Reads the whole file into the text. False when there is no such file. Names are relative to the game folder.
using FileReader = std::function<bool(const std::string& name, std::string* text)>;
