#include "host/commands.h"

#include "host/console.h"
#include "host/recorder.h"

#include <cstring>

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
		Run(commandClient, text);
	} else {
		Append(commandClient, text);
	}
}

void Commands::Run(i32 client, const std::string& text) {
	i32 outer = commandClient;
	commandClient = client;
	for (size_t start = 0; start < text.size();) {
		size_t end = text.find('\n', start);
		end = end == std::string::npos ? text.size() : end;
		RunLine(text.substr(start, end - start));
		start = end + 1;
	}
	commandClient = outer;
}

void Commands::RunLine(const std::string& line) {
	CVarsContainer words;
	words.Tokenize(line.c_str());
	if (words.count == 0) {
		return;
	}
	std::string name = words.values[0].GetString();
	if (const Command* command = Find(name.c_str())) {
		command->handler(words);
	} else if (words.count > 1 && console.FindVariable(name.c_str())) {
		console.SetVariableString(name.c_str(), words.values[1].GetString());
	} else if (commandClient >= 0 && onClientLine) {
		onClientLine(commandClient, line.c_str());
	} else {
		// Commands of the real engine's menus and displays: there is nobody here who shows them.
		recorder.Add(LogKind::Developer, 0, "Console: \"" + line + "\" is no command here");
	}
}

void Commands::RunWaiting() {
	std::vector<WaitingLine> lines;
	lines.swap(waiting);
	for (const WaitingLine& line : lines) {
		Run(line.client, line.text);
	}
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
