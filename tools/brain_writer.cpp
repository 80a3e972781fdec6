#include "tools/brain_writer.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <utility>
#include <vector>

#include "game/ai/behaviours/behavior_types.h"
#include "game/core/crc32.h"
#include "tools/brain_expressions.h"
#include "tools/brain_template.h"

namespace {
struct Condition {
	std::string name;
	i32 line = 0;
	BrainContent content;
	f32 threshold = 0, keep = 0;
	u32 flags = 0;
	Bytes needs, weight;
	Records cases;
};

class BrainWriter {
public:
	BrainWriter(const std::string& name, const std::string& text, BrainNames& names, bool isChecked)
		: m_Lines(name, text, isChecked), m_Names(names) {}

	std::string Write();

private:
	void ReadLine();
	bool ReadBrainLine(const std::string& word);
	bool ReadConditionLine(const std::string& word);
	bool ReadTemplateLine(const std::string& word);
	bool ReadRoleLine(const std::string& word);
	bool ReadProgramLine(const std::string& word);
	void ReadType();
	void ReadVariable();
	void ReadQuestion();
	void ReadTest();
	Bytes ReadTestTerm(u8 combine, u8 flags, BrainContent& content);
	void ReadOperation(BrainProgram& program, bool isStep);
	void ReadSignal(Records& signals);
	void ReadCommand();
	Bytes ReadRating();
	i32 ReadVariant(const std::string& role, const std::string& behavior);
	i16 ReadIf() { return m_Lines.Take("if") ? i16(Take("test")) : i16(-1); }

	void EndCondition();
	void EndTemplate();
	void EndGroup();

	// Names inside a template are its own, and those inside a role the role's.
	std::string Inside(const std::string& kind) const { return m_Template.name + "/" + kind; }
	std::string InsideRole(const std::string& role, const std::string& kind) const { return Inside(role) + "/" + kind; }
	i32 Take(const std::string& kind) { return m_Names.Take(m_Lines, Inside(kind)); }
	f32 Number(const char* what) { return f32(m_Lines.Number(what)); }
	i32 Bits() { return m_Lines.WholeNumber("bits", 0, std::numeric_limits<i32>::max()); }
	std::string GiveName(const std::string& kind, i32 number) {
		std::string name = m_Lines.Word("name");
		m_Names.Give(m_Lines, kind, name, number);
		return name;
	}

	BrainLines m_Lines;
	BrainNames& m_Names;
	std::string m_Description;
	Records m_Metas, m_Conditions, m_Templates, m_Groups, m_Types, m_Variables;
	Condition m_Condition;
	BrainTemplate m_Template;
	std::string m_GroupName;
	i32 m_nGroupLine = 0;
	Records m_GroupEntries;
	bool m_bStepOpen = false; // "do" and "signal" belong to the last step, else to the last variant
};
} // namespace

// --- The whole file ---

struct BrainHeader {
	char signature[12] = {'V', 'E', 'L', 'K', 'A', 'R', 'S', 'T', 'R', 'I', 'D', 'E'};
	u16 majorVersion = 4, minorVersion = 4;
	i32 descriptionSize, templates, conditions, groups, types, metas, variables;
	u32 crc = 0;
};

std::string BrainWriter::Write() {
	while (m_Lines.Next()) {
		ReadLine();
	}
	EndCondition();
	EndTemplate();
	EndGroup();
	for (const auto& [records, kind] :
	     {std::pair(&m_Templates, "template"), {&m_Conditions, "condition"}, {&m_Groups, "group"}, {&m_Types, "type"}}) {
		m_Lines.Require(records->count > 0, std::string("there is no ") + kind);
	}
	BrainHeader header;
	header.descriptionSize = i32(m_Description.size());
	header.templates = m_Templates.count;
	header.conditions = m_Conditions.count;
	header.groups = m_Groups.count;
	header.types = m_Types.count;
	header.metas = m_Metas.count;
	header.variables = m_Variables.count;
	Bytes file = Bytes().Add(header).AddBytes(m_Description);
	for (const Records* records : {&m_Metas, &m_Conditions, &m_Templates, &m_Groups, &m_Types, &m_Variables}) {
		file += records->bytes;
	}
	SignBrain(file);
	return file;
}

