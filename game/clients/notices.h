// Notices to the players, whose texts the host keeps in the players' language.
#pragma once

#include <initializer_list>

// Puts the words into the places of the text (%s, %d) in their order. A key without a text prints
// nothing.
void PrintNotice(const char* key, std::initializer_list<const char*> words);
