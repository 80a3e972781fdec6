// A soldier with a gun at his post in a running level, with a wall behind him and a visitor in front.
#include <algorithm>
#include <cstring>
#include <set>

#include "engine/math/angles.h"
#include "engine/math/vector.h"
#include "game/ai/behaviours/attack_brain/attack_brain.h"
#include "game/ai/behaviours/behavior.h"
#include "game/ai/behaviours/move/travel_words.h"
#include "game/ai/behaviours/tactical_behavior.h"
#include "game/ai/navigation/graph/node_storage.h"
#include "game/ai/squads/tai_master.h"
#include "game/physics/shadows/monster_shadow.h"
#include "game/weapons/weapon.h"
#include "tests/ai/actor/actor_game.h"

struct PostLevel : ActorGame {
	static constexpr i32 WIDTH = 11;
	static constexpr f32 STEP = 2000;
	static constexpr f32 HEALTH = 1'000'000; // of the visitor

	CActor& guard = *actor;
	CEntity* visitor = nullptr;
	QVec3 place = {12000, 20, 5000}; // the visitor's, beyond the wall; a lower one hides him up to his chest
	std::set<std::string> seen;      // the behaviours that he has run, their states, and his animations

	explicit PostLevel(i32 covers = 1, const std::string& objects = "")
		: ActorGame("name 'post'", "side nazi\nmonstertype soldier\nbodytype humanlike\naddweapon none\naddweapon mp40",
	                "box 600 0 -3000  900 3000 400\nbox 11000 0 4000  11200 1200 7000\n" + objects) {
		DrawWays(covers);
		REQUIRE(host.ConnectClient(0, "Visitor") == "");
		visitor = g_pEM->GetEntityAt(host.GetClient(0).entity);
		visitor->SetMaxHitPoints(HEALTH);
		visitor->m_fHealth = HEALTH;
		guard.Post(NewEvent(ET_ForceWakeUp));
		Play(60);
		REQUIRE(guard.m_pMaster);
		guard.m_pMaster->Suspend(); // only the test gives orders
	}
	// A grid, with the wall's cover at the guard's node. Another cover follows every four metres.
	void DrawWays(i32 covers) {
		CNodeStorage& ground = *g_pGroundNodes;
		ground.Clear();
		REQUIRE(ground.AllocateNodes(WIDTH * WIDTH));
		REQUIRE(ground.AllocateLinks(4 * WIDTH * (WIDTH - 1)));
		REQUIRE(ground.AllocateTactics(covers));
		TNavLink* next = ground.links;
		for (i32 i = 0; i < ground.nodeCount; i++) {
			TNavNode& node = ground.nodes[i];
			const i32 x = i % WIDTH, z = i / WIDTH;
			node.id = i16(i);
			node.pos = {f32(x - 2) * STEP, 300, f32(z - WIDTH / 2) * STEP};
			node.height = 2400;
			node.radius = 700;
			node.links = next;
			for (const auto& [dx, dz] : {std::pair(1, 0), {-1, 0}, {0, 1}, {0, -1}}) {
				if (x + dx >= 0 && x + dx < WIDTH && z + dz >= 0 && z + dz < WIDTH) {
					*next = {i16(i + dz * WIDTH + dx), NO_ENTITY, STEP, NLF_AUTO, 1, 0, 1200, 2400};
					next++;
					node.linkCount++;
				}
			}
		}
		for (i32 i = 0; i < covers; i++) {
			TNavNode& cover = ground.nodes[(WIDTH / 2 + 2 * i) * WIDTH + 2];
			cover.flags |= NNF_COVER;
			cover.tactics = ground.tactics + i;
			cover.tacticCount = 1;
			ground.tactics[i] = {{1, 0, 0}, 1000, NTF_WALL_SAFER | NTF_LEFT | NTF_ANGLE_90, 0};
		}
		ground.loaded = true;
		ground.IndexNodes(false);
		REQUIRE(ground.SaveStorage());
		REQUIRE(ground.LoadStorage()); // as saved games will find it
	}
	void Play(i32 frames) {
		for (i32 i = 0; i < frames; i++) {
			visitor->SetPosition(place, {0, 180, 0}, visitor->room);
			host.RunFrames(1);
			seen.insert(guard.GetLowAnimationName());
			for (CBehavior* behavior = guard.GetRunningBehavior(); behavior; behavior = behavior->m_pSubBehavior) {
				seen.insert(behavior->GetName());
				const TText info = behavior->GetDebugInfo();
				if (const char* state = std::strstr(info.text, "state: ")) {
					seen.insert(std::string(state + 7, std::strcspn(state + 7, " ")));
				}
			}
		}
	}
	CEntity* AddPost(const char* name, f32 z) {
		CEntity* post = g_pEM->Create(ET_CUSTOM);
		post->SetName(name, false);
		post->SetOrigin({0, 20, z});
		return post;
	}
	// The guard forgets the visitor, and no longer notices him.
	void LetEnemyGo() {
		visitor->GetMonster()->m_dwMonsterFlags |= MNF_SPY;
		guard.m_pMaster->DeleteEnemy(guard.m_nEnemyRecord);
		guard.ResetEnemy();
	}
	void LetEnemyCome() {
		CTAIMaster& squad = *guard.m_pMaster;
		const i32 slot = squad.AddEnemy(guard.m_nMasterSlot, visitor->GetMonster(), 80);
		REQUIRE(slot >= 0);
		guard.SetEnemy(&squad.m_Enemies[slot], slot);
	}
	std::string Seen() {
		std::string all;
		for (const std::string& name : seen) {
			all += name + " ";
		}
		return all;
	}
	void CheckSeen(std::initializer_list<const char*> names) {
		for (const char* name : names) {
			CHECK_MESSAGE(seen.count(name), std::string(name) << " is not among " << Seen());
		}
	}
};

