#include "tests/ai/behaviours/behavior_game.h"

#include "game/core/tagged_memory.h"

// All probes record their calls in one list, and answer as the test has set them.
struct Probe : CBehavior {
	static inline std::string log;

	std::string name;
	bool begins = true, runs = true, mayStop = true;
	u32 resultOfBegin = 0;
	Probe* next = nullptr; // to be started as the sub-behaviour
	bool updatesSub = true;

	void Log(const std::string& what) { log += (log.empty() ? "" : " ") + name + "." + what; }

	~Probe() override {
		DeleteBehavior(std::exchange(m_pSubBehavior, nullptr));
		Log("gone");
	}
	bool Begin() override {
		Log("Begin");
		if (resultOfBegin) {
			SetResult(resultOfBegin);
		}
		return begins;
	}
	bool Evaluate() override { return updatesSub && UpdateSubBehavior() ? true : runs; }
	void Stop() override { Log("Stop"); }
	bool CanStop(i32 reason) override { return mayStop; }
	bool CheckSubBehaviors() override {
		if (next) {
			Attach(*std::exchange(next, nullptr));
		}
		return false;
	}
	void OnSubBehaviorStart() override { Log("SubStart"); }
	void OnSubBehaviorFailed(u32 result) override { Log("SubFailed" + std::to_string(result)); }
	void OnSubBehaviorEnd() override { Log("SubEnd"); }
	void RestoreAfterSubBehavior() override { Log("Restore" + std::to_string(m_pSubBehavior->m_EventInfo.beh_res)); }
	void SignalAttemptToForceEndBehavior(i32 reason) override {
		Log("Asked");
		CBehavior::SignalAttemptToForceEndBehavior(reason);
	}

	void Attach(Probe& sub) {
		m_pSubBehavior = &sub;
		sub.m_pParent = this;
	}
};

struct ChainGame : BehaviorGame {
	Probe* root = Make("root");
	Probe* a = Make("a");
	Probe* b = Make("b");

	~ChainGame() {
		DeleteBehavior(root);
		Probe::log.clear();
	}
	Probe* Make(const char* name) {
		Probe* probe = MakeObject<Probe>(TAG_BEHAVIOUR_TEMP);
		probe->m_pRow = GetBehaviorRow(behavior_none);
		probe->m_pActor = &actor;
		probe->name = name;
		return probe;
	}
	std::string TakeLog() { return std::exchange(Probe::log, ""); }
};

TEST_CASE_FIXTURE(ChainGame, "A sub-behaviour that ends by itself, or refuses to begin") {
	root->next = a;
	a->next = b;
	b->begins = false;
	b->resultOfBegin = ebrGoalReached;
	CHECK(root->Evaluate());
	CHECK(TakeLog() == "root.SubStart a.Begin");
	NextFrame();
	CHECK(root->Evaluate());
	CHECK(TakeLog() == "a.SubStart b.Begin a.SubFailed128 b.Stop a.SubEnd a.Restore128 b.gone");
	NextFrame();
	a->runs = false;
	CHECK(root->Evaluate());
	CHECK(TakeLog() == "a.Stop root.SubEnd root.Restore0 a.gone");
	CHECK(!root->m_pSubBehavior);
	CHECK(!Printed("didn't update before exit"));
}

TEST_CASE_FIXTURE(ChainGame, "A sub-behaviour that forgets its own one is told about, and both end") {
	root->Attach(*a);
	a->Attach(*b);
	a->updatesSub = a->runs = false;
	NextFrame();
	CHECK(root->Evaluate());
	CHECK(Printed("Subbehavior 'none' didn't update before exit of parent behavior 'none' (ACTOR"));
	CHECK(TakeLog() == "b.Stop a.Stop root.SubEnd root.Restore0 b.gone a.gone");
}

TEST_CASE_FIXTURE(ChainGame, "A chain is ended from outside when it agrees, or by force") {
	root->Attach(*a);
	a->Attach(*b);
	b->mayStop = false;
	CHECK(!root->EndSubBehavior(STOP_NOW, false));
	CHECK(TakeLog() == "a.Asked b.Asked");
	CHECK(a->m_pSubBehavior == b);

	SUBCASE("by force") {
		CHECK(root->EndSubBehavior(STOP_NOW, true));
		CHECK(TakeLog() == "b.Stop a.Restore32768 b.gone a.Stop root.Restore32768 a.gone");
	}
	SUBCASE("in peace") {
		b->mayStop = true;
		CHECK(root->EndSubBehavior(STOP_NOW, false));
		CHECK(TakeLog() == "b.Stop a.Restore4194304 b.gone a.Stop root.Restore4194304 a.gone");
	}
	CHECK(root->EndSubBehavior(STOP_NOW, false)); // nothing is left
}

TEST_CASE_FIXTURE(ChainGame, "Behaviours are started by their lines") {
	root->SetSubBehaviorByString("");
	CHECK(Printed("guard - none : Attempt to create behavior with empty input string"));
	root->SetSubBehaviorByString("dance now");
	CHECK(Printed("guard - none : Attempt to create unknow behavior 'dance', input string 'dance now'"));
	CHECK(Printed("guard - none : Can't create behavior 'dance', input string 'dance now'"));
	root->SetSubBehavior(99, nullptr);
	CHECK(Printed("guard - none : Can't create behavior by id 99, input string ''"));
	CHECK(!root->m_pSubBehavior);
	root->SetSubBehavior(behavior_checkalarm, "well ignored");
	REQUIRE(root->m_pSubBehavior);
	CHECK(root->m_pSubBehavior->GetName() == std::string("checkalarm"));
	CHECK(root->m_pSubBehavior->CountParentBehaviors() == 1);
	DeleteBehavior(a);
	DeleteBehavior(b);
}

TEST_CASE_FIXTURE(BehaviorGame, "A behaviour that finds no place in its pool gets other memory, which is released with it") {
	static constexpr char WARNING[] = "WARNING: Allocate memory for behavior 'checkalarm' from temp memory tag";
	const size_t before = im->AllocatedInTag(TAG_BEHAVIOUR_TEMP);
	CBehavior* first = CreateBehavior(behavior_checkalarm, &actor);
	CHECK(!Printed(WARNING));
	CBehavior* second = CreateBehavior(behavior_checkalarm, &actor);
	CHECK(Printed(WARNING));
	CHECK(im->AllocatedInTag(TAG_BEHAVIOUR_TEMP) > before);
	DeleteBehavior(first);
	DeleteBehavior(second);
	CHECK(im->AllocatedInTag(TAG_BEHAVIOUR_TEMP) == before);
	second = CreateBehavior(behavior_checkalarm, &actor);
	CHECK(second->m_nPoolSlot == 0);
	CHECK(second->m_pActor == &actor);
	DeleteBehavior(second);
}

TEST_CASE("A kept value comes back once, and only when it was kept") {
	i32 value = 5;
	TKept<i32> kept;
	kept.PutBack(value);
	CHECK(value == 5);
	kept.Keep(value);
	value = 0;
	kept.PutBack(value);
	CHECK(value == 5);
	value = 7;
	kept.PutBack(value);
	CHECK(value == 7);
}
