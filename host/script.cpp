// The runner of scripts, and the steps that play the game.
#include "host/script.h"

#include "engine/number_text.h"
#include "host/format.h"

#include <cmath>
#include <cstdlib>
#include <utility>

struct ScriptRunner::Step {
	const char* word;
	const char* rest; // the text behind the word
	std::string (ScriptRunner::*run)(const std::string& rest);
};

const ScriptRunner::Step ScriptRunner::steps[] = {
	{"level", "NAME", &ScriptRunner::Level},
	{"end", "", &ScriptRunner::End},
	{"frames", "N [MS]", &ScriptRunner::Frames},
	{"pause", "", &ScriptRunner::Pause},
	{"resume", "", &ScriptRunner::Resume},
	{"save", "NAME", &ScriptRunner::Save},
	{"load", "NAME", &ScriptRunner::Load},
	{"restart", "", &ScriptRunner::Restart},
	{"set", "NAME VALUE", &ScriptRunner::Set},
	{"lua", "TEXT", &ScriptRunner::Lua},
	{"connect", "N NAME", &ScriptRunner::Connect},
	{"change", "N name|model|gender|SETTING VALUE", &ScriptRunner::Change},
	{"disconnect", "N", &ScriptRunner::Disconnect},
	{"input", "N [KEY ...] [forward=SPEED side=SPEED up=SPEED pitch=ANGLE yaw=ANGLE]", &ScriptRunner::Input},
	{"look", "N NAME", &ScriptRunner::Look},
	{"walk", "N X Z", &ScriptRunner::Walk},
	{"fight", "N SECONDS X Z [NAME ...]", &ScriptRunner::Fight},
	{"admin", "N on|off", &ScriptRunner::Admin},
	{"key", "CODE [up]", &ScriptRunner::Key},
	{"mouse", "X Y", &ScriptRunner::Mouse},
	{"choose", "KEY", &ScriptRunner::Choose},
	{"renderer", "on|off", &ScriptRunner::Renderer},
	{"debug", "break FILE LINE | watch TEXT | step | continue", &ScriptRunner::Debug},
	{"show", "THING [TEXT]", &ScriptRunner::Show},
	{"expect", "TEXT", &ScriptRunner::Expect},
	{"reject", "TEXT", &ScriptRunner::Reject},
	{"keep", "", &ScriptRunner::Keep},
	{"same", "", &ScriptRunner::Same},
	{"mark", "", &ScriptRunner::Mark},
	{"repeat", "TIMES", &ScriptRunner::Repeat},
	{"help", "", &ScriptRunner::Help},
};

std::string ScriptRunner::Mark(const std::string& rest) {
	marked.clear();
	return "";
}

// The lines have run once already.
std::string ScriptRunner::Repeat(const std::string& rest) {
	i32 times;
	if (!ReadNumber(rest, &times) || times < 1) {
		return "repeat needs how many times, not \"" + rest + "\"";
	}
	std::vector<std::string> lines = std::exchange(marked, {});
	lines.pop_back(); // this one
	for (i32 i = 1; i < times; i++) {
		for (const std::string& line : lines) {
			if (std::string error = RunLine(line); !error.empty()) {
				return error;
			}
		}
	}
	return "";
}

std::string ScriptRunner::Help(const std::string& rest) {
	std::string text = "> LINE, N> LINE\n";
	for (const Step& step : steps) {
		text += Trim(Format("%s %s", step.word, step.rest)) + "\n";
	}
	output(text + "README.md tells what they do\n");
	return "";
}

std::string Trim(const std::string& text) {
	size_t start = text.find_first_not_of(" \t\r");
	return start == text.npos ? "" : text.substr(start, text.find_last_not_of(" \t\r") + 1 - start);
}

std::string TakeWord(std::string& text) {
	size_t end = std::min(text.find_first_of(" \t"), text.size());
	std::string word = text.substr(0, end);
	text = Trim(text.substr(end));
	return word;
}

bool ReadNumber(const std::string& word, i32* out) {
	char* end;
	const i64 number = std::strtoll(word.c_str(), &end, 0);
	if (word.empty() || *end != 0 || number < INT32_MIN || number > i64(UINT32_MAX)) {
		return false;
	}
	*out = i32(number);
	return true;
}

bool ReadDecimal(const std::string& word, f32* out) {
	if (word.empty() || word.find_first_not_of("+-.0123456789eE") != word.npos || word.find_first_of("0123456789") == word.npos) {
		return false;
	}
	*out = ParseFloat(word.c_str());
	return std::isfinite(*out);
}

bool ScriptRunner::Run(std::istream& lines, const std::string& name) {
	bool good = true;
	i32 number = 0;
	for (std::string line; std::getline(lines, line);) {
		number++;
		if (number == 1 && line.starts_with("\xEF\xBB\xBF")) { // a byte-order mark
			line.erase(0, 3);
		}
		std::string error = RunLine(line);
		if (!error.empty()) {
			output(Format("%s:%d: %s\n", name.c_str(), number, host.files.NameFromOutside(error).c_str()));
			good = false;
			if (!failedExpectation && !goesOn) {
				return false;
			}
		}
	}
	return good;
}

