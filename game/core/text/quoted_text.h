// Quotes texts for scripts that the game writes.
#pragma once

#include <string>
#include <string_view>

// Makes a literal between double quotes, which the script language reads back unchanged.
std::string QuoteForScript(std::string_view text);
