// Behaviours that go somewhere.
#include <cstring>

#include "engine/math/angles.h"
#include "game/physics/shadows/monster_shadow.h"
#include "tests/ai/behaviours/behavior_game.h"
#include "tests/ai/behaviours/hunt_game.h"

struct WalkGame : HuntGame {
	CEntity& flag = *Add(ET_CUSTOM, {BEGIN + 4 * STEP + 700, 0, 500});

	explicit WalkGame(const char* solids = "") : HuntGame(std::string("box -30000 -500 -30000  30000 0 30000\n") + solids) {
		flag.SetName("flag", false);
		hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	}
};

TEST_CASE_FIXTURE(WalkGame, "He goes to the node at an entity, as long as that exists") {
	CHECK(Run("movetopoint walk move movetomarker flag", 15) == ebrGoalReached);
	CHECK(Distance(hunter.origin, flag.origin) < STEP);
	attack->Stop();
	DeleteBehavior(attack);
	Place(hunter, {BEGIN, 0, 0});
	g_nAIFrame++; // he remembers his node for a frame
	CHECK(Run("movetopoint walk move movetomarker flag", 1) == 0);
	flag.m_nUID = EntityUid(int(flag.m_nUID) + 1000); // somebody else has its place now
	CHECK(!attack->Evaluate());
	CHECK(attack->TakeResult() == ebrResultError);
}

TEST_CASE_FIXTURE(WalkGame, "A new plan for the last link doesn't end the walk") {
	flag.origin = {BEGIN + STEP, 0, 0};
	Place(hunter, hunter.origin); // he stands
	CHECK(Run("movetopoint walk move movetomarker flag", 0) == 0);
	attack->SignalEnemyChanged(); // makes him plan again
	g_nAIFrame++;
	CHECK(attack->Evaluate());
	Place(hunter, flag.origin + QVec3{0, 0, 900}); // he has made room for somebody, and lost his way
	auto& walk = static_cast<CTAIBaseBehavior&>(*attack);
	walk.ReleasePath();
	walk.m_pCurrent = nullptr;
	g_nAIFrame++;
	CHECK(!attack->Evaluate());
	CHECK(attack->TakeResult() == ebrGoalReached);
}

TEST_CASE_FIXTURE(WalkGame, "He stops beside somebody who stands at his goal") {
	for (const bool isTaken : {false, true}) {
		TNavNode& goal = ground.nodes[1];
		goal.pos.x = BEGIN + 1400;
		ground.IndexNodes(false);
		flag.origin = goal.pos;
		Place(hunter, hunter.origin);
		g_nAIFrame++;
		ground.states[goal.id] = {};
		ground.states[goal.id].SetOccupant(isTaken ? flag.dwNumber : hunter.dwNumber, 100);
		CHECK(Run("movetopoint walk move movetomarker flag", 0) == 0);
		const bool goesOn = attack->Evaluate() && attack->Evaluate();
		CHECK(goesOn != isTaken);
		DeleteBehavior(attack);
		attack = nullptr;
	}
}

struct TableGame : WalkGame {
	TableGame() : WalkGame("box 7000 0 -1000  11000 800 1000\n") {}
};

TEST_CASE_FIXTURE(TableGame, "Who is sent onto a table whose nodes lead nowhere, or to a seat beside it, goes to its foot") {
	ground.nodes[5].pos.x = 6000;
	ground.nodes[5].linkCount = 1; // back
	for (const i32 top : {6, 7}) {
		ground.nodes[top].pos.y = 800;
		ground.nodes[top].linkCount = 0;
	}
	SUBCASE("onto it") {
		flag.origin = {8000, 820, 0};
	}
	SUBCASE("onto it, from a marker on the floor inside it") {
		flag.origin = {8000, 0, 0};
	}
	SUBCASE("beside it") {
		flag.origin = {7300, 20, 1500};
	}
	SUBCASE("beside it, where a node is too close to it for any link") {
		flag.origin = {7300, 20, 1500};
		ground.nodes[6].pos = {7300, 300, 1300};
	}
	ground.NumberParts();
	ground.IndexNodes(false);
	REQUIRE(ground.FindNode(flag.origin)->id == 6);
	CHECK(Run("movetopoint walk move movetomarker flag", 30) == ebrGoalReached);
	CHECK(ground.FindNode(hunter.origin)->id >= 4);
}

