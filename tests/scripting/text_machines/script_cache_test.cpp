#include <doctest/doctest.h>

#include "engine/console.h"
#include "game/core/game_cvars.h"
#include "game/core/text/script_cache.h"
#include "game/core/text/tokenizer.h"
#include "tests/support/test_host.h"

namespace {

// The first word of the file, as the cache knows it.
std::string FirstWord(CScriptCache& cache, const char* name) {
	CScript script;
	char word[128] = "(none)";
	if (cache.Get(name, script)) {
		script.GetToken(word);
	}
	return word;
}

} // namespace

TEST_CASE("a settings file is read once until the cache is emptied") {
	TestHost test;
	TestFolder folder;
	CScriptCache cache;
	RegisterGameCvars();
	folder.Write("scripts/a.txt", "one two");

	CHECK(FirstWord(cache, "scripts\\a.txt") == "one");
	CHECK(FirstWord(cache, "scripts/missing.txt") == "(none)");
	folder.Write("scripts/a.txt", "new");
	folder.Write("scripts/missing.txt", "late");
	CHECK(FirstWord(cache, "scripts/a.txt") == "one");

	// Without the cache files are read again, but those that couldn't be read stay missing.
	test.host.console.SetVariableInt("game_disable_scriptcache", 1);
	CHECK(FirstWord(cache, "scripts/a.txt") == "new");
	CHECK(FirstWord(cache, "scripts/missing.txt") == "(none)");
	test.host.console.SetVariableInt("game_disable_scriptcache", 0);

	cache.Forget("scripts/missing.txt");
	CHECK(FirstWord(cache, "scripts/missing.txt") == "late");
	cache.Dump();
	CHECK(test.Printed("1 'scripts/missing.txt'"));
	folder.Write("scripts/a.txt", "newest");
	cache.Clear();
	CHECK(FirstWord(cache, "scripts/a.txt") == "newest");
}

TEST_CASE("every reader has its own place, and keeps the text") {
	TestHost test;
	TestFolder folder;
	folder.Write("a.txt", "one two three");
	CScriptCache cache;
	CScript first, second;
	char word[128];
	REQUIRE(cache.Get("a.txt", first));
	first.GetToken(word);
	REQUIRE(cache.Get("a.txt", second));
	cache.Clear();
	first.GetToken(word);
	CHECK(word == std::string("two"));
	second.GetToken(word);
	CHECK(word == std::string("one"));
	CHECK(!cache.Get((std::string(260, 'x') + ".txt").c_str(), first));
}
