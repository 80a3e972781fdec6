#include <doctest/doctest.h>

#include <cstring>

#include "game/core/text/keyword_index.h"
#include "game/core/text/tokenizer.h"
#include "tests/support/test_host.h"

namespace {

std::vector<std::string> Tokens(const std::string& text, bool quoteOption = false) {
	CScript script;
	script.LoadMemory(text.data(), i32(text.size()));
	std::vector<std::string> tokens;
	char token[128];
	for (script.GetToken(token, quoteOption); *token; script.GetToken(token, quoteOption)) {
		tokens.push_back(token);
	}
	return tokens;
}

using Words = std::vector<std::string>;

} // namespace

TEST_CASE("a text is split into tokens") {
	TestHost test;
	CHECK(Tokens("a b\nc") == Words{"a", "b", "c"});
	CHECK(Tokens("\xEF\xBB\xBFkey // note \"x\"\r\n\tvalue a//b //\n//\n") == Words{"key", "value", "a//b"});
	CHECK(Tokens("one\xC0two") == Words{"one", "two"});
	CHECK(Tokens("name=\"x y\";", true) == Words{"name=", "x", "y"});
	CHECK(Tokens("name=\"x y\";") == Words{"name=\"x", "y\";"});
	CHECK(Tokens(std::string(300, 'x') + " after") == Words{std::string(127, 'x'), "after"});
	CHECK(test.Lines() == "");
	CHECK(Tokens("last // comment") == Words{"last"});
	CHECK(test.Printed("Expecting token :  : in line 0, memory script"));
}

TEST_CASE("keywords are found, or the place stays") {
	TestHost test;
	std::string text = "first 1 // second 9\nsecond 2\nsecond 3 last";
	CScript script;
	CHECK(!script.IsLoaded());
	CHECK(!script.FindKeyword("first", true));
	script.LoadMemory(text.data(), i32(text.size()));
	CHECK(script.FindKeyword("second", true));
	CHECK(script.ReadInt() == 2);
	CHECK(script.FindKeyword("second", false));
	CHECK(!script.FindKeyword("first", false));
	CHECK(script.ReadInt() == 3);
	CHECK(!script.FindKeyword("Second", true));
	CHECK(script.FindKeyword("last", false));
	CHECK(script.AtEnd());
	CHECK(!script.FindKeyword("last", false));
	text = "name 'the model shop' open' model 5\nmodel 6";
	script.LoadMemory(text.data(), i32(text.size()));
	CHECK(script.FindKeyword("model", true));
	CHECK(script.ReadInt() == 5);
	CHECK(CKeywordIndex(script).GoBehind("model"));
	CHECK(script.ReadInt() == 5);
	text = "first 1 // second 9\nsecond 2\nsecond 3 last";
	script.LoadMemory(text.data(), i32(text.size()));
	// As plain text an occurrence in a comment or a longer word counts too.
	CHECK(script.FindKeyword("econ", true, false));
	CHECK(script.ReadInt() == 9);
}

TEST_CASE("typed values") {
	TestHost test;
	const char* text = "12abc abc 1.5e2 1 -2 .5 expected other\n   'abc def' rest 'long' abc \"";
	CScript script;
	script.LoadMemory(text, i32(std::strlen(text)));
	CHECK(script.ReadInt() == 12);
	CHECK(script.ReadInt() == 0);
	CHECK(script.ReadFloat() == 150);
	QVec3 vector;
	script.ReadVector(vector);
	CHECK(vector.y == -2);
	CHECK(vector.z == 0.5f);
	script.MatchToken("expected");
	CHECK(test.Lines() == "");
	script.MatchToken("wanted");
	CHECK(test.Printed("Expecting token : wanted : in line 0"));
	TShortString value;
	CHECK(script.ReadQuoted(value, '\'').length == 7);
	CHECK(value.text == std::string("abc def"));
	CHECK(script.ReadString(value).text == std::string("rest"));
	char cut[3];
	script.ReadUntil(cut, sizeof cut, '\'');
	CHECK(cut == std::string("lo"));
	CHECK(script.ReadQuoted(value, '"').length == 0);
	CHECK(test.Printed("Expecting token : \" : in line 1"));
	CHECK(script.ReadString(value).text == std::string("bc"));

	char word[10];
	CHECK(NextWord("  one two", word, sizeof word) == 5);
	CHECK(word == std::string("one"));
}

TEST_CASE("lines") {
	const char* text = "  value here\r\nnext\nlonger line";
	CScript script;
	script.LoadMemory(text, i32(std::strlen(text)));
	char line[12];
	for (const char* expected : {"value here", "", "next", "longer line", ""}) {
		script.ReadLine(line, sizeof line);
		CHECK(line == std::string(expected));
	}
	script.LoadMemory("123456789 12 rest", 17);
	script.ReadLine(line, 10);
	CHECK(line == std::string("123456789"));
	script.ReadLine(line, 3);
	CHECK(line == std::string("12"));
}

TEST_CASE("files") {
	TestHost test;
	TestFolder folder;
	folder.Write("a.txt", "key\n\n// open");
	CScript script;
	CHECK(!script.LoadFile("none.txt", TAG_LEVEL));
	CHECK(test.Lines() == "");
	REQUIRE(script.LoadFile("a.txt", TAG_LEVEL));
	REQUIRE(script.LoadFile("a.txt", TAG_LEVEL));
	CHECK(!script.FindKeyword("none", true));
	CHECK(test.Printed("in line 2, filed script a.txt"));
	script.Close();
	CHECK(!script.IsLoaded());
	CHECK(script.ReadInt() == 0);
	CHECK(test.host.memory.AllocatedInTag(TAG_LEVEL) == 0);
}

TEST_CASE("cut and altered texts are read to their end") {
	TestHost test;
	const std::string whole = "\xEF\xBB\xBF"
							  "entity 'a b' // c\n{ \"origin\" 1 2 3 }\r\nname 'x' last";
	u32 seed = 7;
	for (i32 round = 0; round < 3000; round++) {
		std::string text = whole.substr(0, size_t(round) % (whole.size() + 1));
		for (i32 change = 0; change < round % 4 && !text.empty(); change++) {
			seed = seed * 1664525 + 1013904223;
			text[(seed >> 8) % text.size()] = char(seed >> 24);
		}
		// A block of exactly this size, so that a sanitizer sees every byte read behind it.
		std::unique_ptr<char[]> exact(new char[text.size()]);
		std::memcpy(exact.get(), text.data(), text.size());
		CScript script;
		script.LoadMemory(exact.get(), i32(text.size()));
		script.FindKeyword("origin", true, round % 2);
		QVec3 vector;
		TShortString name;
		TPathString path;
		char buffer[8];
		script.ReadVector(vector);
		script.FindKeyword("name", true);
		script.ReadQuoted(name, '\'');
		script.ReadLongString(path, '"');
		script.ReadUntil(buffer, sizeof buffer, ' ', 5, true);
		script.ReadBlockText(name);
		script.ReadBytes(buffer, 8);
		script.ReadKeyedFloat("last");
		CHECK(script.AtEnd());
		test.recorder.Clear();
	}
}
