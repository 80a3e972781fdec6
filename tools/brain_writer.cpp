#include "tools/brain_writer.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "game/core/crc32.h"
#include "tools/brain_expressions.h"

namespace {
// A program ends with an instruction that has no test; without one of its own, it ends by staying where it is.
struct Program {
	Records operations;
	bool isEnded = false;
};

struct Variant {
	std::string name;
	i32 command = 0;
	u16 mode = 0;
	f32 time = 0;
	Program program;
	Records signals;
};

struct Behavior {
	std::string name;
	std::vector<Variant> variants;
	Records signals;
};

struct Role {
	std::string name;
	bool isMandatory = false;
	Bytes suits, prefers;
	std::vector<Behavior> behaviors;
};

struct Step {
	std::string name;
	f32 time = 120, blockTime = 1, blockedFactor = 0;
	u32 involvement = 0;
	Records slots;
	Program program;
	Records signals;
};

struct Template {
	std::string name;
	f32 suitability = 0, morale = 0;
	u32 flags = 0;
	f32 memory[4] = {1, 1, 1, 0.5f};
	Records commands, questions, terms;
	std::vector<Role> roles;
	std::vector<Step> steps;
};

struct Condition {
	std::string name;
	f32 threshold = 0, keep = 0;
	u32 flags = 0;
	Bytes needs, weight;
	Records cases;
};

class BrainWriter {
public:
	BrainWriter(const std::string& name, const std::string& text, BrainNames& names) : m_Lines(name, text), m_Names(names) {}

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
	Bytes ReadTestTerm(u8 combine, u8 flags);
	void ReadOperation(Program& program, bool isStep);
	void ReadSignal(Records& signals);
	i16 ReadIf() { return m_Lines.Take("if") ? i16(Take("test")) : i16(-1); }

	void EndCondition();
	void EndTemplate();
	void EndGroup();

	// Names inside a template are its own, and those inside a role the role's.
	std::string Inside(const std::string& kind) const { return m_Template.name + "/" + kind; }
	std::string InsideRole(const std::string& role, const std::string& kind) const { return Inside(role) + "/" + kind; }
	i32 Take(const std::string& kind) { return m_Names.Take(m_Lines, Inside(kind)); }
	f32 Number(const char* what) { return f32(m_Lines.Number(what)); }
	std::string GiveName(const std::string& kind, i32 number) {
		std::string name = m_Lines.Word("name");
		m_Names.Give(kind, name, number);
		return name;
	}

