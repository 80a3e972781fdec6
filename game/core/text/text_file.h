// Whole files in memory.
#pragma once

#include <memory>

#include "engine/types.h"

struct TextDeleter {
	void operator()(char* text) const;
};
using TextPtr = std::unique_ptr<char, TextDeleter>;

// The file's bytes followed by a zero, in memory of that tag; null when there is no such file.
TextPtr LoadTextFile(const char* name, i32 tag, i32* length = nullptr);
