#include <utility>

#include <doctest/doctest.h>

#include "game/ai/actor/actor.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/navigation/search/finding_criteria.h"
#include "game/core/ai_timer.h"
#include "game/core/parties.h"
#include "tests/ai/navigation/path_game.h"

namespace {

constexpr f32 FAR_AWAY = 1e6f;

// A link 1000 long that leads from the origin along +x, with two bad passes. The way to its start came from
// behind, and was 3000 long.
struct LinkGame : PathGame {
	TNavNode& from;
	TNavNode& to;
	TNavNode& goal;
	TNavLink& link;
	TNodeState& toState;

	explicit LinkGame(const std::string& solids = "")
		: PathGame(solids), from(Make()), to(ground.nodes[2]), goal(ground.nodes[3]), link(from.links[0]), toState(ground.states[2]) {
		ground.searchStates[1].parent = 0;
		ground.searchStates[1].travelled = 3000;
	}
	TNavNode& Make() {
		Draw({{-1000, 0, 0}, {0, 0, 0}, {1000, 0, 0}, {20000, 0, 0}}, {{1, 2, 0, 1000, 2}, {2, 3}});
		return ground.nodes[1];
	}
	template <class TCriterion>
	TCriterion Make(CActor* actor = nullptr) {
		TCriterion criterion;
		criterion.m_pActor = actor;
		criterion.m_pStartNode = &ground.nodes[0];
		if constexpr (requires { criterion.m_pGoalNode; }) {
			criterion.m_pGoalNode = &goal;
		}
		criterion.m_pStorage = &ground;
		return criterion;
	}
	template <class TCriterion>
	f32 Cost(const TCriterion& criterion) {
		return criterion.TestLink(from, link);
	}
	// Another actor comes to the link's end.
	CActor& Occupy() {
		g_fAITime = 10;
		toState.SetOccupant(900, 5);
		return static_cast<CActor&>(*Add(ET_ACTOR));
	}
};

} // namespace

TEST_CASE_FIXTURE(LinkGame, "turning back and taking others' places costs extra") {
	TCommonMovement common = Make<TCommonMovement>();
	CHECK(Cost(common) == 2000);
	ground.nodes[0].pos = {500, 0, 0};
	CHECK(Cost(common) == 2000 + 5 * 2000);
	ground.searchStates[1].parent = NO_NODE;
	CHECK(Cost(common) == 2000);

	CActor& actor = Occupy();
	common.m_pActor = &actor;
	CHECK(Cost(common) == 2000 + 5 * 2000);
	actor.m_PathfinderSettings[1] = 0.5f;
	CHECK(Cost(common) == 2000 + 2.5f * 2000);
	CEntity* other = Add(ET_ACTOR, {1000, 0, 500});
	toState.owner = i16(other->dwNumber);
	CHECK(Cost(common) == 2000 + 2.5f * 2000);
	other->origin.z = 1500; // beside the way, perhaps behind a wall
	CHECK(Cost(common) == 2000);
	to.pos.x = 3000;
	other->origin = {1500, 0, 300}; // on the way, far from both nodes
	CHECK(Cost(common) == 2000 + 2.5f * 2000);
	const u16 width = std::exchange(link.passableWidth, 4000);
	CHECK(Cost(common) == 2000);
	to.flags |= NNF_ACCURATE; // he keeps to the middle of this lane
	CHECK(Cost(common) == 2000 + 2.5f * 2000);
	to.flags &= ~NNF_ACCURATE;
	link.passableWidth = width;
	to.pos.x = 1000;
	toState.owner = 900;
	TPositionMovement position = Make<TPositionMovement>(&actor);
	link.flags |= NLF_COOL;
	CHECK(Cost(position) == 4 * 2000 + 0.5f * 6 * 2000);
	// The place of the enemy, or one that has become free, is no obstacle.
	const CEntity& enemy = *Add(ET_ACTOR);
	toState.owner = decltype(toState.owner)(enemy.dwNumber);
	actor.m_nEnemyIndex = enemy.dwNumber;
	CHECK(Cost(common) == 2000 + 2.5f * 2000);
	actor.m_nEnemyUID = enemy.m_nUID;
	CHECK(Cost(common) == 2000);
	actor.m_nEnemyUID = EntityUid::None;
	g_fAITime = 16;
	CHECK(Cost(common) == 2000);
}

