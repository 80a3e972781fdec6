#include <cstring>

#include "game/ai/squads/tai_master.h"
#include "tests/ai/brain/test_brain.h"

static constexpr size_t HEADER_SIZE = 48;

template <class Value>
static std::string Patch(std::string bytes, size_t place, Value value) {
	memcpy(bytes.data() + place, &value, sizeof value);
	return bytes;
}

TEST_CASE("the header is checked field by field, and a wrong one leaves the old brain") {
	const struct {
		size_t place;
		i32 value;
		const char* fault;
	} cases[] = {
		{8, 0, "TAI brain header error: bad signature"},
		{12, 4 | 5 << 16, "TAI brain header error: bad minor version"},
		{12, 5 | 4 << 16, "TAI brain header error: bad major version"},
		{16, -1, "TAI brain header error: bad description size"},
		{20, 0, "TAI brain header error: bad templates count"},
		{24, 0, "TAI brain header error: bad conditions count"},
		{28, 0, "TAI brain header error: bad template groups count"},
		{32, 0, "TAI brain header error: bad template monster types count"},
		{36, -1, "TAI brain header error: bad meta monster types count"},
		{40, 33, "TAI brain header error: incorrect variables count"},
	};
	BrainGame game;
	const std::string sound = WriteBrain("test", SMALL_BRAIN);
	REQUIRE(game.Load(sound));
	CHECK(game.Lines() == "");
	for (const auto& c : cases) {
		CHECK_FALSE(game.Load(Patch(sound, c.place, c.value)));
		CHECK_MESSAGE(game.Printed(c.fault), game.Lines());
		CHECK(game.m_Brain.FindMonsterType("soldier") == 0);
	}
	// The variables are looked at before the meta types, which stand before them.
	CHECK_FALSE(game.Load(Patch(Patch(sound, 40, 33), 36, -1)));
	CHECK(game.Printed("incorrect variables count"));
	CHECK_FALSE(game.Load(sound.substr(0, HEADER_SIZE - 1)));
	CHECK(game.Printed("TAI brain load error: load header failed"));
	CHECK_FALSE(game.m_Brain.Load("none.brn"));
	CHECK(game.Printed("TAI brain load error: file not found or locked"));
}

TEST_CASE("wrong data leaves no brain") {
	BrainGame game;
	const std::string sound = WriteBrain("test", SMALL_BRAIN);
	std::string changed = sound;
	changed.back() ^= 1;
	CHECK_FALSE(game.Load(changed));
	CHECK(game.Printed("TAI brain load error: CRC is bad"));
	CHECK_FALSE(game.Load(sound + "more"));
	CHECK(game.Printed("TAI brain load error: CRC is bad"));
	CHECK(game.m_Brain.m_Templates.GetCount() == 0);
	CHECK(game.m_Brain.FindMonsterType("soldier") == -1);

	CHECK_FALSE(game.Load(Patch(sound, 16, 1 << 30)));
	CHECK(game.Printed("TAI brain load error: read description failed"));

	// The content of the description doesn't matter.
	CHECK(game.Load(Patch(sound, HEADER_SIZE, 'X')));
	CHECK(game.m_Brain.m_dwBrainCRC != 0);
}

TEST_CASE("records say which of them is wrong") {
	const struct {
		const char* part;
		const char* other;
		const char* fault; // null when it loads
	} cases[] = {
		{"meta wounded", "meta wounded\nmeta wounded", "TAI brain load error: Detect duplicate meta monster type name"},
		{"meta wounded", "meta \"\"", "TAI brain load error: Meta monster type name size is null"},
		{"type soldier all", "type a all\ntype b all\ntype a all",
	     "TAI brain load error: detected duplicate monster type name: a;   id: 2"},
		{"type soldier all", "type <scripted> all", "TAI brain load error: detected duplicate monster type name: <scripted>;   id: 0"},
		{"type soldier all", "type soldier all hears steps -2", "TAI brain load error: load monster type 0 failed"},
		{"type soldier all", "type soldier all memory -1", "TAI brain load error: load monster type 0 failed"},
		{"variable range 25 0 100", "variable a 1 0 2\nvariable range 25 30 100", "TAI brain load error: load TAI variable 1 failed"},
		{"variable range 25 0 100", "variable range 120 -5 150", "TAI brain load error: load TAI variable 0 failed"},
		{"variable range 25 0 100 percentage", "variable range 120 -5 150", nullptr},
		{"variable range", "variable range 1 0 2\nvariable range",
	     "TAI brain load error: detected duplicate variable name: range;   id: 1"},
		{"condition always", "condition always threshold -1", "TAI brain load error: load condition 0 failed"},
		{"condition always", "condition always keep 101", "TAI brain load error: load condition 0 failed"},
		{"weight 50", "weight RoleHealth", "TAI brain load error: load template group 0 failed"},
		{"weight 50", "weight AvgAmmo:10", "TAI brain load error: load condition 0 failed"},
		{"weight 50", "weight Variable:range", nullptr},
		// A condition that leads to itself, and one whose evaluation would take ages.
		{"weight 50", "needs condition next\ncondition next\nneeds condition always", "TAI brain load error: load condition 0 failed"},
		{"suits 100", "suits RoleHealth", nullptr},
		{"suits 100", "suits EnemyTime", nullptr},
	};
	const std::string text = With(SMALL_BRAIN, "role one mandatory", "role one mandatory\n\t\tsuits 100");
	for (const auto& c : cases) {
		CAPTURE(c.other);
		BrainGame game;
		CHECK(game.LoadText(With(text, c.part, c.other)) == !c.fault);
		CHECK_MESSAGE((!c.fault || game.Printed(c.fault)), game.Lines());
	}
}