void SignBrain(std::string& brain) {
	BrainHeader header;
	memcpy(&header, brain.data(), sizeof header);
	const size_t begin = sizeof header + size_t(header.descriptionSize);
	CCrc32 crc;
	u32 value = 0xFFFFFFFF;
	crc.InitTable();
	crc.Update(brain.data() + begin, i32(brain.size() - begin), value);
	header.crc = ~value;
	memcpy(brain.data(), &header, sizeof header);
}

std::string WriteBrain(const std::string& name, const std::string& text, bool isChecked) {
	BrainNames names;
	BrainWriter(name, text, names, isChecked).Write();
	names.m_bAllKnown = true;
	return BrainWriter(name, text, names, isChecked).Write();
}

// --- Lines ---

void BrainWriter::ReadLine() {
	const std::string word = m_Lines.Word("statement");
	if (!ReadBrainLine(word) && !ReadConditionLine(word) && !ReadTemplateLine(word) && !ReadRoleLine(word) && !ReadProgramLine(word)) {
		m_Lines.Fail("\"" + word + "\" is not understood here");
	}
}

bool BrainWriter::ReadBrainLine(const std::string& word) {
	if (word == "description") {
		m_Description = m_Lines.Rest("description");
	} else if (word == "meta") {
		const i32 number = m_Metas.count;
		m_Metas.Next().AddTag("MMT").AddShortText(GiveName("meta", number));
	} else if (word == "variable") {
		ReadVariable();
	} else if (word == "condition") {
		EndCondition();
		m_Condition.name = GiveName("condition", m_Conditions.count);
		m_Condition.line = m_Lines.Line();
		while (m_Lines.HasMore()) {
			if (m_Lines.Take("threshold")) {
				m_Condition.threshold = m_Lines.NumberFrom("threshold", 0);
			} else if (m_Lines.Take("keep")) {
				m_Condition.keep = m_Lines.NumberWithin("margin", -100, 100);
			} else if (m_Lines.Take("disabled")) {
				m_Condition.flags = 0x1;
			} else {
				break;
			}
		}
	} else if (word == "template") {
		EndTemplate();
		m_Template.name = GiveName("template", m_Templates.count);
		m_Template.line = m_Lines.Line();
	} else if (word == "group") {
		EndGroup();
		m_GroupName = GiveName("group", m_Groups.count);
		m_nGroupLine = m_Lines.Line();
	} else if (word == "choice") {
		const i32 plan = m_Names.Take(m_Lines, "template");
		BrainContent rating;
		rating.others.push_back("condition " + m_Lines.Peek());
		m_Lines.Require(!m_Names.IsAboutFriend(rating),
		                "\"" + m_Lines.Peek() + "\" asks about a role's friend or his enemy, but nobody has a role yet");
		m_GroupEntries.Next().Add(u16(plan), u16(m_Names.Take(m_Lines, "condition")));
	} else if (word == "type") {
		ReadType();
	} else {
		return false;
	}
	return true;
}

void BrainWriter::ReadVariable() {
	static constexpr u32 CLAMP = 0x1, PERCENTAGE = 0x2;
	static constexpr i32 MOST = 32;
	m_Lines.Require(m_Variables.count < MOST, "there can't be more than " + std::to_string(MOST) + " variables");
	const std::string name = GiveName("variable", m_Variables.count);
	const f32 value = Number("default"), lowest = Number("lowest value"), highest = Number("highest value");
	const u32 flags = (m_Lines.Take("clamp") ? CLAMP : 0) | (m_Lines.Take("percentage") ? PERCENTAGE : 0);
	const bool isShare = flags & PERCENTAGE;
	m_Lines.Require(value >= lowest && value <= highest && (!isShare || (value >= 0 && value <= 100)),
	                "the default should be within the bounds" + std::string(isShare ? " and from 0 to 100" : ""));
	m_Variables.Next().AddTag("VAR").AddShortText(name).Add(value, highest, lowest, flags);
}

