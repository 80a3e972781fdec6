#include "game/ai/behaviours/tactical_behavior.h"

#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/core/ai_timer.h"
#include "game/core/tagged_memory.h"
#include "game/core/text/text_tools.h"
#include "game/objects/doors/door_ex.h"
#include "game/physics/shadows/monster_shadow.h"
#include "tests/ai/navigation/path_game.h"

// An actor moved by the test, with the movement engine of a behaviour that does nothing itself.
struct MovementGame : PathGame {
	CActor& actor = static_cast<CActor&>(*Add(ET_ACTOR));
	CTAIBaseBehavior* walker = nullptr;

	explicit MovementGame(const std::string& solids = "") : PathGame(solids) {
		if (!actor.m_pAttackBrain) {
			actor.m_pAttackBrain = MakeObject<CAttackBrain>(TAG_LEVEL, &actor);
		}
		InitBehaviorPools();
		walker = static_cast<CTAIBaseBehavior*>(CreateBehavior(behavior_checkalarm, &actor));
		actor.m_LegsYaw.speed = 360;
		actor.dwFlags &= ~EF_HIDDEN;
		g_fAITime = 10;
	}
	~MovementGame() {
		DeleteBehavior(walker);
		ReleaseBehaviorPools();
		DeleteObject(actor.m_pAttackBrain);
	}

	void DrawLine() {
		Draw({{0, 0, 0}, {3000, 0, 0}, {6000, 0, 0}, {9000, 0, 0}}, {{0, 1}, {1, 0}, {1, 2}, {2, 1}, {2, 3}, {3, 2}});
		MakeRoom();
		for (i32 i = 0; i < ground.nodeCount; i++) {
			ground.nodes[i].radius = 450;
		}
		ground.IndexNodes(false);
	}
	void StartPath(i32 goal, i32 start = 0) {
		TNodeSearch<TNodeMovement> search;
		search.m_pStartNode = &ground.nodes[start];
		search.m_pGoalNode = &ground.nodes[goal];
		walker->m_pPath = search.Search(nullptr);
		REQUIRE(walker->m_pPath);
		walker->InitializePath(true, ground.nodes[goal].pos);
	}
	void MoveTo(const QVec3& place) {
		g_nAIFrame++;
		g_fAITime += g_fAIFrameTime = 0.05f;
		actor.m_vFrameStartOrigin = actor.origin;
		Place(actor, place, 0);
	}
};

TEST_CASE_FIXTURE(MovementGame, "An actor goes from node to node, straight on where he can") {
	DrawLine();
	StartPath(3);
	Ids passed;
	for (i32 frame = 0; frame < 400 && walker->m_pCurrent; frame++) {
		const i32 heading = walker->m_pCurrent->id;
		walker->InvalidateNodeDistance();
		if (walker->IsNodeReached(*walker->m_pCurrent)) {
			passed.push_back(heading);
			walker->ApplyPathStep();
			continue;
		}
		CHECK(!walker->PathNotActual(ground.nodes[3].pos));
		CHECK(walker->SteerToNode(*walker->m_pCurrent));
		MoveTo(actor.origin + Normalized(walker->m_vResultForce) * 50);
	}
	CHECK(passed == Ids{1, 2, 3});
	CHECK(walker->PathFinished());
	CHECK(actor.GetFrameNode() == &ground.nodes[3]);
}

TEST_CASE_FIXTURE(
	MovementGame,
	"A node that isn't reached in time is closed for everybody until somebody gets there, but among others he has more time") {
	DrawLine();
	StartPath(3);
	const i32 node = walker->m_pCurrent->id;
	CHECK(!walker->PathNotActual({}));
	walker->m_dwState &= ~AIBS_CHECKTARGETMOVE;
	actor.m_dwActorControl |= AICS_MOVE;
	actor.m_flVelocity = 100000;
	walker->UpdateNodeTime();
	CHECK(walker->m_flNodeTime > g_fAITime + 1.4f); // a runner stands for so long before a sharp bend
	const i32 usual = std::exchange(actor.m_nWishedMoveType, EMT_MOVE_WALK);
	MoveTo(ground.nodes[node].pos + QVec3{-3000, 0, 0});
	walker->UpdateNodeTime();
	CHECK(walker->m_flNodeTime > g_fAITime + 4); // who has just been told to walk still runs
	actor.m_nWishedMoveType = usual;
	CEntity& other = *Add(ET_ACTOR);
	other.dwFlags &= ~EF_HIDDEN;
	g_fAIFrameTime = 1;
	for (const f32 distance : {500.0f, 5000.0f}) {
		CAPTURE(distance);
		Place(other, {0, 0, distance}, 0);
		g_fAITime = walker->m_flNodeTime + 0.1f;
		CHECK(walker->PathNotActual({}) == (distance == 5000));
	}
	CHECK((ground.states[node].flags & NSF_UNPASSABLE));
	CHECK(ground.states[node].until == doctest::Approx(g_fAITime + 10));
	MoveTo(ground.nodes[node].pos);
	REQUIRE(walker->PassNode());
	CHECK(!(ground.states[node].flags & NSF_UNPASSABLE)); // whoever gets there opens it again
}

TEST_CASE_FIXTURE(MovementGame, "Who has fallen off a wide bridge, or is on the floor above his way, looks for another one") {
	DrawLine();
	ground.nodes[0].FindLink(1)->passableWidth = 2400;
	StartPath(3);
	REQUIRE(walker->m_pCurrent == &ground.nodes[1]);
	walker->m_dwState &= ~AIBS_CHECKTARGETMOVE;
	g_fAITime += 0.5f;
	MoveTo({1500, 0, 0});
	CHECK(!walker->PathNotActual({}));
	for (const f32 height : {-2500.0f, 2500.0f}) {
		MoveTo({1500, height, 0});
		walker->m_pPrevious = &ground.nodes[0];
		CHECK(walker->PathNotActual({}));
	}
}

TEST_CASE("Who is sent onto a roof without nodes goes to its house, not onto a hill that is in sight from there") {
	MovementGame game("box -9000 -500 -9000  40000 0 9000\nbox 0 0 0  3000 2600 3000\nbox 20000 0 0  30000 2600 3000\n");
	game.Draw({{-1000, 300, 1500}, {21000, 2900, 1500}}, {{0, 1}, {1, 0}});
	game.MakeRoom();
	game.ground.IndexNodes(false);
	CHECK(game.walker->FindNodeAt({1500, 2620, 1500}, nullptr)->id == 0);
}

TEST_CASE("Who is sent to a place near the edge of a platform goes to a node on it, also when one below is nearer") {
	for (const bool isTable : {false, true}) { // from there he couldn't get to the place
		MovementGame game("box -9000 -500 -9000  9000 0 9000\nbox -9000 0 -9000  9000 600 " + std::string(isTable ? "-1500" : "-500") +
		                  "\nbox -9000 0 -600  9000 600 0\n");
		game.Draw({{0, 300, 700}, {0, 900, -2000}, {3000, 900, -2000}}, {{0, 1}, {1, 0}, {1, 2}, {2, 1}});
		game.MakeRoom();
		game.ground.IndexNodes(false);
		CHECK(game.walker->FindNodeAt({0, 620, -200}, nullptr)->id == (isTable ? 0 : 1));
	}
}

