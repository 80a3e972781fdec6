// Makes brain files from the text form that data/FORMAT.md describes.
#pragma once

#include <string>

// Throws a TextFault when the text has a mistake; its message begins with the name. Without checks it also writes brains that
// the game refuses, for tests of the game.
std::string WriteBrain(const std::string& name, const std::string& text, bool isChecked = true);
// Sets the checksum anew, for a brain whose data was changed afterwards.
void SignBrain(std::string& brain);
