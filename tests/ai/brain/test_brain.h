// Makes brains from texts; see "Brains" in data/FORMAT.md.
#pragma once

#include <doctest/doctest.h>

#include "game/ai/brain/tai_brain.h"
#include "game/core/ai_cvars.h"
#include "host/world/text_lines.h"
#include "tests/support/test_host.h"
#include "tools/brain_writer.h"

// A small one that loads, for tests that need any.
inline const std::string SMALL_BRAIN = R"(
description small
meta wounded
variable range 25 0 100 percentage
condition always
	weight 50
template stand
	command wait idle
	role one mandatory
		behavior wait
			variant first wait
	step only
		plays one wait
group all
	choice stand always
type soldier all
)";

class BrainGame : public TestHost {
public:
	BrainGame() { RegisterAICvars(); }
	bool Load(const std::string& bytes) {
		recorder.Clear();
		m_Folder.Write("test.brn", bytes);
		return m_Brain.Load("test.brn");
	}
	// The writer must find whatever the game refuses, and nothing else.
	bool LoadText(const std::string& text) {
		std::string bytes, fault;
		try {
			bytes = WriteBrain("test", text, false);
		} catch (const TextFault& unreadable) {
			FAIL(unreadable.message);
		}
		try {
			WriteBrain("test", text);
		} catch (const TextFault& found) {
			fault = found.message;
		}
		const bool isLoaded = Load(bytes);
		CHECK_MESSAGE(isLoaded == fault.empty(), fault);
		CHECK_MESSAGE((fault.empty() || fault.starts_with("test:")), fault);
		return isLoaded;
	}

private:
	TestFolder m_Folder;

public:
	CTAIBrain m_Brain;
};

// The text after replacing a part that it must contain.
inline std::string With(std::string text, const std::string& part, const std::string& other) {
	const size_t place = text.find(part);
	REQUIRE(place != text.npos);
	return text.replace(place, part.size(), other);
}