TEST_CASE("Who is sent across a trench over which no way leads stays on his side") {
	HuntGame game("box -30000 -3000 -30000  6300 0 30000\nbox 7600 -3000 -30000  30000 0 30000\nbox 6300 -3000 -30000  7600 -2500 30000\n");
	TNavNode& last = game.ground.nodes[5];
	TNavNode& beyond = game.ground.nodes[6];
	last.pos.x = 6000;
	last.linkCount = 1; // back
	beyond.pos.x = 7900;
	beyond.linkCount = game.ground.nodes[7].linkCount = 0;
	game.ground.NumberParts();
	game.ground.IndexNodes(false);
	game.Add(ET_CUSTOM, {8000, 0, 0})->SetName("flag", false);
	game.hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	CHECK(game.Run("movetopoint walk move movetomarker flag", 30) == ebrPathNotFound);
}

TEST_CASE_FIXTURE(WalkGame, "Without a target he stays") {
	for (const char* line : {"movetopoint walk", "movetopoint walk move movetoflagcarrier", "movetopoint walk move movetoparentgoal",
	                         "movetopoint walk move movetomarker nobody", "movetopointexact walk forward walk"}) {
		CHECK(Run(line, 1) == ebrResultError);
		DeleteBehavior(attack);
		attack = nullptr;
	}
}

TEST_CASE_FIXTURE(WalkGame, "Held up on his way he rests now and then, and on his last steps he gives up") {
	i32 frames = 0, rests = 0;
	const auto walk = [&](const char* line) {
		Place(hunter, {}); // also here, at the level's origin
		REQUIRE(Run(line, 0) == 0);
		frames = rests = 0;
		do {
			g_nAIFrame++;
			g_fAITime += g_fAIFrameTime = 0.05f;
			for (i32 i = 0; i < ground.nodeCount; i++) {
				ground.states[i] = {}; // as if there were more nodes to try
			}
			rests += !(hunter.m_dwActorControl & AICS_MOVE);
		} while (attack->Evaluate() && ++frames < 500);
		const u32 result = attack->TakeResult();
		DeleteBehavior(attack);
		attack = nullptr;
		return result;
	};
	CHECK(walk("movetopointexact walk forward walk (1000 0 0) 1") == ebrResultError);
	CHECK(frames == doctest::Approx(100).epsilon(0.05)); // with a look for a way round
	CHECK(walk("movetopoint walk move movetomarker flag") == 0);
	CHECK(rests == doctest::Approx(240).epsilon(0.1)); // three of five seconds, after the first five
}

TEST_CASE_FIXTURE(WalkGame, "An exact walker ends at the place itself") {
	CHECK(Run("movetopointexact walk forward walk (1500 0 400) 1", 15) == 0);
	CHECK(std::abs(hunter.m_BodyYaw.target - hunter.m_LegsYaw.target) < 1);
	Place(hunter, {1500, 0, 395});
	CHECK(!attack->Evaluate());
	CHECK(attack->TakeResult() == ebrGoalReached);
	attack->Stop();
	DeleteBehavior(attack);

	// Sideways his body is turned as the marker is.
	flag.angles.heading = 90;
	Place(hunter, {BEGIN + 4 * STEP, 0, 0});
	CHECK(Run("movetopointexact walk strafe walk flag", 1) == 0);
	CHECK(hunter.m_BodyYaw.target == 90);
}

TEST_CASE_FIXTURE(BehaviorGame, "A sleeper never turns") {
	actor.m_LegsYaw.current = actor.m_LegsYaw.target = 0;
	Start("sleep");
	CHECK(Play(200) == 200);
	CHECK(actor.m_LegsYaw.target == 0);
}

TEST_CASE_FIXTURE(WalkGame, "A wanderer turns from time to time") {
	CHECK(Run("simplemove", 1) == 0);
	CHECK(hunter.m_LegsYaw.target == 0);
	g_fAITime += 10;
	CHECK(GoOn(1) == 0);
	const f32 turn = hunter.m_LegsYaw.target;
	CHECK(std::min(turn, 360 - turn) >= 45);
	CHECK(std::min(turn, 360 - turn) <= 90);
}