TEST_CASE("Who has been pushed aside before a bridge goes back to its middle first, instead of into the ditch") {
	MovementGame game("box -20000 -500 -20000  1500 0 20000\nbox 1500 -500 -500  20000 0 500\n");
	game.DrawLine();
	game.StartPath(3);
	TNavNode& node = game.ground.nodes[1];
	REQUIRE(game.walker->m_pCurrent == &node);
	game.MoveTo({1300, 0, 2000});
	for (const f32 height : {0.0f, -2000.0f}) { // also above stairs, at whose side he stands on the floor
		node.pos.y = height;
		for (i32 frame = 0; frame < 2; frame++) {
			CHECK(game.walker->SteerToNode(node));
		}
		const QVec3 way = Normalized(game.walker->m_vResultForce);
		CHECK(way.x == doctest::Approx(0));
		CHECK(way.z == doctest::Approx(-1));
	}

	// On the bridge he doesn't cut a corner over its edge, and forgets one that he wanted to cut.
	game.MoveTo({1800, 0, 0});
	game.walker->m_vTargetPoint = {1800, 0, 3000};
	CHECK(game.walker->SteerToNode(node));
	CHECK(Normalized(game.walker->m_vResultForce).x == doctest::Approx(1));

	// The same when it has led him against a wall for a moment.
	game.walker->m_vTargetPoint = {2000, 0, 400};
	game.walker->m_flBlockedSince = g_fAITime - 0.5f;
	CHECK(game.walker->SteerToNode(node));
	CHECK(game.walker->m_vTargetPoint == node.pos);
}

TEST_CASE("Who has been pushed aside on wide stairs goes on down them there, instead of back to their middle") {
	MovementGame game(
		"box -20000 -500 -20000  1500 0 20000\nbox 1500 -800 -20000  1800 -300 20000\nbox 1800 -1100 -20000  20000 -600 20000\n");
	game.DrawLine();
	game.StartPath(3);
	game.actor.m_vGroundNormal = {0, 1, 0};
	game.MoveTo({1300, 0, 2000});
	for (i32 frame = 0; frame < 2; frame++) {
		CHECK(game.walker->SteerToNode(*game.walker->m_pCurrent));
	}
	CHECK(Normalized(game.walker->m_vResultForce).x > 0.2f);
}

TEST_CASE("Who has been led past the steps or the ramp of a platform goes back to their foot, instead of against its side") {
	for (const u16 uneven : {u16(NLF_DIFF), u16(0)}) {
		CAPTURE(uneven);
		MovementGame game("box -9000 -500 -9000  9000 0 9000\nbox 1500 0 -500  2000 300 500\nbox 2000 0 -4000  6000 600 4000\n");
		game.DrawLine();
		TNavNode& node = game.ground.nodes[1];
		node.pos.y = 900;
		game.ground.nodes[0].FindLink(1)->flags |= uneven;
		game.StartPath(3);
		REQUIRE(game.walker->m_pCurrent == &node);
		game.MoveTo({1300, 0, 2000});
		for (i32 frame = 0; frame < 2; frame++) {
			CHECK(game.walker->SteerToNode(node));
		}
		const QVec3 way = Normalized(game.walker->m_vResultForce);
		CHECK(way.x == doctest::Approx(0).epsilon(0.2));
		CHECK(way.z == doctest::Approx(-1).epsilon(0.1));
	}
}

TEST_CASE("Who stands at the edge of a ramp, platform or terrace doesn't begin his way at a node below it") {
	for (const f32 height : {500.0f, 800.0f, 1000.0f}) {
		for (const f32 edge : {-100.0f, 50.0f, 700.0f}) { // also with his middle beyond it
			const bool isAbove = edge < 700;
			MovementGame game("box -9000 -500 -9000  9000 0 9000\nbox -9000 0 -9000  9000 " + std::to_string(height) + " 0\n");
			game.Draw({{0, 300, 700}, {0, height + 300, -2000}, {3000, height + 300, -2000}}, {{0, 1}, {1, 0}, {1, 2}, {2, 1}});
			game.MakeRoom();
			game.ground.IndexNodes(false);
			game.MoveTo({0, isAbove ? height : 0, edge});
			game.StartPath(2);
			CHECK(game.walker->PathNotActual({3000, height, -2000}) == isAbove);
			CHECK((game.walker->m_nWayOut == 1) == isAbove);
		}
	}
}

TEST_CASE("Who stands in the lane beside a ramp doesn't begin his way at the node above him") {
	MovementGame game("box -9000 -500 -9000  9000 0 9000\nbox -9000 0 -9000  9000 800 0\n");
	game.Draw({{0, 1100, -300}, {0, 300, 2500}, {3000, 300, 2500}}, {{0, 1}, {1, 0}, {1, 2}, {2, 1}});
	game.MakeRoom();
	game.ground.IndexNodes(false);
	game.MoveTo({0, 0, 400});
	game.StartPath(2);
	CHECK(game.walker->PathNotActual({3000, 0, 2500}));
	CHECK(game.walker->m_nWayOut == 1);
}

TEST_CASE("Who stands behind the side of a wagon or cable car goes round it, and begins his way aboard") {
	for (const bool isAboard : {false, true}) {
		MovementGame game("box -9000 -500 -9000  9000 0 9000\n");
		game.Draw({{1700, 300, 0}, {0, 300, -2000}, {3000, 300, -2000}}, {{0, 2}, {1, 2}, {2, 0}, {2, 1}});
		game.MakeRoom();
		game.ground.IndexNodes(false);
		const CEntity* side = game.Add(ET_CUSTOM, {1000, 600, 0});
		if (!game.actor.m_pShadow) {
			game.actor.m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
		}
		game.actor.m_pShadow->m_nGroundEntity = isAboard ? TEntityRef(side) : TEntityRef();
		game.MoveTo({0, 0, 0});
		CHECK(game.walker->CanLeavePath({1700, 0, 0}) != isAboard);
		game.StartPath(2);
		CHECK(game.walker->PathNotActual({3000, 0, -2000}) == isAboard);
		CHECK((game.walker->m_nWayOut == 1) == isAboard);
	}
}

TEST_CASE("Who is on the roof of a car steps down, instead of looking for a way from the tables in sight") {
	MovementGame game("box -9000 -500 -9000  9000 0 9000\nbox -1000 0 -1000  1000 1500 1000\nbox 4000 0 4000  8000 750 6000\n");
	game.Draw({{0, 300, 1500}, {3000, 300, 1500}, {5000, 1050, 5000}, {7000, 1050, 5000}}, {{0, 1}, {1, 0}, {2, 3}, {3, 2}});
	game.MakeRoom();
	game.ground.NumberParts();
	game.ground.IndexNodes(false);
	game.MoveTo({0, 1500, 700});
	game.StartPath(1);
	game.walker->m_pMoveGoal = &game.ground.nodes[1];
	CHECK(!game.walker->FindWayOut());
	game.walker->m_pMoveGoal = &game.ground.nodes[3];
	CHECK(game.walker->FindWayOut());
}

