// What creatures see, how well they aim, and friends in the line of fire.
#include "game/ai/ai_manager.h"
#include "game/core/ai_timer.h"
#include "tests/physics/shadows/walkers.h"

using Body = Walker<CActor>;

static Body* AddWatcher(WalkGame& game, const QVec3& at) {
	Body* body = game.Add<CActor>(at);
	body->m_vViewOffset = body->m_vWeaponOffset = {0, 1600, 0};
	body->m_fHealth = 100;
	return body;
}

TEST_CASE("the points of a body lie where it has head, hands and legs") {
	WalkGame game;
	Body* body = AddWatcher(game, {0, 0, 0});
	QVec3 head, left, right, torso;
	body->GetOrigin(head, BP_HEAD);
	body->GetOrigin(torso, BP_TORSO);
	body->GetOrigin(left, BP_LEFT_HAND);
	body->GetOrigin(right, BP_RIGHT_HAND);
	CHECK(head.y == doctest::Approx(1710)); // below the top, where shots pass over him
	CHECK(torso.y == doctest::Approx(945));
	CHECK(left.y == doctest::Approx(1269));
	CHECK(left.z == doctest::Approx(-right.z));
	CHECK(std::fabs(left.z) == doctest::Approx(270)); // inside the box that shots hit
	body->SetLocalBox({{-300, 0, -300}, {300, 100, 300}});
	body->GetOrigin(head, BP_HEAD);
	CHECK(head.y == 50);

	std::vector<i32> ids;
	for (i32 i = -1; body->NextTargetPoint(&i), i != -1;) {
		ids.push_back(VISIBILITY_POINTS[i].nId);
	}
	CHECK(ids == std::vector<i32>{BP_HEAD, BP_TORSO, BP_LEFT_HAND, BP_RIGHT_HAND, BP_LEFT_LEG, BP_RIGHT_LEG});
}

TEST_CASE("how much of a body is seen") {
	WalkGame game("box 6000 0 -5000  6100 1200 5000\nbox 20000 0 -9000  20100 9000 9000\n");
	Body* eye = AddWatcher(game, {0, 0, 0});
	Body* open = AddWatcher(game, {4000, 0, 0});
	Body* behindWall = AddWatcher(game, {8000, 0, 3000});
	Body* hidden = AddWatcher(game, {24000, 0, 0});
	TVisibilityResult result;
	result.fNearRadius = 1000;
	result.fFarRadius = 30000;
	const i32 traces = g_nAITraces;
	CHECK(eye->EvaluateVisibility(open, result) == 100);
	CHECK(g_nAITraces == traces + 6);
	CHECK(result.dwVisible == 0xFE);
	CHECK(result.dwFlags == 0);

	// Head and hands look over the wall.
	const f32 share = eye->EvaluateVisibility(behindWall, result);
	CHECK(share > 10);
	CHECK(share < 60);
	CHECK((result.dwVisible & 0x2) != 0);
	CHECK((result.dwVisible & 0x60) == 0);
	CHECK(result.vNearestBlock.x == doctest::Approx(5980).epsilon(0.001));

	CHECK(eye->EvaluateVisibility(hidden, result) == 0);
	CHECK(result.dwVisible == 0);
	CHECK(result.dwFlags == 0x8);
	// Not even when the watcher stands inside a friend.
	AddWatcher(game, {100, 0, 0});
	CHECK(eye->EvaluateVisibility(hidden, result) == 0);
	CHECK(eye->EvaluateVisibility(open, result) == 100);
	// A player hides who is before him, unless that one fights him.
	Walker<CPlayer>* player = game.Add<CPlayer>({1000, 0, 0});
	const auto look = [&] {
		TVisibilityResult quick;
		quick.bWantsBlocks = false;
		return eye->EvaluateVisibility(open, quick);
	};
	CHECK(look() == 0);
	open->m_nEnemyIndex = player->dwNumber;
	open->m_nEnemyUID = player->m_nUID;
	CHECK(look() == 100);
	// Things hide everybody.
	game.AddBlock(ET_CUSTOM, {2000, 0, 0}, {{-100, 0, -3000}, {100, 3000, 3000}});
	CHECK(eye->EvaluateVisibility(open, result) == 0);

	hidden->m_dwVisibilityPoints = 0x80;
	CHECK(eye->EvaluateVisibility(hidden, result) == 0);
}

