// The template scripts that a level has already read.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/types.h"

// One command of a template. It becomes an event only when it runs, so that the cache doesn't use up events.
struct TTemplateLine {
	i32 event;
	std::string text;
};

// The lines of each template, by its name. A missing file is kept as an empty template, so that each file is opened at most
// once in a level.
struct TTemplateCache {
	std::unordered_map<std::string, std::vector<TTemplateLine>> templates;
};
