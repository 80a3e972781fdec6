// What a level designer sees when he starts the program without a script.
#include <doctest/doctest.h>

#include "tests/support/test_host.h"

#include <cstdio>
#include <filesystem>
#include <map>

static const std::map<std::string, std::string> TOWN = {
	{"levels/town/town.map", R"(room hall
volume 0 0 0  8000 4000 8000
room yard
volume 8000 0 0  20000 4000 8000
portal 1 hall yard  8000 1000 4000
box 0 -500 0  20000 0 8000 surface 3
object start 1
at 2000 100 4000
properties
	entity_type spawn_position
end
object crate1 2
at 5000 260 4000
properties
	entity_type simplephysic
	name "crate1"
	model 'models/town/crate.mif'
	# triggedby 9 is Bob's 'old trigger
	sm 'lantern'
end
)"},
	{"levels/town/lua/main.lua", "function OnLevelStart()\n\tcon_print('begins')\nend\n"},
	{"levels/town/scripts/lantern", "state dark {\n\tstates {\n\t\tlit time_done\n\t}\n}\nstate lit {\n}\n"},
	{"models/town/crate.mif", "bounds -250 -250 -250  250 250 250\ninitserver loadphysicfile models/town/crate\n"},
	{"models/town/crate.cph",
     "mass 20\nobjects\n{\n\tbox\n\t{\n\t\tmass 20\n\t\tpx 0 py 0 pz 0\n\t\tay 0 ap 0 ar 0\n\t\tlength 500 height 500 width 500\n\t}\n}\n"},
};

// The program's output for the town after replacing the text "good" in one of its files.
static std::string Say(const TestFolder& folder, const std::string& file = "", const std::string& good = "", const std::string& bad = "") {
	for (const auto& [name, content] : TOWN) {
		std::string text = content;
		if (name == file) {
			REQUIRE(text.find(good) != text.npos);
			text.replace(text.find(good), good.size(), bad);
		}
		folder.Write("game/" + name, text);
	}
	const std::string host = std::filesystem::read_symlink("/proc/self/exe").replace_filename("quarnhost");
	FILE* program = popen(("printf 'level town\\nconnect 0 Visitor\\nframes 3\\n' | '" + host + "' --game game - 2>&1").c_str(), "r");
	REQUIRE(program);
	std::string said;
	for (char part[4096]; std::fgets(part, sizeof part, program);) {
		said += part;
	}
	pclose(program);
	return said;
}

TEST_CASE("Each mistake in a level is found by its message") {
	SampleCopy sample;
	std::filesystem::create_directory("game");
	for (const char* part : {"models", "scripts", "texts.txt", "tai.brn"}) {
		std::filesystem::rename(part, std::string("game/") + part);
	}
	CHECK(Say(sample.folder) == "");

	const char *map = "levels/town/town.map", *machine = "levels/town/scripts/lantern", *place = "game/levels/town/town.map:12: crate1: ";
	const struct {
		const char *file, *good, *bad;
		std::string message;
	} mistakes[] = {
		{map, "crate.mif", "crrate.mif", std::string(place) + "Can't load model models/town/crrate.mif"},
		{map, "crate.mif'", "crate.mif", "game/levels/town/town.map:17: a quotation mark is missing"},
		{map, "simplephysic", "simplephysik", std::string(place) + "Unknown entity type 'simplephysik'"},
		{map, "sm 'lantern'", "smm 'lantern'", std::string(place) + "nothing reads the setting \"smm\""},
		{map, "entity_type simple", "entty_type simple", "game/levels/town/town.map:12: the properties name no entity_type"},
		{map, "entity_type spawn_position", "", "WARNING: spawn positions not found"},
		{map, "5000 260", "5000 9260", std::string(place) + "Object 'crate1' is not in any room"},
		{map, "surface 3", "surface 99", "game/levels/town/town.map:6: the game has no surface 99"},
		{map, "8000 1000 4000", "4000 1000 4000", "game/levels/town/town.map:5: the portal's middle should lie where its two rooms meet"},
		{map, "volume 8000", "volume 7000", "game/levels/town/town.map:4: rooms can't overlap, and \"hall\" reaches into this volume"},
		{map, "portal 1 hall yard  8000 1000 4000", "", "game/levels/town/town.map:2: no portal leads to the room \"hall\""},
		{map, "spawn_position", "doorex", "game/levels/town/town.map:7: this doorex has no line own_geometry"},
		{map, "sm 'lantern'", "triggedby 9", "game/levels/town/town.map:12: triggedby names the object 9, which doesn't exist"},
		{map, "start 1", "crate1 3\nproperties\nentity_type dummy\nend\nobject start 1",
	     "game/levels/town/town.map:16: line 7 has an entity \"crate1\", too"},
		{map, "\"crate1\"", "\"Bob's\"", "game/levels/town/town.map:16: the game reads no text that holds an apostrophe"},
		{map, "260 4000", "260 4000  0 90", "game/levels/town/town.map:13: the angles (elevation, heading, roll) should be three numbers"},
		{"models/town/crate.cph", "length", "lenght", "lenght"},
		{machine, "time_done", "timedone", "game/levels/town/scripts/lantern:3: the first mistake of this script"},
		{"levels/town/lua/main.lua", "con_print", "con_prnt", "game/levels/town/lua/main.lua:2: attempt to call global 'con_prnt'"},
		{"levels/town/lua/main.lua", "con_print('begins')", "PostQEvent('crate1', ET_SetAnim, 'opne')",
	     "crate.mif has no animation \"opne\""},
	};
	for (const auto& mistake : mistakes) {
		const std::string said = Say(sample.folder, mistake.file, mistake.good, mistake.bad);
		CHECK_MESSAGE(said.find(mistake.message) != said.npos, std::string(mistake.bad), " gives: ", said);
	}

	// An alert of the scripts that fails itself hides nothing.
	sample.folder.Write("game/levels/town/lua/init.lua", "function _ALERT() missing() end");
	sample.folder.Write("game/levels/town/town.fnds", "no nodes");
	const std::string said = Say(sample.folder, "levels/town/lua/main.lua", "con_print", "= 1");
	for (const char* message :
	     {"game/levels/town/lua/init.lua:1: attempt to call global 'missing'", "game/levels/town/lua/main.lua:2: unexpected symbol",
	      "game/levels/town/town.fnds can't be loaded: it is no node file"}) {
		CHECK_MESSAGE(said.find(message) != said.npos, said);
	}
}
