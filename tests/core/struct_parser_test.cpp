#include <doctest/doctest.h>

#include <cstring>

#include "game/core/text/struct_parser.h"
#include "tests/support/test_host.h"

namespace {

class Point : public CStructParser {
public:
	f32 x = 0, y = 0;

	std::vector<TStructField> GetTemplate() override { return {MakeField("x", x, REQUIRED), MakeField("y", y)}; }
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

class Shape : public CStructParser {
public:
	i32 parsed = 0;

	void OnParsed() override { parsed++; }
};

class Circle : public Shape {
public:
	i32 radius = 0;

	std::vector<TStructField> GetTemplate() override { return {MakeField("radius", radius)}; }
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

class Square : public Shape {
public:
	u32 side = 0;
	char letter = 0;

	std::vector<TStructField> GetTemplate() override { return {MakeField("side", side), MakeField("letter", letter)}; }
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

class Drawing : public CStructParser {
public:
	Point origin;
	Point* points = nullptr;
	i32 pointCount = -1;
	Shape** shapes = nullptr;
	i32 shapeCount = -1;
	TShortString title;
	char note[8] = {};
	bool visible = false;
	f64 weight = 0;
	i32 number = 0;

	~Drawing() {
		FreeStructs(points, pointCount);
		for (i32 i = 0; shapes && i < shapeCount; i++) {
			DeleteObject(shapes[i]);
		}
		TaggedDelete(shapes);
	}
	std::vector<TStructField> GetTemplate() override {
		return {
			MakeField("origin", origin, REQUIRED),
			MakeArrayField("points", points, pointCount, TAG_LEVEL),
			MakeVariantArrayField("shapes", shapes, shapeCount, TAG_LEVEL),
			MakeVariant<Circle>("shapes", "circle"),
			MakeVariant<Square>("shapes", "square"),
			MakeField("title", title),
			MakeField("note", note),
			MakeField("visible", visible),
			MakeField("weight", weight),
			MakeField("number", number),
		};
	}
	CStructParser* ElementAt(i32 index) override { return this + index; }
};

const std::string wholeText = R"(
title "A title, // no comment"
origin { x 1.5 y -2 } /* a
comment */ points 2 { { x 1 } { y 4 x 3 } }
shapes { circle { 7 } square { side hFF letter qq } }
note "longer than it" visible true weight 1e-3 number b101
)";

std::string Replaced(std::string text, const std::string& what, const std::string& with) {
	return text.replace(text.find(what), what.size(), with); // throws when it isn't there
}

const std::string goodText = Replaced(wholeText, ", // no comment", "");

// "name: detail" of the error, or nothing.
std::string ErrorOf(const std::string& text) {
	Drawing drawing;
	try {
		drawing.Parse(text.c_str());
	} catch (const CStructParser::CParserError& error) {
		return std::string(error.GetName()) + ": " + error.GetDetail();
	}
	return "";
}

} // namespace

TEST_CASE("a text fills an object, its nested objects and arrays") {
	TestHost test;
	{
		Drawing drawing;
		drawing.Parse(goodText.c_str());
		CHECK(drawing.title.text == std::string("A title"));
		CHECK(drawing.title.length == 7);
		CHECK(drawing.note == std::string("longer "));
		CHECK(drawing.origin.x == 1.5f);
		CHECK(drawing.origin.y == -2);
		REQUIRE(drawing.pointCount == 2);
		CHECK(drawing.points[0].x == 1);
		CHECK(drawing.points[1].x == 3);
		CHECK(drawing.points[1].y == 4);
		REQUIRE(drawing.shapeCount == 2);
		CHECK(dynamic_cast<Circle*>(drawing.shapes[0])->radius == 7);
		CHECK(dynamic_cast<Square*>(drawing.shapes[1])->side == 255);
		CHECK(dynamic_cast<Square*>(drawing.shapes[1])->letter == 'q');
		CHECK(drawing.shapes[1]->parsed == 1);
		CHECK(drawing.visible);
		CHECK(drawing.weight == 1e-3);
		CHECK(drawing.number == 5);
	}
	CHECK(test.host.memory.AllocatedInTag(TAG_LEVEL) == 0);
}

TEST_CASE("what a text may hold instead") {
	TestHost test;
	struct Case {
		const char *what, *with;
	};
	for (const Case& c : {
			 Case{"points 2 {", "points {"},
			 {"shapes {", "shapes 2 {"},
			 {"{ 7 }", "{ radius 7 }"},
			 {"points 2 { { x 1 } { y 4 x 3 } }", "points 0 { }"},
			 {"points 2 { { x 1 } { y 4 x 3 } }", ""},
			 {"\"A title\"", "\"a } { b\""},
			 {"b101", "h"},
			 {"b101", "99999999999"},
			 {"visible true", "\xD0\x96 visible true"},
		 }) {
		CAPTURE(c.with);
		CHECK(ErrorOf(Replaced(goodText, c.what, c.with)) == "");
	}
}

TEST_CASE("each mistake has its error and its detail") {
	TestHost test;
	struct Case {
		const char *what, *with, *error;
	};
	const Case cases[] = {
		{"number", "numbr", "UnknowKeyWord: numbr"},
		{"number b101", "number 0x1F", "KeyWordWithoutIntegerValue: 0x1F"},
		{"hFF", "-", "KeyWordWithoutIntegerValue: -"},
		{"x 1.5", "x 1.5f", "KeyWordWithoutFloatValue: 1.5f"},
		{"weight 1e-3", "weight inf", "KeyWordWithoutDoubleValue: inf"},
		{"origin {", "origin (", "OpenBracedNotFound: ("},
		{"{ x 1 }", "x 1 }", "OpenBracedNotFound: x"},
		{"number b101", "points", "FieldAlreadyLoaded: points"},
		{"note \"longer than it\"", "note longer", "BadString: longer visible true weight 1e-3 number b101 "},
		{"points 2", "points two", "BadArrayCount: two"},
		{"points 2", "points -1", "BadArrayCount: -1"},
		{"visible true", "visible True", "BadBoolValue"},
		{"circle", "ring", "BadArrayItemName: ring"},
		{"longer than it\"", "longer than it", "IncompleteString: <prepare string process>"},
		{"number b101", "title \"x\"", "FieldAlreadyLoaded: title"},
		{"{ x 1 }", "{ x 1 x 1 }", "FieldAlreadyLoaded: x"},
		{"origin { x 1.5 y -2 }", "", "NecessaryFieldNotLoaded: origin"},
		{"{ x 1 }", "{ }", "NecessaryFieldNotLoaded: x"},
		{"points 2 {", "points 3 {", "ArrayCountGreatRealBlocksCount: points 3"},
		{"points 2 {", "points 2000000000 {", "ArrayCountGreatRealBlocksCount: points 2000000000"},
		{"points 2 {", "points 1 {", "AnyTextAfterArrayBlocks:  { y 4 x 3 } "},
	};
	for (const Case& c : cases) {
		CAPTURE(c.with);
		std::string error = ErrorOf(Replaced(goodText, c.what, c.with));
		CHECK(error.substr(0, std::strlen(c.error)) == c.error);
	}
	CHECK(ErrorOf("origin { x 1 } points 2 { { x 1 }") == "OpenBracedNotFound: points 2, 2 block");
	CHECK(ErrorOf("origin { x 1 } points { { x 1 }") == "BadArrayCount: { { x 1 } ");
	CHECK(ErrorOf("origin { x 1") == "CloseBracedNotFound:  x 1 ");
	CHECK(ErrorOf("origin") == "KeyWordWithoutStructValue: origin ");
	// Double slashes cut a quoted text as well.
	CHECK(ErrorOf(wholeText).starts_with("IncompleteString"));
	CHECK(CStructParser::GetErrorName(21) == std::string("StructParser unknown error"));
	test.host.memory.SetTagFull(TAG_LEVEL, true);
	CHECK(ErrorOf(goodText) == "CantAllocMemory: points");
	test.host.memory.SetTagFull(TAG_LEVEL, false);
	CHECK(test.host.memory.AllocatedInTag(TAG_LEVEL) == 0);
}

TEST_CASE("cut and altered texts end in an error or a whole object") {
	TestHost test;
	u32 seed = 3;
	for (i32 round = 0; round < 5000; round++) {
		std::string text = goodText.substr(0, size_t(round) % (goodText.size() + 1));
		for (i32 change = 0; change < round % 5 && !text.empty(); change++) {
			seed = seed * 1664525 + 1013904223;
			text[(seed >> 8) % text.size()] = "{}\"/* 0x-\xFF"[(seed >> 24) % 10];
		}
		ErrorOf(text);
	}
	CHECK(test.host.memory.AllocatedInTag(TAG_LEVEL) == 0);
}