TEST_CASE_FIXTURE(BehaviorGame, "He looks at the entity that his line names") {
	Start("looktomark nobody");
	CHECK(!isRunning);
	CEntity* flag = g_pEM->Create(ET_CUSTOM);
	flag->SetName("flag", false);
	flag->origin = {0, 0, -8000};
	Start("looktomark flag DUCKED");
	CHECK(Play(3) == 3);
	CHECK(actor.m_BodyYaw.target == doctest::Approx(VectorYaw(flag->origin - actor.origin)));
	CHECK((actor.m_pAttackBrain->m_dwFlags & ABF_IGNORE_ENEMY) == 0);
}

TEST_CASE_FIXTURE(WalkGame, "A follower stops behind his leader and faces him") {
	flag.angles.heading = 180; // he comes from behind
	CHECK(Run("follow followbehind run flag 1000", 30) == 0);
	const QVec3 spot = flag.origin + QVec3{1000, 0, 0};
	CHECK(Distance(hunter.origin, spot) < 300); // he steps 250 a frame here
	Place(hunter, spot + QVec3{0, 0, 20});
	CHECK(attack->Evaluate());
	CHECK(hunter.m_BodyYaw.target == doctest::Approx(WrapDegrees(VectorYaw(flag.origin - hunter.origin))));
	CHECK((hunter.m_dwActorSettings & AIAP_NOESCAPEPRJ) == 0); // only on his last steps he doesn't flee from grenades
	enemy.origin = hunter.origin + QVec3{0, 0, 9000};
	for (const bool isGunUp : {false, true}) {
		attack->Stop();
		DeleteBehavior(attack);
		TellOfEnemy();
		CHECK(Run(isGunUp ? "follow followbehind rerun flag 1000" : "follow followbehind run flag 1000", 0) == 0);
		CHECK(attack->Evaluate());
		CHECK(hunter.m_BodyYaw.target == doctest::Approx(WrapDegrees(VectorYaw((isGunUp ? enemy : flag).origin - hunter.origin))));
	}
	enemy.origin = flag.origin - QVec3{9000, 0, 0}; // beyond his leader, past whom he wants to shoot
	attack->Stop();
	DeleteBehavior(attack);
	TellOfEnemy();
	CHECK(Run("follow followbehind rerun flag 1000", 30) == 0);
	CHECK(PointLineDistance(flag.origin, hunter.origin, enemy.origin) > 400);
	flag.m_nUID = EntityUid(int(flag.m_nUID) + 1000);
	CHECK(!attack->Evaluate());
	CHECK(attack->TakeResult() == ebrResultError);
	attack->Stop();
	DeleteBehavior(attack);
	hunter.SetName("hunter", false);
	CHECK(Run("follow followbehind run hunter", 1) == ebrResultError); // he would run ahead of himself for ever
}

TEST_CASE_FIXTURE(WalkGame, "A follower turns back with his leader") {
	CHECK(Run("follow followbehind run flag 1000", 1) == 0);
	const f32 before = Walked();
	CHECK(before > STEP);
	flag.origin = {BEGIN, 0, 500};
	CHECK(GoOn(1) == 0);
	CHECK(Walked() < before);
}

TEST_CASE_FIXTURE(WalkGame, "A follower moves even when his leader's node is his own") {
	Place(hunter, {BEGIN - 1400, 0, 0});
	flag.origin = {BEGIN + 1300, 0, 0};
	CHECK(Run("follow followbehind run flag 0", 0) == 0);
	g_nAIFrame++;
	CHECK(attack->Evaluate());
	CHECK((hunter.m_dwActorControl & (AICS_FORWARD | AICS_BACKWARD | AICS_LEFT | AICS_RIGHT)) != 0);
	CHECK(static_cast<CTAIBaseBehavior*>(attack)->m_flNodeTime > g_fAITime); // or he would close it to everybody
}

