#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event.h"
#include "game/core/tagged_memory.h"
#include "tests/ai/navigation/path_game.h"

// A wall three metres high, with a node below and one on top.
struct ClimbGame : PathGame {
	CActor& actor = static_cast<CActor&>(*Add(ET_ACTOR, {20, 0, 0}));
	CBehavior* climb = nullptr;

	ClimbGame() {
		Write(
			"models/man.mif",
			"bounds -300 0 -300  300 1800 300\ntag footsteps - 1000 3000 0\nanimation default\nanimation climb_hi\nanimation climb_stop\n");
		Draw({{0, 0, 0}, {1000, 3000, 0}, {-5000, 0, 9000}}, {{0, 1, NLF_CLIMBHI | NLF_COOL}, {1, 0, NLF_CLIMBHI | NLF_COOL}});
		MakeRoom();
		ground.IndexNodes(false);
		if (!actor.m_pAttackBrain) {
			actor.m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, &actor);
		}
		actor.m_pAttackBrain->m_dwEnabledTypes = 0xFF;
		InitBehaviorPools();
		g_fAITime = 10;
	}
	~ClimbGame() {
		End();
		ReleaseBehaviorPools();
		DeleteObject(actor.m_pAttackBrain);
	}
	bool Begin() {
		CVarsContainer words;
		words.Tokenize("climb 1 0");
		climb = CreateBehavior(behavior_climb, &actor);
		climb->SetParametrs(words);
		return climb->Begin();
	}
	bool Frame() {
		g_nAIFrame++;
		g_fAITime += 0.05f;
		actor.m_LegsYaw.current = actor.m_LegsYaw.target;
		return climb->Evaluate();
	}
	void Hear(const char* what) {
		EventPtr event = NewEvent(ET_StopAction, EVS_CHANNEL_ONE);
		event->args.AddString("stopaction");
		event->args.AddString(what);
		climb->SignalStopActionEvent(0, *event);
	}
	void End() {
		if (CBehavior* ending = std::exchange(climb, nullptr)) {
			ending->StopChain();
			DeleteBehavior(ending);
		}
	}
};

TEST_CASE_FIXTURE(ClimbGame, "A climber is up when his animation says so, and fights as before") {
	ResName name;
	name.Set("man.mif");
	actor.nModel = gm->pCM->RegisterModel(&name);
	actor.m_pModel = gm->pWorld->GetModel(actor.nModel);
	REQUIRE(Begin());
	CHECK(actor.m_pAttackBrain->m_dwEnabledTypes == 0xF7); // no grenades
	CHECK((actor.m_dwMonsterFlags & MNF_IGNORES_PHYSIC));
	Hear("teleport"); // too early
	for (i32 i = 0; i < 10; i++) {
		CHECK(Frame());
	}
	CHECK(ground.states[0].owner == actor.dwNumber);
	CHECK(actor.origin.y == 0);
	Hear("teleport");
	CHECK(Frame());
	CHECK(actor.origin.y == doctest::Approx(3000));
	CHECK(!Frame()); // he is at the far node
	End();
	CHECK(actor.m_pAttackBrain->m_dwEnabledTypes == 0xFF);
	CHECK(!(actor.m_dwMonsterFlags & MNF_IGNORES_PHYSIC));
	CHECK(!(actor.m_pAttackBrain->m_dwFlags & ABF_HOLD_FIRE));
}

TEST_CASE_FIXTURE(ClimbGame, "From the top of a wall he walks on to the far node, instead of climbing it again or staying there") {
	QVec3& farNode = ground.nodes[1].pos;
	SUBCASE("along a broad wall") {
		farNode.x = 9000;
	}
	SUBCASE("down from a narrow wall, where that node is the nearest already") {
		farNode = {1600, 1800, 0};
	}
	ResName name;
	name.Set("man.mif");
	actor.nModel = gm->pCM->RegisterModel(&name);
	actor.m_pModel = gm->pWorld->GetModel(actor.nModel);
	REQUIRE(Begin());
	for (const char* event : {"teleport", "stop"}) {
		for (i32 i = 0; i < 10; i++) {
			REQUIRE(Frame());
		}
		Hear(event);
	}
	CHECK(Frame());
	CHECK((actor.m_dwActorControl & AICS_MOVE));
	actor.origin = farNode - QVec3{500, 300, 0};
	CHECK(!Frame());
}

TEST_CASE_FIXTURE(ClimbGame, "Without the animations nobody climbs, and nothing changes") {
	CHECK(!Begin());
	CHECK(climb->TakeResult() == ebrResultError);
	End();
	CHECK(actor.m_pAttackBrain->m_dwEnabledTypes == 0xFF);
	CHECK(!(actor.m_dwMonsterFlags & MNF_IGNORES_PHYSIC));
}
