#include <memory>

#include "engine/console.h"
#include "engine/game_import.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/ai/brain/params/leader_criteria.h"
#include "game/ai/brain/params/tai_param_pool.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/master_pool.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/weapons/ai_item_info.h"
#include "tests/ai/ai_level.h"
#include "tests/ai/brain/test_brain.h"

// --- Kept values ---

// A squad that stores the values that its brain reads.
struct KeepingSquad {
	KeepingSquad() {
		g_MasterPool.Create(1);
		master = g_MasterPool.AllocMaster();
		REQUIRE(master);
	}
	~KeepingSquad() { g_MasterPool.Destroy(); }

	CTAIMaster* master;
};

TEST_CASE("a value is kept for its time, and for each argument") {
	BrainGame game;
	REQUIRE(game.LoadText(With(SMALL_BRAIN, "weight 50", "weight sum ( Morale Digit:3 )")));
	KeepingSquad squad;
	CTAIMaster& master = *squad.master;
	const TAITerm morale = {param_Morale, 0, 0.5f, 10};
	g_fAITime = 3;
	CHECK(EvaluateTerm(morale, master) == 60);
	master.m_fMorale = 40;
	g_fAITime = 3.4f;
	CHECK(EvaluateTerm(morale, master) == 60);
	g_fAITime = 3.5f; // the very moment
	CHECK(EvaluateTerm(morale, master) == 30);
	master.m_fMorale = 20;
	ForgetParam(master, param_Morale);
	CHECK(EvaluateTerm(morale, master) == 20);

	for (u32 digit = 0; digit <= 100; digit++) {
		CHECK(ReadParam(master, param_Digit, digit) == digit);
	}
	// The brain doesn't read this one: it is measured each time.
	for (i32 count = 1; count < 3; count++) {
		master.m_Enemies.Take();
		CHECK(ReadParam(master, param_CountOfEnemy, 0) == count);
	}
	// This refers to nobody.
	CHECK(ReadParam(master, param_EnemyAvgDist, 0) == 0);
	CHECK(ReadParam(master, param_RoleHealth, 0) == 0);

	InitParamHandle(master.m_GlobalParamBlock.handles[TAIParamTable[param_Morale].scopeIndex], param_Morale);
	CHECK(game.Printed("Attempt to initialize not clear TAI parametr Morale"));
}

TEST_CASE("each friend has values of its own") {
	BrainGame game;
	REQUIRE(game.LoadText(With(SMALL_BRAIN, "role one mandatory", "role one mandatory\n\t\tsuits RoleHealth")));
	CActor actors[2];
	KeepingSquad squad;
	CTAIMaster& master = *squad.master;
	for (CActor& actor : actors) {
		master.m_Friends[master.m_Friends.Take()].m_pActor = &actor;
	}
	actors[0].m_fHealth = 100;
	actors[1].m_fHealth = 30;
	const auto evaluate = [&](i32 slot) {
		master.m_nCurrentFriend = slot;
		return EvaluateTerm({param_RoleHealth, 0, 2, 1}, master);
	};
	g_fAITime = 5;
	CHECK(evaluate(0) == 201);
	actors[0].m_fHealth = 42.9f;
	CHECK(evaluate(1) == 61);
	g_fAITime = 5.08f;
	CHECK(evaluate(0) == 201);
	g_fAITime = 5.11f;
	CHECK(evaluate(0) == 85);
}

TEST_CASE("a level whose brain file is none has no templates, and plays on") {
	SampleFolder sample;
	TestGame game;
	gm->pConsole->SetVariableString("ai_taibrainfile", "brain.txt");
	REQUIRE(game.host.StartLevel("sample") == "");
	CHECK(game.Printed("TAI brain header error: bad signature"));
	CHECK(game.Printed("AI system: can`t load TAI brain file brain.txt"));
	game.host.RunFrames(5);
	REQUIRE(g_pAIManager);
	CHECK(g_pAIManager->m_Brain.m_Templates.GetCount() == 0);
}

TEST_CASE("a pool gives the element that came back last, and nothing when it is full") {
	TestHost host;
	CTAIParamPool pool;
	const i32 empty = pool.GetTotalBytes();
	pool.Init(2, 3);
	CHECK(pool.GetTotalBytes() == empty + 3 * (2 * 8 + 2));
	TAIParamHandle handles[4];
	for (TAIParamHandle& handle : handles) {
		pool.Alloc(handle);
	}
	CHECK(handles[0].element == 0);
	CHECK(handles[2].element == 2);
	CHECK(handles[3].IsClear());
	CHECK(pool.GetUsedBytes() == pool.GetTotalBytes());
	handles[2].values[1].value = 5;
	pool.Free(handles[2].element);
	pool.Free(handles[0].element);
	pool.Alloc(handles[0]);
	pool.Alloc(handles[2]);
	CHECK(handles[0].element == 0);
	CHECK(handles[2].element == 2);
	CHECK(handles[2].values[1].value == 0);
	pool.Term();
	CHECK(pool.GetTotalBytes() == empty);
	pool.Term();
}