TEST_CASE_FIXTURE(WalkGame,
                  "A follower goes to a node beside the train on which his leader stands, not to the rails below it or to a hill") {
	auto& leader = static_cast<CActor&>(*Add(ET_ACTOR, ground.nodes[4].pos));
	leader.SetName("leader", false);
	if (!leader.m_pShadow) {
		leader.m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
	}
	leader.m_pShadow->m_nGroundEntity = TEntityRef(&flag);
	struct Case {
		f32 height, speed, away; // above the nodes on the rails; of the train; how much farther the node on its height is
	};
	const QVec3 next = ground.nodes[5].pos;
	for (const auto& [height, speed, away] : {Case{0, 0, 0}, {400, 0, 0}, {800, 0, 0}, {6000, 0, 0}, {800, 3000, 0}, {800, 0, 20000}}) {
		const bool isOnTrain = height > 0, waits = isOnTrain && speed == 0 && away == 0; // nobody gets on while it drives
		ground.nodes[5].pos = next + QVec3{away, height + 300 - next.y, 0};
		Place(leader, ground.nodes[4].pos + QVec3{0, height, 0});
		leader.m_pShadow->m_dwContacts = isOnTrain ? u32(SHC_ON_LIFT) : 0u;
		leader.m_pShadow->m_vLiftSpeed = {speed, 0, 0};
		if (height > 2000) { // a ship: he is called from beside it
			Place(hunter, ground.nodes[4].pos + QVec3{1500, 0, 0});
		}
		CHECK(Run("follow followbehind run leader", 1) == 0);
		CHECK(static_cast<CTAIBaseBehavior*>(attack)->m_pMoveGoal == &ground.nodes[waits ? 5 : 4]);
		attack->Stop();
		DeleteBehavior(attack);
		attack = nullptr;
		Place(hunter, {BEGIN, 0, 0});
		g_nAIFrame++;
	}
}

TEST_CASE_FIXTURE(WalkGame, "A follower whose place is beyond the edge of their boat takes no way that leads off it") {
	static constexpr f32 DECK = 1500;
	CEntity& boat = *em.Create(ET_CUSTOM);
	boat.m_dwState |= ESB_WORLD_BOX_VALID;
	boat.room = 0;
	boat.m_WorldBox = {{BEGIN - 1000, 0, -2000}, {BEGIN + 7000, DECK, 2000}};
	em.LinkToRooms(&boat);
	auto& leader = static_cast<CActor&>(*Add(ET_ACTOR));
	leader.SetName("leader", false);
	for (CActor* who : {&leader, static_cast<CActor*>(&hunter)}) {
		if (!who->m_pShadow) {
			who->m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
		}
		who->m_pShadow->m_nGroundEntity = TEntityRef(&boat);
		who->m_pShadow->m_dwContacts = SHC_ON_LIFT;
		who->m_pShadow->m_vLiftSpeed = {1000, 0, 0};
	}
	leader.m_pShadow->m_fMoveSpeed = 3000;
	hunter.enemy = nullptr;
	Place(leader, {BEGIN, DECK, 0});
	Place(hunter, {BEGIN + 3000, DECK, 0});
	CHECK(Run("follow followbehind run leader 1500", 0) == 0);
	g_nAIFrame++;
	CHECK(attack->Evaluate());
	CHECK(static_cast<CTAIBaseBehavior*>(attack)->m_pMoveGoal == nullptr);
}

TEST_CASE_FIXTURE(WalkGame, "A follower looks for a way round the door behind which his leader stands, instead of running against it") {
	auto& leader = static_cast<CActor&>(*Add(ET_ACTOR));
	leader.SetName("leader", false);
	Place(leader, {BEGIN + 3000, 0, 0});
	hunter.enemy = nullptr;
	hunter.localBox = {{-300, 0, -300}, {300, 1800, 300}};
	for (const bool hasDoor : {false, true}) {
		if (hasDoor) {
			CEntity& door = *em.Create(ET_DOOREX);
			door.m_dwState |= ESB_WORLD_BOX_VALID;
			door.room = 0;
			door.m_WorldBox = {{BEGIN + 900, 0, -2000}, {BEGIN + 1000, 1100, 2000}};
			em.LinkToRooms(&door);
		}
		Place(hunter, {BEGIN, 0, 0});
		CHECK(Run("follow followbehind run leader 1000", 0) == 0);
		g_nAIFrame++;
		CHECK(attack->Evaluate());
		CHECK((static_cast<CTAIBaseBehavior*>(attack)->m_pMoveGoal != nullptr) == hasDoor);
		attack->Stop();
		DeleteBehavior(attack);
		attack = nullptr;
	}
}

struct JettyGame : WalkGame {
	JettyGame() : WalkGame("box -30000 0 1500  30000 900 3500\n") {}
};

TEST_CASE_FIXTURE(JettyGame, "A follower takes the way onto a high jetty on which his leader walks, instead of running along below it") {
	auto& leader = static_cast<CActor&>(*Add(ET_ACTOR));
	leader.SetName("leader", false);
	leader.m_vVelocity = {3000, 0, 0};
	Place(leader, {BEGIN + 3000, 900, 2000});
	hunter.enemy = nullptr;
	Place(hunter, {BEGIN + 1000, 0, 1000});
	CHECK(Run("follow followbehind run leader 1500", 0) == 0);
	g_nAIFrame++;
	CHECK(attack->Evaluate());
	CHECK(static_cast<CTAIBaseBehavior*>(attack)->m_pMoveGoal != nullptr);
}