TEST_CASE("Who has been led behind the corner of a wall, and gets no farther there, goes round it") {
	MovementGame game("box -20000 -500 -20000  20000 0 20000\nbox 2000 0 500  2200 3000 3000\n");
	game.DrawLine();
	game.StartPath(3);
	CTAIBaseBehavior& walker = *game.walker;
	walker.m_dwState &= ~AIBS_CHECKTARGETMOVE;
	game.MoveTo({1500, 0, 0});
	CHECK(!walker.PathNotActual({}));
	for (const f32 aside : {0.0f, 1000.0f}) {
		CAPTURE(aside);
		game.MoveTo({1500, 0, aside});
		walker.m_flHeldUpFor = 2;
		CHECK(walker.PathNotActual({}) == (aside > 0));
	}
	CHECK(walker.m_nWayOut == 0);
}

TEST_CASE("Who is pushed far round a corner looks for his way again, instead of running along the wall") {
	for (const bool hasWall : {false, true}) {
		MovementGame game(std::string("box -20000 -500 -20000  20000 0 20000\n") + (hasWall ? "box 2000 0 500  2200 3000 3000\n" : ""));
		game.DrawLine();
		game.StartPath(3);
		game.walker->m_dwState &= ~AIBS_CHECKTARGETMOVE;
		game.MoveTo({1500, 0, 0});
		CHECK(!game.walker->PathNotActual({}));
		g_fAITime += 0.5f;
		game.MoveTo({1500, 0, 1000});
		CHECK(game.walker->PathNotActual({}) == hasWall);
	}
	// He goes round somebody who stands there by himself.
	MovementGame game("box -20000 -500 -20000  20000 0 20000\nbox 2000 0 500  2200 3000 3000\n");
	game.DrawLine();
	game.StartPath(3);
	game.walker->m_dwState &= ~AIBS_CHECKTARGETMOVE;
	game.MoveTo({1500, 0, 0});
	CHECK(!game.walker->PathNotActual({}));
	game.Add(ET_ACTOR, {1500, 0, 300})->dwFlags &= ~EF_HIDDEN;
	g_fAITime += 0.5f;
	game.MoveTo({1500, 0, 1000});
	CHECK(!game.walker->PathNotActual({}));
	game.walker->m_flHeldUpFor = 1; // that one has pushed him against the wall, where he gets no farther
	CHECK(game.walker->PathNotActual({}));
}

TEST_CASE("Who goes round somebody before a doorway goes on along the corridor, instead of into the room") {
	MovementGame game("box -20000 -500 -20000  20000 0 20000\nbox 1200 0 1000  9000 3000 1200\n");
	game.DrawLine();
	game.StartPath(3);
	const TNavNode& node = game.ground.nodes[1];
	game.MoveTo({0, 0, 600});
	CHECK(game.walker->SteerToNode(node));
	game.walker->m_vTargetPoint = {3000, 0, 2000};
	CHECK(game.walker->SteerToNode(node));
	CHECK(game.walker->m_vTargetPoint.z < 100);
}

TEST_CASE("Who has been pushed past a node on the other side of a wall looks for his way again") {
	for (const bool hasWall : {false, true}) {
		MovementGame game(std::string("box -20000 -500 -20000  20000 0 20000\n") + (hasWall ? "box 1000 0 500  9000 3000 700\n" : ""));
		game.DrawLine();
		game.StartPath(3);
		game.walker->m_dwState &= ~AIBS_CHECKTARGETMOVE;
		g_fAITime += 0.5f;
		game.MoveTo({2900, 0, 1000});
		game.MoveTo({3100, 0, 1000});
		CHECK(game.walker->PassNode());
		CHECK(game.walker->PathNotActual({}) == hasWall);
	}
}

TEST_CASE_FIXTURE(MovementGame,
                  "An actor who walks against something looks for another way, also when he has rested before it, or bounces back") {
	struct Case {
		f32 heldUpFor, bounce, time;
	};
	DrawLine();
	for (const auto& [heldUpFor, bounce, time] : {Case{0, 0, 1.6f}, {20, 0, 1.6f}, {20, 150, 1.6f}, {0, 150, 3.6f}}) {
		CAPTURE(heldUpFor);
		CAPTURE(bounce);
		StartPath(3);
		const i32 node = walker->m_pCurrent->id;
		walker->m_dwState &= ~AIBS_CHECKTARGETMOVE;
		const QVec3 place = walker->m_vLastPlace = actor.origin;
		walker->m_flHeldUpFor = heldUpFor;
		actor.channels[0].frameMotion.x = 200;
		const f32 start = g_fAITime;
		for (i32 frame = 0; !walker->PathNotActual({}) && g_fAITime < start + 5; frame++) {
			walker->MoveAlongPath(false);
			MoveTo(place + QVec3{frame % 4 == 0 ? bounce : 0, 0, 0});
		}
		CHECK(g_fAITime - start == doctest::Approx(time).epsilon(0.1));
		CHECK((ground.states[node].flags & NSF_UNPASSABLE));
	}

	// But not who only turns to his way.
	StartPath(3);
	walker->m_flHeldUpFor = 0;
	actor.m_LegsYaw.current = 180;
	MoveTo(actor.origin);
	walker->MoveAlongPath(false);
	CHECK(walker->NeedStopForAngle());
	CHECK(walker->m_flBlockedSince == 0);
}

TEST_CASE_FIXTURE(MovementGame, "Who has slept on his way goes on, instead of closing the node ahead because he is late") {
	DrawLine();
	StartPath(3);
	walker->m_dwState &= ~AIBS_CHECKTARGETMOVE;
	walker->m_flBlockedSince = g_fAITime;
	const f32 usualTime = walker->m_flNodeTime - g_fAITime;
	g_fAITime += 60;
	actor.m_dwActorState |= AISS_WASASLEEP;
	CHECK(!walker->PathNotActual({}));
	actor.m_dwActorState &= ~AISS_WASASLEEP;
	g_fAITime += usualTime + 0.1f;
	actor.StayAwake();                // as a script that keeps him awake tells him again and again
	CHECK(walker->PathNotActual({})); // now something is in his way
}

TEST_CASE_FIXTURE(MovementGame, "Who is thrown back again and again on his last steps is held up") {
	const QVec3 goal = {-9000, 0, 0};
	i32 frames = 0;
	do {
		MoveTo({frames % 20 < 10 ? -8000.0f : -7000.0f, 0, 0});
	} while (!walker->IsHeldUp(&goal) && ++frames < 200);
	CHECK(frames == doctest::Approx(100).epsilon(0.05)); // five seconds
	MoveTo({-8500, 0, 0});
	CHECK(!walker->IsHeldUp(&goal));
}