TEST_CASE("A soldier who holds a position hides behind the wall, looks round its edge and shoots from there") {
	PostLevel level;
	level.place = {12000, 20, 6000}; // he could run there
	level.LetEnemyCome();
	level.Play(3);
	level.guard.AIT_SetBehavior(-1, "holdposition");
	level.Play(3000);
	level.CheckSeen(
		{"wallsafer", "StayFromWall", "SeeFromWall", "AttackFromWall", "stay_wall_right", "see_wall_right", "attack_wall_right"});
	CHECK(level.guard.origin.x == doctest::Approx(600 - 230).epsilon(0.02)); // right at the wall
	CHECK(level.seen.count("Contact") == 0);                                 // with an empty gun he reloads here, instead of charging
	level.guard.AIT_EndBehavior();
	level.Play(60);
	CHECK(std::string(level.guard.GetLowAnimationName()).find("wall") == std::string::npos);
}

TEST_CASE("From behind the wall he hits an enemy beyond it, also one who is close") {
	static constexpr f32 LEAST_DAMAGE = 50;
	PostLevel level;
	level.LetEnemyCome();
	level.Play(3);
	level.guard.AIT_SetBehavior(-1, "wallsafer noexit");
	for (const QVec3& place : {level.place, QVec3{2200, 20, 1500}, QVec3{1300, 20, 900}}) {
		level.place = place;
		level.visitor->m_fHealth = PostLevel::HEALTH;
		level.Play(250);
		CHECK(std::fabs(level.guard.origin.z) < 100); // where the wall covers him
		CHECK(level.visitor->m_fHealth < PostLevel::HEALTH - LEAST_DAMAGE);
	}

	level.guard.SetPosition({0, 20, 8000}, {}, level.guard.room);
	level.Play(60);
	CHECK(level.guard.origin.z > 7000); // the wall doesn't draw him back
}

