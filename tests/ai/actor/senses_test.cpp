// What actors see, hear and remember, and how they react to threats and obstacles.
#include <algorithm>
#include <utility>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/squads/tai_master.h"
#include "game/core/ai_timer.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/ai_projectile_info.h"
#include "tests/ai/actor/actor_game.h"

namespace {

// The guard is awake and looks along +x, where a player may stand.
struct WatchGame : ActorGame {
	explicit WatchGame(const std::string& settings = "") : ActorGame("", "side nazi\nmonstertype soldier\n" + settings) {
		host.frameMilliseconds = 20;
		actor->AIC_WakeUp();
		if (actor->m_pMaster) {
			actor->m_pMaster->ForgetActor(actor); // the squad that the level has given him
		}
		actor->m_pMaster = &squad;
		actor->m_nMasterSlot = squad.m_Friends.Take();
		squad.m_Friends[actor->m_nMasterSlot].SetActor(actor);
	}
	~WatchGame() {
		host.frameMilliseconds = 16;
		actor->m_pMaster = nullptr;
		squad.m_Friends.Reset();
	}

	CMonster& Connect(const QVec3& place) {
		host.ConnectClient(0, "Visitor");
		CEntity* body = nullptr;
		for (CEntity* entity : g_pEM->m_Entities) {
			body = entity->m_dwType == ET_PLAYER ? entity : body;
		}
		REQUIRE(body);
		Put(*body, place);
		return *body->GetMonster();
	}
	CTAIMaster squad;
	static void Put(CEntity& body, const QVec3& place) { body.SetOrigin(place); }
	// AI seconds until the actor notices an enemy; -1 when that takes more than two.
	f32 WaitForDetection() {
		const f32 start = g_fAITime;
		while (g_fAITime < start + 2) {
			host.RunFrames(1);
			if (actor->m_dwActorState & (AISS_ENEMYDETECTED | AISS_DETECTENEMY)) {
				return g_fAITime - start;
			}
		}
		return -1;
	}
};

} // namespace

TEST_CASE("An enemy in plain view is noticed after the time that a calm actor needs, and earlier by an alarmed one") {
	for (bool isAlarmed : {false, true}) {
		WatchGame game("memorysettings 0.5 1.5 10 2 7000 10000 2000 1000");
		CActor& actor = *game.actor;
		CMonster& player = game.Connect(actor.origin - QVec3{60000, 0, 0}); // behind his back
		game.host.RunFrames(5);
		REQUIRE(!(actor.m_dwActorState & AISS_DETECTENEMY));
		QVec3 forward = actor.GetLookDirection();
		forward.y = 0;
		const QVec3 place = actor.origin + Normalized(forward) * 5000;
		actor.ResetAlarmState();
		if (isAlarmed) {
			actor.RaiseAlarm(place, eatBoom, nullptr, 0);
		}
		game.Put(player, place);
		const f32 delay = game.WaitForDetection();
		CHECK(delay >= (isAlarmed ? 0.18f : 0.33f));
		CHECK(delay <= (isAlarmed ? 0.36f : 0.61f));
	}
}

TEST_CASE("Alarms: the one that lasts longest counts, and news from the same source moves it") {
	WatchGame game;
	CActor& actor = *game.actor;
	actor.ClearAlarm();
	CEntity* source = g_pEM->Create(ET_DUMMY);
	QVec3 place;
	i32 type = eatNone;
	actor.RaiseAlarm({100, 0, 0}, eatDamage, source, 5);
	REQUIRE(actor.AIR_AlarmInFrame(place, type));
	CHECK(type == eatDamage);
	const f32 expiry = actor.m_fAlarmExpiry;
	actor.RaiseAlarm({200, 0, 0}, eatDamage, source, 5);
	CHECK(actor.m_vAlarmPos.x == 200);
	CHECK(actor.m_fAlarmExpiry == expiry);
	g_fAITime = expiry + 1;
	CHECK(!actor.AIR_HasAlarm());
	CHECK(actor.m_nAlarmType == eatNone);
}