TEST_CASE_FIXTURE(MovementGame, "A lift takes him up, but he takes the stairs down, and also up when he has waited in vain") {
	const QVec3 lift = {0, 300, 0}, above = {500, 3500, 0}, foot = {6000, 300, 0}, head = {6000, 3500, 0};
	Draw({lift, above, foot, head}, {{0, 1, NLF_COOL}, {0, 2}, {1, 0, NLF_COOL}, {1, 3}, {2, 0}, {2, 3}, {3, 1}, {3, 2}});
	MakeRoom();
	ground.IndexNodes(false);
	TNodeSearch<TPositionMovement> search;
	const auto stand = [&](f32 height, i32 seconds) {
		for (i32 frame = 0; frame < 20 * seconds; frame++) {
			MoveTo({0, height, 0});
			CHECK(!walker->PassNode());
			walker->MoveAlongPath(false);
		}
	};
	StartPath(1);
	REQUIRE(walker->m_pPrevious == &ground.nodes[0]);
	stand(0, 10);
	stand(2700, 2); // it takes him up, and comes back
	MoveTo({200, 3200, 0});
	CHECK(!walker->PassNode()); // he doesn't cut the corner from the platform
	stand(0, 10);
	CHECK(Find(search, 0, 1) == Ids{0, 1});
	stand(0, 6);
	CHECK(Find(search, 0, 1) == Ids{0, 2, 3, 1});

	CHECK(Find(search, 1, 0) == Ids{1, 0});
	MoveTo({500, 3200, 0});
	StartPath(0, 1);
	CHECK(Find(search, 1, 0) == Ids{1, 3, 2, 0});

	// So does who found his way before the others knew about it.
	u8& shunned = ground.nodes[1].FindLink(0)->badCount;
	const u8 count = std::exchange(shunned, u8(1));
	StartPath(0, 3);
	shunned = count;
	walker->m_flPathSearchTime -= 1;
	walker->m_dwState &= ~AIBS_REPATH;
	walker->ApplyPathStep();
	CHECK(walker->m_pCurrent == &ground.nodes[0]);
	CHECK((walker->m_dwState & AIBS_REPATH));
}

TEST_CASE("He walks down from a ledge, but waits for a boat or drawbridge that is away") {
	const std::string quay = "box -20000 -500 -20000  1000 0 20000\n", pit = quay + "box 1000 -1500 -20000  9000 -1000 20000\n";
	const std::string banks = pit + "box 2500 -1000 -20000  9000 0 20000\n",
					  chink = "box -20000 -500 -20000  1450 0 20000\nbox 2200 -500 -20000  9000 0 20000\n";
	const struct {
		std::string level;
		f32 nextHeight;
		u16 link;
		bool waits;
	} cases[] = {{quay, 300, NLF_COOL, true}, {quay, 300, 0, false},        {banks, 300, NLF_COOL, true},
	             {banks, 300, 0, false},      {pit, -700, NLF_COOL, false}, {chink, 300, NLF_COOL, false}};
	for (const auto& each : cases) {
		MovementGame game(each.level.c_str());
		game.Draw({{0, 300, 0}, {3000, each.nextHeight, 0}}, {{0, 1, each.link}});
		game.MakeRoom();
		game.ground.IndexNodes(false);
		game.StartPath(1);
		for (const f32 place : {0.0f, 800.0f}) {
			game.MoveTo({place, 0, 0});
			game.actor.channels[0].frameMotion = {60, 0, 0}; // his legs still run
			game.walker->MoveAlongPath(false);
			CAPTURE(each.level);
			const bool goes = place == 0 || !each.waits;
			CHECK(bool(game.actor.m_dwActorControl & AICS_MOVE) == goes);
			CHECK((game.actor.m_fMoveDirTimeout > g_fAITime) == !goes);
		}
	}
}

TEST_CASE("Who is on his way ashore when his boat casts off stays on it, and looks for his way again where it stops") {
	MovementGame game("box -20000 -500 -20000  1000 0 20000\n");
	game.Draw({{0, 300, 0}, {3000, 300, 0}}, {{0, 1}});
	game.MakeRoom();
	game.ground.IndexNodes(false);
	game.StartPath(1);
	if (!game.actor.m_pShadow) {
		game.actor.m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
	}
	game.MoveTo({800, 0, 0});
	for (const f32 speed : {0.0f, -1000.0f}) {
		game.actor.m_pShadow->m_vLiftSpeed = {speed, 0, 0};
		game.walker->MoveAlongPath(false);
		CHECK(bool(game.actor.m_dwActorControl & AICS_MOVE) == (speed == 0));
	}
	CHECK(!game.walker->PathNotActual({3000, 0, 0}));
	game.actor.m_pShadow->m_vLiftSpeed = {};
	CHECK(game.walker->PathNotActual({3000, 0, 0}));
}

TEST_CASE("From a wagon that drives he hops off, as it may never stop, but not from a boat into shallow water") {
	for (const bool hasWater : {false, true}) {
		const std::string ground = "box -20000 -500 -20000  1000 0 20000\nbox 1000 -1500 -20000  20000 -1000 20000\n";
		const std::string water = "object river 70\nat 10000 -650 0\nbounds -9000 -350 -20000  9000 350 20000\nwater\n";
		MovementGame game(hasWater ? ground + water : ground);
		if (!game.actor.m_pShadow) {
			game.actor.m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
		}
		game.MoveTo({800, 0, 0});
		game.actor.m_pShadow->m_vLiftSpeed = {-1000, 0, 0};
		CHECK(game.walker->LeadsOffMovingDeck({3000, 0, 0}) == hasWater);
	}
}

TEST_CASE("Who has come up by lift steps off it, and who was stuck there can take it down again") {
	MovementGame game("box -1400 2900 -1400  1400 3000 1400\nbox 1450 2900 -5000  9000 3000 5000\n");
	game.Draw({{0, -6000, 0}, {2700, 3300, 0}}, {{0, 1, NLF_COOL}, {1, 0, NLF_COOL}});
	game.MakeRoom();
	game.ground.IndexNodes(false);
	game.StartPath(1);
	game.walker->ApplyPathStep();
	game.MoveTo({200, 3000, 0});
	game.walker->MoveAlongPath(false);
	CHECK((game.actor.m_dwActorControl & AICS_MOVE));

	game.MoveTo({2700, 3000, 0});
	game.actor.localBox = {{-250, 0, -250}, {250, 1770, 250}};
	game.walker->m_nWayOut = 1;
	game.StartPath(0, 1);
	REQUIRE(game.walker->m_pCurrent == &game.ground.nodes[1]);
	CHECK(game.walker->IsNodeReached(game.ground.nodes[1]));
}

