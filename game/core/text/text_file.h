// Whole files in memory.
#pragma once

#include <memory>

#include "engine/types.h"

struct TextDeleter {
	void operator()(char* text) const;
};
using TextPtr = std::unique_ptr<char, TextDeleter>;

// The file's bytes followed by a zero, in memory of that tag; null when there is no such file, or no memory.
TextPtr LoadTextFile(const char* name, i32 tag, i32* length = nullptr);
// Ask this before you write defaults into a file that couldn't be loaded: for lack of memory, it may just be unread.
bool IsFileMissing(const char* name);