	TextLines m_Lines;
	BrainNames& m_Names;
	std::string m_Description;
	Records m_Metas, m_Conditions, m_Templates, m_Groups, m_Types, m_Variables;
	Condition m_Condition;
	Template m_Template;
	std::string m_GroupName;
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

std::string WriteBrain(const std::string& name, const std::string& text) {
	BrainNames names;
	BrainWriter(name, text, names).Write();
	names.m_bAllKnown = true;
	return BrainWriter(name, text, names).Write();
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
		while (m_Lines.HasMore()) {
			if (m_Lines.Take("threshold")) {
				m_Condition.threshold = Number("threshold");
			} else if (m_Lines.Take("keep")) {
				m_Condition.keep = Number("margin");
			} else if (m_Lines.Take("disabled")) {
				m_Condition.flags = 0x1;
			} else {
				break;
			}
		}
	} else if (word == "template") {
		EndTemplate();
		m_Template.name = GiveName("template", m_Templates.count);
	} else if (word == "group") {
		EndGroup();
		m_GroupName = GiveName("group", m_Groups.count);
	} else if (word == "choice") {
		const i32 plan = m_Names.Take(m_Lines, "template");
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
	const std::string name = GiveName("variable", m_Variables.count);
	const f32 value = Number("default"), lowest = Number("lowest value"), highest = Number("highest value");
	const u32 flags = (m_Lines.Take("clamp") ? CLAMP : 0) | (m_Lines.Take("percentage") ? PERCENTAGE : 0);
	m_Variables.Next().AddTag("VAR").AddShortText(name).Add(value, highest, lowest, flags);
}

void BrainWriter::ReadType() {
	static const char* const ALARMS[] = {"none", "damage", "steps", "shots", "friendshots", "door", "boom", "reload", "otherdamage"};
	const std::string name = GiveName("type", m_Types.count);
	const i32 group = m_Names.Take(m_Lines, "group");
	const f32 memory = m_Lines.Take("memory") ? Number("memory time") : 30;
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
		distances[type] = Number("distance");
	}
	m_Types.bytes.Add(distances);
}

void BrainWriter::EndGroup() {
	if (!m_GroupName.empty()) {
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
		m_Condition.needs = ReadExpression(m_Lines, m_Names, true);
	} else if (word == "weight") {
		m_Condition.weight = ReadExpression(m_Lines, m_Names, false);
	} else if (word == "case") {
		Bytes& next = m_Condition.cases.Next();
		next += ReadExpression(m_Lines, m_Names, true);
		next += ReadExpression(m_Lines, m_Names, false);
	} else {
		return false;
	}
	return true;
}

static Bytes OrAlways(const Bytes& test) {
	TextLines always("", "> 1 0");
	always.Next();
	return test.empty() ? ReadExpression(always, BrainNames(), true) : test;
}

static Bytes OrFull(const Bytes& rating) {
	TextLines full("", "100");
	full.Next();
	return rating.empty() ? ReadExpression(full, BrainNames(), false) : rating;
}

void BrainWriter::EndCondition() {
	const Condition condition = std::exchange(m_Condition, Condition());
	if (!condition.name.empty()) {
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
		m_Template.morale = Number("change of morale");
	} else if (word == "suitability") {
		m_Template.suitability = Number("least suitability");
	} else if (word == "remembers") {
		for (f32& factor : m_Template.memory) {
			factor = Number("memory factor");
		}
	} else if (word == "command") {
		GiveName(Inside("command"), m_Template.commands.count);
		m_Template.commands.Next().AddText(m_Lines.Rest("command"));
	} else if (word == "question") {
		ReadQuestion();
	} else if (word == "test") {
		ReadTest();
	} else if (word == "role") {
		m_Template.roles.push_back({GiveName(Inside("role"), i32(m_Template.roles.size())), m_Lines.Take("mandatory")});
	} else if (word == "step") {
		m_bStepOpen = true;
		m_Template.steps.push_back({GiveName(Inside("step"), i32(m_Template.steps.size()))});
		Step& step = m_Template.steps.back();
		while (m_Lines.HasMore()) {
			if (m_Lines.Take("time")) {
				step.time = Number("time");
			} else if (m_Lines.Take("block")) {
				step.blockTime = Number("time");
				step.blockedFactor = Number("factor");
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

static constexpr u8 WITH_ROLE = 0x10, WITH_ENEMY = 0x20;

void BrainWriter::ReadQuestion() {
	static constexpr u32 TOLD = 0x20, ABOUT_ROLE = 0x4, ABOUT_ENEMY = 0x8;
	const std::string name = GiveName(Inside("question"), m_Template.questions.count);
	const bool isAboutEnemy = m_Lines.Take("about_enemy"), isAboutRole = isAboutEnemy || m_Lines.Take("about_role");
	m_Names.Give(Inside("question flags"), name, (isAboutRole ? WITH_ROLE : 0) | (isAboutEnemy ? WITH_ENEMY : 0));
	m_Template.questions.Next() +=
		ReadExpression(m_Lines, m_Names, true, TOLD | (isAboutRole ? ABOUT_ROLE : 0) | (isAboutEnemy ? ABOUT_ENEMY : 0));
}

static constexpr const char* COMBINE[] = {"", "and", "or", "xor"};

static bool IsCombining(const std::string& word) {
	return std::find(std::begin(COMBINE), std::end(COMBINE), word) != std::end(COMBINE);
}

void BrainWriter::ReadTest() {
	static constexpr u8 LAST = 0x1, NEGATE = 0x2;
	GiveName(Inside("test"), m_Template.terms.count);
	u8 combine = 0;
	do {
		const u8 negate = m_Lines.Take("not") ? NEGATE : 0;
		Bytes term = ReadTestTerm(combine, negate);
		if (!m_Lines.HasMore()) {
			term[1] |= LAST;
		}
		m_Template.terms.Next() += term;
		for (combine = 3; combine > 0 && !m_Lines.Take(COMBINE[combine]); combine--) {
		}
	} while (combine > 0);
}

Bytes BrainWriter::ReadTestTerm(u8 combine, u8 flags) {
	const std::string kind = m_Lines.Word("test");
	if (kind == "signal") {
		const i32 role = Take("role");
		return Bytes().Add(u8(0), flags, i8(role), combine, i32(Number("bits")));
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
		return Bytes().Add(u8(2), flags, i8(-1), combine, Take("test"));
	}
	if (kind == "does") {
		const std::string role = m_Lines.Word("role");
		const i32 behavior = m_Names.Take(m_Lines, InsideRole(role, "behavior"));
		const i32 variant = m_Lines.HasNumber() ? i32(Number("variant")) : 0;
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

bool BrainWriter::ReadRoleLine(const std::string& word) {
	if (m_Template.roles.empty()) {
		return false;
	}
	Role& role = m_Template.roles.back();
	if (word == "suits") {
		role.suits = ReadExpression(m_Lines, m_Names, false);
	} else if (word == "prefers") {
		role.prefers = ReadExpression(m_Lines, m_Names, false);
	} else if (word == "behavior") {
		role.behaviors.push_back({GiveName(InsideRole(role.name, "behavior"), i32(role.behaviors.size()))});
	} else if (word == "variant" && !role.behaviors.empty()) {
		std::vector<Variant>& variants = role.behaviors.back().variants;
		const std::string kind = InsideRole(role.name, role.behaviors.back().name + " variant");
		variants.push_back({GiveName(kind, i32(variants.size())), Take("command")});
		variants.back().time = m_Lines.Take("time") ? Number("time") : 120;
		variants.back().mode = m_Lines.Take("reissue") ? 0x2 : 0;
	} else {
		return false;
	}
	return true;
}

// --- Steps, and the programs of steps and variants ---

bool BrainWriter::ReadProgramLine(const std::string& word) {
	Behavior* behavior =
		m_Template.roles.empty() || m_Template.roles.back().behaviors.empty() ? nullptr : &m_Template.roles.back().behaviors.back();
	Variant* variant = behavior && !behavior->variants.empty() ? &behavior->variants.back() : nullptr;
	Step* step = m_bStepOpen ? &m_Template.steps.back() : nullptr;
	if (word == "plays" && step) {
		const std::string role = m_Lines.Word("role");
		const i32 does = m_Names.Take(m_Lines, InsideRole(role, "behavior"));
		const i32 first = m_Lines.HasNumber() ? i32(Number("variant")) : 0;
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

void BrainWriter::ReadOperation(Program& program, bool isStep) {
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
			argument = i32(Number("place"));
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
	static constexpr const char* OPERATIONS[] = {"invert", "and", "or", "xor"};
	i16 operation = 0;
	while (operation < 3 && !m_Lines.Take(OPERATIONS[operation])) {
		operation++;
	}
	if (operation == 3 && !m_Lines.Take(OPERATIONS[3])) {
		m_Lines.Fail("how to change the signal is missing");
	}
	const u32 mask = operation == 0 ? 0 : u32(Number("bits"));
	const i16 role = m_Lines.Take("of") ? i16(Take("role")) : i16(-1);
	signals.Next().Add(mask, 0u, ReadIf(), i16(0), role, operation);
}

static Bytes WriteSignals(const Records& signals) {
	return Bytes().AddTag("SHD").Add(u8(signals.count)).AddBytes(signals.bytes);
}

// The instruction that stays goes to the step, or switches to the variant, that runs.
static Records EndProgram(const Program& program, size_t running) {
	Records operations = program.operations;
	if (!program.isEnded) {
		operations.Next().Add(i16(0), i16(-1), i32(running));
	}
	return operations;
}

static Bytes WriteRole(const Role& role) {
	Bytes bytes = Bytes()
	                  .AddText(role.name)
	                  .Add(u32(role.isMandatory))
	                  .AddBytes(OrFull(role.suits))
	                  .AddBytes(OrFull(role.prefers))
	                  .Add(i32(role.behaviors.size()));
	for (const Behavior& behavior : role.behaviors) {
		bytes.AddTag("RLST").Add(0).AddText(behavior.name).Add(i32(behavior.variants.size()));
		for (const Variant& variant : behavior.variants) {
			const Records program = EndProgram(variant.program, size_t(&variant - behavior.variants.data()));
			bytes.AddTag("RLSS")
				.Add(i16(variant.command), variant.mode)
				.AddText(variant.name)
				.Add(variant.time, program.count)
				.AddBytes(program.bytes)
				.AddBytes(WriteSignals(variant.signals));
		}
		bytes += WriteSignals(behavior.signals);
	}
	return bytes;
}

static Bytes WriteStep(const Step& step, size_t number) {
	const Records program = EndProgram(step.program, number);
	return Bytes()
	    .AddTag("SKOVRANDEL$$")
	    .Add(program.count, step.slots.count, i32(step.name.size()), step.time, step.blockTime, step.blockedFactor, step.involvement)
	    .AddBytes(step.name)
	    .AddBytes(step.slots.bytes)
	    .AddBytes(program.bytes)
	    .AddBytes(WriteSignals(step.signals));
}

void BrainWriter::EndTemplate() {
	m_bStepOpen = false;
	const Template plan = std::exchange(m_Template, Template());
	if (plan.name.empty()) {
		return;
	}
	Bytes& bytes = m_Templates.Next();
	bytes.AddTag("TEMPLATE")
		.Add(plan.suitability, i32(plan.steps.size()), i32(plan.roles.size()), i32(plan.name.size()), plan.morale, plan.commands.count,
	         plan.flags, plan.terms.count, plan.questions.count, plan.memory, 0.0f);
	bytes.AddBytes(plan.name).AddBytes(plan.commands.bytes).AddBytes(plan.questions.bytes).AddBytes(plan.terms.bytes);
	for (const Role& role : plan.roles) {
		bytes += WriteRole(role);
	}
	for (const Step& step : plan.steps) {
		bytes += WriteStep(step, size_t(&step - plan.steps.data()));
	}
}
