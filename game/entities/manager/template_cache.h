// The template scripts that a level has read already.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/types.h"

// A command of a template. It becomes an event only when it runs, so that the cache holds none of them.
struct TTemplateLine {
	i32 event;
	std::string text;
};

// Lines by the template's name. A file that was missing stays as an empty template, so that each is
// opened once a level at most.
struct TTemplateCache {
	std::unordered_map<std::string, std::vector<TTemplateLine>> templates;
};