void BrainWriter::ReadType() {
	static const char* const ALARMS[] = {"none", "damage", "steps", "shots", "friendshots", "door", "boom", "reload", "otherdamage"};
	const std::string name = GiveName("type", m_Types.count);
	m_Lines.Require(name != "<scripted>", "the game has a type <scripted> of its own");
	const i32 group = m_Names.Take(m_Lines, "group");
	const f32 memory = m_Lines.Take("memory") ? m_Lines.NumberFrom("memory time", 0) : 30;
	m_Types.Next().AddTag("MST").AddShortText(name).Add(u16(1), i16(group), memory);
	f32 distances[std::size(ALARMS)];
	std::fill(std::begin(distances), std::end(distances), -1.0f);
	while (m_Lines.Take("hears")) {
		size_t type = 0;
		while (type < std::size(ALARMS) && !m_Lines.Take(ALARMS[type])) {
			type++;
		}
		if (type == std::size(ALARMS)) {
			m_Lines.Fail("\"" + m_Lines.Peek() + "\" is no alarm");
		}
		distances[type] = m_Lines.NumberFrom("distance", 0);
	}
	m_Types.bytes.Add(distances);
}

void BrainWriter::EndGroup() {
	if (!m_GroupName.empty()) {
		m_Lines.RequireAt(m_nGroupLine, m_GroupEntries.count > 0, "group \"" + m_GroupName + "\" has no choice");
		m_Groups.Next().AddTag("GRP").AddShortText(m_GroupName).Add(m_GroupEntries.count).AddBytes(m_GroupEntries.bytes);
	}
	m_GroupEntries = Records();
}

// --- Conditions ---

bool BrainWriter::ReadConditionLine(const std::string& word) {
	if (m_Condition.name.empty()) {
		return false;
	}
	if (word == "needs") {
		m_Condition.needs = ReadExpression(m_Lines, m_Names, true, m_Condition.content);
	} else if (word == "weight") {
		m_Condition.weight = ReadExpression(m_Lines, m_Names, false, m_Condition.content);
	} else if (word == "case") {
		Bytes& next = m_Condition.cases.Next();
		next += ReadExpression(m_Lines, m_Names, true, m_Condition.content);
		next += ReadExpression(m_Lines, m_Names, false, m_Condition.content);
	} else {
		return false;
	}
	return true;
}

void BrainWriter::EndCondition() {
	const Condition condition = std::exchange(m_Condition, Condition());
	if (!condition.name.empty()) {
		m_Names.SetContent("condition", condition.name, condition.content);
		m_Lines.RequireAt(condition.line, m_Names.IsBounded(condition.content),
		                  "condition \"" + condition.name + "\" contains itself, or too much for the game");
		m_Conditions.Next()
			.Add(u64(0), condition.threshold, i32(condition.name.size()), condition.keep, condition.flags, condition.cases.count)
			.AddBytes(condition.name)
			.AddBytes(OrAlways(condition.needs))
			.AddBytes(OrFull(condition.weight))
			.AddBytes(condition.cases.bytes);
	}
}

// --- Templates ---

bool BrainWriter::ReadTemplateLine(const std::string& word) {
	static constexpr std::pair<const char*, u32> FLAGS[] = {
		{"disabled", 0x1}, {"may_sleep", 0x2}, {"strict_roles", 0x4}, {"roles_pick_friends", 0x10}};
	for (const auto& [name, flag] : FLAGS) {
		if (word == name) {
			m_Template.flags |= flag;
			return true;
		}
	}
	if (word == "morale") {
		m_Template.morale = m_Lines.NumberWithin("change of morale", -100, 100);
	} else if (word == "suitability") {
		m_Template.suitability = m_Lines.NumberFrom("least suitability", 0);
	} else if (word == "remembers") {
		for (f32& factor : m_Template.memory) {
			factor = m_Lines.NumberFrom("memory factor", 0);
		}
	} else if (word == "command") {
		ReadCommand();
	} else if (word == "question") {
		ReadQuestion();
	} else if (word == "test") {
		ReadTest();
	} else if (word == "role") {
		static constexpr size_t MOST = 6;
		m_Lines.Require(m_Template.roles.size() < MOST, "a template can't have more than " + std::to_string(MOST) + " roles");
		m_Template.roles.push_back({GiveName(Inside("role"), i32(m_Template.roles.size())), m_Lines.Line(), m_Lines.Take("mandatory")});
	} else if (word == "step") {
		m_bStepOpen = true;
		m_Template.steps.push_back({GiveName(Inside("step"), i32(m_Template.steps.size())), m_Lines.Line()});
		BrainStep& step = m_Template.steps.back();
		while (m_Lines.HasMore()) {
			if (m_Lines.Take("time")) {
				step.time = m_Lines.NumberFrom("time", 0);
			} else if (m_Lines.Take("block")) {
				step.blockTime = m_Lines.NumberFrom("time", 0);
				step.blockedFactor = m_Lines.NumberWithin("factor", 0, 1);
			} else if (m_Lines.Take("involves_party")) {
				step.involvement |= 0x1;
			} else if (m_Lines.Take("involves_neighbours")) {
				step.involvement |= 0x2;
			} else {
				break;
			}
		}
	} else {
		return false;
	}
	return true;
}

