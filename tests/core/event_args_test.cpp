#include <doctest/doctest.h>

#include <cstring>

#include "engine/event_args.h"
#include "tests/support/test_host.h"

namespace {

std::vector<std::string> Words(const char* line) {
	CVarsContainer words;
	words.Tokenize(line);
	std::vector<std::string> result;
	for (i32 i = 0; i < words.count; i++) {
		result.push_back(words.GetString(i));
	}
	return result;
}

} // namespace

TEST_CASE("a value reads as any type") {
	TestHost test;
	{
		struct Case {
			CEventVar value;
			const char* text;
			i32 integer;
			f32 number;
			QVec3 vector;
		};
		CEventVar integer, number, vector, empty;
		integer.SetInt(-3);
		number.SetFloat(-2.9f);
		vector.SetVector({1, 2, 3});
		const Case cases[] = {
			{integer, "-3", -3, -3, {}},
			{number, "-2.900000", -2, -2.9f, {}},
			{vector, "(1.000000, 2.000000, 3.000000)", 0, 0, {1, 2, 3}},
			{empty, "", 0, 0, {}},
			{"42", "42", 42, 42, {42, 0, 0}},
			{"  7.5e1 apples", "  7.5e1 apples", 7, 75, {75, 0, 0}},
			{"(1 2 3)", "(1 2 3)", 0, 0, {1, 2, 3}},
			{"1,2,3", "1,2,3", 1, 1, {1, 0, 0}},
			{"(1.000000, 2.000000, 3.000000)", "(1.000000, 2.000000, 3.000000)", 0, 0, {1, 0, 0}},
			{static_cast<const char*>(nullptr), "", 0, 0, {}},
		};
		for (const Case& c : cases) {
			CAPTURE(c.text);
			CHECK(c.value.GetString() == std::string(c.text));
			CHECK(c.value.GetInt() == c.integer);
			CHECK(c.value.GetFloat() == c.number);
			CHECK(c.value.GetVector().x == c.vector.x);
			CHECK(c.value.GetVector().y == c.vector.y);
			CHECK(c.value.GetVector().z == c.vector.z);
			CHECK(c.value.SelfCheck());
		}
	}
	CHECK(test.host.strings.InUse() == 0);
}

TEST_CASE("changing a value drops what was converted, and its text slot is reused or given back") {
	TestHost test;
	CEventVar value("a long enough text");
	CHECK(value.GetInt() == 0);
	const char* buffer = value.GetString();
	value.SetString("12");
	CHECK(value.GetInt() == 12);
	CHECK(static_cast<const void*>(value.GetString()) == buffer);

	CEventVar five;
	five.SetInt(5);
	value = five; // keeps the slot
	CHECK(test.host.strings.InUse() == 1);
	CHECK(value.GetString() == std::string("5"));
	CHECK(static_cast<const void*>(value.GetString()) == buffer);
	value.SetFloat(2.5f); // gives it back
	CHECK(test.host.strings.InUse() == 0);
	CHECK(value.GetInt() == 2);
	CHECK(value.GetString() == std::string("2.500000"));

	// A text may be made from a part of itself.
	value.SetString("prefix/name");
	value.SetString(value.GetString() + 7);
	CHECK(value.GetString() == std::string("name"));
	const CEventVar copy = value;
	value.SetString("other");
	CHECK(copy.GetString() == std::string("name"));
}

TEST_CASE("a text becomes the type that its whole length reads as") {
	TestHost test;
	const struct {
		const char* text;
		u16 type;
	} cases[] = {
		{"1 2 3", EVT_VECTOR}, {"(1 2 3)", EVT_VECTOR}, {"1 2 3 4", EVT_VECTOR}, {"", EVT_INTEGER},    {" 12", EVT_INTEGER},
		{"12 ", EVT_STRING},   {"1.5", EVT_FLOAT},      {"abc", EVT_STRING},     {"0x10", EVT_STRING},
	};
	for (const auto& c : cases) {
		CAPTURE(c.text);
		CEventVar value(c.text);
		value.DetectType();
		CHECK(value.type == c.type);
		CHECK(value.GetString() == std::string(c.text));
	}
}

TEST_CASE("a line is split into words") {
	TestHost test;
	using Texts = std::vector<std::string>;
	CHECK(Words("a,,b") == Texts{"a", "b"});
	CHECK(Words("\t a\n b , ") == Texts{"a", "b"});
	CHECK(Words("a(b c)d") == Texts{"a", "b c", "d"});
	CHECK(Words("((x) y)") == Texts{"(x) y"});
	CHECK(Words("\"\" () \"two words\" open\"quote) \"not closed") == Texts{"", "", "two words", "open\"quote)", "not closed"});
	CHECK(Words("(not (closed)") == Texts{"not (closed)"});
	CHECK(Words("a\r;b") == Texts{"a\r;b"});
	CHECK(Words("1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20").size() == 16);
	CHECK(Words(nullptr).empty());
	CHECK(test.host.strings.InUse() == 0);
}

TEST_CASE("an absent argument reads as an empty value") {
	TestHost test;
	CVarsContainer values;
	values.AddInt(7);
	values.Clear();
	CHECK(values.GetInt(0) == 0);
	CHECK(values.GetString(-1) == std::string());
	CHECK(values.GetVector(99).x == 0);
}
