#include "game/ai/behaviours/behavior_results.h"

#include <cctype>
#include <cstdio>
#include <string>

const char* GetBehaviorResultText(u32 results) {
	static constexpr size_t PREFIX = 3; // "ebr"
	static char text[640];
	std::string names;
	for (i32 bit = 0; bit < 32; bit++) {
		if (!(results >> bit & 1)) {
			continue;
		}
		names += names.empty() ? "" : " ";
		if (bit >= ebrMaxValue) {
			names += "bit" + std::to_string(bit);
			continue;
		}
		for (const char* name = BEHAVIOR_RESULT_CONSTANTS[bit + 1].name + PREFIX; *name; name++) {
			names += char(std::tolower(*name));
		}
	}
	std::snprintf(text, sizeof(text), "%s (0x%08X)", results ? names.c_str() : "unused", results);
	return text;
}
