#include "host/profiler.h"

void Profiler::Begin(const char* label) {
	if (!isOn) {
		return;
	}
	const char* name = label ? label : "";
	size_t index = 0;
	while (index < sections.size() && sections[index].label != name) {
		index++;
	}
	if (index == sections.size()) {
		sections.push_back({name});
	}
	sections[index].calls++;
	open.push_back({index, Clock::now()});
}

bool Profiler::End() {
	if (!isOn) {
		return true;
	}
	if (open.empty()) {
		return false;
	}
	// Clear may have been called in between.
	if (open.back().section < sections.size()) {
		sections[open.back().section].seconds += std::chrono::duration<f64>(Clock::now() - open.back().start).count();
	}
	open.pop_back();
	return true;
}

std::vector<std::string> Profiler::CloseOpen() {
	std::vector<std::string> labels;
	for (const Open& section : open) {
		labels.push_back(section.section < sections.size() ? sections[section.section].label : "");
	}
	open.clear();
	return labels;
}
