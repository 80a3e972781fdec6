#include "tests/ai/behaviours/behavior_game.h"

#include "engine/stream/media.h"

struct CompositeGame : BehaviorGame {
	CompositeGame() {
		Run("ends = ''\n"
		    "function CompositeBehavior_patrol(info)\n"
		    "  info.pBehavior:AddCompositeState('checkalarm', 2) info.pBehavior:AddCompositeState('checkalarm', 3)\n"
		    "end\n"
		    "function OnBehaviorEnd_guard(info) ends = ends .. info.beh_name .. ' ' .. info.beh_res .. ';' end");
	}
	std::string Ends() { return Run("return ends"); }
};

TEST_CASE_FIXTURE(CompositeGame, "A script's behaviours run one after the other, each as long as it may") {
	CBehavior& root = Start("composite patrol");
	CHECK(Play(20) == 20);
	CHECK(Ends() == "");
	Play(1);
	CHECK(Ends() == "checkalarm 4194304;");
	CHECK(Play(100) == 31);
	CHECK(!isRunning);
	CHECK(Ends() == "checkalarm 4194304;checkalarm 4194304;");
	CHECK(root.TakeResult() == ebrReady);
}

TEST_CASE_FIXTURE(CompositeGame, "A loop begins again") {
	Start("composite patrol LOOP");
	CHECK(Play(80) == 80);
	CHECK(Ends() == "checkalarm 4194304;checkalarm 4194304;checkalarm 4194304;");
}

TEST_CASE_FIXTURE(CompositeGame, "Without a script there is nothing to do, and a seventeenth step is too many") {
	CHECK(Start("composite dance").TakeResult() == ebrReady);
	CHECK(!isRunning);
	Run("function CompositeBehavior_long(info) for i = 1, 17 do info.pBehavior:AddCompositeState('step' .. i, 0) end end");
	Start("composite long");
	CHECK(isRunning);
	CHECK(Printed("'step17' is ignored"));
	CHECK(!Printed("'step16' is ignored"));
}

TEST_CASE_FIXTURE(CompositeGame, "A saved composite goes on in the same step") {
	Start("composite patrol");
	Play(30);
	const auto archive = [this](bool saving) {
		CMedia media(true);
		REQUIRE((saving ? media.OpenForWrite("beh", "sav") : media.OpenForRead("beh", "sav")));
		actor.m_pRootBehavior->Archive(media);
		media.Close();
		return !media.failed;
	};
	REQUIRE(archive(true));
	EndRoot();
	const i32 savedAt = tenths;
	actor.m_pRootBehavior = CreateBehavior(behavior_composite, &actor);
	REQUIRE(archive(false));
	CHECK(tenths == savedAt);
	CHECK(actor.m_pRootBehavior->m_pSubBehavior->GetName() == std::string("checkalarm"));
	CHECK(Play(100) == 22);
}