TEST_CASE_FIXTURE(LinkGame,
                  "nobody goes round the house because of a soldier in the doorway, and who has only just stopped there costs nothing") {
	TPositionMovement position = Make<TPositionMovement>();
	const auto costBehind = [&](i32 owner, u16 options) {
		toState = {};
		toState.SetUnPassable(5, owner);
		position.m_wOptions = options;
		return Cost(position);
	};
	CMonster& soldier = *Add(ET_ACTOR)->GetMonster();
	CHECK(costBehind(i32(soldier.dwNumber), 0) == 2000);
	soldier.m_fStillTime = 10;
	CHECK(costBehind(i32(soldier.dwNumber), 0) == (1 + 20) * 2000);
	soldier.m_fStillTime = -1; // he climbs there
	CHECK(costBehind(i32(soldier.dwNumber), 0) == (1 + 20) * 2000);
	const i32 thing = i32(Add(ET_SIMPLEPHYSIC)->dwNumber);
	CHECK(costBehind(thing, 0) == 1000 * 500);
	CHECK(costBehind(thing, NSO_PATIENT) == 1000 * 500);
	CHECK(costBehind(NO_ENTITY, 0) == 1000 * 500); // somebody hasn't got there in time
	CHECK(costBehind(NO_ENTITY, NSO_PATIENT) == (1 + 20) * 2000);
	toState = {};
	toState.Lock();
	CHECK(Cost(position) == 1000 * 500);
}

TEST_CASE_FIXTURE(LinkGame, "whoever isn't a player's enemy goes past him where he stands in a narrow way, enemies rather go round") {
	g_fAITime = 10;
	CActor& actor = static_cast<CActor&>(*Add(ET_ACTOR));
	CMonster& player = *Add(ET_PLAYER)->GetMonster();
	player.m_nParty = EAP_PLAYER;
	toState.SetUnPassable(5, i32(player.dwNumber));
	const TPositionMovement position = Make<TPositionMovement>(&actor);
	actor.m_nParty = EAP_NAZI;
	CHECK(Cost(position) == 1000 * 500);
	for (const EAIParty party : {EAP_REBEL, EAP_NEUTRAL}) {
		actor.m_nParty = party;
		CHECK(Cost(position) == (1 + 6) * 2000);
	}
}

TEST_CASE_FIXTURE(LinkGame,
                  "a leader goes past those who follow him, and they past each other, and don't count them as people in the way") {
	CActor& leader = static_cast<CActor&>(*Add(ET_ACTOR));
	CActor& follower = static_cast<CActor&>(*Add(ET_ACTOR));
	leader.SetName("leader", false);
	follower.m_fStillTime = 10;
	toState.SetUnPassable(5, i32(follower.dwNumber));
	TPositionMovement position = Make<TPositionMovement>(&leader);
	position.m_wOptions &= u16(~NSO_AVOID_LOCKED);
	CHECK(Cost(position) == (1 + 6 + 20) * 2000);
	InitBehaviorPools();
	CVarsContainer words;
	words.Tokenize("follow followbehind run leader");
	follower.m_pRootBehavior = CreateBehavior(behavior_follow, &follower);
	follower.m_pRootBehavior->SetParametrs(words);
	CHECK(Cost(position) == 2000);
	CActor& second = static_cast<CActor&>(*Add(ET_ACTOR));
	CHECK(Cost(Make<TPositionMovement>(&second)) == (1 + 6 + 20) * 2000);
	second.m_pRootBehavior = CreateBehavior(behavior_follow, &second);
	second.m_pRootBehavior->SetParametrs(words);
	CHECK(Cost(Make<TPositionMovement>(&second)) == 2000);
	DeleteBehavior(std::exchange(second.m_pRootBehavior, nullptr));
	toState.Lock(); // by a lorry that has parked there since
	CHECK(Cost(position) == 1000 * 500);
	DeleteBehavior(std::exchange(follower.m_pRootBehavior, nullptr));
	ReleaseBehaviorPools();
}