TEST_CASE("conditions that double at each step are refused") {
	std::string chain = "condition c0\n\tneeds > 1 0\n";
	for (i32 i = 1; i < 40; i++) {
		const std::string before = "condition c" + std::to_string(i - 1);
		chain += "condition c" + std::to_string(i) + "\n\tneeds all ( " + before + " " + before + " )\n";
	}
	BrainGame game;
	CHECK_FALSE(game.LoadText(With(SMALL_BRAIN, "condition always", chain + "condition always")));
	CHECK(game.Printed("TAI brain load error: load condition"));
}

TEST_CASE("monster types hear as far as the file, or the game, says") {
	BrainGame game;
	ai_alarmdistancefactor.Record()->SetFloat(2);
	REQUIRE(game.LoadText(With(SMALL_BRAIN, "type soldier all", "type soldier all hears door 70\ntype bot all memory 5")));
	CTAIBrain& brain = game.m_Brain;
	CHECK(brain.m_MonsterTypes[0].alarmDistances[eatSteps] == 18000);
	CHECK(brain.m_MonsterTypes[0].alarmDistances[eatDoor] == 70);
	CHECK(brain.m_MonsterTypes[1].memoryTime == 5);
	CHECK(brain.m_MonsterTypes[0].squadSize == 1);
	CHECK(brain.FindMonsterType("<scripted>") == brain.GetScriptedType());
	CHECK(brain.GetScriptedType() == 2);
	CHECK(brain.FindTemplateGroup(0) == &brain.m_TemplateGroups[0]);
	CHECK(brain.FindTemplateGroup(brain.GetScriptedType()) == nullptr);
	CHECK(brain.FindTemplateGroup(-1) == nullptr);
	ai_alarmdistancefactor.Record()->SetFloat(-1);
	REQUIRE(game.LoadText(SMALL_BRAIN));
	CHECK(brain.m_MonsterTypes[0].alarmDistances[eatSteps] == 9000);
}

// What squads do with a brain, without the parts that need a squad.
static void UseBrain(CTAIBrain& brain, CTAIMaster& master) {
	for (const TAICondition& condition : brain.m_Conditions) {
		if (condition.IsApplicable(0)) {
			condition.precondition.Test(master);
			condition.GetValue(master);
		}
	}
	for (TAITemplate& plan : brain.m_Templates) {
		for (const TAITemplateStep& step : plan.steps) {
			for (const TAIProgramOp& operation : step.program) {
				CHECK((operation.test == -1 || plan.IsTestStart(operation.test)));
			}
		}
	}
}

TEST_CASE("no byte of a brain can do harm") {
	std::string sound;
	{
		SampleFolder sample;
		TestHost reader;
		REQUIRE(reader.host.files.ReadAll("tai.brn", &sound));
	}
	BrainGame game;
	REQUIRE(game.Load(sound));
	ai_maxmonsterscount.Record()->SetInt(1);
	const auto master = std::make_unique<CTAIMaster>();
	i32 loaded = 0;
	for (size_t place = 16; place < sound.size(); place++) {
		for (char value : {0x00, 0x01, 0x7F, -0x80, -1}) {
			std::string changed = Patch(sound, place, value);
			if (place >= HEADER_SIZE) {
				SignBrain(changed);
			}
			loaded += game.Load(changed);
			UseBrain(game.m_Brain, *master);
		}
	}
	CHECK(loaded > 0);
	for (size_t size = HEADER_SIZE + 40; size < sound.size(); size += 7) {
		std::string cut = sound.substr(0, size);
		SignBrain(cut);
		CHECK_FALSE(game.Load(cut));
	}
}

// The lines with one of them missing, or standing there twice, and with one word missing or replaced.
static std::vector<std::string> MakeMistakes(const std::string& text) {
	std::vector<std::string> results;
	for (size_t begin = 0; begin < text.size();) {
		const size_t end = std::min(text.find('\n', begin), text.size() - 1) + 1;
		results.push_back(text.substr(0, begin) + text.substr(end));
		results.push_back(text.substr(0, end) + text.substr(begin));
		for (size_t word = text.find_first_not_of(" \t\n", begin); word < end && text[word] != '#';) {
			const size_t wordEnd = text.find_first_of(" \t\n", word);
			for (const char* other : {"", "-1", "0.5", "7", "1000000", "\"\"", "idle", "Morale", "EnemyTime"}) {
				results.push_back(text.substr(0, word) + other + text.substr(wordEnd));
			}
			word = text.find_first_not_of(" \t\n", wordEnd);
		}
		begin = end;
	}
	return results;
}

TEST_CASE("the game loads every brain that can be written") {
	std::string text;
	{
		SampleFolder sample;
		TestHost reader;
		REQUIRE(reader.host.files.ReadAll("brain.txt", &text));
	}
	BrainGame game;
	i32 written = 0;
	for (const std::string& changed : MakeMistakes(text)) {
		std::string bytes, fault;
		try {
			bytes = WriteBrain("test", changed);
			written++;
		} catch (const TextFault&) {
			continue;
		}
		if (!game.Load(bytes)) {
			const size_t place = size_t(std::mismatch(text.begin(), text.end(), changed.begin(), changed.end()).first - text.begin());
			FAIL_CHECK(game.Lines() << " after a change near: " << changed.substr(place - std::min<size_t>(place, 40), 100));
		}
	}
	CHECK(written > 100);
}
