// Actors at guns, windows and covers that markers name, and special kinds of actors.
#include <cstring>

#include "engine/math/angles.h"
#include "engine/model.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/weapons/weapon.h"
#include "tests/ai/behaviours/behavior_game.h"
#include "tests/ai/behaviours/hunt_game.h"

// The hunter stands at the marker "place", which faces his enemy.
struct PostGame : HuntGame {
	CEntity& place = *Add(ET_CUSTOM, {0, 0, 0});

	PostGame() {
		Write(
			"models/captive.mif",
			"bounds -300 0 -300  300 1800 300\nanimation stay surrender fear fear_dck stay_war_free script_cover_by_hand1 loop frames 20\n");
		ResName name;
		name.Set("captive.mif");
		hunter.nModel = gm->pCM->RegisterModel(&name);
		hunter.m_pModel = gm->pWorld->GetModel(hunter.nModel);
		REQUIRE(hunter.HasAnimation("fear"));
		place.SetName("place", false);
		Place(hunter, place.origin);
		hunter.m_nEnemyUID = enemy.m_nUID;
		MoveEnemy({9000, 0, 0});
	}
	~PostGame() { hunter.m_pModel = nullptr; }

	void MoveEnemy(const QVec3& to) {
		enemy.origin = to;
		TellOfEnemy();
	}
	void Forget() { hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE; }
	bool Frame(f32 seconds = 0.05f) {
		g_nAIFrame++;
		g_fAITime += g_fAIFrameTime = seconds;
		return attack->Evaluate();
	}
	bool Shows(const char* animation) { return hunter.m_iForcedAnimIndexHi == hunter.m_pModel->FindAnimation(animation); }
	i32 GetSubType() { return attack->m_pSubBehavior ? attack->m_pSubBehavior->GetType() : -1; }
};

TEST_CASE_FIXTURE(PostGame, "A captive gives up as long as he isn't looked at, and works on when nobody has come for a while") {
	Forget();
	place.angles.heading = 90;
	hunter.m_dwActorControl |= AICS_FORWARD; // he was on his way
	CHECK(Run("mechanic place PLEN", 1) == 0);
	CHECK(!hunter.IsMoving());
	CHECK(Shows("stay"));
	CHECK(hunter.m_LegsYaw.target == 90);
	TellOfEnemy();
	enemy.angles.heading = 180; // at him
	Frame();
	Frame();
	CHECK(Shows("surrender"));
	Frame();
	CHECK(Shows("fear"));
	for (const auto& [cosine, pose] : {std::pair(0.85, "fear"), {0.8, "surrender"}, {0.85, "surrender"}}) {
		enemy.angles.heading = f32(180 + std::acos(cosine) * DEGREES_PER_RADIAN);
		Frame();
		Frame();
		CHECK(Shows(pose));
	}
	Forget();
	Frame(9.9f);
	CHECK(!Shows("stay"));
	Frame(0.2f);
	CHECK(Shows("stay"));
	CHECK((hunter.m_pAttackBrain->m_dwFlags & ABF_HOLD_FIRE) != 0);
}

TEST_CASE_FIXTURE(PostGame, "A mechanic first shoots back at an enemy who looks away, and from then on at every enemy") {
	enemy.angles.heading = 0;
	CHECK(Run("mechanic place noplen shotback", 0) == 0);
	Frame();
	Frame();
	Frame();
	CHECK(GetSubType() == behavior_simpleattack);
	CHECK(!(hunter.m_pAttackBrain->m_dwFlags & ABF_HOLD_FIRE));
}

TEST_CASE_FIXTURE(PostGame, "From behind his cover he shoots and ducks in turn") {
	CHECK(Run("shotingfromcover place standed", 0) == 0);
	CHECK(Frame());
	CHECK(GetSubType() == behavior_simpleattack);
	Frame(6.9f);
	CHECK(!Shows("script_cover_by_hand1"));
	Frame(0.1f);
	CHECK(Shows("script_cover_by_hand1"));
	CHECK(GetSubType() == -1);
	Frame(3.9f);
	CHECK(Shows("script_cover_by_hand1"));
	Frame(0.2f);
	CHECK(!Shows("script_cover_by_hand1"));
	CHECK(GetSubType() == behavior_simpleattack);
}

TEST_CASE_FIXTURE(PostGame, "He stays in cover against an enemy in front of it, unless that enemy is near") {
	place.angles.heading = 10;
	const auto isCovered = [&](f32 yaw, f32 distance) {
		MoveEnemy(AngleForward({0, yaw, 0}) * distance);
		CHECK(Run("shotingfromcover place standed", 0) == 0);
		Frame();
		const bool stays = GetSubType() == behavior_simpleattack;
		attack->StopChain();
		DeleteBehavior(std::exchange(attack, nullptr));
		return stays;
	};
	CHECK(isCovered(10, 3000));
	CHECK(!isCovered(10, 1400));
	CHECK(isCovered(350, 3000));
	CHECK(!isCovered(320, 3000));
	CHECK(isCovered(50, 3000));
	CHECK(!isCovered(60, 3000));
	CHECK(!isCovered(190, 3000));
}

