#include <memory>

#include "game/ai/squads/tai_master.h"
#include "tests/ai/brain/test_brain.h"

TEST_CASE("ratings") {
	const struct {
		const char* expression;
		f32 value;
	} cases[] = {
		{"40", 40},
		{"Morale times 0.5 plus 10", 40},
		{"invert Morale", 40},
		{"ramp 10 20 60", 0},
		{"ramp 20 20 60", 0},
		{"ramp 40 20 60", 50},
		{"ramp 60 20 60", 100},
		{"ramp 80 20 60", 100},
		{"fall 10 20 60", 100},
		{"fall 40 20 60", 50},
		{"fall 80 20 60", 0},
		{"ramp 20 20 20", 0}, // a step
		{"ramp 21 20 20", 100},
		{"ratio 30 60", 50},
		{"rest 30 60", 50},
		{"ratio -5 60", 0},
		{"rest -5 60", 100},
		{"ratio -5 0", 100},
		{"rest -5 0", 0},
		{"between 40 20 100", 25},
		{"outside_of 40 20 100", 75},
		{"between 10 20 100", 0},
		{"outside_of 100 20 100", 0},
		{"average ( 10 20 60 )", 30},
		{"sum ( weighted 0.5 40 weighted 2 10 )", 40},
		{"sum ( weighted 0.5 sum ( 10 30 ) weighted 0 90 )", 20},
		{"least ( 30 -7 12 )", -7},
		{"most ( -30 -7 -12 )", -7},
		{"weighted 2 condition always", 100},
	};
	BrainGame game;
	const auto master = std::make_unique<CTAIMaster>();
	master->m_fMorale = 60;
	for (const auto& c : cases) {
		CAPTURE(c.expression);
		REQUIRE(game.LoadText(SMALL_BRAIN + "condition rated\n\tweight " + c.expression + "\n"));
		CHECK(game.m_Brain.m_Conditions[1].GetValue(*master) == doctest::Approx(c.value));
	}
}

TEST_CASE("tests") {
	const struct {
		const char* expression;
		bool holds;
	} cases[] = {
		{"> 2 1", true},
		{"> 1 1", false},
		{">= 1 1", true},
		{"< 1 Morale", true},
		{"<= Morale 1", false},
		{"= 1 1.0005", true},
		{"= 1 1.002", false},
		{"= Morale Morale", true},
		{"within 0 0 100", false},
		{"within 100 0 100", false},
		{"from_to 0 0 100", true},
		{"from_to 100 0 100", true},
		{"outside 100 0 100", false},
		{"outside 101 0 100", true},
		{"up_to_or_from 0 0 100", true},
		{"up_to_or_from 50 0 100", false},
		{"from_to Morale Digit:0 Morale", true}, // the same with bounds that are facts
		{"within Morale Digit:0 Morale", false},
		{"up_to_or_from Morale Digit:0 Morale", true},
		{"outside Morale Digit:0 Morale", false},
		{"all ( > 2 1 > 1 2 )", false},
		{"any ( > 2 1 > 1 2 )", true},
		{"none ( > 2 1 > 1 2 )", false},
		{"none ( > 0 1 > 1 2 )", true},
		{"not_all ( > 2 1 > 1 2 )", true},
		{"not_all ( > 2 1 > 3 2 )", false},
		{"condition never", false},
	};
	BrainGame game;
	const auto master = std::make_unique<CTAIMaster>();
	for (const auto& c : cases) {
		CAPTURE(c.expression);
		REQUIRE(game.LoadText(SMALL_BRAIN + "condition never\n\tneeds > 0 1\ncondition tested\n\tneeds " + c.expression + "\n"));
		CHECK(game.m_Brain.m_Conditions[2].precondition.Test(*master) == c.holds);
	}
}

TEST_CASE("the first case that holds gives a condition its weight, whatever its precondition says") {
	BrainGame game;
	REQUIRE(game.LoadText(
		SMALL_BRAIN +
		"condition cases\n\tneeds > 0 1\n\tweight 5\n\tcase < Morale 0  10\n\tcase < Morale 50  20\n\tcase < Morale 80  30\n"));
	const auto master = std::make_unique<CTAIMaster>();
	const TAICondition& condition = game.m_Brain.m_Conditions[1];
	for (const auto& [morale, weight] : {std::pair(-5, 10), {40, 20}, {70, 30}, {90, 5}}) {
		master->m_fMorale = f32(morale);
		CHECK(condition.GetValue(*master) == weight);
	}
}

TEST_CASE("expressions refuse unsuitable arguments") {
	BrainGame game;
	// The tag of a node's kind is followed by its number: 1 a term, 17 a comparison, 27 a condition.
	const auto loadWithKind = [&](const char* expression, char kind) {
		std::string bytes = WriteBrain("test", With(SMALL_BRAIN, "weight 50", expression));
		bytes[bytes.find("EXP") + 3] = kind;
		SignBrain(bytes);
		return game.Load(bytes);
	};
	CHECK(loadWithKind("needs > Morale Morale", 17));
	CHECK(loadWithKind("needs > Morale Morale", 18));
	CHECK_FALSE(loadWithKind("needs > Morale Morale", 5)); // a rating with as many terms
	CHECK_FALSE(loadWithKind("needs > Morale Morale", 28));
	CHECK_FALSE(loadWithKind("needs > Morale Morale", -1));

	std::string deep = "needs ";
	for (i32 i = 0; i < 100; i++) {
		deep += "all ( ";
	}
	deep += "> 1 0";
	for (i32 i = 0; i < 100; i++) {
		deep += " )";
	}
	CHECK_FALSE(game.LoadText(With(SMALL_BRAIN, "weight 50", deep)));
}
