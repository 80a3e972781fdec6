#include <doctest/doctest.h>

#include <dlfcn.h>

#include "game/core/level_state.h"
#include "game/entry/module.h"
#include "tests/support/test_host.h"

namespace {

// The library as a host loads it, with a console that knows only the host's variables.
class LoadedLibrary {
public:
	LoadedLibrary() {
		std::string path = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "quarngame.so";
		library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
		REQUIRE_MESSAGE(library, dlerror());
		test.host.import.pConsole = &console;
	}
	~LoadedLibrary() {
		test.host.import.pConsole = &test.host.console;
		dlclose(library);
	}
	template <class Function>
	Function Get(const char* name) {
		return reinterpret_cast<Function>(dlsym(library, name));
	}

	TestHost test;
	Console console{test.recorder};

private:
	void* library;
};

} // namespace

TEST_CASE("the library's two exports") {
	LoadedLibrary library;
	auto getVersion = library.Get<GetQuarnGameVersionFunction>("GetQuarnGameVersion");
	auto getAPI = library.Get<GetQuarnGameAPIFunction>("GetQuarnGameAPI");
	REQUIRE(bool(getVersion));
	REQUIRE(bool(getAPI));
	CHECK(library.Get<void*>("_Z8InitGamev") == nullptr);
	const char* version = getVersion("srv");
	CHECK(version == std::string("game module 'srv' version 3.0.136 timestamp (Oct  8 2007 14:45:56) [Intel Compiler #700]"));
	CHECK(getVersion(std::string(500, 'x').c_str()) == version);
	CHECK(std::string(version).size() == 259);

	void* slots[21];
	std::fill(std::begin(slots), std::end(slots), &slots);
	getAPI(&library.test.host.import, reinterpret_cast<GameExport*>(slots));
	for (i32 slot = 0; slot < 21; slot++) {
		CAPTURE(slot);
		CHECK((slots[slot] != nullptr) == (slot >= 3 && slot <= 15));
	}

	const Variable* chance = library.console.FindRegistered("game_grenade_attach_probability");
	REQUIRE(chance);
	CHECK(chance->record.value == 12.5f);
	CHECK(chance->record.flags == 0x2010);
	CHECK(chance->kind == VariableKind::Float);
	CHECK(library.console.GetVariableString("game_endmessage") == std::string("SYS_gameover"));
}

TEST_CASE("a level's names and difficulty") {
	TestHost test;
	CHECK(GetDifficultyLevel() == 4);
	SetLevelNames("level1", "levels/level1", "level1.map");
	CHECK(GetMapFileName() == std::string("level1"));
	CHECK(GetMapDirectory() == std::string("levels/level1"));
	CHECK(GetMapName() == std::string("level1"));
	SetLevelNames(nullptr, std::string(300, 'x').c_str(), "maps/a.b/c");
	CHECK(GetMapName() == std::string("maps/a.b/c"));
	CHECK(GetMapFileName() == std::string());
	CHECK(std::string(GetMapDirectory()).size() == 259);
	SetDifficultyLevel(-1);
	SetDifficultyLevel(5);
	CHECK(GetDifficultyLevel() == -1);
	CHECK(test.Printed("Bad difficulty level value"));
	SetDifficultyLevel(4);
}