TEST_CASE_FIXTURE(PostGame, "An entity that isn't a gun is refused") {
	CHECK(Run("stationaryweapon place stay sitting", 0) == ebrPathNotFound);
	CHECK(Printed("Cant find mark entity by name place"));
	CHECK(Printed("bad mode name sitting"));
}

TEST_CASE_FIXTURE(PostGame, "A crazy soldier idles until he can get at his enemy") {
	Forget();
	CHECK(Run("crazy", 1) == 0);
	CHECK(GetSubType() == behavior_idle);
	TellOfEnemy();
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_SEEN;
	Frame();
	CHECK(GetSubType() == behavior_contactmain);
	// Nobody can reach him up there, and trying again and again wouldn't help.
	MoveEnemy(enemy.origin + QVec3{0, 3000, 0});
	i32 tries = 0;
	for (i32 i = 0; i < 200; i++) {
		Frame();
		tries += GetSubType() == behavior_contactmain;
	}
	CHECK(tries < 3);
	CHECK(GetSubType() == behavior_idle);
}

TEST_CASE_FIXTURE(PostGame, "A sneaker hides on his way where he finds cover") {
	static constexpr i32 COVER = 3;
	TNavTactic tactic;
	tactic.dir = {1, 0, 0};
	tactic.flags = NTF_DUCK_SAFER | NTF_ANGLE_90;
	ground.nodes[COVER].tactics = &tactic;
	ground.nodes[COVER].tacticCount = 1;
	ground.nodes[COVER].flags |= NNF_COVER;
	Place(hunter, ground.nodes[0].pos);
	MoveEnemy(ground.nodes[7].pos);
	hunter.room = 0;
	hunter.m_dwActorSettings |= AIAP_ALLOWDUCK;
	squad.m_nSeniorFriend = hunter.m_nMasterSlot;
	CTAIEnemy& threat = squad.m_Enemies[hunter.m_nEnemyRecord];
	threat.m_Entity = Add(ET_ACTOR, enemy.origin)->GetRef();
	threat.m_nState = AES_TRUE;
	hunter.AIC_MoveType(EMT_MOVE_WALK); // with his gun down, as when he is idle
	CHECK(Run("skulk 3500", 0) == 0);
	f32 hidden = 0;
	const auto walk = [&] {
		hunter.m_dwFrameCache = 0;
		const bool runs = Frame();
		const bool moves = hunter.m_dwActorControl & (AICS_FORWARD | AICS_BACKWARD | AICS_LEFT | AICS_RIGHT);
		hidden += moves ? 0 : 0.05f;
		Place(hunter, hunter.origin + Normalized(static_cast<CTAIBaseBehavior*>(attack)->m_vResultForce) * (moves ? 250.0f : 0.0f));
		return runs;
	};
	i32 frames = 0;
	while (frames++ < 2000 && walk()) {
		if (hidden > 1 && hidden < 1.1f) {
			CHECK(Distance(hunter.origin, ground.nodes[COVER].pos) < STEP / 2);
			CHECK((hunter.m_dwActorControl & AICS_DUCK) != 0);
			static_cast<CTAIBaseBehavior*>(attack)->m_flNodeTime = g_fAITime; // he could long have been at the next node
		}
	}
	CHECK(attack->TakeResult() == ebrGoalReached);
	CHECK(hidden > 1.4f);
	CHECK(hunter.m_nWishedMoveType == EMT_MOVE_WARY);
	CHECK(!(ground.states[COVER + 1].flags & NSF_UNPASSABLE));
	ground.nodes[COVER].tacticCount = 0;
}

// --- Snipers

struct WindowGame : PostGame {
	WindowGame() { hunter.AddWeapon(EWI_K98); }
	// The places where developers see that sphere.
	std::vector<QVec3> Find(const char* radius) {
		recorder.drawn.clear();
		attack->DebugDraw(false);
		std::vector<QVec3> places;
		for (const DrawnShape& shape : recorder.drawn) {
			if (shape.kind == DrawnShape::Sphere && shape.text == radius) {
				places.push_back(shape.at);
			}
		}
		return places;
	}
};

TEST_CASE_FIXTURE(WindowGame, "A sniper measures his window") {
	static constexpr const char *SIDE = "radius=200", *FAR_POINT = "radius=130";
	CHECK(Run("windowsniper place place 500", 0) == 0);
	REQUIRE(Find(FAR_POINT).size() == 1);
	CHECK(Distance(Find(FAR_POINT)[0], {2700, 300, 0}) < 1);
	REQUIRE(Find(SIDE).size() == 2);
	CHECK(Find(SIDE)[0].z == doctest::Approx(500));
	CHECK(Find(SIDE)[1].z == doctest::Approx(-500));
}

TEST_CASE_FIXTURE(WindowGame, "A sniper goes back to his place without turning his back on his enemy") {
	Place(hunter, {2000, 0, 0});
	CHECK(Run("windowsniper place place 500", 1) == 0);
	CHECK((hunter.m_dwActorControl & AICS_BACKWARD) != 0);
}
