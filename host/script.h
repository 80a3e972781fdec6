// Runs a text with one step on each line: levels, clients, frames, console lines, and what to show.
#pragma once

#include "host/host.h"

#include <functional>
#include <istream>
#include <string>
#include <vector>

class ScriptRunner {
public:
	using Output = std::function<void(const std::string& text)>;

	// The output receives the results of "show" steps, and the messages of steps that fail.
	ScriptRunner(Host& host, Output output) : host(host), output(std::move(output)) {}

	// Runs all lines. A step that fails ends the script, unless goesOn is set. Unmet expectations are counted. True when
	// everything succeeded. Messages begin with the name.
	bool Run(std::istream& lines, const std::string& name);
	bool goesOn = false;
	// Runs one line. Returns the text of an error, in which case nothing has changed, or an empty text.
	std::string RunLine(const std::string& line);

	// The text of the last "show" step, with a line for each thing.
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
	std::string Mark(const std::string& rest);
	std::string Repeat(const std::string& rest);
	std::string Help(const std::string& rest);
	std::string ConsoleLine(const std::string& client, const std::string& line);

	// --- Players (script_players.cpp) ---
	std::string Connect(const std::string& rest);
	std::string Change(const std::string& rest);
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
	std::vector<std::string> marked;       // the lines since "mark"
	std::map<std::string, u64> logShownTo; // for each kind, the number of the last entry that was shown
};

inline constexpr const char* NO_LEVEL = "no level is running: start one with \"level NAME\"";

// Words of a line.
std::string Trim(const std::string& text);
std::string TakeWord(std::string& text); // removes the first word from the text and returns it
// The whole word must be a number.
bool ReadNumber(const std::string& word, i32* out);
bool ReadDecimal(const std::string& word, f32* out);
