#include "tests/support/test_host.h"

#include <fstream>
#include <sstream>
#include <unistd.h>

static Host& TheHost() {
	static Host* host = [] {
		Host* made = new Host;
		std::string texts;
		if (made->files.ReadAll("data/texts.txt", &texts)) {
			made->texts.Load(texts);
		}
		return made;
	}();
	return *host;
}

TestHost::TestHost() : host(TheHost()), recorder(host.recorder) {
	host.console.ResetAll();
	host.autosaves = false;
	host.renders = true;
	for (i32 tag : {TAG_LEVEL, TAG_NAVIGATION, TAG_NAVIGATION_TEMP, TAG_BEHAVIOUR_TEMP, TAG_AI}) {
		host.memory.AllocateTag(tag, 64 << 20, 1, "test");
	}
	recorder.Clear();
}

TestHost::~TestHost() {
	for (i32 client = 0; client < host.ClientCount(); client++) {
		host.DisconnectClient(client);
	}
	host.admins.clear();
	host.memory.FailAllocation(0);
	for (i32 tag = 0; tag < MemoryManager::TAG_COUNT; tag++) {
		host.memory.SetTagFull(tag, false);
	}
	host.files.failing.clear();
	host.resources.failing.clear();
	host.sounds.failing.clear();
	host.services.menu.refuse = false;
	host.SetRenderer(true);
}

static bool IsConsoleLine(const LogEntry& entry) {
	return entry.kind <= LogKind::Notice;
}

bool TestHost::Printed(const char* words) const {
	for (const LogEntry& entry : recorder.log) {
		if (IsConsoleLine(entry) && entry.text.find(words) != std::string::npos) {
			return true;
		}
	}
	return false;
}

std::string TestHost::Lines() const {
	std::string lines;
	for (const LogEntry& entry : recorder.log) {
		if (IsConsoleLine(entry)) {
			lines += std::string(LogKindName(entry.kind)) + ": " + entry.text + "\n";
		}
	}
	return lines;
}

void TestHost::Advance(i32 milliseconds) {
	host.engineClock.elapsed += u64(milliseconds) * 1'000'000;
	host.clock.Update(0);
}

extern "C" void GetQuarnGameAPI(GameImport* import, GameExport* exports) __attribute__((weak));

TestGame::TestGame() {
	Restart();
}

void TestGame::Restart() {
	if (host.IsModuleRunning()) {
		host.StopModule();
	}
	std::string error = host.StartModule(GetQuarnGameAPI);
	if (!error.empty()) {
		throw std::runtime_error(error);
	}
}

TestGame::~TestGame() {
	host.StopModule();
}

SampleFolder::SampleFolder() : before(std::filesystem::current_path()) {
	std::filesystem::current_path("data");
}

SampleFolder::~SampleFolder() {
	std::filesystem::current_path(before);
}

TestFolder::TestFolder() : before(std::filesystem::current_path()) {
	std::string name = (std::filesystem::temp_directory_path() / "quarn-test-XXXXXX").string();
	if (!mkdtemp(name.data())) {
		throw std::runtime_error("no temporary folder can be made");
	}
	folder = name;
	std::filesystem::current_path(folder);
}

TestFolder::~TestFolder() {
	std::filesystem::current_path(before);
	std::filesystem::remove_all(folder);
}

void TestFolder::Write(const std::string& name, const std::string& content) const {
	std::filesystem::create_directories((folder / name).parent_path());
	std::ofstream(folder / name, std::ios::binary) << content;
}

std::string TestFolder::Read(const std::string& name) const {
	std::ostringstream content;
	content << std::ifstream(folder / name, std::ios::binary).rdbuf();
	return content.str();
}

bool TestFolder::Has(const std::string& name) const {
	return std::filesystem::exists(folder / name);
}

SampleCopy::SampleCopy() : sample(std::filesystem::absolute("data")) {
	for (const auto& entry : std::filesystem::directory_iterator(sample)) {
		if (entry.path().filename() != "saves") { // levels that are played meanwhile write there
			std::filesystem::copy(entry, entry.path().filename(), std::filesystem::copy_options::recursive);
		}
	}
}