TEST_CASE_FIXTURE(LinkGame, "some ways may only have a length") {
	TTravelingMovement traveling = Make<TTravelingMovement>();
	TPathLengthMovement shortest = Make<TPathLengthMovement>();
	TFleeToFriendMovement flee = Make<TFleeToFriendMovement>();
	flee.SetDangerCurve(1, 1);
	CHECK(Cost(flee) == 2000);
	traveling.m_fMaxTravel = shortest.m_fLimit = flee.m_fMaxTravel = 5000;
	CHECK(Cost(traveling) == 2000);
	CHECK(Cost(shortest) == 1000);
	CHECK(Cost(flee) == 2000);
	CEntity& door = *Add(ET_DOOREX);
	link.flags |= NLF_DOOR;
	link.door = u16(door.dwNumber);
	CHECK(Cost(shortest) == 1000);
	door.m_dwState |= ESB_LOCKED;
	CHECK(Cost(shortest) == NO_WAY);
	door.m_dwState &= ~ESB_LOCKED;
	traveling.m_fMaxTravel = shortest.m_fLimit = flee.m_fMaxTravel = 4999;
	CHECK(Cost(traveling) == NO_WAY);
	CHECK(Cost(shortest) == NO_WAY);
	CHECK(Cost(flee) == NO_WAY);
}

TEST_CASE_FIXTURE(LinkGame, "links that lead towards a danger cost more") {
	TDangerDistMovement danger = Make<TDangerDistMovement>();
	danger.SetDangerCurve(50, 1);
	danger.m_vDanger = {FAR_AWAY, 0, 0};
	CHECK(Cost(danger) == doctest::Approx(50 * 2000));
	danger.m_vDanger = {-FAR_AWAY, 0, 0};
	CHECK(Cost(danger) == doctest::Approx(2000));
	danger.m_vDanger = {0, 0, FAR_AWAY};
	CHECK(Cost(danger) == doctest::Approx(2 * 50 / 51.0 * 2000));

	danger.SetDangerCurve(1, 1);
	danger.m_fNearRadius = 20000;
	danger.m_fNearWeight = 10;
	danger.m_vDanger = {1000, 0, 0};
	CHECK(Cost(danger) == doctest::Approx(11 * 2000));
	danger.m_vDanger = {-9000, 0, 0};
	CHECK(Cost(danger) == doctest::Approx(6 * 2000));
	danger.m_fMinDangerDist = 10001;
	CHECK(Cost(danger) == NO_WAY);
}

TEST_CASE_FIXTURE(LinkGame, "from cover to cover") {
	TSkulkMovement skulk = Make<TSkulkMovement>();
	TNodeSearchState& state = ground.searchStates[1];
	state.travelled = 0;
	CHECK(Cost(skulk) == 10 * 2000 * 2);
	to.flags = NNF_COVER;
	state.travelled = 20;
	CHECK(Cost(skulk) == doctest::Approx(10 * 2000 / 21.0 * 0.8));
	link.length = 5001;
	CHECK(Cost(skulk) == doctest::Approx(10 * 2 * 10002 / 21.0 * 0.8));

	TNodeSearchState& next = ground.searchStates[2];
	next.parent = 1;
	next.g = 600;
	next.h = 400;
	skulk.UpdateCost(next, to, &link);
	CHECK(next.f == doctest::Approx(800));
	CHECK(next.travelled == 20);
}

TEST_CASE_FIXTURE(LinkGame, "attacks go straight at the goal, or reach it from a side") {
	TDirectAttackMovement direct = Make<TDirectAttackMovement>();
	CHECK(Cost(direct) == 0);
	goal.pos = {10000, 0, 10000};
	CHECK(Cost(direct) == doctest::Approx(20 * (1 - std::sqrt(0.5)) * 2000));
	direct.m_fConeCos = 0.8f;
	CHECK(Cost(direct) == NO_WAY);
	direct.m_fConeCos = 0;
	goal.pos = {-1, 0, 1000};
	CHECK(Cost(direct) == NO_WAY);

	TContactAttackMovement contact = Make<TContactAttackMovement>();
	CHECK(contact.Heuristic(from) == 0);
	CHECK(Cost(contact) == 2000);
	goal.pos = {1000, 0, 8000};
	contact.m_fApproachRadius = 10000;
	contact.m_vApproachDir = {0, 0, 1};
	CHECK(Cost(contact) == doctest::Approx(10 * 0.2 * 2000));
	goal.pos = {1000, 0, 5000};
	CHECK(Cost(contact) == doctest::Approx(10 * 2000));
	contact.m_vApproachDir = {1, 0, 0};
	CHECK(Cost(contact) == 0);
}

