// Notices to the players. The host has their texts in the players' language.
#pragma once

#include <initializer_list>

// Replaces the placeholders of the text (%s, %d) by the words, in this order. Prints nothing when the key has no text.
void PrintNotice(const char* key, std::initializer_list<const char*> words);
