// Console commands, and the console lines that wait for the next frame.
#pragma once

#include "engine/console.h"

#include <functional>
#include <string>
#include <vector>

class Console;
class Recorder;

struct Command {
	std::string name;
	CommandHandler handler;
	u32 flags;
};

class Commands final : public ICommands {
public:
	Commands(Recorder& recorder, Console& console) : recorder(recorder), console(console) {}

	void AddCommand(const char* name, CommandHandler handler, u32 flags) override;
	void ExecuteText(const char* text, i32 mode) override;

	// Runs a line at once as this client, or as the server (-1).
	void Run(i32 client, const std::string& line);
	// Keeps a line for the next frame.
	void Append(i32 client, const std::string& line) { waiting.push_back({client, line}); }
	// Runs the lines that wait; those that they add wait for the frame after.
	void RunWaiting();

	// Client whose command is being handled, also in nested texts; -1 for the server.
	i32 CommandClient() const { return commandClient; }
	const std::vector<Command>& All() const { return commands; }
	// The handlers lie in the module: they go with it.
	void Forget();

	// Gets the lines of clients that are no command of the host.
	std::function<void(i32 client, const char* line)> onClientLine;

private:
	struct WaitingLine {
		i32 client;
		std::string text;
	};

	const Command* Find(const char* name) const;
	void RunLine(const std::string& line);

	Recorder& recorder;
	Console& console;
	std::vector<Command> commands;
	std::vector<WaitingLine> waiting;
	i32 commandClient = -1;
};
