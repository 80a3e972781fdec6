#include <memory>

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/behavior_types.h"
#include "game/ai/brain/behavior_command.h"
#include "game/ai/squads/tai_master.h"
#include "tests/ai/brain/test_brain.h"

// A template with two of everything.
static std::string Plan() {
	return With(SMALL_BRAIN, "template stand", R"(template fight
	suitability 20
	morale -5
	command wait idle
	command attack simpleattack {range}
	question near about_role < RoleMinDist 5000
	question bold > Morale 50
	test close ask near leader and not in rush
	test both test close or ask seen leader xor filled helper and signal leader 4
	test mood ask bold
	test busy does leader fight 1
	question seen about_enemy > EnemyState:4 50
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
	enum Outcome {
		Refused,  // the whole brain is
		Disabled, // all the rest serves
		Sound
	};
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
		{"suits RoleHealth", "suits EnemyTime", Sound}, // a friend with a role has an enemy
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

TEST_CASE("commands get the numbers of the senior friend") {
	BrainGame game;
	const auto manager = std::make_unique<CAIManager>();
	g_pAIManager = manager.get();
	REQUIRE(manager->m_Brain.m_Variables.Allocate(1, TAG_AI));
	TAIVariable& range = manager->m_Brain.m_Variables[0];
	range.name.Set("range", TAG_AI);
	range.value = 25;
	range.highest = 100;
	manager->m_Brain.m_VariableNames.Insert("range", 0);

	const auto master = std::make_unique<CTAIMaster>();
	const auto expand = [&](const char* text) {
		game.recorder.Clear();
		TAIBehaviorCommand command;
		command.text.Set(text, TAG_AI);
		return std::string(ParseBehaviorCommand(command, *master));
	};
	CHECK(expand("directattack {range} head") == "directattack 25.000000 head");
	CHECK(expand("idle") == "idle");
	CHECK(game.Lines() == "");
	const std::string tooLong = std::string(505, 'x') + "{range}";
	const struct {
		std::string text;
		const char* fault;
	} cases[] = {
		{"move {rang}", "Incorrect variable name in behavior command"},
		{"move {}", "Incorrect variable name in behavior command"},
		{"move {a{b}}", "Incorrect behavior command"},
		{"move }", "Incorrect behavior command"},
		{"move {range", "Unclosed braced in behavior command"},
		{tooLong, "Incorrect behavior command"},
	};
	for (const auto& c : cases) {
		CHECK(expand(c.text.c_str()) == c.text);
		CHECK(game.Printed(c.fault));
	}

	CActor actor;
	char name[] = "range";
	TActorVariable own;
	own.pszName = name;
	actor.m_pVariables = &own;
	master->m_nSeniorFriend = master->m_Friends.Take();
	master->m_Friends[master->m_nSeniorFriend].m_pActor = &actor;
	for (const auto& [value, flags, expected] : {std::tuple(60, 0u, 60), {100, 0u, 100}, {101, 0u, 25}, {101, 1u, 100}, {-1, 1u, 0}}) {
		own.fValue = f32(value);
		range.flags = flags;
		CHECK(GetSquadVariable(*master, range) == expected);
	}
	actor.m_pVariables = nullptr;
	master->m_Friends.Release(master->m_nSeniorFriend);
	g_pAIManager = nullptr;
}
