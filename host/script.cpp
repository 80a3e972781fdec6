#include "host/script.h"

#include "engine/number_text.h"
#include "host/format.h"
#include "host/show.h"

#include <cstdlib>
#include <sstream>
#include <utility>

struct ScriptRunner::Step {
	const char* word;
	std::string (ScriptRunner::*run)(const std::string& rest);
};

const ScriptRunner::Step ScriptRunner::steps[] = {
	{"level", &ScriptRunner::Level},
	{"end", &ScriptRunner::End},
	{"connect", &ScriptRunner::Connect},
	{"disconnect", &ScriptRunner::Disconnect},
	{"frames", &ScriptRunner::Frames},
	{"lua", &ScriptRunner::Lua},
	{"input", &ScriptRunner::Input},
	{"set", &ScriptRunner::Set},
	{"save", &ScriptRunner::Save},
	{"load", &ScriptRunner::Load},
	{"restart", &ScriptRunner::Restart},
	{"show", &ScriptRunner::Show},
	{"expect", &ScriptRunner::Expect},
	{"reject", &ScriptRunner::Reject},
	{"keep", &ScriptRunner::Keep},
	{"same", &ScriptRunner::Same},
};

static std::string Trim(const std::string& text) {
	size_t start = text.find_first_not_of(" \t\r");
	return start == text.npos ? "" : text.substr(start, text.find_last_not_of(" \t\r") + 1 - start);
}

// Takes the first word away from the text.
static std::string TakeWord(std::string& text) {
	size_t end = std::min(text.find_first_of(" \t"), text.size());
	std::string word = text.substr(0, end);
	text = Trim(text.substr(end));
	return word;
}

static bool ReadNumber(const std::string& word, i32* out) {
	char* end;
	const unsigned long number = std::strtoul(word.c_str(), &end, 0);
	*out = i32(number);
	return !word.empty() && *end == 0 && number <= 0xFFFFFFFF;
}