TEST_CASE("Without stairs he waits for a lift down, and stays on it until it is there") {
	const std::string floor = "box -9000 2900 -5000  -1450 3000 5000\n", lift = "box -1400 2900 -1400  1400 3000 1400\n";
	for (const bool isUp : {false, true}) {
		MovementGame game((isUp ? floor + lift : floor).c_str());
		game.Draw({{0, 300, 0}, {-2700, 3300, 0}}, {{0, 1, NLF_COOL}, {1, 0, NLF_COOL}});
		game.MakeRoom();
		game.ground.IndexNodes(false);
		game.MoveTo({-2700, 3000, 0});
		game.StartPath(0, 1);
		game.walker->ApplyPathStep();
		const auto walksAt = [&](const QVec3& place) {
			game.MoveTo(place);
			CHECK(game.walker->PassNode() == (place.y == 0));
			return place.y > 0 && game.walker->MoveAlongPath(false) && (game.actor.m_dwActorControl & AICS_MOVE);
		};
		CHECK(walksAt({-2400, 3000, 0}) == isUp);
		CHECK(!walksAt({0, 3000, 0}));
		CHECK(!walksAt({0, 0, 0}));
	}
}

TEST_CASE("A ferry counts as working as long as it moves, however long he waits for it and rides on it") {
	MovementGame game("box -20000 -500 -20000  1000 0 20000\n");
	game.Draw({{0, 300, 0}, {60000, 300, 0}}, {{0, 1, NLF_COOL}});
	game.MakeRoom();
	game.ground.IndexNodes(false);
	game.StartPath(1);
	const auto wait = [&](f32 speed) {
		for (i32 frame = 0; frame < 20 * 12; frame++) {
			game.MoveTo(game.actor.origin + QVec3{speed / 20, 0, 0});
			game.walker->MoveAlongPath(false);
		}
		return bool(game.walker->m_dwState & AIBS_REPATH);
	};
	game.MoveTo({800, 0, 0});
	CHECK(!wait(0));
	CHECK(!wait(1000));
	CHECK(!wait(0));
	CHECK(wait(0));
}

TEST_CASE_FIXTURE(MovementGame, "He cuts the corner at a node, but not where steps or a gap follow") {
	DrawLine();
	StartPath(3);
	REQUIRE(walker->m_pCurrent == &ground.nodes[1]);
	MoveTo({2500, 0, 0});
	MoveTo({2600, 0, 0});
	TNavLink& next = *ground.nodes[1].FindLink(2);
	const u16 flat = next.flags;
	for (i32 flag : {NLF_DIFF, NLF_JUMP}) {
		next.flags = flat;
		CHECK(walker->IsNodeReached(ground.nodes[1]));
		next.flags |= flag;
		CHECK(!walker->IsNodeReached(ground.nodes[1]));
	}
	// A new path doesn't let him leap from where he is, either.
	MoveTo({2400, 0, 0});
	StartPath(3, 1);
	CHECK(walker->m_pCurrent == &ground.nodes[1]);

	// A cupboard may leave him no room on an exact node.
	ground.nodes[1].flags |= NNF_EXACT;
	MoveTo({2900, 0, 0});
	MoveTo({2900, 0, 0});
	for (const bool isBlocked : {false, true}) {
		walker->m_flBlockedSince = isBlocked ? 1 : 0;
		CHECK(walker->IsNodeReached(ground.nodes[1]) == isBlocked);
	}
}

TEST_CASE("He leaps over a gap once and with a run-up") {
	MovementGame game("box -20000 -500 -20000  3000 0 20000\nbox 4000 -500 -20000  20000 0 20000\n");
	game.Draw({{2700, 300, 0}, {4300, 300, 0}, {9000, 300, 0}}, {{0, 1, NLF_JUMP}, {1, 2}});
	game.MakeRoom();
	game.ground.IndexNodes(false);
	game.MoveTo({2700, 0, 0});
	game.StartPath(2);
	REQUIRE(game.walker->m_pCurrent == &game.ground.nodes[1]);
	CActor& actor = game.actor;
	actor.m_dwActorSettings |= AIAP_ALLOWJUMP;
	struct Case {
		f32 x, speed;
		bool leaps;
	};
	for (const auto& [x, speed, leaps] : {Case{2000, 1400, false}, {2700, 0, false}, {2700, 1400, true}, {4050, 1400, false}}) {
		CAPTURE(x);
		CAPTURE(speed);
		game.MoveTo({x, 0, 0});
		actor.m_vVelocity = {speed, 0, 0};
		actor.m_dwActorControl = 0;
		actor.m_nJumpState = AJS_NONE;
		game.walker->UpdateJumps();
		CHECK(bool(actor.m_dwActorControl & AICS_JUMP) == leaps);
	}
	// Until he has turned to the gap he stays on this side, also where he is held on the link.
	game.MoveTo({2700, 0, 0});
	game.walker->m_pCurrent->flags |= NNF_EXACT;
	for (const f32 turn : {40.0f, 100.0f}) {
		actor.m_LegsYaw.current = actor.m_LegsYaw.target + turn;
		CHECK(game.walker->NeedStopForAngle() == (turn == 100));
	}
}

TEST_CASE("He doesn't go straight through a trench or basin out of which he can't step") {
	struct Case {
		i32 width, depth;
		bool goes;
	};
	for (const auto& [width, depth, goes] : {Case{700, 3000, true}, {1000, 3000, false}, {3000, 600, false}, {3000, 300, true}}) {
		CAPTURE(width);
		CAPTURE(depth);
		MovementGame game(MakeText("box -9000 -4000 -9000  0 0 9000\nbox 0 -4000 -9000  %d %d 9000\nbox %d -4000 -9000  9000 0 9000\n",
		                           width, -depth, width)
		                      .text);
		game.actor.localBox = {{-250, 0, -250}, {250, 1770, 250}};
		for (const f32 x : {-1000.0f, -1200.0f, -1400.0f}) {
			game.MoveTo({x, 0, 0});
			CHECK(game.walker->CanLeavePath({5000, 0, 0}) == goes);
		}
	}
}

TEST_CASE("He goes straight across steep stairs, but not over a bench on them, nor off a dock") {
	std::string stairs = "box -9000 -500 -9000  9000 0 9000\n";
	for (i32 step = 0; step < 10; step++) {
		stairs += MakeText("box %d 0 -3000  9000 %d 3000\n", 1000 + 200 * step, 200 * (step + 1)).text;
	}
	for (const bool hasBench : {false, true}) {
		MovementGame game((hasBench ? stairs + "box 1000 0 0  3000 1300 200\n" : stairs).c_str());
		game.actor.localBox = {{-250, 0, -250}, {250, 1770, 250}};
		game.MoveTo({1500, 600, -1500});
		CHECK(game.walker->CanLeavePath({1700, 800, 1500}) != hasBench);
	}
	MovementGame dock("box -9000 -500 -9000  9000 0 9000\nbox -9000 0 -9000  0 1100 9000\n");
	dock.actor.localBox = {{-250, 0, -250}, {250, 1770, 250}};
	dock.MoveTo({-1300, 1100, 0});
	CHECK(!dock.walker->CanLeavePath({4500, 0, 0}));
}

