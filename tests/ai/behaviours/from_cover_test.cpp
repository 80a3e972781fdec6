// Soldiers who fight from cover, with their real bodies and weapons.
#include "engine/stream/media.h"
#include "game/ai/behaviours/behavior_registry.h"
#include "game/ai/squads/cover_search.h"
#include "tests/ai/behaviours/cover_game.h"

static constexpr char LOW_WALL[] = "box 600 0 -2000  800 1000 2000\n", HIGH_WALL[] = "box 600 0 -2000  800 4000 2000\n";

TEST_CASE("Behind low cover he takes his pose, fires over it, and reloads ducked") {
	CoverGame game(NTF_DUCK_SAFER | NTF_DUCK | NTF_SHOOT_ONLY, LOW_WALL);
	CWeapon* gun = game.soldier.GetCurrentWeapon();
	REQUIRE(gun);
	gun->SetClipAmmoOrFill(15);
	game.Order("ducksafer");
	CHECK(game.Playing() == "attack_trick_prepare");
	CHECK(game.Loaded() == 15);
	CHECK(game.PlayUntil(5, [&] { return game.Loaded() < 15; }));
	CHECK(game.Playing() == "attack_trick");
	CHECK(game.PlayUntil(20, [&] { return game.Loaded() == 0; }));
	CHECK(game.PlayUntil(5, [&] { return game.Playing() == "reload_dck"; }));
	CHECK(game.PlayUntil(10, [&] { return game.Loaded() > 20; }));
	CHECK(game.PlayUntil(10, [&] { return game.Loaded() < 20; }));
}

TEST_CASE("An actor without the poses for it doesn't reload at a wall") {
	for (bool hasPoses : {true, false}) {
		CAPTURE(hasPoses);
		CoverGame game(NTF_WALL_SAFER | NTF_LEFT, "", 3000);
		game.soldier.m_dwActorSettings = game.soldier.m_dwActorSettings & ~AIAP_ALLOWDUCK;
		game.soldier.m_dwAnimAvailability &= hasPoses ? ~0u : ~u32(AIAA_HASWALLSTAY);
		game.Order("distancestayattack 1 0 8000");
		CHECK(game.PlayUntil(40, [&] { return game.Playing().starts_with("reload"); }));
		CHECK(game.Playing() == (hasPoses ? "reload_dck" : "reload"));
	}
}

TEST_CASE("A soldier who can't shoot from his cover leaves it") {
	CoverGame game(NTF_DUCK_SAFER | NTF_DUCK | NTF_SHOOT_ONLY, HIGH_WALL);
	game.Order("ducksafer");
	const f32 begin = g_fAITime;
	CHECK(game.PlayUntil(2, [&] { return !game.soldier.GetRunningBehavior(); }));
	CHECK(g_fAITime - begin < 1);
	CHECK(CoverGame::GetTactic().owner - g_fAITime > 2.9f);
}

TEST_CASE("From cover he steps out to its open side, fires, and comes back; sooner when his enemy reloads") {
	for (bool reloads : {false, true}) {
		CAPTURE(reloads);
		CoverGame game(NTF_WALL_SAFER | NTF_LEFT, "box 600 0 -3000  800 4000 700\n");
		game.Order("firefromtp");
		const f32 begin = g_fAITime;
		const i32 loaded = game.Loaded();
		if (reloads) {
			game.soldier.RaiseAlarm(game.enemy.origin, eatReload, &game.enemy, 0);
		}
		CHECK(game.PlayUntil(5, [&] { return game.soldier.origin.z > 100; }));
		CHECK((g_fAITime - begin < 1) == reloads);
		CHECK(g_fAITime - begin < 4);
		CHECK(game.PlayUntil(5, [&] { return game.Loaded() < loaded; }));
		CHECK(game.soldier.origin.z > 700); // where the wall ends
		CHECK(game.PlayUntil(10, [&] { return game.soldier.origin.z < 400; }));
		// And neither runs past his cover nor past the place beside it.
		CHECK_FALSE(game.PlayUntil(15, [&] { return std::fabs(game.soldier.origin.z - 750) > 750 + 450; }));
	}
}

TEST_CASE("He takes his place behind a low wall over which he fires from the node itself") {
	CoverGame game(NTF_DUCK_SAFER | NTF_DUCK, LOW_WALL, 3000);
	CoverGame::GetTactic().distance = 0;
	game.Order("firefromtp");
	CHECK(game.PlayUntil(10, [&] { return game.soldier.origin.z > 2500; }));
	game.RunFrames(50);
	const i32 loaded = game.Loaded();
	CHECK(game.PlayUntil(10, [&] { return game.Loaded() < loaded; }));
	CHECK(game.soldier.GetRunningBehavior());
}

