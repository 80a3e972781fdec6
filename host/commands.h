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

	// Runs lines that a client has typed, or the server's own (-1). False when one of the server's lines is neither a
	// command nor a variable.
	bool Run(i32 client, const std::string& lines);
	// Runs the waiting lines. Lines that they add wait for the next frame.
	void RunWaiting();
	// These lines are the game's own, even when they run for the client whose command has caused them.
	bool IsRunningWaiting() const { return isRunningWaiting; }

	// The client whose command is being handled, also in nested texts; -1 for the server.
	i32 CommandClient() const { return commandClient; }
	const std::vector<Command>& All() const { return commands; }
	// Removes all commands, because their handlers are unloaded with the module.
	void Forget();

	// Decides who may set variables and run every command. While it is empty, everybody may.
	std::function<bool(i32 client)> mayDoAll;
	// Receives the lines of clients that aren't a command of the host.
	std::function<void(i32 client, const char* line)> onClientLine;

private:
	struct WaitingLine {
		i32 client;
		std::string text;
	};
	// Where a line comes from. Lines that the module runs while it handles a client's command count as the module's.
	enum class Source { Typed, Module };

	const Command* Find(const char* name) const;
	bool RunLines(i32 client, const std::string& lines, Source source);
	bool RunLine(std::string line, Source source);

	Recorder& recorder;
	Console& console;
	std::vector<Command> commands;
	std::vector<WaitingLine> waiting;
	i32 commandClient = -1;
	bool isRunningWaiting = false;
};