TEST_CASE("Developers see an actor's target, and that he is no longer sure where his enemy is") {
	WatchGame game;
	CActor& actor = *game.actor;
	const auto draws = [&](DrawnShape::Kind kind, const std::string& measures) {
		game.recorder.drawn.clear();
		actor.DrawAIDebug();
		return std::ranges::any_of(game.recorder.drawn, [&](const DrawnShape& shape) {
			return shape.kind == kind && shape.colour == 0xFFFF0000 && shape.text.find(measures) != std::string::npos;
		});
	};
	const std::string question = "texture=" + std::to_string(g_pAIManager->m_hMarkerQuestion) + " ";
	CHECK(!draws(DrawnShape::Sprite, question));
	actor.m_EnemyMemory.m_nEnemyMemoryState = EMS_DOUBTFUL;
	CHECK(draws(DrawnShape::Sprite, question));
	CHECK(draws(DrawnShape::Box, ""));
}

TEST_CASE("Noises alarm by their distance, from enemies only, and not twice at once") {
	WatchGame game("sensitivity 20 10 1 0\nalarmdistance Steps 10000");
	CActor& actor = *game.actor;
	CMonster& player = game.Connect(actor.origin - QVec3{9000, 0, 0});
	game.host.RunFrames(2);
	const auto hear = [&](i32 type) {
		EventPtr event = NewEvent(ET_AISound);
		event->args.AddInt(player.dwNumber);
		event->args.AddInt(type);
		const bool isIgnored = actor.IgnoresEvent(*event);
		actor.ResetAlarmState();
		actor.Send(std::move(event));
		return !isIgnored && actor.m_nAlarmType == type;
	};
	const auto calm = [&] {
		std::fill(std::begin(actor.m_fNextHearTime), std::end(actor.m_fNextHearTime), 0.0f);
		actor.m_nNoiseFrame = -1;
	};
	calm();
	CHECK(hear(eatSteps));
	CHECK(!hear(eatSteps));
	std::fill(std::begin(actor.m_fNextHearTime), std::end(actor.m_fNextHearTime), 0.0f);
	CHECK(!hear(eatSteps)); // one as near is on its way in this frame
	calm();
	game.Put(player, actor.origin - QVec3{10100, 0, 0});
	CHECK(!hear(eatSteps));
	game.Put(player, actor.origin - QVec3{5000, 0, 0});
	const auto hostile = std::exchange(player.m_nParty, actor.m_nParty);
	CHECK(!hear(eatSteps));
	player.m_nParty = hostile;
	game.Put(player, actor.origin - QVec3{9000, 0, 0});
	CHECK(hear(eatSteps)); // a friend's steps, though nearer, don't drown them
}

TEST_CASE("A friend's shots tell where he believes his enemy to be, not where that one has hidden") {
	WatchGame game("sensitivity 20 10 1 0");
	CActor &actor = *game.actor, &friendly = static_cast<CActor&>(*g_pEM->Create(ET_ACTOR));
	CMonster& player = game.Connect(actor.origin - QVec3{9000, 0, 0});
	game.host.RunFrames(2);
	friendly.m_nParty = actor.m_nParty;
	friendly.m_nEnemyUID = player.m_nUID;
	friendly.m_nEnemyIndex = player.dwNumber;
	friendly.m_EnemyMemory.vPosition = {7000, 0, 3000};
	EventPtr shot = NewEvent(ET_AISound);
	shot->args.AddInt(friendly.dwNumber);
	shot->args.AddInt(eatShots);
	actor.Send(std::move(shot));
	CHECK(actor.m_nAlarmType == eatFriendShots);
	CHECK(actor.m_vAlarmPos.x == 7000);
	CHECK(actor.m_vAlarmPos.z == 3000);
}

TEST_CASE("Noises that an actor can't hear, or that come behind one that he surely hears, take no events") {
	WatchGame game("sensitivity 20 10 80 10\nalarmdistance Steps 10000\nalarmdistance Shots 10000");
	CActor& actor = *game.actor;
	CMonster& player = game.Connect(actor.origin - QVec3{9000, 0, 0});
	const auto takesEvent = [&](i32 type, f32 distance) {
		EventPtr event = NewEvent(ET_AISound);
		event->args.AddInt(player.dwNumber);
		event->args.AddInt(type);
		event->args.AddVector(actor.origin - QVec3{distance, 0, 0});
		return !actor.IgnoresEvent(*event);
	};
	std::fill(std::begin(actor.m_fNextHearTime), std::end(actor.m_fNextHearTime), 0.0f);
	g_nAIFrame++;
	CHECK(!takesEvent(eatSteps, 9100));
	CHECK(takesEvent(eatSteps, 8900));
	CHECK(takesEvent(eatShots, 2100));
	CHECK(takesEvent(eatShots, 1900));
	CHECK(!takesEvent(eatShots, 1800));

	// Steps in a room from which no way leads here, though near, don't drown others.
	player.room = actor.room + 1;
	CHECK(!takesEvent(eatSteps, 1000));
	player.room = actor.room;
	CHECK(takesEvent(eatSteps, 2000));
	CHECK(!takesEvent(eatSteps, 3000));
}

