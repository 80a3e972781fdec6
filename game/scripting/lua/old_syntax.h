// Scripts written for version 5.0 of the language.
#pragma once

#include <string>
#include <string_view>

// The text as version 5.1 understands it, with every line where it was:
//     for k, v in t do       t may be a table, which gives its fields in any order
//     [[ a [[ b ]] c ]]      long texts and comments can be nested
//     # ...                  a first line that begins so is skipped
// Everything else, and compiled scripts, stay as they are.
std::string ConvertScriptText(std::string_view text);

// The function behind loops over tables. It is reached through any text value, so that a script finds it
// whatever its global and local names are.
inline constexpr char LOOP_FUNCTION[] = "values_of";