TEST_CASE("Behind a wall that lets him stand or duck he does now the one, now the other, but doesn't change while he shoots") {
	PostLevel level;
	g_pGroundNodes->tactics[0].flags |= NTF_RANDOM_DUCK;
	level.guard.m_dwActorSettings |= AIAP_ALLOWDUCK;
	level.LetEnemyCome();
	level.Play(3);
	level.guard.AIT_SetBehavior(-1, "wallsafer noexit");
	i32 rises = 0;
	bool wasDucked = false;
	for (i32 i = 0; i < 6000; i++) {
		level.seen.clear();
		level.Play(1);
		const bool isDucked = level.guard.m_dwMonsterFlags & MNF_DUCKED;
		CHECK((isDucked == wasDucked || !level.seen.count("AttackFromWall")));
		CHECK(level.seen.count(isDucked ? "attack_wall_right" : "attack_dck_wall_right") == 0);
		rises += wasDucked && !isDucked;
		wasDucked = isDucked;
	}
	CHECK(rises > 0);
}

TEST_CASE("At a wall it takes him a while to reload, too") {
	PostLevel level;
	CWeapon* gun = level.guard.GetCurrentWeapon();
	REQUIRE(gun);
	gun->SetClipAmmoOrFill(0);
	level.LetEnemyCome();
	REQUIRE(level.guard.AIT_SetBehavior(-1, "reloading"));
	level.Play(60);
	CHECK(gun->GetAmmo() == 0);
	level.Play(150);
	CHECK(gun->GetAmmo() > 0);
	CHECK(!level.guard.m_pRootBehavior);
}

TEST_CASE("A defender whose enemy has gone walks to the next cover near his post, and waits behind it") {
	PostLevel level(2);
	level.AddPost("end", 8000);
	level.LetEnemyCome();
	level.Play(3);
	level.guard.AIT_SetBehavior(-1, "holdposition end 20000 1000 def");
	level.Play(300);
	level.CheckSeen({"AttackFromWall"});

	level.seen.clear();
	level.LetEnemyGo();
	level.Play(800);
	CHECK(level.seen.count("attacktoposition") == 0); // he would step into the open
	REQUIRE(level.guard.m_pRootBehavior->m_pSubBehavior);
	CHECK(std::strstr(level.guard.m_pRootBehavior->m_pSubBehavior->GetDebugInfo().text, "WaitEnemy: 1"));
	CHECK(level.guard.origin.z == doctest::Approx(4000).epsilon(0.02));
}

TEST_CASE("A defender whose enemy has gone leaves a cover that is farther from his post than the radius") {
	PostLevel level;
	CEntity* post = level.AddPost("end", 3200);
	level.LetEnemyCome();
	level.Play(3);
	level.guard.AIT_SetBehavior(-1, "holdposition end 2000 1000 def");
	level.Play(300);
	level.CheckSeen({"AttackFromWall"});

	level.LetEnemyGo();
	level.Play(600);
	CHECK(LevelDistance(level.guard.origin, post->origin) < 500);
}

TEST_CASE("A defender between two covers waits behind one of them, instead of running to and fro") {
	PostLevel level(2);
	for (i32 i = 0; i < 2; i++) {
		g_pGroundNodes->tactics[i].flags = NTF_DUCK_SAFER | NTF_ANGLE_90;
	}
	level.AddPost("middle", 2300);
	level.guard.AIT_SetBehavior(-1, "holdposition middle 5000 20 def");
	level.Play(400);
	const QVec3 place = level.guard.origin;
	CHECK(place.z == doctest::Approx(4000).epsilon(0.02)); // the nearer one
	level.Play(200);
	CHECK(LevelDistance(level.guard.origin, place) < 100);
}

TEST_CASE("A defender who has lost sight of his enemy goes to his post, from where he would see him") {
	PostLevel level;
	CEntity* post = level.AddPost("end", 8000);
	const QVec3 beside = {0, 20, 5200};
	bool wasThere = true;
	SUBCASE("where he was when that one came") {}
	SUBCASE("to which he was only on his way") {
		wasThere = false;
		level.place = {12000, 20, 9000}; // in sight
	}
	level.guard.SetPosition(wasThere ? post->origin : beside, {}, level.guard.room);
	level.guard.AIT_SetBehavior(-1, "holdposition end 2000 20 def");
	level.Play(wasThere ? 30 : 3);
	level.LetEnemyCome();
	level.Play(60);
	level.place.y = -5000; // below the ground nobody sees him
	level.guard.SetPosition(beside, {}, level.guard.room);
	level.Play(800);
	CHECK(LevelDistance(level.guard.origin, post->origin) < 500);
}