TEST_CASE("An actor remembers the speed of a running enemy, whether soldier or player") {
	WatchGame game;
	CMonster& other = static_cast<CMonster&>(*g_pEM->Create(ET_ACTOR));
	other.m_dwMonsterFlags |= MNF_ON_GROUND;
	other.m_vVelocity = {3000, 0, 0};
	game.actor->RememberEnemy(&other);
	CHECK(game.actor->m_EnemyMemory.fSpeed == 3000);
	CHECK(game.actor->m_EnemyMemory.vVelocity.x == doctest::Approx(900));
}

TEST_CASE("A grenade that lies near is dangerous, one farther away isn't, and the actor's own list holds four") {
	WatchGame game;
	CActor& actor = *game.actor;
	const auto notice = [&](f32 distance) {
		CEntity* entity = g_pEM->Create(ET_PHYSICGRENADE);
		entity->origin = actor.origin + QVec3{distance, 0, 0};
		CAIProjectileInfo* info = entity->GetProjectileInfo();
		REQUIRE(info);
		info->m_nKind = 6;
		info->m_fRadius = 300;
		actor.NoticeProjectile(info);
		actor.m_dwFrameCache = 0;
		return entity;
	};
	actor.m_dwActorControl |= AICS_SELFSTOPPED;
	CEntity* far = notice(400); // 33.3 per cent
	CHECK(actor.AIR_CheckDangerestProjectile() == -1);
	for (f32 speed : {-400.0f, 400.0f}) { // who runs towards it is in danger already
		actor.m_vVelocity.x = speed;
		actor.m_dwFrameCache = 0;
		CHECK((actor.AIR_CheckDangerestProjectile() != -1) == (speed > 0));
	}
	actor.m_vVelocity = {};
	CEntity* near = notice(200); // 66.7
	const i32 record = actor.AIR_CheckDangerestProjectile();
	REQUIRE(record != -1);
	CHECK(actor.m_DangerRecords.records[record].nUid == near->m_nUID);
	for (i32 i = 0; i < 5; i++) {
		notice(1000);
	}
	CHECK(actor.m_DangerRecords.nCount == 4);
	near->m_dwState |= ESB_DELETED;
	far->m_dwState |= ESB_DELETED;
	actor.m_dwFrameCache = 0;
	CHECK(actor.AIR_CheckDangerestProjectile() == -1);
}

// --- Obstacles

static constexpr const char* FEELER = "obstacleparameters 1\nobstaclesensor 1 1 1 0 0 0 (0 0 0) 60 (-1 100 -1) (1 1500 1) autoupstep";

static f32 GetPush(ActorGame& game, const QVec3& direction) {
	CActor& actor = *game.actor;
	actor.m_dwFrameCache = 0;
	actor.m_flVelocity = 0;
	actor.m_vObstaclePoint = direction * 1500;
	const QVec3 force = actor.GetObstacleForce();
	CHECK(std::fabs(force.y) < 1);
	return -Dot(force, direction);
}