std::string ScriptRunner::RunLine(const std::string& text) {
	failedExpectation = false;
	std::string line = Trim(text);
	if (line.empty() || line[0] == '#') {
		return "";
	}
	marked.push_back(line);
	size_t mark = line.find('>');
	if (mark != line.npos && line.find_first_not_of("0123456789") == mark) {
		return ConsoleLine(line.substr(0, mark), Trim(line.substr(mark + 1)));
	}
	std::string word = TakeWord(line);
	for (const Step& step : steps) {
		if (word == step.word) {
			return (this->*step.run)(line);
		}
	}
	return "unknown step \"" + word + "\"; \"help\" lists them";
}

std::string ScriptRunner::Level(const std::string& rest) {
	return host.StartLevel(rest);
}

std::string ScriptRunner::End(const std::string& rest) {
	if (!host.IsLevelRunning()) {
		return NO_LEVEL;
	}
	host.EndLevel();
	return "";
}

std::string ScriptRunner::Frames(const std::string& rest) {
	static constexpr i32 LONGEST = 60000;
	std::string words = rest;
	const std::string number = TakeWord(words);
	i32 count, milliseconds = host.frameMilliseconds;
	if (!ReadNumber(number, &count) || count < 0) {
		return "frames needs their number, not \"" + number + "\"";
	}
	if (!words.empty() && (!ReadNumber(words, &milliseconds) || milliseconds < 0 || milliseconds > LONGEST)) {
		return "\"" + words + "\" is no length of a frame: it has 0 to 60000 milliseconds";
	}
	if (!host.IsLevelRunning()) {
		return NO_LEVEL;
	}
	const i32 usual = std::exchange(host.frameMilliseconds, milliseconds);
	host.RunFrames(count);
	host.frameMilliseconds = usual;
	return "";
}

std::string ScriptRunner::Pause(const std::string& rest) {
	if (!host.IsLevelRunning()) {
		return NO_LEVEL;
	}
	host.Pause();
	return "";
}

std::string ScriptRunner::Resume(const std::string& rest) {
	if (!host.IsPaused()) {
		return "the game is not paused";
	}
	host.Resume();
	return "";
}

std::string ScriptRunner::Save(const std::string& rest) {
	return host.Save(rest);
}

std::string ScriptRunner::Load(const std::string& rest) {
	return host.Load(rest);
}

std::string ScriptRunner::Restart(const std::string& rest) {
	return host.RestartModule();
}

std::string ScriptRunner::Set(const std::string& rest) {
	std::string value = rest;
	const std::string name = TakeWord(value);
	const Variable* variable = host.console.FindRegistered(name);
	if (!variable) {
		return "there is no variable \"" + name + "\"";
	}
	if (f32 number; variable->kind != VariableKind::String && !ReadDecimal(value, &number)) {
		return name + " is a number, not \"" + value + "\"";
	}
	host.console.SetVariableString(name.c_str(), value.c_str());
	return "";
}

// The game's own command only runs script files of the level, so this line becomes such a file, which exists only in the
// host's memory.
std::string ScriptRunner::Lua(const std::string& rest) {
	static constexpr const char* FILE_NAME = "script_line.lua";
	if (rest.empty() || !host.IsLevelRunning()) {
		return rest.empty() ? "lua needs a text" : NO_LEVEL;
	}
	const std::string path = "levels/" + host.LevelName() + "/lua/" + FILE_NAME;
	const u64 before = host.recorder.LastNumber();
	host.files.texts[path] = rest;
	host.commands.Run(-1, Format("lua_script_run %s", FILE_NAME));
	host.files.texts.erase(path);
	for (size_t i = host.recorder.IndexAfter(before); i < host.recorder.log.size(); i++) {
		if (host.recorder.log[i].text.starts_with("LUA: file '" + path)) {
			return "";
		}
	}
	return "the level's scripts can't run: " + rest;
}

// A client's line may be meant for the level's scripts, but the server's own lines must be known.
std::string ScriptRunner::ConsoleLine(const std::string& client, const std::string& line) {
	i32 number = -1;
	if (!client.empty() && (!ReadNumber(client, &number) || !host.IsClientConnected(number))) {
		return "client " + client + " is not connected";
	}
	const u64 before = host.recorder.LastNumber();
	if (!host.commands.Run(number, line)) {
		return "there is no command or variable with this name: " + line;
	}
	for (size_t i = host.recorder.IndexAfter(before); goesOn && i < host.recorder.log.size();
	     i++) { // whoever typed the line wants to see the answer
		if (host.recorder.log[i].kind == LogKind::Print) {
			output(host.recorder.log[i].text + "\n");
		}
	}
	return "";
}