struct BridgeGame : WalkGame {
	BridgeGame() : WalkGame("box -30000 0 800  0 1000 900\nbox -30000 0 -900  0 1000 -800\n") {} // its rails
};

TEST_CASE_FIXTURE(BridgeGame, "A follower whose leader fills the end of a bridge waits, instead of trying one side after the other") {
	auto& leader = static_cast<CActor&>(*Add(ET_ACTOR));
	leader.SetName("leader", false);
	Place(leader, {839, 0, 0});
	hunter.enemy = nullptr;
	CHECK(Run("follow followbehind rerun leader 1500", 0) == 0);
	for (const f32 side : {60.0f, 180.0f}) {
		Place(hunter, {-30, 0, side});
		hunter.m_dwActorControl = 0;
		g_nAIFrame++;
		CHECK(attack->Evaluate());
	}
	CHECK((hunter.m_dwActorControl & AICS_MOVE) == 0);
}

struct KerbGame : WalkGame {
	KerbGame() : WalkGame("box -30000 0 1000  30000 300 1100\n") {} // no straight way for who counts steps as walls
};

TEST_CASE_FIXTURE(
	KerbGame, "A follower whose place is far from the end of his way goes on to it, instead of turning back to the last node for ever") {
	hunter.localBox = {{-300, 0, -300}, {300, 1800, 300}};
	flag.origin = {BEGIN + 2 * STEP, 0, 0};
	flag.angles.heading = 90;
	CHECK(Run("follow followbehind run flag 3000", 20) == 0);
	CHECK(Distance(hunter.origin, flag.origin + QVec3{0, 0, 3000}) < 500);
}

TEST_CASE_FIXTURE(WalkGame, "A follower who can't get to his leader stands, instead of running on the spot") {
	flag.origin = {0, 0, 9000}; // no way leads there
	CHECK(Run("follow followbehind run flag 0", 1) == 0);
	CHECK((hunter.m_dwActorControl & AICS_MOVE) == 0);
}

TEST_CASE_FIXTURE(WalkGame, "The search for an enemy ends when its time is over, or when he is seen") {
	CHECK(Run("findenemy 0.5", 2) == ebrTimeLeave);
	CHECK(Walked() > 0);
	attack->Stop();
	DeleteBehavior(attack);
	Place(hunter, {BEGIN, 0, 0});
	g_nAIFrame++;
	CHECK(Run("findenemy", 1) == 0);
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_SEEN;
	hunter.m_nEnemyUID = enemy.m_nUID;
	CHECK(!attack->Evaluate());
	CHECK(attack->TakeResult() == ebrEnemyDetected);
}

TEST_CASE_FIXTURE(WalkGame, "He looks for somebody where that one went, although he hears nothing") {
	hunter.m_nEnemyUID = enemy.m_nUID;
	for (const f32 side : {-1.0f, 1.0f}) {
		Place(hunter, {BEGIN + 3 * STEP, 0, 0});
		hunter.m_EnemyMemory.pNode = ground.FindNode(hunter.origin + QVec3{side * STEP, 0, 0});
		hunter.m_EnemyMemory.vVelocity = {side * 3000, 0, 0};
		hunter.m_EnemyMemory.fSpeed = 3000;
		hunter.m_EnemyMemory.fTimeSeen = g_fAITime - 1;
		g_nAIFrame++;
		CHECK(Run("findenemy", 1) == 0);
		CHECK((Walked() - 3 * STEP) * side > 2000);
		attack->Stop();
		DeleteBehavior(attack);
		attack = nullptr;
	}
}