// --- What is measured ---

// Two friends, who see three enemies.
struct Fight {
	Fight() {
		g_fAITime = 100;
		for (i32 i = 0; i < 2; i++) {
			CTAIFriend& member = master->m_Friends[master->m_Friends.Take()];
			actors[i] = std::make_unique<CActor>();
			member.m_pActor = actors[i].get();
			member.m_fAvgDist = f32(1000 + i * 500);
			member.m_fMaxDist = f32(2000 + i * 500);
			member.m_fMinDist = f32(500 - i * 100);
			member.m_nAvgEVis = 10 + i * 20;
			member.m_nAvgFCover = 70 - i * 20;
			member.m_nAvgDir = 50;
		}
		actors[0]->m_fHealth = 150;
		actors[1]->m_fHealth = 42.9f;
		const i32 seen[] = {30, 70, 70}, states[] = {AES_ACTUAL, AES_TRUE, AES_TRUE}, weapons[] = {EWT_RIFLE, EWT_RIFLE, EWT_PISTOL};
		for (i32 i = 0; i < 3; i++) {
			CTAIEnemy& enemy = master->m_Enemies[master->m_Enemies.Take()];
			enemy.m_nState = states[i];
			enemy.m_nWeaponType = weapons[i];
			enemy.m_nHealthEstimate = i == 1 ? 120 : 40;
			enemy.m_fAvgDist = f32(3000 - i * 1000);
			enemy.m_nAvgFVis = seen[i];
			enemy.m_nAvgECover = 10 * i;
			enemy.m_fLastSeen = f32(90 + i * 2);
			enemy.m_EVis[0] = 30;
			enemy.m_EVis[1] = 51;
			master->m_Friends[1].m_FVis[i].value = seen[i];
			master->m_PairDist[1][i] = f32(i == 0 ? 1000 : i == 1 ? 3000 : 500);
		}
		TEnemyReachment& way = master->m_Friends[1].m_Reach[2];
		way.m_shCount = 3;
		way.m_shFullCount = 7;
		master->m_Friends[1].m_fReachTime[2] = 1000;
		const i32 alarms[] = {eatShots, eatBoom, eatShots};
		for (i32 i = 0; i < 3; i++) {
			TAIAlarm& alarm = master->m_Alarms[master->m_Alarms.Take()];
			alarm.m_nType = alarms[i];
			alarm.m_fEndTime = f32(110 - i * 6);
			alarm.m_fValue = f32(100 * i);
		}
		master->m_nCurrentFriend = 1;
		master->m_nCurrentEnemy = 2;
		master->m_nSeniorFriend = 1;
	}

	std::unique_ptr<CActor> actors[2];
	const std::unique_ptr<CTAIMaster> master = std::make_unique<CTAIMaster>();
};

struct FightingSquad : TestGame, Fight {};

