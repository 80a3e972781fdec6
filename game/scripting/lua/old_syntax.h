// Scripts written for version 5.0 of the language.
#pragma once

#include <string>
#include <string_view>

// Converts the text to version 5.1 and keeps every line in its place:
//     for k, v in t do       t may be a table, which gives its fields in any order
//     [[ a [[ b ]] c ]]      long texts and comments can be nested
//     # ...                  a first line that begins like this is skipped
// Everything else, and compiled scripts, stay unchanged.
std::string ConvertScriptText(std::string_view text);

// The function behind loops over tables. It is reached through any text value, so a script finds it whatever its global and
// local names are.
inline constexpr char LOOP_FUNCTION[] = "values_of";
