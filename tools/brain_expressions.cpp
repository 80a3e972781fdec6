#include "tools/brain_expressions.h"

#include <charconv>

#include "game/ai/brain/params/tai_param_list.h"

struct Fact {
	const char* name;
	i32 arguments; // 0 for any
	TAIParamScope scope;
};
#define FACT(name, slots, period, scope, ...) {#name, slots, TAIParamScope::scope},
static constexpr Fact FACTS[] = {FOR_EACH_TAI_PARAM(FACT)};

namespace {
enum : u8 { COMPOSITE = 0, TERM = 1, CONDITION = 27 };

// The places of an operator's words in the file, which has the higher bound first.
struct Operator {
	const char* word;
	bool isTest;
	i32 operands;
	u8 termKind;     // when all operands are terms
	u8 constantKind; // when all but the first are numbers
};
constexpr Operator OPERATORS[] = {
	{"invert", false, 1, 2, 0},
	{"ramp", false, 3, 0, 3},
	{"fall", false, 3, 0, 4},
	{"ratio", false, 2, 5, 0},
	{"rest", false, 2, 6, 0},
	{"between", false, 3, 7, 0},
	{"outside_of", false, 3, 8, 0},
	{"within", true, 3, 13, 9},
	{"from_to", true, 3, 14, 10},
	{"outside", true, 3, 15, 11},
	{"up_to_or_from", true, 3, 16, 12},
	{">", true, 2, 17, 22},
	{">=", true, 2, 18, 23},
	{"<", true, 2, 19, 24},
	{"<=", true, 2, 20, 25},
	{"=", true, 2, 21, 26},
};

struct Group {
	const char* word;
	bool isTest;
	u8 code;
};
constexpr Group GROUPS[] = {{"all", true, 1},  {"any", true, 2},    {"none", true, 3},  {"not_all", true, 4},
                            {"sum", false, 7}, {"least", false, 8}, {"most", false, 9}, {"average", false, 10}};

class ExpressionReader {
public:
	ExpressionReader(BrainLines& lines, const BrainNames& names, bool isTest, BrainContent& content)
		: m_Lines(lines), m_Names(names), m_bTest(isTest), m_Content(content) {}

	Bytes ReadComposite(u32 flags);

private:
	Bytes ReadChild();
	Bytes ReadTerm();
	Bytes ReadOperator(const Operator& operation, f32 weight);
	Bytes ReadMembers(const Group& group, u32 flags, f32 weight);
	const Group* TakeGroup();

	i32 ReadArgument(i32 fact, const std::string& text);

	BrainLines& m_Lines;
	const BrainNames& m_Names;
	bool m_bTest;
	BrainContent& m_Content;
	i32 m_nDepth = 0;
};

Bytes StartChild(u8 kind) {
	return Bytes().AddTag("EXP").Add(kind).AddText("");
}
} // namespace

const Group* ExpressionReader::TakeGroup() {
	for (const Group& group : GROUPS) {
		if (group.isTest == m_bTest && m_Lines.Take(group.word)) {
			return &group;
		}
	}
	return nullptr;
}

Bytes ExpressionReader::ReadComposite(u32 flags) {
	if (const Group* group = TakeGroup()) {
		return ReadMembers(*group, flags, 1);
	}
	const u8 single = m_bTest ? GROUPS[0].code : u8(7);
	m_Content.nodes++;
	m_nDepth++;
	return Bytes().AddTag("VEXO").Add(flags, single, 1.0f, 1).AddBytes(ReadChild());
}

Bytes ExpressionReader::ReadMembers(const Group& group, u32 flags, f32 weight) {
	if (!m_Lines.Take("(")) {
		m_Lines.Fail(std::string("\"") + group.word + "\" needs its members between \"(\" and \")\"");
	}
	static constexpr i32 DEEPEST = 64;
	m_Lines.Require(++m_nDepth <= DEEPEST, "the brackets are nested too deeply");
	m_Content.nodes++;
	Records members;
	while (!m_Lines.Take(")")) {
		members.Next() += ReadChild();
	}
	m_Lines.Require(members.count > 0, std::string("\"") + group.word + "\" needs at least one member");
	m_nDepth--;
	return Bytes().AddTag("VEXO").Add(flags, group.code, weight, members.count).AddBytes(members.bytes);
}

