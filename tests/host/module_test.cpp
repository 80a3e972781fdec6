#include <doctest/doctest.h>

#include "engine/stream/media.h"
#include "engine/world.h"
#include "tests/support/test_host.h"

#include <atomic>
#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <thread>
#include <unistd.h>
#include <utility>

// A module that only notes how it is called.
namespace {
std::string s_calls;
i32 s_saved = 0;
bool s_canLoad = true;

void Note(const std::string& call) {
	s_calls += (s_calls.empty() ? "" : " ") + call;
}

std::string TakeCalls() {
	return std::exchange(s_calls, "");
}

const char* Text(const char* text) {
	return text ? text : "null";
}

void FillExports(GameImport* import, GameExport* exports) {
	exports->InitGame = [] { Note("init"); };
	exports->ShutdownGame = [] { Note("shutdown"); };
	exports->SpawnEntities = [](const char* level, const char* folder, const char* file) {
		BBox bounds;
		gm->pWorld->GetWorldBounds(&bounds);
		CHECK(bounds.max.x == 1000);
		CHECK(gm->GetServerState() == 2);
		Note(std::string("spawn(") + Text(level) + "," + Text(folder) + "," + Text(file) + ")");
	};
	exports->LevelEnd = [] { Note("levelend"); };
	exports->GameFrame = [] { Note("frame"); };
	exports->PhysicFrame = [] { Note("physics"); };
	exports->PauseGame = [] { Note("pause"); };
	exports->ResumeGame = [] { Note("resume"); };
	exports->FinishVideo = [] { Note("video"); };
	exports->SetPhysicThreadRunning = [](bool running) { Note(running ? "start" : "settle"); };
	exports->CustomRender = [] {};
	exports->ArchiveGame = [](CMedia* media) {
		media->Mark("GAME");
		media->Archive(s_saved);
		media->failed |= !media->saving && !s_canLoad;
		Note(media->saving ? "save" : "load");
	};
}

struct FakeGame : TestFolder, TestHost {
	FakeGame() {
		Write("levels/one/one.map", "room hall\nvolume 0 0 0  1000 1000 1000\n");
		s_calls.clear();
		CHECK(host.StartModule(FillExports) == "");
	}
	~FakeGame() { host.StopModule(); }
};
} // namespace

TEST_CASE("The module is called in the order of a game") {
	FakeGame test;
	Host& host = test.host;
	CHECK(host.StartLevel("two") != "");
	CHECK(TakeCalls() == "init");

	CHECK(host.StartLevel("One") == "");
	CHECK(gm->GetServerState() == 4);
	CHECK(TakeCalls() == "spawn(null,null,one.map) spawn(one,levels/one,one.map) settle resume");

	u32 before = gm->pClock->t;
	host.RunFrame();
	CHECK(gm->pClock->t == before + 16);
	host.Pause();
	host.Pause();
	host.RunFrame();
	host.Resume();
	host.RunFrame();
	CHECK(gm->pClock->t == before + 16);
	host.Resume();
	CHECK(TakeCalls() == "frame physics pause resume");

	CHECK(host.StartLevel("two") != "");
	CHECK(host.IsLevelRunning());
	host.EndLevel();
	host.EndLevel();
	host.RunFrame();
	CHECK(TakeCalls() == "levelend");

	gm->pConsole->SetVariableInt("g_level_start_video", 1);
	gm->pConsole->SetVariableString("g_loadmap", "old");
	CHECK(host.StartLevel("one") == "");
	CHECK(std::string(gm->pConsole->GetVariableString("g_loadmap")) == "");
	TakeCalls();
	host.StopModule();
	CHECK(TakeCalls() == "levelend shutdown");
}