// A command begins with the name of a behaviour. A variable in braces is replaced by its value.
void BrainWriter::ReadCommand() {
	GiveName(Inside("command"), m_Template.commands.count);
	const std::string text = m_Lines.Rest("command");
	const std::string behavior = text.substr(0, text.find_first_of(" \t"));
	m_Lines.Require(FindBehaviorType(behavior.c_str()) != -1, "there is no behavior \"" + behavior + "\"");
	for (size_t brace = text.find_first_of("{}"); m_Lines.IsChecked() && brace != text.npos;) {
		const size_t end = text.find_first_of("{}", brace + 1);
		m_Lines.Require(text[brace] == '{' && end != text.npos && text[end] == '}', "a variable should stand between \"{\" and \"}\"");
		m_Names.Find(m_Lines, "variable", text.substr(brace + 1, end - brace - 1));
		brace = text.find_first_of("{}", end + 1);
	}
	m_Template.commands.Next().AddText(text);
}

static constexpr u8 WITH_ROLE = 0x10, WITH_ENEMY = 0x20;

void BrainWriter::ReadQuestion() {
	static constexpr u32 TOLD = 0x20, ABOUT_ROLE = 0x4, ABOUT_ENEMY = 0x8;
	const std::string name = GiveName(Inside("question"), m_Template.questions.count);
	const bool isAboutEnemy = m_Lines.Take("about_enemy"), isAboutRole = isAboutEnemy || m_Lines.Take("about_role");
	m_Names.Set(Inside("question flags"), name, (isAboutRole ? WITH_ROLE : 0) | (isAboutEnemy ? WITH_ENEMY : 0));
	BrainContent content;
	m_Template.questions.Next() +=
		ReadExpression(m_Lines, m_Names, true, content, TOLD | (isAboutRole ? ABOUT_ROLE : 0) | (isAboutEnemy ? ABOUT_ENEMY : 0));
	m_Lines.Require(m_Names.IsBounded(content), "the question contains too much for the game");
	m_Lines.Require(isAboutRole || !m_Names.IsAboutFriend(content), "the question needs \"about_role\" or \"about_enemy\"");
}

static constexpr const char* COMBINE[] = {"", "and", "or", "xor"};

static bool IsCombining(const std::string& word) {
	return std::find(std::begin(COMBINE), std::end(COMBINE), word) != std::end(COMBINE);
}

void BrainWriter::ReadTest() {
	static constexpr u8 LAST = 0x1, NEGATE = 0x2;
	static constexpr i32 MOST_TERMS = 0x7FFE;
	const std::string name = GiveName(Inside("test"), m_Template.terms.count);
	BrainContent content;
	u8 combine = 0;
	do {
		const u8 negate = m_Lines.Take("not") ? NEGATE : 0;
		Bytes term = ReadTestTerm(combine, negate, content);
		if (!m_Lines.HasMore()) {
			term[1] |= LAST;
		}
		m_Template.terms.Next() += term;
		for (combine = 3; combine > 0 && !m_Lines.Take(COMBINE[combine]); combine--) {
		}
	} while (combine > 0);
	m_Names.SetContent(Inside("test"), name, content);
	m_Lines.Require(m_Names.IsBounded(content), "the test contains itself, or too much for the game");
	m_Lines.Require(m_Template.terms.count <= MOST_TERMS, "the template has too many tests");
}

