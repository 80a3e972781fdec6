// Plays a text of steps, one a line: levels, clients, frames, console lines, and what shall be seen.
#pragma once

#include "host/host.h"

#include <functional>
#include <istream>
#include <string>

class ScriptRunner {
public:
	using Output = std::function<void(const std::string& text)>;

	// Gets what the show steps answer, and the messages of steps that fail.
	ScriptRunner(Host& host, Output output) : host(host), output(std::move(output)) {}

	// Plays all lines. A step that can't be done ends the script, unless it goes on; expectations that aren't met are counted.
	// True when all went well. The name stands before the messages.
	bool Run(std::istream& lines, const std::string& name);
	bool goesOn = false;
	// One line. An error text, or empty: then the step is done, else it has changed nothing.
	std::string RunLine(const std::string& line);

	// The text of the last show step, a line for each thing.
	const std::string& Shown() const { return shown; }

private:
	struct Step;
	static const Step steps[];

	// --- The game (script.cpp) ---
	std::string Level(const std::string& rest);
	std::string End(const std::string& rest);
	std::string Frames(const std::string& rest);
	std::string Pause(const std::string& rest);
	std::string Resume(const std::string& rest);
	std::string Save(const std::string& rest);
	std::string Load(const std::string& rest);
	std::string Restart(const std::string& rest);
	std::string Set(const std::string& rest);
	std::string Lua(const std::string& rest);
	std::string Help(const std::string& rest);
	std::string ConsoleLine(const std::string& client, const std::string& line);

	// --- Players (script_players.cpp) ---
	std::string Connect(const std::string& rest);
	std::string Disconnect(const std::string& rest);
	std::string Input(const std::string& rest);
	std::string Look(const std::string& rest);
	std::string Walk(const std::string& rest);
	std::string Admin(const std::string& rest);
	std::string Fight(const std::string& rest); // script_fight.cpp

	// --- The developer's keyboard and debugger (script_tools.cpp) ---
	std::string Key(const std::string& rest);
	std::string Mouse(const std::string& rest);
	std::string Choose(const std::string& rest);
	std::string Renderer(const std::string& rest);
	std::string Debug(const std::string& rest);

	// --- What is seen (script_show.cpp) ---
	std::string Show(const std::string& rest);
	std::string ShowLog(const std::string& rest);
	std::string Expect(const std::string& rest);
	std::string Reject(const std::string& rest);
	std::string Keep(const std::string& rest);
	std::string Same(const std::string& rest);

	Host& host;
	Output output;
	std::string shown;
	std::string kept;
	bool failedExpectation = false;
	std::map<std::string, u64> logShownTo; // last number of each kind that was shown
};

// Words of a line.
std::string Trim(const std::string& text);
std::string TakeWord(std::string& text); // takes the first word away from the text
// All of the word must be the number.
bool ReadNumber(const std::string& word, i32* out);
bool ReadDecimal(const std::string& word, f32* out);
