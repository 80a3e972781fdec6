// Names of files as texts. The copies stay valid until four more have been made. For the files
// themselves see engine/paths.h.
#pragma once

// In place: forward slashes, one where several stood together, and small letters. Blanks at the end go
// when there is a dot anywhere.
void NormalizePath(char* path);

// Behind the last slash or backslash.
const char* PathFileName(const char* path);
// A copy with forward slashes.
const char* PathSlashCopy(const char* path);
// A copy without the extension. A name that begins with its only dot has none.
const char* StripExtension(const char* name);