TEST_CASE("A defender who is told of an enemy whom he can't see goes to his post at once, and stays there") {
	PostLevel level;
	CEntity* post = level.AddPost("end", 8000);
	level.place.y = -5000; // below the ground
	level.guard.SetPosition({0, 20, 5200}, {}, level.guard.room);
	level.Play(3);
	level.guard.Send(MakeEvent(ET_SetEnemy, i32(level.visitor->dwNumber)));
	level.guard.AIT_SetBehavior(-1, "holdposition end 2000 20 def");
	level.Play(150);
	for (i32 i = 0; i < 40; i++) {
		level.Play(20);
		CHECK(LevelDistance(level.guard.origin, post->origin) < 500);
	}
}

TEST_CASE("A defender who only has his fists doesn't let his enemy lead him away from his post") {
	static constexpr f32 HELD = 5000, STOPPING = 1500;
	PostLevel level;
	CEntity* post = level.AddPost("end", 2000);
	level.guard.GetCurrentWeapon()->SetClipAmmoOrFill(0);
	std::ranges::fill(level.guard.m_nAmmo, 0);
	level.place = {1004, 20, 3004}; // beside the nodes
	level.LetEnemyCome();
	level.Play(3);
	level.guard.AIT_SetBehavior(-1, "holdposition end 3000 1000 def");
	level.Play(200);
	level.CheckSeen({"contactmain"});
	for (; level.place.x < 14000; level.place.x += 500) {
		level.Play(10);
		CHECK(LevelDistance(level.guard.origin, post->origin) < HELD + STOPPING);
	}
}

TEST_CASE("Who stands below his post on the floor above goes there, but not to a marker that only hangs high") {
	PostLevel level;
	CEntity* post = level.AddPost("end", 0);
	for (const f32 floor : {300.0f, 3300.0f}) {
		post->origin = level.guard.origin + QVec3{0, 3000, 0};
		g_pGroundNodes->FindNode(post->origin)->pos.y = floor;
		CHECK(IsAwayFrom(level.guard, *post, 1000) == (floor > 300));
	}
}

TEST_CASE("A sentry smokes until somebody comes, takes his weapon and fights") {
	PostLevel level;
	level.guard.AIT_SetBehavior(-1, "waitonposition standed post move");
	level.Play(300);
	level.CheckSeen({"waitonposition", "smoking"});
	CHECK(level.seen.count("holdposition") == 0);
	level.place = {12000, 20, 9000}; // in sight
	level.Play(1);
	level.LetEnemyCome();
	level.Play(600);
	level.CheckSeen({"holdposition"});
	const auto hasPlayed = [&](const char* name) { return level.seen.count(name) > 0; };
	CHECK_MESSAGE((hasPlayed("get_weapon_from_back") || hasPlayed("click_shutter1") || hasPlayed("click_shutter2")), level.Seen());
}

TEST_CASE("A sentry keeps the gun that he is just putting away when an enemy comes") {
	PostLevel level;
	const auto isPuttingAway = [&] {
		const CBehavior* root = level.guard.m_pRootBehavior;
		return root && std::strstr(const_cast<CBehavior*>(root)->GetDebugInfo().text, "HideWeapon");
	};
	level.place = {12000, 20, 9000};                                     // in sight
	for (i32 attempt = 0; attempt < 30 && !isPuttingAway(); attempt++) { // he does it now and then
		level.guard.AIT_SetBehavior(-1, "idle");
		level.Play(3);
		REQUIRE(level.guard.AIT_SetBehavior(-1, "smoking 0 stay"));
		level.Play(1);
	}
	REQUIRE(isPuttingAway());
	level.LetEnemyCome();
	level.Play(100);
	CHECK(!level.guard.m_pRootBehavior);
}

