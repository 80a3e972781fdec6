// Fixtures for tests that link the module's code.
#pragma once

#include "host/host.h"

#include <filesystem>
#include <string>

// Sets gm and im to a headless host and keeps what the tested code sends to it. Every fixture starts with
// an empty record, all variables at their defaults and the module's memory tags made. Host and clock
// themselves live as long as the program, since static objects of the module use them to the end.
class TestHost {
public:
	TestHost();
	~TestHost();

	Host& host;
	Recorder& recorder;

	// Whether any console line of any kind contains these words.
	bool Printed(const char* words) const;
	// All console lines, one under the other: for CHECK messages.
	std::string Lines() const;
	// Moves the clock that gm offers.
	void Advance(i32 milliseconds);
};

// The same with the whole game running, as after InitGame. StartLevel, ConnectClient, RunFrames and the
// others are operations of the host.
class TestGame : public TestHost {
public:
	TestGame();
	~TestGame();
	// Shuts the game down and starts it again.
	void Restart();
};

// The sample game's folder as the current directory, for the time of a test. For reading: others read it, too.
class SampleFolder {
public:
	SampleFolder();
	~SampleFolder();

private:
	std::filesystem::path before;
};

// An empty game folder for the time of a test, as the current directory.
class TestFolder {
public:
	TestFolder();
	~TestFolder();

	void Write(const std::string& name, const std::string& content) const;
	std::string Read(const std::string& name) const; // empty when there is none
	bool Has(const std::string& name) const;

private:
	std::filesystem::path before;
	std::filesystem::path folder;
};

// A copy of the sample game in such a folder, for tests that save.
struct SampleCopy {
	SampleCopy();

	std::filesystem::path sample;
	TestFolder folder;
};