TEST_CASE("Cover for hiding needs one open side, and enough distance") {
	CoverGame game(0, HIGH_WALL, 6000);
	static constexpr struct {
		const char* line;
		u32 flags;
		f32 distance;
		bool hides;
	} CASES[] = {{"hidetosafer 1000 20000 aroundself", NTF_WALL_SAFER | NTF_LEFT, 1500, true},
	             {"hidetosafer 1000 20000 aroundself", NTF_WALL_SAFER | NTF_LEFT | NTF_RIGHT, 1500, false},
	             {"hidetosafer 1000 20000 aroundself", NTF_WALL_SAFER | NTF_LEFT, 500, false},
	             {"hidetosafer 9000 20000 aroundself", NTF_WALL_SAFER | NTF_LEFT, 1500, false},
	             {"hidetosafer 1000 2000 aroundself", NTF_WALL_SAFER | NTF_LEFT, 1500, false},
	             {"hidetosafer 1000 20000 enemyselfdir", NTF_WALL_SAFER | NTF_RIGHT, 1500, false},
	             {"hidetosafer 1000 20000 enemytomydir", NTF_WALL_SAFER | NTF_RIGHT, 1500, true}};
	for (const auto& row : CASES) {
		CAPTURE(row.line);
		CAPTURE(row.flags);
		CoverGame::GetTactic().flags = row.flags | NTF_ANGLE_90;
		CoverGame::GetTactic().distance = row.distance;
		ForgetCovers();
		game.Order(row.line);
		CHECK(bool(game.soldier.GetRunningBehavior()) == row.hides);
	}
}

TEST_CASE("He hides until he sees his enemy, and then shoots at once") {
	CoverGame game(NTF_WALL_SAFER | NTF_LEFT, "box 600 0 -9000  800 4000 9000\n", 6000);
	game.Order("hidetosafer 1000 20000 aroundself 1 nohearonlyhide");
	CHECK(game.PlayUntil(12, [&] { return Distance(game.soldier.origin, {0, 0, 6000}) < 250; }));
	game.RunFrames(100);
	CHECK(game.soldier.GetRunningBehavior());
	const i32 loaded = game.Loaded();
	game.enemy.SetPosition({0, 20, 12000}, {}, game.enemy.room);
	CHECK(game.PlayUntil(5, [&] { return !game.soldier.GetRunningBehavior(); }));
	CHECK(game.Loaded() < loaded);
}

TEST_CASE("A soldier who fights from cover continues in the same way after a load") {
	static constexpr struct {
		const char* line;
		u32 flags;
		f32 beside;
	} CASES[] = {{"ducksafer noexit", NTF_DUCK_SAFER | NTF_RANDOM_DUCK, 0},
	             {"firefromtp 0 5000", NTF_WALL_SAFER | NTF_LEFT, 0},
	             {"hidetosafer 1000 20000 aroundself", NTF_WALL_SAFER | NTF_LEFT, 6000}};
	for (const auto& row : CASES) {
		CAPTURE(row.line);
		CoverGame game(row.flags, row.beside > 0 ? HIGH_WALL : LOW_WALL, row.beside);
		game.Order(row.line);
		CBehavior* behavior = game.soldier.GetRunningBehavior();
		REQUIRE(behavior);
		CBehavior* loaded = CreateBehavior(behavior->GetType(), &game.soldier);
		CMedia media(false);
		REQUIRE(media.OpenForWrite("behavior", "sav"));
		behavior->Archive(media);
		media.Close();
		REQUIRE(media.OpenForRead("behavior", "sav"));
		loaded->Archive(media);
		CHECK_MESSAGE(!media.failed, game.Lines());
		CHECK(std::string(loaded->GetDebugInfo().text) == behavior->GetDebugInfo().text);
		DeleteBehavior(loaded);
	}
}