TEST_CASE("Saving brings the level, the clock, the variables and the handles back") {
	FakeGame test;
	Host& host = test.host;
	CHECK(host.Save("a") != "");
	REQUIRE(host.StartLevel("one") == "");
	host.ConnectClient(0, "Visitor");
	host.SetClientSetting(0, "team", "red");
	host.RunFrames(10);
	gm->pConsole->SetVariableString("game_objectives", "find the \"key\"\nand run");
	i32 sound = gm->pSound->RegisterSoundName("door");
	u32 time = gm->pClock->t;
	s_saved = 17;
	REQUIRE(host.Save("a") == "");
	CHECK(host.Save("../a") != "");
	CHECK(test.Has("saves/a.sav"));

	host.RunFrames(10);
	host.DisconnectClient(0);
	host.EndLevel();
	host.sounds.Clear();
	gm->pConsole->SetVariableString("game_objectives", "");
	s_saved = 0;
	TakeCalls();
	REQUIRE(host.Load("a") == "");
	CHECK(TakeCalls() == "spawn(null,null,one.map) load start resume");
	CHECK(s_saved == 17);
	CHECK(gm->pClock->t == time);
	CHECK(std::string(gm->pConsole->GetVariableString("game_objectives")) == "find the \"key\"\nand run");
	CHECK(host.sounds.Handles().Find("door") == sound);
	CHECK(host.GetClient(0).name == "Visitor");
	CHECK(host.GetClient(0).settings["team"] == "red");
	CHECK(test.Lines().find("Resources") == std::string::npos);

	SUBCASE("a missing or damaged save leaves the running level alone") {
		CHECK(host.Load("b") != "");
		std::string damaged = test.Read("saves/a.sav");
		damaged.back() ^= 1;
		test.Write("saves/a.sav", damaged);
		CHECK(host.Load("a").find("saves/a.sav\" is damaged") != std::string::npos);
		// A save without its models would load as if all were well.
		const std::string whole = test.Read("saves/a.host");
		std::string altered = whole;
		altered[whole.size() / 2] ^= 1;
		for (const std::string& content : {altered, whole.substr(0, 200), std::string()}) {
			test.Write("saves/a.host", content);
			CHECK(host.Load("a").find("saves/a.host") != std::string::npos);
		}
		std::filesystem::remove("saves/a.kls");
		CHECK(host.Load("a") == "there is no saved game \"saves/a.kls\"");
		CHECK(host.IsLevelRunning());
		CHECK(TakeCalls() == "");
	}
	SUBCASE("a full disk leaves the older save as it was") {
		for (const char* file : {"saves/new/a.sav", "saves/new/a.host"}) {
			CAPTURE(file);
			s_saved = 18;
			std::filesystem::create_symlink("/dev/full", file);
			CHECK(host.Save("a") == "the game can't be saved as \"saves/a.sav\": No space left on device");
			CHECK_FALSE(test.Has(file));
			REQUIRE(host.Load("a") == "");
			CHECK(s_saved == 17);
		}
	}
	SUBCASE("a save whose files can't all be replaced stays whole") {
		s_saved = 18;
		test.Write("saves/old/a.sav/in the way", "");
		CHECK(host.Save("a") != "");
		REQUIRE(host.Load("a") == "");
		CHECK(s_saved == 17);
		std::filesystem::remove_all("saves/old/a.sav");
		// The program ended after moving that many files.
		const std::string files[] = {"a.host", "a.sav", "a.kls"};
		for (size_t moved = 1; moved <= std::size(files); moved++) {
			CAPTURE(moved);
			for (size_t i = 0; i < moved; i++) {
				std::filesystem::rename("saves/" + files[i], "saves/old/" + files[i]);
			}
			if (moved == std::size(files)) {
				test.Write("saves/a.host", "of the new save");
				test.Write("saves/a.kls", "of the new save");
			}
			REQUIRE(host.Load("a") == "");
			CHECK(s_saved == 17);
		}
	}
	SUBCASE("saves of similar names don't touch each other, and letter case doesn't matter") {
		for (const char* name : {"a.old", "a.new", "old", "new"}) {
			CAPTURE(name);
			s_saved = 18;
			REQUIRE(host.Save(name) == "");
			s_saved = 17;
			REQUIRE(host.Save("a") == "");
			REQUIRE(host.Load(name) == "");
			CHECK(s_saved == 18);
			REQUIRE(host.Load("A") == "");
			CHECK(s_saved == 17);
		}
	}
	SUBCASE("another server that saves or loads in the folder comes first") {
		const int lock = open("saves/lock", O_RDWR);
		REQUIRE(flock(lock, LOCK_EX) == 0);
		std::atomic<bool> isOver = false;
		std::thread other([&] {
			std::this_thread::sleep_for(std::chrono::milliseconds(20));
			isOver = true;
			close(lock);
		});
		CHECK(host.Save("a") == "");
		CHECK(isOver);
		other.join();
	}
	SUBCASE("a level that has been changed since is reported") {
		static constexpr const char* MAP = "levels/one/one.map";
		const std::string map = test.Read(MAP);
		test.Write(MAP, map);
		REQUIRE(host.Load("a") == "");
		CHECK_FALSE(test.Printed(MAP));
		test.Write(MAP, map + "\n");
		REQUIRE(host.Save("a") == ""); // of the level as it was when it began
		REQUIRE(host.Load("a") == "");
		CHECK(test.Printed(MAP));
	}
	SUBCASE("a save that the module can't load ends the level") {
		s_canLoad = false;
		CHECK(host.Load("a").find("saves/a.sav") != std::string::npos);
		CHECK(!host.IsLevelRunning());
		s_canLoad = true;
	}
}

TEST_CASE("The game is saved when the module asks for it") {
	FakeGame test;
	test.host.autosaves = true;
	REQUIRE(test.host.StartLevel("one") == "");
	gm->pConsole->SetVariableInt("g_need2autosave", 2);
	test.host.RunFrame();
	CHECK(test.Has("saves/autosave.sav"));
	CHECK(gm->pConsole->GetVariableInt("g_need2autosave") == 0);
}

TEST_CASE("A module that refuses to start, or is none, is told") {
	TestHost test;
	CHECK(test.host.StartModule([](GameImport*, GameExport*) {}).find("refuses") != std::string::npos);
	CHECK(!test.host.IsModuleRunning());
	CHECK(test.host.LoadModule("no/such.so").find("no/such.so") != std::string::npos);
	CHECK(test.host.LoadModule("libm.so.6") != "");
}
