// The template scripts that a level has read already.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

// Lines by the template's name. A file that was missing stays as an empty template, so that each is
// opened once a level at most.
struct TTemplateCache {
	std::unordered_map<std::string, std::vector<std::string>> templates;
};