TEST_CASE("A sentry who is dazed while he gets ready takes new orders afterwards") {
	static constexpr i32 DAZED = 3;
	PostLevel level;
	level.place = {12000, 20, 9000};
	level.Play(1);
	level.LetEnemyCome();
	REQUIRE(level.guard.AIT_SetBehavior(-1, "smoking 0 stay"));
	while (level.guard.m_pRootBehavior && level.guard.m_pRootBehavior->CanStop(0)) {
		level.Play(1); // until he takes his weapon, or works its breech
	}
	REQUIRE(level.guard.m_pRootBehavior);
	level.guard.AIC_ShellShock(DAZED);
	level.Play(1200);
	level.CheckSeen({"shellshock"});
	CHECK(!level.guard.m_pRootBehavior);
	CHECK(level.guard.AIT_SetBehavior(-1, "idle"));
}

TEST_CASE("A sentry who was carried away walks back to his place, also with his gun in his hands") {
	PostLevel level;
	CEntity* place = level.AddPost("end", 4000);
	do { // now and then he puts it away
		REQUIRE(level.guard.AIT_SetBehavior(-1, "idle"));
		level.Play(60);
		REQUIRE(level.guard.AIT_SetBehavior(-1, ("smoking " + std::to_string(place->dwNumber) + " move 500").c_str()));
		level.Play(400);
	} while (level.guard.m_pAttackBrain->m_nAttackType == EAT_NONE);
	level.guard.SetPosition({0, 20, 8000}, {}, level.guard.room);
	for (i32 time = 0; time < 6; time++) {
		level.guard.RaiseAlarm({12000, 20, 9000}, eatFriendShots, nullptr, 0); // others fight
		level.Play(100);
	}
	CHECK(LevelDistance(level.guard.origin, place->origin) < 500);
}

TEST_CASE("A saved game finds him at the wall again") {
	PostLevel level;
	level.LetEnemyCome();
	level.Play(3);
	level.guard.AIT_SetBehavior(-1, "holdposition");
	level.Play(60);
	REQUIRE(level.host.Save("wall") == "");
	REQUIRE(level.host.Load("wall") == "");
	auto* guard = static_cast<CActor*>(g_pEM->FindEntityByName("post"));
	REQUIRE(guard);
	REQUIRE(guard->m_pRootBehavior);
	const CBehavior* below = guard->m_pRootBehavior->m_pSubBehavior;
	REQUIRE(below);
	CHECK(std::string(guard->m_pRootBehavior->m_pSubBehavior->GetName()) == "wallsafer");
	level.host.RunFrames(60);
	CHECK(guard->m_pRootBehavior->m_pSubBehavior == below);
}

TEST_CASE("An actor who begins beside his way walks over to it without sliding") {
	static constexpr i32 FRAMES = 5; // in which physics makes 8 steps; a single frame has one or two
	static constexpr f32 WALK = 1400, SECONDS = 0.08f;
	PostLevel level;
	for (i32 i = 0; i < g_pGroundNodes->nodeCount; i++) {
		g_pGroundNodes->nodes[i].flags |= NNF_ACCURATE;
	}
	level.guard.SetPosition({2000, 20, 900}, {}, level.guard.room);
	REQUIRE(level.guard.AIT_SetBehavior(-1, "movetopointexact walk forward walk (8000 0 0) 1"));
	f32 longest = 0;
	for (i32 i = 0; i < 200 / FRAMES; i++) {
		const QVec3 before = level.guard.origin;
		level.Play(FRAMES);
		longest = std::max(longest, std::hypot(level.guard.origin.x - before.x, level.guard.origin.z - before.z));
	}
	CHECK(longest < 1.1f * WALK * SECONDS);
	CHECK(level.guard.origin.x > 5000);
	CHECK(std::fabs(level.guard.origin.z) < 20);

	// The first link ends before he could get onto it, so he goes to its end instead of walking back.
	level.guard.AIT_EndBehavior();
	level.guard.SetPosition({2600, 20, 950}, {}, level.guard.room);
	REQUIRE(level.guard.AIT_SetBehavior(-1, "movetopointexact walk forward walk (8000 0 0) 1"));
	f32 backwards = 0;
	for (i32 i = 0; i < 200; i++) {
		const QVec3 before = level.guard.origin;
		level.Play(1);
		backwards = std::min(backwards, Dot(level.guard.origin - before, AngleForward(level.guard.angles)));
	}
	CHECK(backwards > -5);
}

