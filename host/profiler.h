// Measures the sections that the module marks with ProfileBegin and ProfileEnd.
#pragma once

#include "engine/types.h"

#include <chrono>
#include <string>
#include <vector>

class Profiler {
public:
	struct Section {
		std::string label;
		u64 calls = 0;
		f64 seconds = 0; // including nested sections
	};

	// Switched off while only whole frames are measured, because thousands of sections in a frame take time themselves.
	bool isOn = true;

	void Begin(const char* label);
	// False when no section is open.
	bool End();
	// Closes and returns the sections that were begun but not ended.
	std::vector<std::string> CloseOpen();
	const std::vector<Section>& Sections() const { return sections; }
	void Clear() { sections.clear(); }

private:
	using Clock = std::chrono::steady_clock;
	struct Open {
		size_t section;
		Clock::time_point start;
	};

	std::vector<Section> sections;
	std::vector<Open> open;
};