TEST_CASE_FIXTURE(WalkGame, "A sentry looks for a hidden enemy where that one stood when he was seen last") {
	for (const f32 side : {-1.0f, 1.0f}) {
		Place(hunter, {BEGIN + 3 * STEP, 0, 0});
		g_nAIFrame++;
		enemy.origin = flag.origin = hunter.origin;
		enemy.origin.x += side * 2 * STEP;
		hunter.m_nEnemyUID = enemy.m_nUID;
		CHECK(Run("waitonposition standed flag findenemy", 1) == 0);
		TellOfEnemy();
		CHECK(attack->Evaluate());
		hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_LOST;
		hunter.m_EnemyMemory.fTimeSeen = g_fAITime - 10;
		CHECK(attack->Evaluate());
		REQUIRE(attack->m_pSubBehavior);
		CHECK(attack->m_pSubBehavior->GetType() == behavior_findenemy);
		CHECK(static_cast<CTAIBaseBehavior*>(attack->m_pSubBehavior)->m_pMoveGoal == ground.FindNode(enemy.origin));
		DeleteBehavior(attack);
		attack = nullptr;
	}
}

TEST_CASE_FIXTURE(HuntGame, "He goes back from the enemy until both ways are long enough") {
	enemy.origin = {BEGIN - 3000, 0, 0};
	TellOfEnemy();
	CHECK(Run("backmove 8000 5000", 1) == 0);
	CHECK(hunter.m_nWishedMoveType == EMT_MOVE_WARY);
	DeleteBehavior(attack);
	Place(hunter, {BEGIN, 0, 0});
	g_nAIFrame++;
	CHECK(Run("backmove 8000 5000", 20) == ebrGoalReached);
	CHECK(Walked() > 5000);
	CHECK(Walked() < 6000);
	DeleteBehavior(attack);
	CHECK(Run("fallback 100000", 1) == ebrPathNotFound);
	DeleteBehavior(attack);
	Place(hunter, {BEGIN, 0, 0});
	g_nAIFrame++;
	CHECK(Run("fallback 6000 4000", 20) == ebrGoalReached);
	CHECK(Walked() > 4000);

	// Also from who stands on a bench, to whose top no way leads.
	DeleteBehavior(attack);
	enemy.origin = ground.nodes[8].pos;
	TellOfEnemy();
	Place(hunter, {BEGIN, 0, 0});
	g_nAIFrame++;
	CHECK(Run("fallback 11000 4000", 20) == ebrGoalReached);
}

// From the first node that he finds, the nearest safe place is where he stands.
TEST_CASE_FIXTURE(HuntGame, "He runs from a danger at a yard's side to its far corner, instead of staying where he is") {
	static constexpr i32 WIDTH = 4, DEPTH = 3;
	std::vector<QVec3> places;
	std::vector<Link> links;
	for (i32 i = 0; i < WIDTH * DEPTH; i++) {
		places.push_back({BEGIN + f32(i % WIDTH) * STEP, 0, f32(i / WIDTH) * STEP});
		for (i32 next : {i - WIDTH, i % WIDTH > 0 ? i - 1 : -1, i % WIDTH < WIDTH - 1 ? i + 1 : -1, i + WIDTH}) {
			if (next >= 0 && next < WIDTH * DEPTH) {
				links.push_back({i, next});
			}
		}
	}
	Draw(places, links);
	MakeRoom();
	ground.IndexNodes(false);
	enemy.origin = {BEGIN + 2.5f * STEP, 0, -1.5f * STEP};
	TellOfEnemy();
	CHECK(Run("fallback 6000 8400", 20) == ebrGoalReached);
	CHECK(hunter.origin.z > 1.5f * STEP);
}

TEST_CASE_FIXTURE(WalkGame, "A sentry faces as his marker does, fights the enemies that he sees, and comes back afterwards") {
	flag.origin = hunter.origin;
	flag.angles.heading = 90;
	const auto isIn = [&](const char* state) { return std::strstr(attack->GetDebugInfo().text, state) != nullptr; };
	CHECK(Run("waitonposition standed flag nofindenemy 2", 1) == 0);
	CHECK(isIn("ewsOnPosition"));
	CHECK(hunter.m_BodyYaw.target == 90);
	TellOfEnemy();
	CHECK(attack->Evaluate());
	CHECK(isIn("ewsHoldPosition"));
	REQUIRE(attack->m_pSubBehavior);
	CHECK(attack->m_pSubBehavior->GetType() == behavior_holdposition);
	hunter.m_EnemyMemory.m_nEnemyMemoryState = EMS_NONE;
	Place(hunter, {BEGIN + STEP, 0, 0}); // the fight has led him away
	g_fAITime += 3;
	CHECK(attack->Evaluate());
	CHECK(isIn("ewsBackToPosition"));
	REQUIRE(attack->m_pSubBehavior);
	CHECK(attack->m_pSubBehavior->GetType() == behavior_attacktoposition);
}