TEST_CASE_FIXTURE(LinkGame, "no link costs less than a search relies on") {
	CActor& actor = Occupy();
	link.badCount = 1;
	const auto check = [&](auto criterion) {
		CAPTURE(std::string(typeid(criterion).name()));
		if constexpr (requires { criterion.SetDangerCurve(0.3f, 5); }) {
			criterion.SetDangerCurve(0.3f, 5);
		}
		for (const f32 unpassable : {500.0f, 0.5f}) {
			SetUnpassableCost(unpassable);
			CHECK(std::max(Cost(criterion), 0.0f) >= criterion.GetLeastFactor() * link.length);
		}
		SetUnpassableCost(500);
	};
	for (const f32 setting : {1.0f, -0.1f}) {
		CAPTURE(setting);
		actor.m_PathfinderSettings[1] = setting;
		for (const bool locked : {false, true}) {
			CAPTURE(locked);
			link.flags = u16(locked ? NLF_LOCKED : NLF_COOL);
			TPositionMovement position = Make<TPositionMovement>(&actor);
			position.m_fCoolLinkFactor = 0.7f;
			check(position);
			TDangerDistMovement danger = Make<TDangerDistMovement>(&actor);
			danger.m_vDanger = {FAR_AWAY, 0, 0};
			check(danger);
			TWithdrawalMovement withdrawal = Make<TWithdrawalMovement>(&actor);
			withdrawal.m_vDanger = {-FAR_AWAY, 0, 0};
			withdrawal.m_vAwayDir = {-1, 0, 0};
			check(withdrawal);
			check(Make<TCommonMovement>(&actor));
			check(Make<TFlyMovement>());
			check(Make<TTankMoverMovement>());
			check(Make<TMasterMovement>());
			check(Make<TActorMovement>(&actor));
			check(Make<TAwayMovement>());
			check(Make<TFindEnemyMovement>(&actor));
		}
	}
}

TEST_CASE_FIXTURE(LinkGame, "flying creatures use every link, and a vehicle isn't stopped by its own locks") {
	link.flags |= NLF_FAKE;
	toState.Lock();
	TFlyMovement fly = Make<TFlyMovement>();
	CHECK(Cost(fly) == 2000);
	ground.LockLink(link);
	CHECK(Cost(fly) == 1000 * 500);
	fly.m_pGoalNode = &to;
	CHECK(Cost(fly) == 1000);
	CHECK(TFlyMovement().m_pStorage == g_pFlyNodes);

	link.flags &= u16(~NLF_FAKE);
	TTankMoverMovement tank = Make<TTankMoverMovement>();
	tank.m_wOptions = 0;
	CHECK(Cost(tank) == 2 * 1000 * 500 * 10.0f);
	tank.m_wOwnerId = 40;
	ground.states[1].SetOccupant(40, 5);
	CHECK(Cost(tank) == 2000);
	ground.LockLink(link);
	CHECK(Cost(tank) == 2 * 1000 * 500 * 10.0f);
}

TEST_CASE_FIXTURE(LinkGame, "links that are too small stop a squad; an actor who only asks for the way passes them at a cost") {
	CActor& actor = static_cast<CActor&>(*Add(ET_ACTOR));
	TMasterMovement squad = Make<TMasterMovement>(&actor);
	TActorMovement reach = Make<TActorMovement>(&actor);
	CHECK(Cost(squad) == 1000);
	squad.m_wOptions |= NSO_CHECK_SIZE;
	reach.m_wOptions |= NSO_CHECK_SIZE;
	squad.m_fActorHeight = reach.m_fActorHeight = 1;
	link.flags |= NLF_COOL;
	CHECK(Cost(squad) == NO_WAY);
	CHECK(Cost(reach) == 5 * 1000);
	link.flags = NLF_JUMP;
	CHECK(Cost(reach) == 300 * 1000);
	reach.m_wOptions = 0;
	CHECK(Cost(reach) == 100 * 1000);
	actor.m_dwActorSettings = AIAP_ALLOWJUMP;
	CHECK(Cost(reach) == 1000);
	ground.LockLink(link);
	CHECK(Cost(reach) == 500 * 1000);
}

