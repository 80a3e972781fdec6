// File names as texts. A returned copy stays valid until four more have been made. For the files themselves see
// engine/paths.h.
#pragma once

// Changes the path in place: forward slashes, one where several stood together, and lower case. Trailing blanks go when
// there is a dot anywhere.
void NormalizePath(char* path);

// The part behind the last slash or backslash.
const char* PathFileName(const char* path);
// A copy with forward slashes.
const char* PathSlashCopy(const char* path);
// A copy without the extension. A name whose only dot is its first character has none.
const char* StripExtension(const char* name);