TEST_CASE("He goes round a bed, also to a marker above the floor") {
	MovementGame dormitory("box -9000 -500 -9000  9000 0 9000\nbox 500 0 -1000  1400 400 1000\n");
	dormitory.actor.localBox = {{-250, 0, -250}, {250, 1770, 250}};
	dormitory.MoveTo({-4000, 0, 0});
	CHECK(!dormitory.walker->CanLeavePath({2000, 120, 0}));
	CHECK(dormitory.walker->CanLeavePath({2000, 120, 2000}));

	// To somebody on a barrel the way leads up.
	CEntity& barrel = *dormitory.Add(ET_DESTRUCTIBLE, {-1000, 0, 0});
	barrel.localBox = {{-300, 0, -300}, {300, 900, 300}};
	barrel.GetWorldBox();
	CHECK(dormitory.walker->CanWalkStraight({-1000, 950, 0}, ET_DESTRUCTIBLE, 0.95f));
	CHECK(!dormitory.walker->CanWalkStraight({0, 50, 0}, ET_DESTRUCTIBLE, 0.95f));
}

TEST_CASE("Round the end of a wall, bed or ditch he only turns where he has room to pass it") {
	const std::string ground = "box -20000 -500 0  20000 0 20000\nbox -20000 -500 -20000  -300 0 0\nbox 300 -500 -20000  20000 0 0\n";
	const std::string wall = ground + "box -300 -500 -20000  300 0 0\nbox -100 0 -4000  100 3000 0\n";
	const std::string bed = ground + "box -300 -500 -20000  300 0 0\nbox -100 0 -4000  100 400 0\n";
	const std::string ditch = ground + "box -300 -1500 -20000  300 -1000 0\n";
	struct Case {
		const std::string& level;
		f32 x;
		bool turns;
	};
	for (const auto& [level, x, turns] : {Case{wall, 300, false},
	                                      {wall, 200, false},
	                                      {wall, -100, true},
	                                      {bed, 200, false},
	                                      {bed, -100, true},
	                                      {ditch, 200, false},
	                                      {ditch, -300, true}}) {
		CAPTURE(level);
		CAPTURE(x);
		MovementGame game(level);
		game.Draw({{1400, 300, -3000}, {-100, 300, 1200}, {-1400, 300, -3000}}, {{0, 1}, {1, 0}, {1, 2}, {2, 1}});
		game.MakeRoom();
		game.ground.IndexNodes(false);
		game.MoveTo({1400, 0, -3000});
		game.StartPath(2);
		const TNavNode& corner = game.ground.nodes[1];
		REQUIRE(game.walker->m_pCurrent == &corner);
		game.MoveTo({x, 0, 800});
		CHECK(game.walker->IsNodeReached(corner) == turns);

		// The same when his last way ended there.
		game.walker->m_pPrevious = &game.ground.nodes[1];
		game.StartPath(2, 1);
		CHECK((game.walker->m_pCurrent != &corner || game.walker->IsNodeReached(corner)) == turns);
	}
}

TEST_CASE_FIXTURE(MovementGame, "Under a low ceiling he stays ducked") {
	DrawLine();
	StartPath(3);
	walker->m_pCurrent->height = 1900;
	actor.m_dwActorSettings |= AIAP_ALLOWDUCK;
	actor.localBox = {{-300, 0, -300}, {300, 1800, 300}};
	actor.m_DuckedBox = {{-300, 0, -300}, {300, 1100, 300}};
	actor.m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
	for (const u32 posture : {0u, u32(SHS_DUCKED)}) {
		actor.m_pShadow->m_dwState = posture;
		actor.m_dwActorControl = actor.m_dwActorState = 0;
		MoveTo(actor.origin);
		CHECK(walker->UpdateDuckForPassage());
		CHECK((actor.m_dwActorControl & AICS_DUCK));
	}
}

TEST_CASE_FIXTURE(MovementGame, "He waits once for somebody who stands on the node ahead, and doesn't look for a way round meanwhile") {
	DrawLine();
	StartPath(3);
	walker->m_dwState &= ~AIBS_CHECKTARGETMOVE;
	actor.m_LegsYaw.speed = 720;
	CEntity& other = *Add(ET_CUSTOM, {3000, 0, 0});
	MoveTo({2200, 0, 0});
	TNodeState& state = ground.states[walker->m_pCurrent->id];
	CActor& comer = static_cast<CActor&>(*Add(ET_ACTOR, {3000, 0, 0}));
	state.SetOccupant(comer.dwNumber, 1000);
	for (const f32 way : {-1000.0f, 1000.0f}) {
		comer.m_vObstaclePoint.x = way;
		CHECK((walker->NeedStop() == ESK_GO) == (way < 0)); // or each would wait for the other
	}
	CVarsContainer words;
	words.Tokenize("follow followbehind run comer");
	comer.SetName("comer", false);
	actor.m_pRootBehavior = CreateBehavior(behavior_follow, &actor);
	actor.m_pRootBehavior->SetParametrs(words);
	CHECK(walker->NeedStop() == ESK_GO); // for his leader, who goes on
	DeleteBehavior(std::exchange(actor.m_pRootBehavior, nullptr));
	state.SetOccupant(other.dwNumber, 1000);
	walker->m_dwState &= ~AIBS_OCCUPIEDWAIT;
	const f32 start = g_fAITime;
	walker->m_flNodeTime = start + 0.5f;
	i32 waits = 0;
	while (g_fAITime < start + 3) {
		const bool stops = walker->NeedStop() != ESK_GO;
		waits += stops;
		walker->UpdateStopTimeout(stops);
		CHECK((!stops || !walker->PathNotActual({})));
		MoveTo(actor.origin);
	}
	CHECK(waits >= 18); // 0.9 to 1.5 seconds
	CHECK(waits <= 31);
	// Nor does he while others go through a door before him.
	walker->m_dwState &= ~(AIBS_REPATH | AIBS_PATHNOTACTUAL | AIBS_OCCUPIEDWAIT);
	walker->m_flNodeTime = g_fAITime + 0.5f;
	for (const f32 end = g_fAITime + 3; g_fAITime < end; MoveTo(actor.origin)) {
		walker->HasWaitedLong(true);
		walker->UpdateStopTimeout(true);
		CHECK(!walker->PathNotActual({}));
	}
}