TEST_CASE_FIXTURE(LinkGame, "a safer node lies on the way to the target, and somebody may use it") {
	CActor& actor = static_cast<CActor&>(*Add(ET_ACTOR));
	TSaferMovement safer = Make<TSaferMovement>(&actor);
	safer.m_vTarget = goal.pos;
	safer.m_vTacticDir = {0, 0, -3};
	safer.m_bUseTacticDir = true;
	safer.SetDangerCurve(0.3f, 5);
	CHECK(Cost(safer) == doctest::Approx(0.3 * 2000));
	safer.m_vTarget = {-FAR_AWAY, 0, 0};
	CHECK(Cost(safer) == doctest::Approx(5 * 2000));
	safer.m_fMaxTravel = 2999;
	CHECK(Cost(safer) == NO_WAY);

	TNavTactic tactic{{0, 0, -1}, 500, NTF_DUCK_SAFER, 0};
	to.tactics = &tactic;
	to.tacticCount = 1;
	to.flags = NNF_COVER;
	TNodeSearchState& state = ground.searchStates[2];
	state.travelled = 1000;
	CHECK(safer.IsGoal(to));
	state.travelled = 999;
	CHECK(!safer.IsGoal(to));
	state.travelled = 5000;
	safer.m_fMinProjection = 2001;
	CHECK(!safer.IsGoal(to));
	safer.m_fMinProjection = 2000;
	CHECK(safer.IsGoal(to));
	safer.m_nForbiddenTactics = NTF_DUCK_SAFER;
	CHECK(!safer.IsGoal(to));
	safer.m_nForbiddenTactics = 0;
	toState.flags = NSF_NO_GOAL;
	CHECK(!safer.IsGoal(to));
	toState.flags = 0;
	tactic.owner = g_fAITime + 1;
	CHECK(!safer.IsGoal(to));
	tactic.owner = g_fAITime;
	tactic.dir = {-1, 0, -1};
	CHECK(safer.IsGoal(to));
	toState.SetUnPassable(5, NO_ENTITY);
	CHECK(!safer.IsGoal(to));

	toState = {};
	TWalkToTPMovement walk = Make<TWalkToTPMovement>(&actor);
	walk.m_vTarget = goal.pos;
	walk.SetDangerCurve(0.3f, 5);
	CHECK(walk.m_vDir.x == -1);
	CHECK(Cost(walk) == doctest::Approx(0.3 * 2000));
}

TEST_CASE_FIXTURE(LinkGame, "away for a length of way, and never to a node where nobody can stand") {
	TAwayMovement away = Make<TAwayMovement>();
	away.m_vDanger = {1000, 0, 700};
	CHECK(Cost(away) == 2000);
	away.m_fMinDangerDist = 701;
	CHECK(Cost(away) == NO_WAY);
	ground.searchStates[2].travelled = 9999;
	CHECK(!away.IsGoal(to));
	ground.searchStates[2].travelled = 10000;
	CHECK(away.IsGoal(to));
	to.flags = NNF_NOSTOP;
	CHECK(!away.IsGoal(to));

	TFindEnemyAwayMovement search = Make<TFindEnemyAwayMovement>();
	search.SetDangerCurve(4, 1);
	search.m_vAwayDir = {-1, 0, 0};
	CHECK(Cost(search) == doctest::Approx(4 * 2000));

	TWithdrawalMovement withdrawal = Make<TWithdrawalMovement>();
	withdrawal.SetDangerCurve(4, 1);
	withdrawal.m_vAwayDir = {1, 0, 0};
	withdrawal.m_vDanger = {-500, 0, 0};
	CHECK(Cost(withdrawal) == doctest::Approx(2000));
	withdrawal.m_vDanger = {500, 0, 0};
	CHECK(Cost(withdrawal) == NO_WAY);
	withdrawal.m_vDanger = {-500, 0, 0};
	withdrawal.m_fCosMax = 0.9f;
	CHECK(Cost(withdrawal) == NO_WAY);
}