TEST_CASE("A wall or animated door in the way pushes an actor straight back, but nothing that he gets over, through or under") {
	static constexpr const char* STAIRS =
		"box -3000 0 750  3000 180 3000\nbox -3000 0 1000  3000 360 3000\nbox -3000 0 1250  3000 540 3000\n";
	struct {
		const char* obstacle;
		f32 least, most;
		bool walksOverSteps = false, ducks = false;
	} const CASES[] = {
		{STAIRS, 1, 403},
		{STAIRS, 0, 0, true},
		{"box -3000 0 750  3000 3000 1500\n", 398, 403},
		{"box -3000 0 750  3000 120 1500\n", 0, 0},
		{"box -3000 1300 750  3000 3000 1500\n", 398, 403},
		{"box -3000 1300 750  3000 3000 1500\n", 0, 0, false, true},
		{"object door 8\nat -600 0 800 0 0 -90\nbounds 0 -50 0  1200 50 2200\nown_geometry\nproperties\nentity_type door\nend\n", 398, 403},
		{"object door 8\nat -600 0 800 0 0 -90\nbounds 0 -50 0  1200 50 2200\nown_geometry\nproperties\nentity_type doorex\nend\n", 0, 0},
		{"object door 8\nat -600 0 800 0 0 -90\nbounds 0 -50 0  1200 50 2200\nown_geometry\nproperties\nentity_type doorex\nopened\nend\n",
	     0, 0},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.obstacle);
		ActorGame game(std::string(), std::string("side nazi\nmonstertype soldier\n") + FEELER, row.obstacle);
		game.host.console.SetVariableFloat("sv_level_upstep", 250);
		game.actor->m_bWalksOverSteps = row.walksOverSteps;
		game.actor->m_DuckedBox = {{-300, 0, -300}, {300, 1100, 300}};
		game.actor->m_pShadow->m_dwState |= row.ducks ? SHS_DUCKED : 0u;
		const f32 push = GetPush(game, {0, 0, 1});
		CHECK(push >= row.least);
		CHECK(push <= row.most);
		CHECK(GetPush(game, {0, 0, -1}) == 0);
	}
}

TEST_CASE("Somebody in the way pushes an actor aside, but not where benches leave no room for that, or walls and he makes no way") {
	for (const std::string party : {"nazi", "neutral", "rebel"}) {
		for (const std::string benches : {"", "box -1850 0 0  -650 400 2000\nbox 1050 0 0  2250 400 2000\n"}) {
			CAPTURE(party);
			CAPTURE(benches);
			ActorGame game("",
			               "side nazi\nmonstertype soldier\nobstacleparameters 1\n"
			               "obstaclesensor 1 1 1 10 0 0 (0 0 0) 60 (-1 100 -1) (1 1500 1) autoupstep",
			               benches +
			                   "box -2500 0 0  -900 3000 2000\nbox 1300 0 0  2900 3000 2000\n"
			                   "object other 6\nat 200 20 800\nproperties\nentity_type monster\nname 'other'\n"
			                   "model 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside " +
			                   party + "\n}\nend\n");
			CActor& other = *static_cast<CActor*>(g_pEM->FindEntityByName("other"));
			other.AIC_WakeUp();
			CHECK(std::fabs(GetPush(game, {0, 0, 1})) < 1); // never back: he would stand behind him
			CHECK((VectorLength(game.actor->m_vObstacleAvoid) > 1) == benches.empty());
			game.actor->m_bGoesThroughOthers = true; // or they would jostle each other for ever
			GetPush(game, {0, 0, 1});
			CHECK(game.actor->m_vObstacleAvoid == QVec3{});
			game.actor->m_bGoesThroughOthers = false;
			other.m_pShadow->m_nMoveMode = MSJM_EXACT;
			GetPush(game, {0, 0, 1});
			CHECK(game.actor->m_vObstacleAvoid == QVec3{});
		}
	}
}

TEST_CASE("Who is inside somebody who walks is pushed back out of him, but not out of one who stands, or a figure of a scene") {
	ActorGame game("", std::string("side nazi\nmonstertype soldier\n") + FEELER,
	               "object other 6\nat 50 20 250\nproperties\nentity_type monster\nname 'other'\n"
	               "model 'models/mifs/characters/soldier.mif'\ninitserver\n{\nside neutral\n}\nend\n");
	CActor& other = *static_cast<CActor*>(g_pEM->FindEntityByName("other"));
	other.AIC_WakeUp();
	CHECK(std::fabs(GetPush(game, {0, 0, 1})) < 1);
	CHECK(!game.actor->IsDelay3Running()); // or he would push him ahead
	other.m_vVelocity = {0, 0, 1000};
	CHECK(GetPush(game, {0, 0, 1}) > 100);
	other.m_iForcedAnimIndexLo = 0;
	CHECK(std::fabs(GetPush(game, {0, 0, 1})) < 1);
}