bool ScriptRunner::Run(std::istream& lines, const std::string& name) {
	bool good = true;
	i32 number = 0;
	for (std::string line; std::getline(lines, line);) {
		number++;
		std::string error = RunLine(line);
		if (!error.empty()) {
			output(Format("%s:%d: %s\n", name.c_str(), number, error.c_str()));
			good = false;
			if (!failedExpectation) {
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
	return "unknown step \"" + word + "\"";
}

std::string ScriptRunner::ConsoleLine(const std::string& client, const std::string& line) {
	i32 number = client.empty() ? -1 : std::atoi(client.c_str());
	if (number >= 0 && !host.IsClientConnected(number)) {
		return "client " + client + " is not connected";
	}
	host.commands.Run(number, line);
	return "";
}

std::string ScriptRunner::Level(const std::string& rest) {
	return host.StartLevel(rest);
}

std::string ScriptRunner::End(const std::string& rest) {
	host.EndLevel();
	return "";
}

std::string ScriptRunner::Connect(const std::string& rest) {
	std::string name = rest;
	i32 client;
	if (!ReadNumber(TakeWord(name), &client) || name.empty()) {
		return "connect needs a client's number and his name";
	}
	return host.ConnectClient(client, name);
}

std::string ScriptRunner::Disconnect(const std::string& rest) {
	i32 client;
	if (!ReadNumber(rest, &client) || !host.IsClientConnected(client)) {
		return "client \"" + rest + "\" is not connected";
	}
	host.DisconnectClient(client);
	return "";
}

std::string ScriptRunner::Frames(const std::string& rest) {
	static constexpr i32 LONGEST = 60000;
	std::string words = rest;
	const std::string number = TakeWord(words);
	i32 count, milliseconds = host.frameMilliseconds;
	if (!ReadNumber(number, &count) || count < 0 || (!words.empty() && (!ReadNumber(words, &milliseconds) || milliseconds < 0 || milliseconds > LONGEST))) {
		return "frames needs their number, and may have their length in milliseconds";
	}
	const i32 usual = std::exchange(host.frameMilliseconds, milliseconds);
	host.RunFrames(count);
	host.frameMilliseconds = usual;
	return "";
}

// The game's command runs script files of the level: this one only the host's file system knows.
std::string ScriptRunner::Lua(const std::string& rest) {
	static constexpr const char* FILE_NAME = "script_line.lua";
	if (!host.IsLevelRunning() || rest.empty()) {
		return rest.empty() ? "lua needs a text" : "lua needs a level";
	}
	const std::string path = "levels/" + host.LevelName() + "/lua/" + FILE_NAME;
	const size_t before = host.recorder.log.empty() ? 0 : host.recorder.log.back().number;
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

// What is not named is 0: a line tells all that the player does.
std::string ScriptRunner::Input(const std::string& rest) {
	std::string words = rest;
	i32 client;
	if (!ReadNumber(TakeWord(words), &client) || !host.IsClientConnected(client)) {
		return "input needs the number of a connected client";
	}
	UserCmd command{};
	const std::pair<const char*, f32*> fields[] = {{"pitch", &command.pitch}, {"yaw", &command.yaw}, {"forward", &command.forward}, {"side", &command.side}, {"up", &command.up}};
	while (!words.empty()) {
		std::string word = TakeWord(words);
		size_t equals = std::min(word.find('='), word.size());
		std::string key = word.substr(0, equals), value = word.substr(std::min(equals + 1, word.size()));
		i32 buttons;
		bool known = key == "buttons" && ReadNumber(value, &buttons);
		if (known) {
			command.buttons = u32(buttons);
		}
		for (auto [name, field] : fields) {
			if (key == name && !value.empty()) {
				*field = ParseFloat(value.c_str());
				known = true;
			}
		}
		if (!known) {
			return "unknown input \"" + word + "\"";
		}
	}
	host.GetClient(client).input = command;
	return "";
}

std::string ScriptRunner::Set(const std::string& rest) {
	std::string value = rest;
	std::string name = TakeWord(value);
	if (name.empty()) {
		return "set needs a variable's name";
	}
	host.console.SetVariableString(name.c_str(), value.c_str());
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

std::string ScriptRunner::Show(const std::string& rest) {
	std::string words = rest;
	std::string what = TakeWord(words);
	if (what == "entities") {
		shown = ShowEntities(host, words);
	} else if (what == "entity") {
		shown = ShowEntity(host, words);
		if (shown.empty()) {
			shown = "no entity \"" + words + "\"\n";
		}
	} else if (what == "player") {
		i32 client;
		if (!ReadNumber(words, &client) || !host.IsClientConnected(client)) {
			return "show player needs the number of a connected client";
		}
		shown = ShowPlayer(host, client);
	} else if (what == "rooms") {
		shown = ShowRooms(host);
	} else if (what == "memory") {
		shown = ShowMemory(host);
	} else if (what == "variables") {
		shown = ShowVariables(host, words);
	} else if (what == "commands") {
		shown = ShowCommands(host, words);
	} else if (what == "log") {
		if (std::string error = ShowLog(words); !error.empty()) {
			return error;
		}
	} else {
		return "nothing can be shown of \"" + what + "\"";
	}
	output(shown);
	return "";
}

// Each kind goes on where it was last shown.
std::string ScriptRunner::ShowLog(const std::string& kind) {
	LogKind wanted{};
	if (!kind.empty() && !FindLogKind(kind, &wanted)) {
		return "the log has no \"" + kind + "\"";
	}
	shown.clear();
	if (kind == "draw") {
		for (const DrawnShape& shape : host.recorder.drawn) {
			shown += "draw " + DescribeShape(shape) + "\n";
		}
		return "";
	}
	std::map<std::string, u64> seen = logShownTo;
	for (const LogEntry& entry : host.recorder.log) {
		std::string name = LogKindName(entry.kind);
		if ((kind.empty() || entry.kind == wanted) && entry.number > seen[name]) {
			shown += Format("%s frame=%u ", name.c_str(), entry.frame) + Trim(entry.text) + "\n";
			logShownTo[name] = entry.number;
		}
	}
	return "";
}

std::string ScriptRunner::Expect(const std::string& rest) {
	failedExpectation = shown.find(rest) == shown.npos;
	return failedExpectation ? "expected, but not there: " + rest : "";
}

std::string ScriptRunner::Reject(const std::string& rest) {
	failedExpectation = shown.find(rest) != shown.npos;
	return failedExpectation ? "not expected, but there: " + rest : "";
}

std::string ScriptRunner::Keep(const std::string& rest) {
	kept = shown;
	return "";
}

std::string ScriptRunner::Same(const std::string& rest) {
	std::istringstream before(kept), now(shown);
	std::string wanted, line;
	while (std::getline(before, wanted)) {
		if (!std::getline(now, line) || line != wanted) {
			failedExpectation = true;
			return "no longer there: " + wanted;
		}
	}
	failedExpectation = bool(std::getline(now, line));
	return failedExpectation ? "not there before: " + line : "";
}