TEST_CASE_FIXTURE(LinkGame, "a lost enemy is looked for where nobody has been lately") {
	CActor& actor = static_cast<CActor&>(*Add(ET_ACTOR));
	TFindEnemyMovement search = Make<TFindEnemyMovement>(&actor);
	g_fAITime = 100;
	search.m_vEnemy = {1000, 0, 5000.5f};
	CHECK(search.Heuristic(to) == 5001);
	search.m_vEnemy = {1000, 0, 4999};
	CHECK(search.Heuristic(to) == 1);
	toState.until = 90;
	CHECK(search.Heuristic(to) == 84999);
	toState.owner = i16(actor.dwNumber);
	CHECK(search.Heuristic(to) == 3 * 84999);

	TNodeSearchState& state = ground.searchStates[2];
	state.parent = 1;
	state.g = 10;
	state.h = 100;
	search.UpdateCost(state, to, &link);
	CHECK(state.f == 510);
	CHECK(state.travelled == 4000);
}

TEST_CASE_FIXTURE(LinkGame, "shooting while moving keeps the distance to the target") {
	TStrafeMovement strafe = Make<TStrafeMovement>();
	const struct {
		f32 distance;
		f32 cost;
	} cases[] = {{6000, NO_WAY}, {7000, 2000}, {8500, 1000}, {10000, 0}, {11500, 1000}, {13001, NO_WAY}};
	for (const auto& c : cases) {
		CAPTURE(c.distance);
		strafe.m_vTarget = {1000, 0, c.distance};
		CHECK(Cost(strafe) == c.cost);
	}
	strafe.m_vTarget = {1000, 0, 10000};
	strafe.m_fOverRange = 0;
	CHECK(Cost(strafe) == 0);

	ground.searchStates[2].travelled = 4999;
	CHECK(!strafe.IsGoal(to));
	ground.searchStates[2].travelled = 5000;
	CHECK(strafe.IsGoal(to));
	strafe.m_bRoam = false;
	ground.searchStates[2].travelled = 0;
	CHECK(strafe.IsGoal(to));
	CHECK(!strafe.IsGoal(ground.nodes[0]));
	strafe.m_fStrafeRadius = 1999;
	CHECK(Cost(strafe) == NO_WAY);
}

TEST_CASE("from a place to shoot from, no grate stops the shots at the target, whose height the actor can aim at") {
	LinkGame level("box -2000 -1000 5000  2000 1000 5100 surface 1 pass see\n");
	CActor& actor = static_cast<CActor&>(*level.Add(ET_ACTOR));
	CAttackBrain brain(nullptr);
	actor.m_pAttackBrain = &brain;
	TStrafeMovement strafe = level.Make<TStrafeMovement>(&actor);
	strafe.m_bRoam = false;
	strafe.m_bFireCheck = true;
	strafe.m_vTraceMins = {-300, -55, -300};
	strafe.m_vTraceMaxs = {300, 55, 300};
	strafe.m_vTraceEnd = {1000, 0, 4500};
	brain.m_dwFlags = ABF_AIM_VALID;
	brain.m_vAimPoint = {1000, 999, 1000};
	actor.m_fYawRotateLimit[0] = 45;
	CHECK(strafe.IsGoal(level.to));
	brain.m_vAimPoint.y = 1001;
	CHECK(!strafe.IsGoal(level.to));
	brain.m_vAimPoint.y = -1001;
	CHECK(strafe.IsGoal(level.to));
	actor.m_fYawRotateLimit[1] = 45;
	CHECK(!strafe.IsGoal(level.to));
	brain.m_vAimPoint.y = 0;
	strafe.m_vTraceEnd = {1000, 0, 5100};
	CHECK(strafe.IsGoal(level.to));
	strafe.m_vTraceEnd = {1000, 0, 5500};
	CHECK(!strafe.IsGoal(level.to));
	brain.m_dwFlags = 0; // he only knows from others where the target is
	CHECK(!strafe.IsGoal(level.to));
	actor.m_pAttackBrain = nullptr;
}