TEST_CASE("the chance to hit falls towards the edge of the target") {
	WalkGame game;
	Body* body = AddWatcher(game, {0, 0, 0});
	REQUIRE_FALSE(body->m_nParty >= EAP_COUNT);
	if (g_pAIManager) {
		g_pAIManager->m_Difficulty[body->m_nParty].fEstimateNoise = 0;
	}
	const QVec3 start = body->GetAttackOrigin();
	CHECK(body->GetHitChanceAt(start + QVec3{800, 0, 0}, 200) == 100);
	CHECK(body->GetHitChanceAt(start + QVec3{800, 0, 50}, 200) == 75);
	CHECK(body->GetHitChanceAt(start + QVec3{800, 0, 5000}, 200) == 0);
	CHECK(body->GetHitChanceAt(start + QVec3{30000, 0, 50}, 200) == 75); // however far away
	CHECK(body->GetHitChanceAt(start - QVec3{800, 0, 0}, 200) == 0);
}

TEST_CASE("no shot at a target with a friend in the way") {
	WalkGame game;
	CAIManager ai;
	Body* shooter = AddWatcher(game, {0, 0, 0});
	Body* other = AddWatcher(game, {3000, 0, 0});
	shooter->m_nParty = other->m_nParty = EAP_NAZI;
	for (Body* body : {shooter, other}) {
		ai.m_Monsters[ai.m_Monsters.Take()] = body;
	}
	CAIManager* before = std::exchange(g_pAIManager, &ai);

	const QVec3 target = shooter->GetAttackOrigin() + QVec3{10000, 0, 0};
	const auto isClear = [&](f32 angle, f32 distance) {
		return shooter->IsLineOfFireClear({1, 0, 0}, target, 300, angle, distance, -1, 0);
	};
	// One that stands exactly in line counts, too.
	struct {
		QVec3 place;
		f32 angle, distance;
		bool isClear;
	} const cases[] = {
		{{3000, 0, 0}, 5, -1, false},     {{3000, 0, 0}, 5, 2000, true}, {{3000, 0, 1000}, 5, -1, true},
		{{3000, 0, 200}, 5, -1, false},   {{-3000, 0, 0}, 5, -1, true},  {{-50, 0, 0}, 5, -1, false}, // too close
		{{10000, 0, 200}, -1, -1, false},                                                             // beside the target
		{{12000, 0, 200}, -1, -1, false},                                                             // behind it
		{{12000, 0, 400}, -1, -1, true},
	};
	for (const auto& c : cases) {
		CAPTURE(c.place.x);
		CAPTURE(c.place.z);
		other->origin = c.place;
		CHECK(isClear(c.angle, c.distance) == c.isClear);
	}

	// Close to the muzzle a friend may stand right beside the line, and behind a near enemy who stops all shots even in it.
	Body* enemy = AddWatcher(game, {3000, 0, 0});
	enemy->m_nParty = EAP_PLAYER;
	shooter->m_nEnemyIndex = enemy->dwNumber;
	shooter->m_nEnemyUID = enemy->m_nUID;
	struct {
		f32 enemyDistance, enemyAside;
		QVec3 friendly;
		bool isClear;
	} const fights[] = {
		{3000, 0, {700, 0, 350}, false}, {3000, 0, {700, 0, 500}, true},     {3000, 0, {2900, 0, 500}, false},
		{3000, 0, {2900, 0, 700}, true}, {3000, 0, {4500, 0, 0}, true},      {3000, 400, {4500, 0, 0}, false},
		{9000, 0, {11000, 0, 0}, false}, {20000, 0, {15000, 0, 950}, false}, {20000, 0, {15000, 0, 1050}, true},
	};
	const auto isSafe = [&](f32 enemyDistance) {
		const QVec3 aim = shooter->GetAttackOrigin() + QVec3{enemyDistance, 0, 0};
		return shooter->IsLineOfFireClear({1, 0, 0}, aim, 300, 3, -1, 1000, 0.5f);
	};
	for (const auto& fight : fights) {
		CAPTURE(fight.enemyDistance);
		CAPTURE(fight.friendly.x);
		CAPTURE(fight.friendly.z);
		enemy->PutAt({fight.enemyDistance, 0, fight.enemyAside}, {}, *enemy->GetLocalBox());
		other->PutAt(fight.friendly, {}, *other->GetLocalBox());
		CHECK(isSafe(fight.enemyDistance) == fight.isClear);
	}
	enemy->PutAt({3000, 0, 0}, {}, *enemy->GetLocalBox());
	other->PutAt({4500, 0, 0}, {}, *other->GetLocalBox());
	CHECK(isSafe(3000));
	enemy->m_vVelocity = {0, 0, 4000}; // he will have left the line
	CHECK_FALSE(isSafe(3000));

	other->PutAt({3000, 0, 0}, {}, *other->GetLocalBox());
	other->m_nParty = EAP_PLAYER;
	CHECK(isClear(5, -1));
	ai.m_Monsters.Reset();
	g_pAIManager = before;
}
