#include "engine/sys_timer.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "tests/ai/behaviours/behavior_game.h"

// Records damage, but can't be hurt.
struct Victim : CActor {
	f32 burned = 0;
	i32 deaths = 0;
	i32 words = 0;

	bool ProcessEvent(CEvent* event, bool keep) override {
		if (event->id == ET_InflictDamage) {
			words = event->args.GetInt(3);
			burned += (words & 0xFF) == MOD_PASSIVE_FLAME ? event->args.GetFloat(2) : 0;
			deaths += words == MOD_FORCED_DEATH;
		}
		return CEvtTarget::ProcessEvent(event, keep);
	}
};

struct VictimGame : BehaviorGame {
	Victim victim;

	VictimGame() {
		if (!victim.m_pAttackBrain) {
			victim.m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, &victim);
		}
	}
	~VictimGame() { DeleteObject(victim.m_pAttackBrain); }
};

TEST_CASE_FIXTURE(VictimGame, "Fire takes 35 points in a second, however long the frames are") {
	CBehavior* firing = CreateBehavior(behavior_firing, &victim);
	REQUIRE(firing->Begin());
	CHECK(!firing->CanStop(STOP_NOW));
	const f32 frameBefore = g_pSysTimer->df;
	for (f32 frame : {0.02f, 0.05f, 0.43f, 0.5f}) {
		g_pSysTimer->df = frame;
		CHECK(firing->Evaluate());
	}
	g_pSysTimer->df = frameBefore;
	CHECK(victim.burned == doctest::Approx(35));
	CHECK(victim.words == 0x400000B);
	firing->Stop();
	DeleteBehavior(firing);
}

TEST_CASE_FIXTURE(VictimGame, "An actor with a deadly wound dies when his last moments end, whatever ends them") {
	CBehavior* shock = CreateBehavior(behavior_deathshock, &victim);
	CVarsContainer words;
	words.Tokenize("deathshock chest2 dancing");
	shock->SetParametrs(words);
	CHECK(Printed("CTAIBDeathShock::SetParametrs: unknown parameter 'dancing'"));
	victim.m_dwAnimAvailability |= AIAA_HASDEATHS;
	CHECK(shock->Begin());
	CHECK(victim.GetDeathShockState() == 3);
	CHECK(shock->Evaluate());

	EventPtr end = NewEvent(ET_StopAction, EVS_CHANNEL_TWO);
	end->args.AddString("stopaction");
	end->args.AddString("death");
	shock->SignalStopActionEvent(0, *end);
	CHECK(shock->Evaluate());
	end->source = EVS_CHANNEL_ONE;
	shock->SignalStopActionEvent(0, *end);
	CHECK(!shock->Evaluate());
	CHECK(shock->TakeResult() == ebrReady);
	shock->StopChain();
	DeleteBehavior(shock);
	victim.ProcessQueue(true);
	CHECK(victim.deaths == 1);
}

TEST_CASE_FIXTURE(BehaviorGame, "A sub-behaviour starts when its rule says so and the actor may") {
	i32* permissions = actor.m_pSubBehaviorEnabled;
	REQUIRE(permissions);
	Start("checkalarm");
	CBehavior& root = *actor.m_pRootBehavior;
	CHECK(!root.CheckSubBehaviors());
	actor.m_nDeathShockState = 1;
	permissions[behavior_deathshock] = 0;
	CHECK(!root.CheckSubBehaviors());
	permissions[behavior_deathshock] = 1;
	CHECK(root.CheckSubBehaviors());
	REQUIRE(root.m_pSubBehavior);
	CHECK(root.m_pSubBehavior->GetType() == behavior_deathshock);
}
