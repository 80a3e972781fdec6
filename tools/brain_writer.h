// Makes brain files from the text form that data/FORMAT.md describes.
#pragma once

#include <string>

// A mistake in the text is thrown as a TextFault; the name is for its message. Without checks it also makes brains that the
// game refuses, for tests of the game.
std::string WriteBrain(const std::string& name, const std::string& text, bool isChecked = true);
// Sets the checksum anew, for a brain whose data was changed afterwards.
void SignBrain(std::string& brain);