// The number of a behaviour's variant, which can follow the behaviour's name.
i32 BrainWriter::ReadVariant(const std::string& role, const std::string& behavior) {
	const i32 count = m_Names.Find(m_Lines, InsideRole(role, "variants of"), behavior);
	return m_Lines.HasNumber() ? m_Lines.WholeNumber("variant", 0, m_Names.m_bAllKnown ? count - 1 : std::numeric_limits<i16>::max()) : 0;
}

Bytes BrainWriter::ReadTestTerm(u8 combine, u8 flags, BrainContent& content) {
	const std::string kind = m_Lines.Word("test");
	content.nodes++;
	if (kind == "signal") {
		const i32 role = Take("role");
		return Bytes().Add(u8(0), flags, i8(role), combine, Bits());
	}
	if (kind == "ask") {
		const std::string question = m_Lines.Word("question");
		const i32 whom = m_Names.Find(m_Lines, Inside("question flags"), question);
		// In the first reading the question may not be known yet.
		const bool isLater = !m_Names.m_bAllKnown && m_Lines.HasMore() && !IsCombining(m_Lines.Peek());
		const i32 role = whom & WITH_ROLE || isLater ? Take("role") : -1;
		return Bytes().Add(u8(1), u8(flags | whom), i8(role), combine, m_Names.Find(m_Lines, Inside("question"), question));
	}
	if (kind == "test") {
		content.others.push_back(Inside("test") + " " + m_Lines.Peek());
		return Bytes().Add(u8(2), flags, i8(-1), combine, Take("test"));
	}
	if (kind == "does") {
		const std::string role = m_Lines.Word("role");
		const std::string name = m_Lines.Peek();
		const i32 behavior = m_Names.Take(m_Lines, InsideRole(role, "behavior")), variant = ReadVariant(role, name);
		return Bytes().Add(u8(3), flags, i8(m_Names.Find(m_Lines, Inside("role"), role)), combine, i16(behavior), i16(variant));
	}
	if (kind == "in") {
		return Bytes().Add(u8(4), flags, i8(-1), combine, Take("step"));
	}
	if (kind == "filled") {
		return Bytes().Add(u8(5), flags, i8(Take("role")), combine, -1);
	}
	m_Lines.Fail("\"" + kind + "\" is no test");
}

Bytes BrainWriter::ReadRating() {
	BrainContent content;
	const Bytes rating = ReadExpression(m_Lines, m_Names, false, content);
	m_Lines.Require(m_Names.IsBounded(content), "the rating contains too much for the game");
	return rating;
}

bool BrainWriter::ReadRoleLine(const std::string& word) {
	if (m_Template.roles.empty()) {
		return false;
	}
	BrainRole& role = m_Template.roles.back();
	if (word == "suits") {
		role.suits = ReadRating();
	} else if (word == "prefers") {
		role.prefers = ReadRating();
	} else if (word == "behavior") {
		role.behaviors.push_back({GiveName(InsideRole(role.name, "behavior"), i32(role.behaviors.size())), m_Lines.Line()});
	} else if (word == "variant" && !role.behaviors.empty()) {
		std::vector<BrainVariant>& variants = role.behaviors.back().variants;
		const std::string kind = InsideRole(role.name, role.behaviors.back().name + " variant");
		variants.push_back({GiveName(kind, i32(variants.size())), Take("command")});
		variants.back().time = m_Lines.Take("time") ? Number("time") : 120;
		variants.back().mode = m_Lines.Take("reissue") ? 0x2 : 0;
		if (!m_Names.m_bAllKnown) {
			m_Names.Set(InsideRole(role.name, "variants of"), role.behaviors.back().name, i32(variants.size()));
		}
	} else {
		return false;
	}
	return true;
}

// --- Steps, and the programs of steps and variants ---