TEST_CASE("A player in the middle of a corridor pushes a friend aside only if that one fits between him and the wall") {
	for (const i32 room : {1100, 1400}) { // on each side of the player's middle
		CAPTURE(room);
		const std::string left = std::to_string(200 - room), right = std::to_string(200 + room);
		ActorGame game("",
		               "side rebel\nmonstertype soldier\nobstacleparameters 1\n"
		               "obstaclesensor 1 1 1 10 0 0 (0 0 0) 60 (-1 100 -1) (1 1500 1) autoupstep",
		               "box -3000 0 -2000  " + left + " 3000 4000\nbox " + right + " 0 -2000  3000 3000 4000\n");
		game.host.ConnectClient(0, "Visitor");
		CEntity* player = g_pEM->FindEntityByName("Visitor");
		REQUIRE(player);
		player->SetOrigin({200, 20, 800});
		CHECK((GetPush(game, {0, 0, 1}) != 0) == (room > 1200));
	}
}

TEST_CASE("At a wall an actor keeps its distance from it") {
	ActorGame game("", "side nazi\nmonstertype soldier", "box 600 0 -3000  1500 3000 3000\n");
	CActor& actor = *game.actor;
	TNavTactic tactic;
	tactic.dir = {1, 0, 0};
	TNavNode node;
	node.pos = {0, 500, 0};
	node.tactics = &tactic;
	node.tacticCount = 1;
	actor.AIC_SetTacticDirection(&node, 0);
	CHECK(actor.m_pShadow->m_vShiftTarget.x == doctest::Approx(370).epsilon(0.001));
	CHECK(actor.m_pShadow->m_vShiftTarget.y == 0);
	actor.AIC_SetTacticDirection(nullptr, 0);
	CHECK(actor.m_pShadow->m_vShiftTarget.x == 0);
}

TEST_CASE("An enemy whom friends see is remembered at his present place") {
	WatchGame game;
	CActor& actor = *game.actor;
	CMonster& player = game.Connect(actor.origin - QVec3{60000, 0, 0}); // behind his back
	game.host.RunFrames(20);                                            // and on the ground, because a landing can be heard
	const i32 slot = game.squad.AddEnemyIndirect(actor.m_nMasterSlot, &player, 99);
	actor.SetEnemy(&game.squad.m_Enemies[slot], slot);
	game.host.RunFrames(1);
	game.Put(player, player.origin + QVec3{0, 0, 5000});
	CMonster& reporter = static_cast<CMonster&>(*g_pEM->Create(ET_ACTOR));
	reporter.room = actor.room;
	reporter.m_nParty = actor.m_nParty;
	EventPtr event = NewEvent(ET_EnemyDetected);
	event->args.AddInt(reporter.dwNumber);
	event->args.AddInt(player.dwNumber);
	event->args.AddInt(80);
	actor.Send(std::move(event));
	game.host.RunFrames(2);
	CHECK(Distance(actor.m_EnemyMemory.vPosition, player.origin) < 100);
}

TEST_CASE("Friends report an enemy once in a frame, unless the squad sees him itself") {
	WatchGame game;
	CActor& actor = *game.actor;
	CMonster& player = game.Connect(actor.origin - QVec3{3000, 0, 0});
	CMonster& reporter = static_cast<CMonster&>(*g_pEM->Create(ET_ACTOR));
	reporter.room = actor.room;
	EventPtr event = NewEvent(ET_EnemyDetected);
	event->args.AddInt(reporter.dwNumber);
	event->args.AddInt(player.dwNumber);
	event->args.AddInt(80);
	const auto isIgnored = [&](bool isNextFrame) {
		g_nAIFrame += isNextFrame;
		return actor.IgnoresEvent(*event);
	};
	CHECK(!isIgnored(true));
	CHECK(isIgnored(false));
	CHECK(!isIgnored(true));
	const i32 slot = actor.m_pMaster->AddEnemy(actor.m_nMasterSlot, &player, 80);
	REQUIRE(slot != -1);
	CHECK(isIgnored(true));
	actor.m_pMaster->m_Enemies[slot].m_bIndirect = true;
	CHECK(!isIgnored(true));
	reporter.room = -1; // and far away, as the player
	reporter.origin = player.origin = actor.origin + QVec3{7100, 0, 0};
	CHECK(isIgnored(true));
}