TEST_CASE("facts about a fight") {
	const struct {
		ETAIParam fact;
		u32 argument;
		f32 value;
	} cases[] = {
		{param_CountOfFriend, 0, 2},
		{param_CountOfEnemy, 0, 3},
		{param_WeaponCountForEnemy, EWT_RIFLE, 2},
		{param_MaxAvgDistToFriend, 0, 1500},
		{param_AvgMaxDistToFriend, 0, 2250},
		{param_MinMinDistToFriend, 0, 400},
		{param_MaxAvgDistToEnemy, 0, 3000},
		{param_AvgFVis, 0, 170 / 3.0f},
		{param_MinEVis, 0, 10},
		{param_SumEnemyHealths, 0, 200},
		{param_SumFriendHealths, 0, 142},
		{param_MinFriendHealths, 0, 42},
		{param_RelativeEnemyState, AES_TRUE, 200 / 3.0f},
		{param_AbsoluteEnemyState, AES_TRUE, 2},
		{param_AbsoluteEnemyState, 5, 0},
		{param_AvgEnemyTime, 0, 8},
		{param_MinEnemyTime, 0, 6},

		{param_RoleHealth, 0, 42},
		{param_RoleMinDist, 0, 400},
		{param_RoleMaxFVis, 0, 70},
		{param_RoleAvgFVis, 0, 170 / 3.0f},
		{param_RoleAvgDistToEnemyWithWeapon, EWT_RIFLE, 2000},
		{param_RoleAvgDistToEnemyWithWeapon, EWT_MGUN, 0},
		{param_RoleIsWounded, 0, 0},
		{param_RoleCurrentBehavior, 0, 0},
		{param_RoleIsLeader, 22, 100},
		{param_RoleIsLeader, 24, 0},
		{param_RoleDistToEnemyLeader, 4, 3000}, // the farthest from this friend
		{param_RoleDistToEnemyLeader, 5, 500},

		{param_EnemyHealths, 0, 40},
		{param_EnemyWeapon, EWT_PISTOL, 100},
		{param_EnemyTime, 0, 6},
		{param_EnemyState, AES_TRUE, 100},
		{param_EnemyAvgEVis, 0, 40.5f},
		{param_EnemyRoleDist, 0, 500},
		{param_EnemyRoleFVis, 0, 70},
		{param_EnemyRoleEVis, 0, 51},
		{param_EnemyRolePathNodesCount, 0, 7}, // also those behind what bars the way
		{param_EnemyIsLeader, 5, 100},         // the nearest on the average
		{param_EnemyIsLeader, 23, 0},
		{param_EnemyDistToFriendLeader, 22, 500},

		{param_HealthsFriendLeader, 2, 42},
		{param_HealthsFriendLeader, 3, 100},
		{param_HealthsEnemyLeader, 1, 100}, // estimates may go beyond
		{param_HealthsEnemyLeader, 0, 40},
		{param_AvgDistToEnemyLeader, 0, 3000}, // the first of two that are equally weak
		{param_TimeEnemyLeader, 20, 10},
		{param_StateEnemyLeader, 4 + 25 * AES_ACTUAL, 100},
		{param_StateEnemyLeader, 4 + 25 * AES_TRUE, 0},
		{param_AvgDistToFriendLeader, 23, 1000}, // an enemy's criterion counts by its slot

		{param_AlarmCount, 0, 3},
		{param_AlarmTypeCount, eatShots, 2},
		{param_AvgAlarmTime, 0, 4},
		{param_MinAlarmTime, 0, -2}, // over, but still known
		{param_AvgAlarmTypeTime, eatShots, 4},
		{param_MaxAlarmTypeTime, eatSteps, 0},
		{param_MaxAlarmTypeDistance, eatShots, 200},
		{param_CTFRoleHasFlag, 0, 0},
	};
	FightingSquad squad;
	for (const auto& c : cases) {
		CAPTURE(TAIParamTable[c.fact].name);
		CAPTURE(c.argument);
		CHECK(ReadParam(*squad.master, c.fact, c.argument) == doctest::Approx(c.value));
	}
}

// In a level, where other creatures take part.
struct FightingLevel : AILevel, Fight {
	FightingLevel() {
		master->m_nParty = EAP_NAZI;
		for (auto& actor : actors) {
			actor->m_pMaster = master.get();
			Enter(*actor, 0);
		}
		for (i32 i = 0; i < 3; i++) {
			master->m_Enemies[i].m_vPos = {50000, 0, 0};
			master->m_Enemies[i].m_nRoom = 0;
			master->m_Enemies[i].m_Entity.uid = EntityUid(i + 1);
		}
	}
	~FightingLevel() {
		for (CActor* actor : entered) {
			actor->m_pMaster = nullptr;
			g_pAIManager->UnregisterMonster(actor);
		}
	}
	void Enter(CActor& actor, f32 x) {
		actor.origin = {x, 0, 0};
		actor.room = 0;
		actor.m_nParty = EAP_NAZI;
		g_pAIManager->RegisterMonster(&actor);
		entered.push_back(&actor);
	}

	std::vector<CActor*> entered;
};

TEST_CASE("others of the party count when they are near, and free to help") {
	CActor helper, stranger, busy;
	FightingLevel level;
	CTAIMaster& master = *level.master;
	CTAIMaster other;
	level.Enter(helper, 5000);
	level.Enter(stranger, 100);
	stranger.m_nParty = EAP_REBEL;
	level.Enter(busy, 46000);
	busy.m_pMaster = &other;
	CHECK(ReadParam(master, param_CountOfPartyMembers, 0) == 3);
	helper.origin.x++;
	CHECK(ReadParam(master, param_CountOfPartyMembers, 0) == 2);
	CHECK(ReadParam(master, param_PartyMembersInvolved, 1) == 3);
	CHECK(ReadParam(master, param_PartyMembersAroundEnemys, 0) == 0);

	// The other squad joins in with its template's step.
	TAITemplate plan;
	REQUIRE(plan.steps.Allocate(1, TAG_AI));
	plan.steps[0].involvement = TAITemplateStep::InvolvedForParty;
	other.m_pTemplate = &plan;
	other.m_nStep = 0;
	CHECK(ReadParam(master, param_PartyMembersInvolved, 1) == 4);
	CHECK(ReadParam(master, param_PartyMembersAroundEnemys, 0) == 1);
}

struct TestItem : CEntity {
	struct Info : CAIItemInfo {};