TEST_CASE("Who comes from a wall arrives as soon as others, instead of running on the spot") {
	PostLevel level;
	const auto play = [&level](f32 fromWall) {
		level.guard.SetPosition({0, 20, 4000}, {}, level.guard.room);
		level.guard.m_pShadow->m_vShift = {-fromWall, 0, 0};
		REQUIRE(level.guard.AIT_SetBehavior(-1, "movetopointexact run forward run (3000 0 4000) 1"));
		i32 frames = 0;
		while (level.guard.m_pRootBehavior && frames < 500) {
			level.Play(1);
			frames++;
		}
		level.Play(60); // he still holds himself back for a moment
		return frames;
	};
	const i32 usual = play(0);
	CHECK(play(370) <= usual + 1);
}

TEST_CASE("Who is sent exactly to the other side of two cars that stand beside each other goes round both") {
	const auto car = [](const char* name, const char* place) {
		return std::string("object ") + name + "\nat " + place +
		       " 0 90 0\nproperties\nentity_type technics\nmodel 'models/mifs/objects/car.mif'\nend\n";
	};
	PostLevel level(1, car("near 20", "6000 0 -6000") + car("far 21", "8400 0 -6000"));
	level.guard.SetPosition({4000, 20, -6000}, {}, level.guard.room);
	REQUIRE(level.guard.AIT_SetBehavior(-1, "attacktoposition run movetoposition \"11000 20 -6000\" 100000 exact"));
	level.Play(400);
	CHECK(LevelDistance(level.guard.origin, {11000, 0, -6000}) < 100);
}

TEST_CASE("Who is sent exactly to a place behind a car follows his path if a trench lies before the corners round which he would go") {
	const std::string bridge = "box -2000 0 -12000  2500 2000 0\nbox 2500 0 -6700  4000 2000 -5300\nbox 4000 0 -12000  13000 2000 0\n";
	const std::string ground = "box 2500 0 -12000  4000 2000 0\n";
	const std::string car =
		"object car 20\nat 6500 2020 -6000 0 90 0\nproperties\nentity_type technics\nmodel 'models/mifs/objects/car.mif'\nend\n";
	for (const bool hasTrench : {false, true}) {
		PostLevel level(1, bridge + (hasTrench ? "" : ground) + car);
		level.guard.SetPosition({0, 2020, -6000}, {}, level.guard.room);
		REQUIRE(level.guard.AIT_SetBehavior(-1, "attacktoposition run movetoposition \"11000 2020 -6000\" 100000 exact"));
		REQUIRE(level.guard.m_pRootBehavior);
		level.Play(2);
		const TText info = level.guard.m_pRootBehavior->GetDebugInfo();
		CHECK((std::strstr(info.text, "MoveToPoint") != nullptr) == hasTrench);
	}
}

TEST_CASE("Who looks to and fro between his way and an enemy beside it still runs on") {
	PostLevel level;
	level.guard.SetPosition({-2000, 20, -8000}, {}, level.guard.room);
	level.LetEnemyCome();
	REQUIRE(level.guard.AIT_SetBehavior(-1, "attacktoposition rerun movetoposition \"14000 20 -8000\" 100000"));
	for (i32 i = 0; i < 300; i++) {
		level.place = level.guard.origin + (i % 40 < 20 ? QVec3{6000, 0, 1000} : QVec3{1000, 0, 6000});
		level.Play(1);
	}
	level.CheckSeen({"rerun_forward", "rerun_right"});
	CHECK(level.guard.origin.x > 9000);
}
