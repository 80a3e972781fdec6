#include <doctest/doctest.h>

#include <fstream>

#include "engine/file_writer.h"
#include "engine/paths.h"
#include "engine/save_folder.h"
#include "tests/support/test_host.h"

TEST_CASE("files of the game folder") {
	TestHost test;
	TestFolder folder;
	folder.Write("Scripts/Town.TXT", "x");
	CHECK(GamePath("scripts\\town.txt", false) == "Scripts/Town.TXT");
	CHECK(GamePath("./scripts//new.txt", false) == "Scripts/new.txt");
	for (const char* name : {"../x", "scripts/../../x", "a\\..\\b", "/etc/passwd", "c:\\x", "..", "\\x"}) {
		CAPTURE(name);
		CHECK(GamePath(name, false).empty());
		CHECK(GamePath(name, true).empty());
	}
	CHECK(!folder.Has("a"));
}

TEST_CASE("a written file is put in place when it is whole") {
	TestHost test;
	TestFolder folder;
	folder.Write("Logs/old.txt", "old");
	CFileWriter writer;
	REQUIRE(writer.Open("logs\\OLD.txt"));
	CHECK(writer.Print("%s %.1f", "new", 0.5));
	CHECK(folder.Read("Logs/old.txt") == "old");
	CHECK(writer.Close());
	CHECK(folder.Read("Logs/old.txt") == "new 0.5");

	REQUIRE(writer.Open("deep/er/file.bin"));
	CHECK(writer.Write("\0\1", 2));
	CHECK(writer.Write(nullptr, 0));
	CHECK(writer.Close());
	CHECK(folder.Read("deep/er/file.bin").size() == 2);

	REQUIRE(writer.Open("logs/old.txt"));
	writer.Print("half");
	writer.Abandon();
	CHECK(folder.Read("Logs/old.txt") == "new 0.5");
	CHECK(!folder.Has("Logs/old.txt.tmp"));

	CHECK(!writer.Open("../outside.txt"));
	CHECK(test.Printed("'../outside.txt'"));
	CHECK(!writer.Write("x", 1));
	CHECK(writer.Open("deep/er")); // a folder, whose place it can't take
	CHECK(!writer.Close());
	CHECK(test.Printed("deep/er"));
	CHECK(!folder.Has("deep/er.tmp"));
}

// The place is chosen once for each process, so the test below runs this in processes of its own.
TEST_CASE("says where a game is saved" * doctest::skip()) {
	std::ofstream("chosen.txt") << SaveFolderChoice("a\\slot1.sav");
}

TEST_CASE("saved games lie among the user's documents, but not for developers") {
	const std::string program = std::filesystem::read_symlink("/proc/self/exe");
	TestFolder folder;
	auto chosen = [&](const char* developer) {
		std::string variables = "HOME=$PWD XDG_CONFIG_HOME= halvorstein2_dev_vers=" + std::string(developer) + " ";
		CHECK(std::system((variables + "'" + program + "' -ns -tc='says where*' >/dev/null").c_str()) == 0);
		return folder.Read("chosen.txt");
	};
	CHECK(chosen("1") == "a\\slot1.sav");
	std::string documents = std::filesystem::current_path().string() + "/Documents";
	CHECK(chosen("0") == documents + "/HV2/a/slot1.sav");
	CHECK(folder.Has("Documents"));
	folder.Write(".config/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"$HOME/Dokumente\"\n");
	CHECK(chosen("") == std::filesystem::current_path().string() + "/Dokumente/HV2/a/slot1.sav");
}
