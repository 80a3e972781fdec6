// Time of the sections that the module names with ProfileBegin and ProfileEnd.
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
		f64 seconds = 0; // with everything inside it
	};

	// Off while only whole frames are measured: thousands of sections a frame take time of their own.
	bool isOn = true;

	void Begin(const char* label);
	// False without an open section.
	bool End();
	// Sections that were begun and not ended; they are dropped.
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
