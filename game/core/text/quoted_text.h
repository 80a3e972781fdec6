// Texts in scripts that the game writes.
#pragma once

#include <string>
#include <string_view>

// The text as a literal between double quotes, which the scripts' language reads back as it was.
std::string QuoteForScript(std::string_view text);
