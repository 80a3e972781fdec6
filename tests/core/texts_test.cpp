#include <doctest/doctest.h>

#include <clocale>
#include <string>

#include "engine/cvar_record.h"
#include "engine/number_text.h"
#include "engine/text.h"
#include "game/core/text/encodings.h"
#include "game/core/text/path_text.h"
#include "game/core/text/text_tools.h"
#include "tests/support/test_host.h"

TEST_CASE("a variable's text, float and integer are one value") {
	CVarRecord record{};
	struct Case {
		const char* text;
		f32 value;
		i32 integer;
	};
	for (const Case& c : {Case{"12.5abc", 12.5f, 12}, {"abc", 0, 0}, {"", 0, 0}, {"99999999999", 1e11f, 2147483647}}) {
		record.SetString(c.text);
		CHECK(record.text == std::string(c.text));
		CHECK(record.value == c.value);
		CHECK(record.integer == c.integer);
	}
	record.SetFloat(3);
	CHECK(record.text == std::string("3"));
	record.SetFloat(-2.5f);
	CHECK(record.text == std::string("-2.500000"));
	CHECK(record.integer == -2);
	record.SetFloat(1e20f);
	CHECK(record.integer == 2147483647);
	CHECK(ParseFloat(record.text) == 1e20f);
	record.SetInt(-7);
	CHECK(record.text == std::string("-7"));
	CHECK(record.value == -7);
	record.SetString(std::string(300, 'x').c_str());
	CHECK(record.text == std::string(255, 'x'));
}

// A locale made here, since a machine may have none but "C".
TEST_CASE("numbers keep their point under a locale with a comma") {
	TestFolder folder;
	folder.Write("ascii", "<code_set_name> ASCII\nCHARMAP\n<U0000>..<U007F> /x00 all\nEND CHARMAP\n");
	folder.Write("comma", "LC_NUMERIC\ndecimal_point \",\"\nthousands_sep \"\"\ngrouping -1\nEND LC_NUMERIC\n");
	std::system("localedef -c -f ./ascii -i ./comma ./here >/dev/null 2>&1"); // warns of the missing parts
	setenv("LOCPATH", std::filesystem::current_path().c_str(), 1);
	REQUIRE(std::setlocale(LC_ALL, "here"));
	CHECK(std::to_string(1.5) == "1,500000");
	CHECK(std::string(MakeText("%.2f", 1.5).text) == "1.50");
	CHECK(ParseFloat("1.5") == 1.5f);
	CHECK(ParseDouble("1.5e400") > 1e308);
	CHECK(ParseDouble(("0." + std::string(400, '0') + "1").c_str()) == 0);
	std::setlocale(LC_ALL, "C");
	unsetenv("LOCPATH");
}

TEST_CASE("a text that is too long is cut") {
	CHECK(std::string(MakeText("%s", std::string(5000, 'a').c_str()).text) == std::string(1023, 'a'));
}

TEST_CASE("text tools") {
	const char* plain = "a b ";
	CHECK(StripSpaces(plain) == plain);
	CHECK(StripSpaces(" a b ") == std::string("ab"));
	CHECK(StripSpaces("   ") == std::string());
	CHECK(FindSubstring("models", "c:/game/models/box.mif") == std::string("/box.mif"));
	CHECK(FindSubstring("none", "text") == std::string("text"));
	CHECK(FindSubstring("", "text") == std::string());
	CHECK(FindSubstring("word", nullptr) == nullptr);
	char path[] = "sounds/waves/shot.wav";
	CHECK(RemoveSubstring(path, "waves"));
	CHECK(path == std::string("waves/shot.wav"));
	CHECK(!RemoveSubstring(path, "none"));
	CHECK(SkipCommonPrefix("abx", "abc") == std::string("c"));
	CHECK(IsNumber("12.5", false));
	CHECK(!IsNumber("12.5", true));
}

TEST_CASE("names of files") {
	CHECK(StripExtension("levels/town.map") == std::string("levels/town"));
	CHECK(StripExtension("maps/a.b/c") == std::string("maps/a.b/c"));
	CHECK(StripExtension("maps\\a.b\\c.d.e") == std::string("maps\\a.b\\c.d"));
	CHECK(StripExtension(".map") == std::string(".map"));
	CHECK(PathFileName("a\\b/c.txt") == std::string("c.txt"));
	CHECK(PathFileName("c.txt") == std::string("c.txt"));
	CHECK(PathSlashCopy("a\\b/c") == std::string("a/b/c"));
}

TEST_CASE("texts change their encoding and back") {
	const char* text = "Stra\xC3\x9F"
					   "e \xD0\x96 \xE2\x82\xAC \xF0\x9F\x98\x80";
	CHECK(Utf8ToWide(text) == std::u16string(u"Stra\u00DFe \u0416 \u20AC \U0001F600"));
	CHECK(WideToMultiByte(Utf8ToWide(text)) == std::string(text));
	CHECK(Utf8ToWide("a\xFF\xC3") == std::u16string(u"a\uFFFD\uFFFD"));
	CHECK(std::u16string(Utf8ToWide("\xC0\x80\xED\xA0\x80")) == std::u16string(5, 0xFFFD));
	const char16_t half[] = {u'a', 0xD83D, u'b', 0};
	CHECK(WideToMultiByte(half) == std::string("a?b"));
	// The last character that doesn't fit whole is left out.
	std::string many;
	for (i32 i = 0; i < 2000; i++) {
		many += "\xE2\x82\xAC";
	}
	CHECK(std::string(WideToMultiByte(Utf8ToWide(many.c_str()))).size() == 2046);
}