TEST_CASE_FIXTURE(
	MovementGame,
	"Before a door he lets those go first who come towards him, but doesn't wait inside somebody who plays a scene, nor where a leaf "
	"would hit him") {
	DrawLine();
	StartPath(3);
	CDoor& door = static_cast<CDoor&>(*Add(ET_DOOR, {3000, 0, 0}));
	door.m_vCentre = door.origin;
	door.m_fPassRadius = 5000;
	walker->m_pPath->m_Door = door.GetRef();
	CActor& figure = static_cast<CActor&>(*Add(ET_ACTOR, {2800, 0, 0}));
	figure.dwFlags &= ~EF_HIDDEN;
	figure.m_iForcedAnimIndexLo = 0;
	for (const f32 place : {2800.0f, 0.0f}) {
		Place(figure, {2800, 0, 0}, 0);
		g_fAITime += 1;
		REQUIRE(door.RequestPassage(&figure));
		Place(figure, {place, 0, 0}, 0);
		CHECK((walker->NeedStop() == ESK_STOP_AND_HOLD) == (place > 0));
	}
	Place(figure, {2800, 0, 0}, 0);
	for (const u32 triggered : {0u, u32(ESB_TRIGGERED)}) { // before a door that doesn't open for him he only walks on the spot
		door.m_dwState |= triggered;
		for (const f32 velocity : {-1000.0f, 1000.0f}) {
			figure.m_vVelocity.x = velocity;
			CHECK((walker->NeedStop() == ESK_STOP_AND_HOLD) == (velocity < 0 || !triggered));
		}
	}
	door.m_vCentre.x = -500; // he is just through it, and the other one comes after him
	Place(figure, {-700, 0, 0}, 0);
	CHECK(walker->NeedStop() != ESK_STOP_AND_HOLD);
	door.m_vCentre = door.origin;
	Place(figure, {2800, 0, 0}, 0);
	figure.m_vVelocity = {};
	CDoorEx& entrance = static_cast<CDoorEx&>(*Add(ET_DOOREX, {-1000, 0, 0}));
	entrance.m_dwDoorFlags |= DXF_TURNS;
	entrance.m_WorldBox = {{-1100, 0, -600}, {-900, 2000, 600}};
	entrance.m_dwState |= ESB_WORLD_BOX_VALID;
	for (const f32 place : {-1000.0f, -3000.0f}) {
		entrance.m_vCentre.x = place;
		g_fAITime += 1;
		REQUIRE(door.RequestPassage(&figure));
		CHECK((walker->NeedStop() == ESK_STOP_AND_HOLD) == (place < -2000));
	}
	// After some seconds the next one has to wait for him, but not who is in the doorway already.
	for (const f32 place : {3200.0f, 3800.0f}) {
		g_fAITime += 1;
		Place(figure, {place, 0, 0}, 0);
		REQUIRE(door.RequestPassage(&figure));
		walker->m_flWaitsSince = g_fAITime - 3;
		CHECK((walker->NeedStop() == ESK_STOP_AND_HOLD) == (place < 3500));
	}
	CHECK(door.m_fPassRadius == 5000); // nobody stops farther off because many ask
	Place(figure, {4600, 0, 0}, 0);
	CHECK(!door.RequestPassage(&figure));
	door.m_vCentre.y = 3000; // he is in the cellar below it
	CHECK(walker->NeedStop() != ESK_STOP_AND_HOLD);
}

TEST_CASE_FIXTURE(MovementGame, "The direction of movement follows the eyes, but a new one has to last for half a second") {
	static constexpr struct {
		i32 body;
		f32 delta;
		EMoveDir before, expected;
	} CASES[] = {
		{ABT_CRABLIKE, 0, emdForward, emdForward},     {ABT_CRABLIKE, 50, emdForward, emdForward},
		{ABT_CRABLIKE, 80, emdForward, emdLeft},       {ABT_CRABLIKE, 20, emdLeft, emdLeft},
		{ABT_CRABLIKE, 14, emdLeft, emdForward},       {ABT_CRABLIKE, 340, emdRight, emdRight},
		{ABT_CRABLIKE, 230, emdBackward, emdBackward}, {ABT_CRABLIKE, 290, emdForward, emdForward},
		{ABT_BIPEDLIKE, 100, emdForward, emdForward},  {ABT_BIPEDLIKE, 130, emdForward, emdForward},
		{ABT_BIPEDLIKE, 150, emdForward, emdBackward}, {ABT_FISHLIKE, 180, emdForward, emdForward},
		{ABT_HUMANLIKE, 180, emdForward, emdBackward},
	};
	walker->m_dwState |= AIBS_LOOKPOINT;
	actor.m_nWishedMoveType = EMT_MOVE_WARY;
	for (const auto& row : CASES) {
		CAPTURE(row.body);
		CAPTURE(row.delta);
		actor.m_nBodyType = row.body;
		walker->m_eMoveDir = row.before;
		walker->m_eSmoothRawDir = walker->m_eSmoothHeldDir = emdDirNone;
		walker->m_flSmoothingCallTime = g_fAITime;
		const f64 angle = f64(row.delta) * 3.14159265358979 / 180;
		walker->m_vLookPoint = actor.origin + QVec3{f32(std::cos(angle)), 0, -f32(std::sin(angle))} * 1000;
		const f32 moveYaw = 0;
		walker->SelectDirection(moveYaw);
		CHECK(walker->m_eMoveDir == row.expected);
	}
	actor.m_nBodyType = ABT_CRABLIKE;
	walker->m_eMoveDir = emdLeft;
	walker->m_vLookPoint = actor.origin + QVec3{940, 0, -342};
	i32 frames = 0;
	for (; frames < 100 && walker->m_eMoveDir == emdLeft; frames++) {
		g_fAITime += 0.05f;
		walker->SelectDirection(0);
	}
	CHECK(frames >= 10);
	CHECK(frames <= 14);
	DrawLine();
	StartPath(3);
	walker->m_dwState |= AIBS_FACELOOKPOINT;
	for (const bool leaps : {false, true}) {
		ground.nodes[1].FindLink(2)->flags |= leaps ? NLF_JUMP : 0;
		walker->m_vLookPoint = actor.origin + QVec3{0, 0, 1000};
		REQUIRE(walker->SteerToPoint(ground.nodes[1].pos));
		CHECK((walker->m_eMoveDir == emdForward) == leaps); // from his run-up on, as he leaps to where he looks
	}
	actor.m_nWishedMoveType = EMT_MOVE_RUN; // has no animation for going sideways
	walker->m_vLookPoint = actor.origin + QVec3{0, 0, 1000};
	walker->SelectDirection(0);
	CHECK(walker->m_eMoveDir == emdForward);
}

TEST_CASE_FIXTURE(MovementGame, "On his way through a door no obstacle turns him") {
	DrawLine();
	StartPath(3);
	for (const u16 flags : {u16(0), u16(NNF_DOOR)}) {
		walker->m_pCurrent->flags = flags;
		actor.m_dwFrameCache = AFC_OBSTACLE_FORCE;
		actor.m_vObstacleAvoid = {0, 0, 1000};
		CHECK(walker->SteerToPoint(walker->m_pCurrent->pos));
		CHECK((walker->m_vObstacleForce == QVec3{}) == (flags == NNF_DOOR));
	}
}

