// quarnhost [--game DIR] [--seed N] [--frame-ms N] [SCRIPT | LEVEL]
#include "host/script.h"
#include "host/visit.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <unistd.h>
#include <utility>

struct Options {
	std::string game = ".";
	std::string script; // or the name of a level
	i32 seed = 0;
	i32 frameMilliseconds = 16;
};

static int Fail(const std::string& message) {
	std::fprintf(stderr, "quarnhost: %s\n", message.c_str());
	return 1;
}

static bool ReadOptions(int argc, char** argv, Options* options) {
	for (int i = 1; i < argc; i++) {
		std::string word = argv[i];
		const char* value = i + 1 < argc ? argv[i + 1] : nullptr;
		char* end = nullptr;
		if (word == "--game" && value) {
			options->game = argv[++i];
		} else if ((word == "--seed" || word == "--frame-ms") && value) {
			i32 number = i32(std::strtol(argv[++i], &end, 10));
			if (*end || number < (word == "--seed" ? 0 : 1) || number > 1000000) {
				return false;
			}
			(word == "--seed" ? options->seed : options->frameMilliseconds) = number;
		} else if (options->script.empty() && (word == "-" || word[0] != '-')) {
			options->script = word;
		} else {
			return false;
		}
	}
	return true;
}

// Controls standard error while a game runs. Messages of module and host name the game's files as seen from where the
// program was started. Warnings and errors appear at once, beginning with those of the host's own start.
class Messages {
public:
	explicit Messages(Host& host) : host(host), before(stderr) {
		if (FILE* stream = fopencookie(&host.files, "w", {nullptr, Write, nullptr, nullptr})) {
			std::setvbuf(stream, nullptr, _IOLBF, BUFSIZ);
			stderr = stream;
		}
		for (const LogEntry& entry : host.recorder.log) {
			Tell(entry);
		}
		host.recorder.onTrouble = [this](const LogEntry& entry) { Tell(entry); };
	}
	~Messages() {
		host.recorder.onTrouble = nullptr;
		if (stderr != before) {
			std::fclose(std::exchange(stderr, before));
		}
	}
	Messages(const Messages&) = delete;

private:
	static ssize_t Write(void* files, const char* bytes, size_t size) {
		const std::string text = static_cast<FileSystem*>(files)->NameFromOutside({bytes, size});
		return write(STDERR_FILENO, text.data(), text.size()) < 0 ? 0 : ssize_t(size);
	}
	// Repeating the same message would tell nothing new.
	void Tell(const LogEntry& entry) {
		if (entry.isTrouble && entry.text != last) {
			last = entry.text;
			std::fprintf(stderr, "%s\n", last.substr(0, last.find_last_not_of(" \t\r\n") + 1).c_str());
		}
	}

	Host& host;
	FILE* before;
	std::string last;
};

// The shortest name for the folder, as seen from where the program was started.
static std::string NameGameFolder(const std::string& game) {
	std::error_code error;
	const std::string name = std::filesystem::proximate(game, error).generic_string();
	return name == "." ? "" : name.starts_with("..") ? std::filesystem::canonical(game, error).string() : name;
}

static int Play(const Options& options, const std::string& folder, const std::string& library, std::istream* script) {
	Host host;
	host.files.folder = folder;
	host.frameMilliseconds = options.frameMilliseconds;
	Messages messages(host);
	if (std::string error = host.LoadModule(library); !error.empty()) {
		return Fail(error);
	}
	host.SetSeed(options.seed);
	if (!script) {
		std::string error = VisitLevel(host, options.script.empty() ? SAMPLE_LEVEL : options.script);
		return error.empty() ? 0 : Fail(error);
	}
	ScriptRunner runner(host, [](const std::string& text) { std::fwrite(text.data(), 1, text.size(), stdout); });
	// After a typing mistake at a terminal, the game goes on.
	runner.goesOn = script == &std::cin && isatty(STDIN_FILENO);
	return runner.Run(*script, options.script) ? 0 : 1;
}

int main(int argc, char** argv) {
	Options options;
	if (!ReadOptions(argc, argv, &options)) {
		std::fprintf(stderr, "usage: quarnhost [--game DIR] [--seed N] [--frame-ms N] [SCRIPT | LEVEL]\n");
		return 2;
	}
	// Keeps prints and errors in their order, even in a file.
	std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
	std::ifstream file;
	std::istream* script = options.script == "-" ? &std::cin : nullptr;
	if (!options.script.empty() && !script && !std::filesystem::is_directory(options.script)) {
		file.open(options.script);
		script = file ? &file : nullptr;
	}
	// The library is in the same folder as this program.
	std::error_code error;
	std::filesystem::path library = std::filesystem::read_symlink("/proc/self/exe", error).replace_filename("quarngame.so");
	const std::string folder = NameGameFolder(options.game);
	std::filesystem::current_path(options.game, error);
	if (error) {
		return Fail("there is no game folder \"" + options.game + "\"");
	}
	if (!script && !options.script.empty() && !std::filesystem::is_directory("levels/" + options.script, error)) {
		std::string levels;
		for (const auto& level : std::filesystem::directory_iterator("levels", error)) {
			levels.append(" ").append(level.path().filename().string());
		}
		return Fail("there is no script or level \"" + options.script + "\"; the levels are:" + levels);
	}
	return Play(options, folder, library, script);
}