Bytes ExpressionReader::ReadChild() {
	const f32 weight = !m_bTest && m_Lines.Take("weighted") ? f32(m_Lines.Number("weight")) : 1;
	if (m_Lines.Take("condition")) {
		m_Content.nodes++;
		m_Content.others.push_back("condition " + m_Lines.Peek());
		return StartChild(CONDITION).Add(m_Names.Take(m_Lines, "condition"), weight);
	}
	if (const Group* group = TakeGroup()) {
		return StartChild(COMPOSITE).AddBytes(ReadMembers(*group, 0, weight));
	}
	m_Content.nodes++;
	for (const Operator& operation : OPERATORS) {
		if (operation.isTest == m_bTest && m_Lines.Take(operation.word)) {
			return ReadOperator(operation, weight);
		}
	}
	if (m_bTest) {
		m_Lines.Fail("a test is missing");
	}
	return StartChild(TERM).AddBytes(ReadTerm()).Add(weight);
}

Bytes ExpressionReader::ReadOperator(const Operator& operation, f32 weight) {
	Bytes operands[3];
	operands[0] = ReadTerm();
	const bool hasConstants = operation.constantKind && (!operation.termKind || m_Lines.HasNumber());
	for (i32 i = 1; i < operation.operands; i++) {
		operands[i] = hasConstants ? Bytes().Add(f32(m_Lines.Number("bound"))) : ReadTerm();
	}
	Bytes child = StartChild(hasConstants ? operation.constantKind : operation.termKind);
	child += operands[0];
	for (i32 i = operation.operands - 1; i > 0; i--) {
		child += operands[i];
	}
	return operation.isTest ? child : child.Add(weight);
}

// A number, or FACT[:ARGUMENT], behind which "times" and "plus" may stand with a number each.
Bytes ExpressionReader::ReadTerm() {
	if (m_Lines.HasNumber()) {
		return Bytes().Add(i32(param_Digit), 0, 0.0f, f32(m_Lines.Number("number")));
	}
	const std::string word = m_Lines.Word("fact");
	const size_t colon = std::min(word.find(':'), word.size());
	i32 row = 0;
	while (row < TAI_PARAM_COUNT && word.compare(0, colon, FACTS[row].name) != 0) {
		row++;
	}
	if (row == TAI_PARAM_COUNT) {
		m_Lines.Fail("there is no fact \"" + word.substr(0, colon) + "\"");
	}
	m_Content.isAboutFriend |= FACTS[row].scope != TAIParamScope::Squad;
	const i32 argument = ReadArgument(row, colon < word.size() ? word.substr(colon + 1) : "");
	const f32 scale = m_Lines.Take("times") ? f32(m_Lines.Number("scale")) : 1;
	const f32 offset = m_Lines.Take("plus") ? f32(m_Lines.Number("offset")) : 0;
	return Bytes().Add(row, argument, scale, offset);
}

i32 ExpressionReader::ReadArgument(i32 fact, const std::string& text) {
	if (fact == param_Variable || fact == param_NormalVariable) {
		return m_Names.Find(m_Lines, "variable", text);
	}
	if (fact == param_IsCurrentMonsterType) {
		return m_Names.Find(m_Lines, "type", text);
	}
	i32 argument = 0;
	const char* end = text.data() + text.size();
	const auto [numberEnd, fault] = std::from_chars(text.data(), end, argument);
	const bool isNumber = text.empty() || (numberEnd == end && fault == std::errc());
	const i32 count = FACTS[fact].arguments;
	m_Lines.Require(isNumber && argument >= 0 && (count == 0 || argument < count),
	                std::string(FACTS[fact].name) + " doesn't know \"" + text + "\"");
	return argument;
}

Bytes ReadExpression(BrainLines& lines, const BrainNames& names, bool isTest, BrainContent& content, u32 flags) {
	return ExpressionReader(lines, names, isTest, content).ReadComposite(flags);
}

Bytes OrAlways(const Bytes& test) {
	BrainLines always("", "> 1 0", true);
	BrainContent content;
	always.Next();
	return test.empty() ? ReadExpression(always, BrainNames(), true, content) : test;
}

Bytes OrFull(const Bytes& rating) {
	BrainLines full("", "100", true);
	BrainContent content;
	full.Next();
	return rating.empty() ? ReadExpression(full, BrainNames(), false, content) : rating;
}
