// Whole files in memory.
#pragma once

#include <memory>

#include "engine/types.h"

struct TextDeleter {
	void operator()(char* text) const;
};
using TextPtr = std::unique_ptr<char, TextDeleter>;

// The file with a zero behind its last byte, in the memory tag; null when there is none.
TextPtr LoadTextFile(const char* name, i32 tag, i32* length = nullptr);
