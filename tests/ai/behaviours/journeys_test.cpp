// Behaviours that run to cover, to friends, or after a marker with a vehicle.
#include "game/core/parties.h"
#include "game/creatures/vehicles/technics.h"
#include "tests/ai/behaviours/hunt_game.h"

struct JourneyGame : HuntGame {
	TNavTactic tactic{{-1, 0, 0}, 500, NTF_WALL_SAFER, 0};

	JourneyGame() { hunter.room = 0; }
	~JourneyGame() {
		if (attack) {
			attack->Stop();
		}
	}
	// Begins at one of the nodes, after ending what he did before.
	u32 Begin(const char* line, i32 node, i32 seconds) {
		if (CBehavior* before = std::exchange(attack, nullptr)) {
			before->Stop();
			DeleteBehavior(before);
		}
		Place(hunter, ground.nodes[node].pos);
		g_nAIFrame++;
		return Run(line, seconds);
	}
	i32 GetNode() { return ground.FindNode(hunter.origin)->id; }
	void AddCover(i32 node) {
		ground.nodes[node].flags = NNF_COVER;
		ground.nodes[node].tactics = &tactic;
		ground.nodes[node].tacticCount = 1;
	}
};

TEST_CASE_FIXTURE(JourneyGame, "He runs to free cover, though he is alone, and though it hides him from nobody") {
	CHECK(Begin("walktoneartp", 2, 1) == ebrPathNotFound);
	AddCover(1);
	AddCover(4);
	CHECK(Begin("walktoawaytp", 2, 10) == ebrGoalReached);
	CHECK(GetNode() == 1);
	CHECK(Begin("walktoclosetp", 2, 10) == ebrGoalReached);
	CHECK(GetNode() == 4);
	ground.nodes[3].FindLink(4)->flags ^= NLF_CLIMBHI; // nobody would climb for him
	CHECK(Begin("walktoclosetp", 2, 10) == ebrPathNotFound);
	ground.nodes[3].FindLink(4)->flags ^= NLF_CLIMBHI;
	tactic.owner = g_fAITime + 100;
	CHECK(Begin("walktoclosetp", 2, 10) == ebrPathNotFound);
}

TEST_CASE_FIXTURE(JourneyGame, "He withdraws behind the others of his squad") {
	CHECK(Begin("withdrawal", 3, 1) == ebrResultError);
	CActor other;
	Place(other, ground.nodes[0].pos);
	const i32 slot = squad.m_Friends.Take();
	squad.m_Friends[slot].m_pActor = &other;
	CHECK(Begin("withdrawal 5000 1000", 3, 0) == 0);
	CHECK(attack->m_pMoveGoal == &ground.nodes[1]);
	CHECK(Begin("withdrawal 5000 1000", 3, 20) == ebrGoalReached); // no node is left behind him
	CHECK(GetNode() <= 1);
	CHECK(Begin("withdrawal 5000 100000", 3, 0) == 0);
	CHECK(attack->Evaluate());
	CHECK(attack->TakeResult() == ebrEnemyIsNear);
	squad.m_Friends.Release(slot);
}

TEST_CASE_FIXTURE(JourneyGame, "He flees to a friend of another squad, and tells him about his enemies") {
	enemy.origin = {BEGIN - 5000, 0, 0};
	TellOfEnemy();
	CTAIMaster others;
	CActor& other = static_cast<CActor&>(*Add(ET_ACTOR, ground.nodes[7].pos));
	CActor& comrade = static_cast<CActor&>(*Add(ET_ACTOR, ground.nodes[2].pos));
	hunter.m_nParty = other.m_nParty = comrade.m_nParty = EAP_NAZI;
	comrade.m_pMaster = &squad;
	other.m_pMaster = &others;
	CMonster& known = static_cast<CMonster&>(*Add(ET_ACTOR, enemy.origin));
	squad.m_Enemies[hunter.m_nEnemyRecord].m_Entity = TEntityRef(&known);

	CHECK(Begin("fleetofriend 0.5", 0, 1) == ebrResultError);
	attack->Stop();
	CHECK(hunter.GetArmor() == 0);
	other.m_dwState |= ESB_DELETED; // but not to one who is about to vanish
	CHECK(Begin("fleetofriend", 0, 1) == ebrResultError);
	attack->Stop();
	other.m_dwState &= ~ESB_DELETED;
	CHECK(Begin("fleetofriend", 0, 1) == 0);
	CHECK(hunter.GetArmor() == 200);
	CHECK(Begin("fleetofriend", 0, 10) == ebrGoalReached);
	CHECK(Distance(hunter.origin, other.origin) < 10000);
	CHECK(others.FindEnemyByUID(known.m_nUID) != -1);
	attack->Stop();
	CHECK(hunter.GetArmor() == 50);
	other.m_pMaster = comrade.m_pMaster = nullptr;
}

