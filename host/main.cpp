// quarnhost [--game DIR] [--seed N] [--frame-ms N] [SCRIPT]
#include "host/sample_play.h"
#include "host/script.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>

static constexpr const char* SAMPLE_LEVEL = "sample";
static constexpr i32 SAMPLE_SECONDS = 10;

struct Options {
	std::string game = ".";
	std::string script;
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

static int Play(const Options& options, std::istream* script, const std::string& library) {
	Host host;
	host.frameMilliseconds = options.frameMilliseconds;
	if (std::string error = host.LoadModule(library); !error.empty()) {
		return Fail(error);
	}
	host.SetSeed(options.seed);
	if (!script) {
		std::string error = PlaySample(host, SAMPLE_LEVEL, SAMPLE_SECONDS);
		return error.empty() ? 0 : Fail(error);
	}
	ScriptRunner runner(host, [](const std::string& text) { std::fwrite(text.data(), 1, text.size(), stdout); });
	return runner.Run(*script, options.script) ? 0 : 1;
}

int main(int argc, char** argv) {
	Options options;
	if (!ReadOptions(argc, argv, &options)) {
		std::fprintf(stderr, "usage: quarnhost [--game DIR] [--seed N] [--frame-ms N] [SCRIPT]\n");
		return 2;
	}
	std::ifstream file;
	std::istream* script = options.script == "-" ? &std::cin : nullptr;
	if (!options.script.empty() && !script) {
		file.open(options.script);
		if (!file || std::filesystem::is_directory(options.script)) {
			return Fail("the script \"" + options.script + "\" can't be read");
		}
		script = &file;
	}
	// The library lies beside this program.
	std::error_code error;
	std::filesystem::path library = std::filesystem::read_symlink("/proc/self/exe", error).replace_filename("quarngame.so");
	std::filesystem::current_path(options.game, error);
	if (error) {
		return Fail("there is no game folder \"" + options.game + "\"");
	}
	return Play(options, script, library);
}