TEST_CASE("Behind low cover he hides from harm and from grenades before it, and leaves when that doesn't help") {
	static constexpr u32 COVER = NTF_DUCK_SAFER | NTF_DUCK | NTF_HIDE | NTF_SHOOT_ONLY;
	const auto isIn = [](CoverGame& game, const char* state) {
		return std::string(game.soldier.GetRunningBehavior()->GetDebugInfo().text).find(state) != std::string::npos;
	};
	{
		CoverGame game(COVER, LOW_WALL);
		const auto hurt = [&] { game.soldier.RaiseAlarm(game.enemy.origin, eatDamage, &game.enemy, 0); };
		game.Order("ducksafer");
		CHECK(isIn(game, "state:DuckGun"));
		hurt();
		game.RunFrames(2);
		CHECK(isIn(game, "Hide StateTime")); // or fires for a moment meanwhile
		game.soldier.GetCurrentWeapon()->SetClipAmmoOrFill(0);
		CHECK(game.PlayUntil(3, [&] { return isIn(game, "state:Reloading"); }));
		game.RunFrames(60);
		REQUIRE(isIn(game, "state:Reloading"));
		hurt();
		game.RunFrames(3);
		CHECK(!game.soldier.GetRunningBehavior());
		CHECK(CoverGame::GetTactic().owner - g_fAITime > 2.8f);
	}
	for (bool isBefore : {true, false}) {
		CAPTURE(isBefore);
		CoverGame game(COVER, LOW_WALL);
		game.Order("ducksafer");
		TDangerPool& dangers = game.soldier.m_DangerRecords;
		const i32 grenade = game.soldier.m_nDangerousRecord = dangers.Alloc();
		dangers.records[grenade].nKind = 6;
		dangers.records[grenade].nEntity = game.enemy.dwNumber;
		dangers.records[grenade].nUid = game.enemy.m_nUID;
		dangers.records[grenade].vPosition = {isBefore ? 2000.0f : -2000.0f, 0, 0};
		g_bAIPaused = true; // nobody looks for the grenade
		game.soldier.GetRunningBehavior()->Evaluate();
		g_bAIPaused = false;
		CHECK(isIn(game, "state:Hide") == isBefore);
		CHECK((CoverGame::GetTactic().owner > g_fAITime) == !isBefore);
		dangers.Free(grenade);
	}
}

TEST_CASE("With nothing left to load he fires his last rounds, and then leaves") {
	CoverGame game(NTF_DUCK_SAFER | NTF_DUCK | NTF_SHOOT_ONLY, LOW_WALL);
	game.soldier.GetCurrentWeapon()->SetClipAmmoOrFill(4);
	std::fill(std::begin(game.soldier.m_nAmmo), std::end(game.soldier.m_nAmmo), 0);
	REQUIRE(game.soldier.GetCurrentWeapon()->GetClipAmmo() == 0);
	game.Order("ducksafer");
	CHECK(game.PlayUntil(6, [&] { return game.Loaded() == 0; }));
	CHECK(game.PlayUntil(6, [&] { return !game.soldier.GetRunningBehavior(); }));
}

TEST_CASE("He runs to cover near a place, and rises behind it to shoot") {
	CoverGame game(NTF_DUCK_SAFER, "box 600 0 -9000  800 1000 9000\n", 6000);
	game.Order("firefromtp 0 20000 0 nowhere");
	CHECK(game.Lines().find("Cant find mark entity by name nowhere") != std::string::npos);
	CHECK(game.PlayUntil(12, [&] { return Distance(game.soldier.origin, {0, 0, 6000}) < 500; }));
	const auto isDucked = [&] { return (game.soldier.m_dwMonsterFlags & MNF_DUCKED) != 0; };
	CHECK(game.PlayUntil(20, isDucked));
	CHECK(game.PlayUntil(20, [&] { return !isDucked() && game.Playing() == "attack1"; }));
}

TEST_CASE("In cover for grenades a soldier throws all of his, and then leaves") {
	for (u32 pose : {u32(NTF_DUCK), 0u}) {
		CAPTURE(pose);
		CoverGame game(NTF_DUCK_SAFER | NTF_GRENADE_ONLY | pose, LOW_WALL);
		game.soldier.Send(NewEventFromLine("addweapon grenade"));
		i32& grenades = game.soldier.m_nAmmo[AMMO_GRENADE_M39];
		grenades = 2;
		game.Order("ducksafer");
		CHECK(game.PlayUntil(5, [&] { return grenades == 1; }));
		CHECK(game.Playing() == (pose ? "attack_throw_dck_trick" : "attack_throw"));
		CHECK(game.PlayUntil(10, [&] { return grenades == 0; }));
		CHECK(game.soldier.GetRunningBehavior());
		CHECK(game.PlayUntil(5, [&] { return !game.soldier.GetRunningBehavior(); }));
	}
}

TEST_CASE("Over low cover he throws grenades at an enemy whom they reach; at others only without a gun") {
	static constexpr struct {
		f32 distance;
		u32 weapons;
		bool throws;
	} ROWS[] = {{CoverGame::AWAY, 0, true}, {25000, 0, false}, {25000, NTF_GRENADE_ONLY, true}};
	for (const auto& row : ROWS) {
		CAPTURE(row.distance);
		CoverGame game(NTF_DUCK_SAFER | NTF_DUCK | row.weapons, LOW_WALL);
		game.soldier.Send(NewEventFromLine("addweapon grenade"));
		game.enemy.SetPosition({row.distance, 0, 0}, game.enemy.angles, game.enemy.room);
		i32& grenades = game.soldier.m_nAmmo[AMMO_GRENADE_M39];
		grenades = 1;
		game.Order("ducksafer noexit");
		CHECK(game.PlayUntil(30, [&] { return grenades == 0; }) == row.throws);
	}
}