bool BrainWriter::ReadProgramLine(const std::string& word) {
	BrainBehavior* behavior =
		m_Template.roles.empty() || m_Template.roles.back().behaviors.empty() ? nullptr : &m_Template.roles.back().behaviors.back();
	BrainVariant* variant = behavior && !behavior->variants.empty() ? &behavior->variants.back() : nullptr;
	BrainStep* step = m_bStepOpen ? &m_Template.steps.back() : nullptr;
	if (word == "plays" && step) {
		const std::string role = m_Lines.Word("role");
		m_Lines.Require(std::find(step->players.begin(), step->players.end(), role) == step->players.end(),
		                "\"" + role + "\" already plays something in this step");
		step->players.push_back(role);
		const std::string name = m_Lines.Peek();
		const i32 does = m_Names.Take(m_Lines, InsideRole(role, "behavior")), first = ReadVariant(role, name);
		step->slots.Next().AddTag("CMD").Add(u8(m_Names.Find(m_Lines, Inside("role"), role)), i16(does), i16(first));
	} else if (word == "do" && step) {
		ReadOperation(step->program, true);
	} else if (word == "do" && variant) {
		ReadOperation(variant->program, false);
	} else if (word == "signal" && (step || behavior)) {
		ReadSignal(step ? step->signals : variant ? variant->signals : behavior->signals);
	} else {
		return false;
	}
	return true;
}

void BrainWriter::ReadOperation(BrainProgram& program, bool isStep) {
	static constexpr struct {
		const char* word;
		bool isStep;
		i16 code;
		const char* argument; // what kind it names; "" a number, null none
	} OPERATIONS[] = {
		{"goto", true, 0, "step"},        {"jump", true, 1, ""},
		{"end", true, 2, nullptr},        {"rechoose", true, 3, nullptr},
		{"become", true, 4, "type"},      {"reassign", true, 5, nullptr},
		{"become_meta", true, 6, "meta"}, {"forget", true, 7, nullptr},
		{"switch", false, 0, ""},         {"jump", false, 1, ""},
		{"become", false, 2, "type"},     {"become_meta", false, 3, "meta"},
		{"leave", false, 4, nullptr},     {"restart_time", false, 5, nullptr},
		{"mark_time", false, 6, nullptr},
	};
	for (const auto& operation : OPERATIONS) {
		if (operation.isStep != isStep || !m_Lines.Take(operation.word)) {
			continue;
		}
		i32 argument = -1;
		if (operation.argument && !*operation.argument) {
			argument = m_Lines.WholeNumber("number", 0, std::numeric_limits<i16>::max());
			(operation.word == std::string("jump") ? program.jumps : program.switches).push_back({m_Lines.Line(), argument});
		} else if (operation.argument) {
			const std::string kind = operation.argument;
			argument = m_Names.Take(m_Lines, kind == "step" ? Inside(kind) : kind);
		}
		const i16 test = ReadIf();
		program.isEnded = test == -1;
		program.operations.Next().Add(operation.code, test, argument);
		return;
	}
	m_Lines.Fail("\"" + m_Lines.Peek() + "\" can't be done here");
}

void BrainWriter::ReadSignal(Records& signals) {
	static constexpr i32 MOST = 255;
	static constexpr const char* OPERATIONS[] = {"invert", "and", "or", "xor"};
	i16 operation = 0;
	while (operation < 3 && !m_Lines.Take(OPERATIONS[operation])) {
		operation++;
	}
	if (operation == 3 && !m_Lines.Take(OPERATIONS[3])) {
		m_Lines.Fail("how to change the signal is missing");
	}
	const u32 mask = operation == 0 ? 0 : u32(Bits());
	const i16 role = m_Lines.Take("of") ? i16(Take("role")) : i16(-1);
	m_Lines.Require(signals.count < MOST, "there can't be more than " + std::to_string(MOST) + " signals");
	signals.Next().Add(mask, 0u, ReadIf(), i16(0), role, operation);
}

void BrainWriter::EndTemplate() {
	m_bStepOpen = false;
	const BrainTemplate plan = std::exchange(m_Template, BrainTemplate());
	if (!plan.name.empty()) {
		CheckTemplate(plan, m_Lines);
		m_Templates.Next() += WriteTemplate(plan);
	}
}