TEST_CASE_FIXTURE(JourneyGame, "A driver follows his marker on wide ways, as long as he has his vehicle") {
	CEntity& tank = *Add(ET_CUSTOM);
	tank.SetName("tank", false);
	enemy.SetName("flag", false);
	const f32 cost = GetUnpassableCost();
	CHECK(Begin("tankmover nothing flag", 0, 1) == ebrResultError);
	CHECK(Begin("tankmover tank flag", 0, 20) == ebrGoalReached);
	CHECK(GetNode() >= 6);
	CHECK(GetUnpassableCost() == cost);
	auto& lorry = static_cast<CTechnics&>(*Add(ET_TECHNICS));
	lorry.SetName("lorry", false);
	lorry.m_LinkLocker.Lock({{-1000, 0, -1000}, {100000, 1000, 1000}}, {}); // where it stands
	CHECK(Begin("tankmover lorry flag", 0, 1) == 0);
	CHECK(!lorry.m_LinkLocker.IsLocked()); // or he would look for a way round his own vehicle

	// He stops before one that is parked on a road without room, and drives on when it is gone.
	tank.localBox = lorry.m_LocalBox = {{-1500, 0, -600}, {1500, 1500, 600}};
	lorry.m_eTechKind = ETK_VEHICLE;
	lorry.origin = ground.nodes[5].pos;
	for (const i32 node : {2, 4}) {
		CHECK(Begin("tankmover tank flag", node, 0) == 0);
		CHECK(attack->Evaluate());
		CHECK(bool(hunter.m_dwActorControl & AICS_MOVE) == (node == 2));
	}
	// One that nobody drives, such as a wreck, may be scraped.
	lorry.origin.z += 1100;
	CHECK(Begin("tankmover tank flag", 4, 0) == 0);
	CHECK(attack->Evaluate());
	CHECK((hunter.m_dwActorControl & AICS_MOVE) != 0);
	lorry.origin.z -= 1100;

	// Behind a row of parked ones that begins at his goal he has arrived.
	auto& first = static_cast<CTechnics&>(*Add(ET_TECHNICS, enemy.origin));
	first.m_LocalBox = lorry.m_LocalBox;
	first.m_eTechKind = ETK_VEHICLE;
	CHECK(Begin("tankmover tank flag", 4, 0) == 0);
	CHECK(!attack->Evaluate());
	CHECK(attack->TakeResult() == ebrGoalReached);
	first.dwFlags |= EF_HIDDEN;
	CHECK(Begin("tankmover tank flag", 4, 0) == 0);
	CHECK(attack->Evaluate());
	lorry.dwFlags |= EF_HIDDEN;
	CHECK(GoOn(20) == ebrGoalReached);

	// Who has come to a road below his own looks for another way.
	CHECK(Begin("tankmover tank flag", 0, 1) == 0);
	auto& drive = static_cast<CTAIBaseBehavior&>(*attack);
	CHECK(!drive.PathNotActual(enemy.origin));
	hunter.origin.y -= 2000;
	CHECK(drive.PathNotActual(enemy.origin));

	for (i32 i = 0; i < ground.linkCount; i++) {
		ground.links[i].passableWidth = 10;
	}
	hunter.localBox = {{-300, 0, -300}, {300, 1500, 300}};
	CHECK(Begin("tankmover tank flag", 0, 1) == 0);
	CHECK((hunter.m_dwActorControl & AICS_MOVE) == 0);
	tank.m_nUID = EntityUid(int(tank.m_nUID) + 1000); // somebody else has its place now
	CHECK(!attack->Evaluate());
	CHECK(attack->TakeResult() == ebrResultError);
}

TEST_CASE_FIXTURE(JourneyGame, "Nobody has a light to switch on yet") {
	CHECK(Begin("activatelight 60000 dim", 0, 1) == ebrUnused);
	CHECK(Printed("ActivateLight error: {on|off} allowed"));
	CHECK(!attack->HasBegun());
}