TEST_CASE("On his way he goes round somebody who stands on its line, and before a doorway back to that, but not where it is narrow") {
	static constexpr const char* FLOOR = "box -20000 -500 -20000  20000 0 20000\n";
	static constexpr const char* WALLS = "box -20000 0 -700  20000 3000 -500\nbox -20000 0 500  20000 3000 700\n";
	static constexpr std::pair<bool, u16> CASES[] = {{false, NNF_DOOR}, {true, NNF_DOOR}, {false, 0}};
	for (const auto& [isNarrow, flags] : CASES) {
		MovementGame game(std::string(FLOOR) + (isNarrow ? WALLS : ""));
		g_pAIManager = MakeObject<CAIManager>(TAG_LEVEL);
		CTAIBaseBehavior& walker = *game.walker;
		game.DrawLine();
		for (i32 i = 0; i < game.ground.nodeCount; i++) {
			game.ground.nodes[i].flags = flags;
		}
		game.StartPath(3);
		CActor& figure = static_cast<CActor&>(*game.Add(ET_ACTOR, game.ground.nodes[1].pos));
		figure.dwFlags &= ~EF_HIDDEN;
		figure.dwRenderFlags |= ERF_DRAWN;
		figure.m_iForcedAnimIndexLo = 0;
		f32 nearest = 3000;
		for (i32 frame = 0; frame < 100 && game.actor.origin.x < 5500; frame++) {
			walker.PassNode();
			walker.MoveAlongPath(false);
			game.MoveTo(game.actor.origin + Normalized(walker.m_vResultForce) * 75);
			nearest = std::min(nearest, LevelDistance(game.actor.origin, figure.origin));
		}
		CAPTURE(nearest);
		CHECK((nearest < 100) == isNarrow);
		CHECK((nearest > 500) == !isNarrow);
		CHECK(game.actor.origin.x >= 5500);
		CHECK((std::fabs(game.actor.origin.z) < 200) ==
		      (flags == NNF_DOOR)); // in the open the other one might stand between him and the line
		DeleteBehavior(std::exchange(game.walker, nullptr));
		DeleteObject(g_pAIManager);
	}
}

TEST_CASE_FIXTURE(MovementGame, "He makes a detour round people, but not one that leads past as many as the short way") {
	Draw({{0, 300, 0}, {3000, 300, 0}, {6000, 300, 0}, {0, 300, 2000}}, {{0, 1}, {0, 3}, {1, 2}, {3, 2}});
	MakeRoom();
	ground.IndexNodes(false);
	g_pAIManager = MakeObject<CAIManager>(TAG_LEVEL);
	CActor& figure = static_cast<CActor&>(*Add(ET_ACTOR));
	figure.dwFlags &= ~EF_HIDDEN;
	figure.dwRenderFlags |= ERF_DRAWN;
	figure.m_iForcedAnimIndexLo = 0;
	ground.states[1].SetOccupant(i32(figure.dwNumber), 100);
	for (const bool isBesideBoth : {false, true}) {
		Place(figure, isBesideBoth ? QVec3{4800, 0, 200} : QVec3{3000, 0, 0}, 0);
		walker->m_pCurrent = &ground.nodes[0];
		walker->m_pMoveGoal = &ground.nodes[2];
		TNodeSearch<TPositionMovement> search;
		REQUIRE(walker->SearchOrderedPath(search, false, ground.nodes[2].pos));
		Ids way;
		for (i32 i = 0; i < walker->m_pPath->m_nCount; i++) {
			way.push_back(walker->m_pPath->m_ppNodes[i]->id);
		}
		CHECK(way == (isBesideBoth ? Ids{0, 1, 2} : Ids{0, 3, 2}));
	}
	DeleteBehavior(std::exchange(walker, nullptr));
	DeleteObject(g_pAIManager);
}

TEST_CASE_FIXTURE(MovementGame, "Who has been stuck among others for a second, or steps to and fro between them, goes through them") {
	DrawLine();
	StartPath(3);
	for (const f32 heldUpFor : {2.0f, 0.5f}) {
		walker->m_flHeldUpFor = heldUpFor;
		CHECK(walker->SteerToPoint(walker->m_pCurrent->pos));
		CHECK(actor.m_bGoesThroughOthers == (heldUpFor > 1));
	}
	for (const f32 reach : {600.0f, 1000.0f}) {
		for (i32 frame = 0; frame < 80; frame++) {
			MoveTo({0, 0, frame / 10 % 2 ? reach : -reach});
			CHECK(walker->SteerToPoint(walker->m_pCurrent->pos));
		}
		CHECK(actor.m_bGoesThroughOthers == (reach < 800));
	}
}

TEST_CASE_FIXTURE(MovementGame, "Legs that turn too far stop him, sooner the faster he is, and the narrower his way") {
	static constexpr u16 DOORWAY = 1200, WIDE = 2000;
	DrawLine();
	StartPath(3);
	static constexpr struct {
		i32 gait;
		u16 width;
		f32 goes, stops, beside = 0;
	} CASES[] = {{EMT_MOVE_WALK, DOORWAY, 119, 121},
	             {EMT_MOVE_RERUN, WIDE, 89, 91},
	             {EMT_MOVE_RERUN, WIDE, 29, 31, 1100},
	             {EMT_MOVE_RERUN, DOORWAY, 29, 31},
	             {EMT_MOVE_RUN, WIDE, 29, 31}};
	TNavLink link;
	walker->m_pLink = &link;
	walker->m_pPrevious = &ground.nodes[0];
	actor.m_dwActorSettings |= AIAP_ALLOWSPEED;
	for (const auto& row : CASES) {
		MoveTo({0, 0, row.beside});
		actor.m_nWishedMoveType = row.gait;
		link.passableWidth = row.width;
		actor.m_LegsYaw.current = 0;
		actor.m_LegsYaw.target = 360 - row.goes;
		CHECK(!walker->NeedStopForAngle());
		actor.m_LegsYaw.target = row.stops;
		CHECK(walker->NeedStopForAngle());
	}
	// On the way to his first node there is no link. He would circle round one that he has to come close to.
	walker->m_pLink = nullptr;
	actor.m_nWishedMoveType = EMT_MOVE_RERUN;
	for (const bool isBeforeGap : {false, true}) {
		SetBits(ground.nodes[1].links[1].flags, NLF_JUMP, isBeforeGap);
		CHECK(walker->NeedStopForAngle() == isBeforeGap);
	}
	walker->m_pLink = &link;
	// He steps exactly onto the node at a doorway, but doesn't stand to turn when he comes along his link, which lies above the ground.
	walker->m_pCurrent->flags |= NNF_DOOR;
	walker->m_pPrevious->pos.y = walker->m_pCurrent->pos.y = 300;
	actor.localBox = {{-300, 0, -300}, {300, 1800, 300}};
	for (const f32 beside : {0.0f, 500.0f}) {
		MoveTo({0, 0, beside});
		CHECK(walker->NeedStopForAngle() == (beside > 0));
	}
}
