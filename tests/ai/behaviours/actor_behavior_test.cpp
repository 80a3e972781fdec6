#include "engine/console.h"
#include "game/ai/squads/tai_master.h"
#include "tests/ai/behaviours/behavior_game.h"

// An actor with a squad. He runs his own behaviours.
struct RunningGame : BehaviorGame {
	CTAIMaster squad;

	RunningGame() {
		actor.m_pMaster = &squad;
		actor.m_nMasterSlot = squad.m_Friends.Take();
		squad.m_Friends[actor.m_nMasterSlot].SetActor(&actor);
		Run("ends = ''\n"
		    "function CompositeBehavior_patrol(info) info.pBehavior:AddCompositeState('checkalarm', 1) end");
	}
	~RunningGame() {
		actor.AIT_EndBehavior();
		actor.m_pMaster = nullptr;
		squad.m_Friends.Reset();
	}
	void Frames(i32 count) {
		for (i32 i = 0; i < count; i++) {
			NextFrame();
			actor.RunBehavior();
		}
	}
	std::string Running() {
		CBehavior* behavior = actor.GetRunningBehavior();
		return behavior ? behavior->GetName() : "";
	}
};

TEST_CASE_FIXTURE(RunningGame, "A behaviour runs until it ends, or another one comes") {
	CHECK(!actor.AIT_SetBehavior(-1, "dance"));
	CHECK(Printed("Set behavior failed - cant create behavior by name \"dance\""));
	CHECK(actor.AIT_SetBehavior(-1, "composite patrol"));
	Frames(5);
	CHECK(Running() == "composite");
	Frames(10);
	CHECK(Running() == "");
	CHECK(actor.IsBehaviorDone());
	CHECK(actor.AIT_SetBehavior(behavior_composite, "composite patrol loop"));
	CHECK(!actor.IsBehaviorDone());
	Frames(50);
	CHECK(Running() == "composite");
	CHECK(actor.AIT_SetBehavior(-1, "checkalarm"));
	CHECK(Running() == "checkalarm");
}

TEST_CASE_FIXTURE(RunningGame, "A script may change the behaviour that calls it; the last wish counts") {
	actor.AIT_SetBehavior(-1, "composite patrol");
	Frames(2);
	CBehavior* root = actor.m_pRootBehavior;
	{
		CActor::ChainCall call(actor);
		actor.AIT_EndBehavior();
		CHECK(Running() == "");
		CHECK(actor.AIT_SetBehavior(-1, "composite patrol loop"));
		CHECK(actor.AIT_SetBehavior(-1, "checkalarm"));
		CHECK(Running() == "checkalarm");
		CHECK(actor.m_pRootBehavior == root); // it still exists, because it may be running
	}
	CHECK(actor.m_pRootBehavior->GetName() == std::string("checkalarm"));
	CHECK((actor.m_dwActorState & AISS_NEWBEHAVIOR));
}

TEST_CASE_FIXTURE(RunningGame, "A behaviour that can't be interrupted keeps the next one waiting") {
	CHECK(actor.AIT_SetBehavior(-1, "firing"));
	Frames(1);
	CHECK(!actor.AIT_SetBehavior(-1, "checkalarm"));
	Frames(3);
	CHECK(Running() == "firing");
	actor.AIT_EndBehavior();
	CHECK(actor.AIT_SetBehavior(-1, nullptr)); // the one that waits
	CHECK(Running() == "checkalarm");
}

TEST_CASE_FIXTURE(RunningGame, "For tests all actors can be forced to one behaviour") {
	gm->pConsole->SetVariableString("ai_forcebehavior", "checkalarm");
	CHECK(actor.AIT_SetBehavior(-1, "composite patrol"));
	Frames(2);
	CBehavior* forced = actor.m_pRootBehavior;
	CHECK(forced->GetName() == std::string("checkalarm"));
	CHECK(actor.AIT_SetBehavior(-1, "composite patrol"));
	CHECK(Printed("Forced behavior is ignored - already started"));
	CHECK(actor.m_pRootBehavior == forced);
	gm->pConsole->SetVariableString("ai_forcebehavior", "");
}
