#include "host/commands.h"

#include "engine/text.h"
#include "host/console.h"
#include "host/format.h"
#include "host/recorder.h"

#include <algorithm>
#include <cstring>
#include <utility>

void Commands::AddCommand(const char* name, CommandHandler handler, u32 flags) {
	recorder.Call("ICommands::AddCommand", name, flags);
	if (!name || !handler || Find(name)) {
		recorder.Add(LogKind::Warning, 0, std::string("Console: the command \"") + (name ? name : "") + "\" is refused");
		return;
	}
	commands.push_back({name, handler, flags});
}

void Commands::ExecuteText(const char* text, i32 mode) {
	recorder.Call("ICommands::ExecuteText", text, mode);
	if (!text) {
		return;
	}
	if (mode == EXEC_NOW) {
		RunLines(commandClient, text, Source::Module);
	} else {
		waiting.push_back({commandClient, text});
	}
}

bool Commands::Run(i32 client, const std::string& lines) {
	return RunLines(client, lines, Source::Typed);
}

bool Commands::RunLines(i32 client, const std::string& text, Source source) {
	bool known = true;
	const i32 outer = std::exchange(commandClient, client);
	for (size_t start = 0; start < text.size();) {
		const size_t end = std::min(text.find('\n', start), text.size());
		known &= RunLine(text.substr(start, end - start), source);
		start = end + 1;
	}
	commandClient = outer;
	return known;
}

// Players may run commands that are meant for them, but no cheats and no developers' commands.
static bool IsForPlayers(u32 flags) {
	static constexpr u32 CHEAT = 0x2, PLAYER = 0x80, DEVELOPER = 0x800;
	return (flags & (PLAYER | CHEAT | DEVELOPER)) == PLAYER;
}

bool Commands::RunLine(std::string line, Source source) {
	if (source == Source::Typed && commandClient >= 0) {
		MakePrintable(line); // answers repeat his words on the server's console
	}
	CVarsContainer words;
	words.Tokenize(line.c_str());
	if (words.count == 0) {
		return true;
	}
	const std::string name = words.values[0].GetString();
	const Command* command = Find(name.c_str());
	const bool isVariable = !command && console.FindVariable(name.c_str());
	const bool isAllowed = source == Source::Module || !mayDoAll || mayDoAll(commandClient) || (command && IsForPlayers(command->flags));
	if ((command || isVariable) && !isAllowed) {
		recorder.Add(LogKind::Warning, 0, Format("Console: client %d may not use \"%s\"", commandClient, name.c_str()));
	} else if (command) {
		command->handler(words);
	} else if (isVariable && words.count > 1) {
		console.SetVariableString(name.c_str(), words.values[1].GetString());
	} else if (isVariable) {
		recorder.Add(LogKind::Print, 0, name + " is " + console.GetVariableString(name.c_str()));
	} else if (commandClient >= 0 && onClientLine) {
		onClientLine(commandClient, line.c_str());
	} else {
		// These belong to menus and displays of the real engine, which don't exist here.
		recorder.Add(LogKind::Developer, 0, "Console: \"" + line + "\" is no command here");
		return false;
	}
	return true;
}

void Commands::RunWaiting() {
	std::vector<WaitingLine> lines;
	lines.swap(waiting);
	isRunningWaiting = true;
	for (const WaitingLine& line : lines) {
		RunLines(line.client, line.text, Source::Module);
	}
	isRunningWaiting = false;
}

const Command* Commands::Find(const char* name) const {
	for (const Command& command : commands) {
		if (command.name == name) {
			return &command;
		}
	}
	return nullptr;
}

void Commands::Forget() {
	commands.clear();
	waiting.clear();
}