	TestItem(i32 type, const QVec3& place) {
		info.m_nItemType = type;
		info.m_nValue = 0;
		origin = place;
		room = 0;
		m_dwState |= ESB_ACTIVE;
		info.m_nAIIndex = g_pAIManager->RegisterItem(this);
	}
	~TestItem() override { g_pAIManager->UnregisterItem(this); }
	CAIItemInfo* GetItemInfo() override { return &info; }

	Info info;
};

TEST_CASE("items around a friend") {
	FightingLevel level;
	CTAIMaster& master = *level.master;
	REQUIRE(g_pGroundNodes->nodeCount > 0);
	const QVec3 place = g_pGroundNodes->nodes[0].pos;
	level.actors[1]->origin = place;
	const f32 before = ReadParam(master, param_RoleDetectItemsAroundCount, 0);
	TestItem ammo(AIT_AMMO, place), flag(AIT_FLAG, place), sleeping(AIT_AMMO, place), far(AIT_AMMO, {place.x + 5001, place.y, place.z});
	sleeping.m_dwState &= ~ESB_ACTIVE;
	CHECK(ReadParam(master, param_RoleDetectItemsAroundCount, 0) == before + 2);
	CHECK(ReadParam(master, param_RoleItemsCountAround, 3) == 1);
	CHECK(ReadParam(master, param_RoleItemsCountAround, 5) == 1);
	CHECK(ReadParam(master, param_RoleItemsCountAround, 7) == 1);
	flag.info.m_nValue = 1; // another team's
	CHECK(ReadParam(master, param_RoleItemsCountAround, 5) == 0);
	CHECK(ReadParam(master, param_RoleItemsCountAround, 4) == 0);
}

TEST_CASE("the neighbours take on the enemies that they are closer to") {
	FightingLevel level;
	CTAIMaster& master = *level.master;
	CActor strong;
	strong.m_fHealth = 100;
	CTAIMaster other;
	other.m_Friends[other.m_Friends.Take()].m_pActor = &strong;
	TAITemplate plan;
	REQUIRE(plan.steps.Allocate(1, TAG_AI));
	other.m_pTemplate = &plan;
	other.m_nStep = 0;
	for (i32 i = 0; i < 2; i++) {
		CTAIEnemy& enemy = other.m_Enemies[other.m_Enemies.Take()];
		enemy.m_Entity.uid = EntityUid(i + 1);
		enemy.m_fAvgDist = 2500; // of 3000 and 2000
	}
	CHECK(ReadParam(master, param_NearestMasterInvolved, 0) == 0);
	master.m_nNearestMaster = g_pAIManager->m_Masters.Take();
	g_pAIManager->m_Masters[master.m_nNearestMaster] = &other;
	CHECK(ReadParam(master, param_NearestMasterInvolved, 0) == 0);
	plan.steps[0].involvement = TAITemplateStep::InvolvedForNeighbours;
	CHECK(ReadParam(master, param_NearestMasterInvolved, 0) == 0); // weaker than this squad
	level.actors[0]->m_fHealth = 1;
	CHECK(ReadParam(master, param_NearestMasterInvolved, 0) == doctest::Approx(100 / 3.0f));
	other.m_Friends.Release(0);
	g_pAIManager->m_Masters.Release(master.m_nNearestMaster);
}

TEST_CASE("an empty squad has nothing to measure") {
	TestGame game;
	const auto manager = std::make_unique<CAIManager>();
	g_pAIManager = manager.get();
	const auto master = std::make_unique<CTAIMaster>();
	for (i32 row = 0; row < TAI_PARAM_COUNT; row++) {
		const bool isAboutSquad = TAIParamTable[size_t(row)].scope == TAIParamScope::Squad;
		if (isAboutSquad && row != param_Random && row != param_Morale && row != param_NearestMasterInvolved && row != param_MonsterType &&
		    row != param_Variable && row != param_NormalVariable) {
			CAPTURE(TAIParamTable[size_t(row)].name);
			CHECK(ReadParam(*master, row, 0) == 0);
		}
	}
	g_pAIManager = nullptr;
}

TEST_CASE("a leader stays for a while, unless he leaves") {
	FightingSquad squad;
	CTAIMaster& master = *squad.master;
	static constexpr i32 WEAKEST_ENEMY = 0;
	CHECK(GetLeader(master, WEAKEST_ENEMY) == 0);
	master.m_Enemies[1].m_nHealthEstimate = 1;
	g_fAITime += 0.5f;
	CHECK(GetLeader(master, WEAKEST_ENEMY) == 0);
	g_fAITime += 0.1f;
	CHECK(GetLeader(master, WEAKEST_ENEMY) == 1);
	master.m_Enemies.Release(1);
	CHECK(GetLeader(master, WEAKEST_ENEMY) == 0);
}
