#include "game/ai/behaviours/behavior_types.h"
#include "tests/ai/brain/test_brain.h"

// A template with two of everything.
static std::string Plan() {
	return With(SMALL_BRAIN, "template stand", R"(template fight
	suitability 20
	morale -5
	command wait idle
	command attack simpleattack {range}
	question near about_role < RoleMinDist 5000
	question seen about_enemy > EnemyState:4 50
	question bold > Morale 50
	test close ask near leader and not in rush
	test both test close or ask seen leader xor filled helper and signal leader 4
	test mood ask bold
	test busy does leader fight 1
	role leader mandatory
		suits RoleHealth
		behavior fight
			variant open attack time 5
				do switch 1 if close
				do mark_time
				signal or 8 of leader if mood
			variant wait wait reissue
	role helper
		behavior help
			variant only wait
	step rush time 3 block 2 0.5 involves_neighbours
		plays helper help
		plays leader fight 1
		do goto hold if both
		do end
		signal invert if busy
	step hold
		plays leader fight
		plays helper help
template stand)");
}

TEST_CASE("a template is read as it is written") {
	BrainGame game;
	REQUIRE_MESSAGE(game.LoadText(Plan()), game.Lines());
	const TAITemplate& plan = game.m_Brain.m_Templates[0];
	CHECK(plan.mandatoryRoleCount == 1);
	CHECK(plan.moraleChange == -5);
	CHECK(plan.leastSuitability == 20);
	CHECK(plan.commands[1].behavior == behavior_simpleattack);
	CHECK(plan.commands[1].text.Text() == std::string("simpleattack {range}"));
	CHECK(plan.testTerms.GetCount() == 8);
	CHECK(plan.testTerms[0].flags == TAITestTerm::WithRole);
	CHECK(plan.testTerms[1].flags == (TAITestTerm::Negate | TAITestTerm::Last));
	CHECK(plan.testTerms[3].flags == (TAITestTerm::WithRole | TAITestTerm::WithEnemy));
	CHECK(plan.testTerms[5].combine == TAITestTerm::And);
	for (i32 term = 0; term < 9; term++) {
		CHECK(plan.IsTestStart(term) == (term == 0 || term == 2 || term == 6 || term == 7));
	}

	const TAIRoleBehavior& fight = plan.roles[0].behaviors[0];
	CHECK(fight.variants[0].time == 5);
	CHECK(fight.variants[0].command == 1);
	CHECK(fight.variants[0].program[0].argument == 1);
	CHECK(fight.variants[0].program[1].code == TAIProgramOp::MarkTime);
	CHECK(fight.variants[0].signals[0].mask == 8);
	CHECK(fight.variants[1].mode == TAIBehaviorVariant::IssueWhenChanged);

	const TAITemplateStep& rush = plan.steps[0];
	CHECK(rush.roles[0].behavior == 0);
	CHECK(rush.roles[0].variant == 1);
	CHECK(rush.roles[2].behavior == -1);
	CHECK(rush.blockedFactor == 0.5f);
	CHECK(rush.involvement == TAITemplateStep::InvolvedForNeighbours);
	CHECK(rush.program[0].argument == 1);
	CHECK(rush.signals[0].test == 7);
}

TEST_CASE("templates that break a rule") {
	enum Outcome { Refused,  // the whole brain is
		           Disabled, // all the rest serves
		           Sound };
	const struct {
		const char* part;
		const char* other;
		Outcome outcome;
	} cases[] = {
		{"command attack simpleattack", "command attack fly", Refused},
		{"command attack simpleattack", "command attack simpleattackssssssssssssssssssssssssssssss", Refused},
		{"		plays helper help\n", "", Refused},
		{"plays leader fight 1", "plays leader fight 2", Refused},
		{"plays helper help\n", "plays leader fight\n", Refused},
		{"do switch 1", "do switch 2", Refused},
		{"do mark_time", "do jump 3", Refused},
		{"do mark_time", "do jump -1", Refused},
		{"morale -5", "morale -101", Refused},
		{"block 2 0.5", "block 2 1.5", Refused},
		{"	role helper", "	role a\n	role b\n	role c\n	role d\n	role e\n	role helper", Refused},
		{"suits RoleHealth", "suits EnemyTime", Sound}, // who has a role has an enemy
		{"do end", "do jump 2", Disabled},
		{"do end", "do jump 1", Sound},
		{"question bold > Morale", "question bold > RoleHealth", Disabled}, // whose?
		{"test mood ask bold", "test mood test mood", Disabled},
	};
	for (const auto& c : cases) {
		CAPTURE(c.other);
		BrainGame game;
		CHECK(game.LoadText(With(Plan(), c.part, c.other)) == (c.outcome == Sound));
		CHECK(game.Printed("TAI brain load error: load template 0 failed") == (c.outcome == Refused));
		CHECK(game.Printed("TAI brain load error: check template fight failed") == (c.outcome == Disabled));
		if (c.outcome != Refused) {
			CHECK(bool(game.m_Brain.m_Templates[0].flags & TAITemplate::Disabled) == (c.outcome == Disabled));
			CHECK_FALSE(bool(game.m_Brain.m_Templates[1].flags & TAITemplate::Disabled));
		}
	}
}
