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

	// Runs the lines that a client has typed, or the server's own (-1). False when the server knows one of its own
	// lines neither as a command nor as a variable.
	bool Run(i32 client, const std::string& lines);
	// Runs the lines that wait; those that they add wait for the frame after.
	void RunWaiting();

	// Client whose command is being handled, also in nested texts; -1 for the server.
	i32 CommandClient() const { return commandClient; }
	const std::vector<Command>& All() const { return commands; }
	// The handlers lie in the module: they go with it.
	void Forget();

	// Who may set variables and run every command; all may while nobody decides it.
	std::function<bool(i32 client)> mayDoAll;
	// Gets the lines of clients that are no command of the host.
	std::function<void(i32 client, const char* line)> onClientLine;

private:
	struct WaitingLine {
		i32 client;
		std::string text;
	};
	// Whose words a line is: what the module runs while it carries out a client's command is the module's.
	enum class Source { Typed, Module };

	const Command* Find(const char* name) const;
	bool RunLines(i32 client, const std::string& lines, Source source);
	bool RunLine(std::string line, Source source);

	Recorder& recorder;
	Console& console;
	std::vector<Command> commands;
	std::vector<WaitingLine> waiting;
	i32 commandClient = -1;
};
