// Converts between the 8-bit texts of the game, which are UTF-8, and the 16-bit texts of the host. A result stays valid
// until 16 more have been made. It holds up to 2047 units and is never cut within a character.
#pragma once

// Invalid bytes become U+FFFD.
const char16_t* Utf8ToWide(const char* text);
// A text in the system's own encoding, which is UTF-8 here.
const char16_t* AnsiToWide(const char* text);
// Half a character becomes "?".
const char* WideToMultiByte(const char16_t* text);
