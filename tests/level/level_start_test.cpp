#include <doctest/doctest.h>

#include "engine/model.h"
#include "engine/world.h"
#include "game/core/ai_timer.h"
#include "game/core/events/event.h"
#include "game/core/game_clock.h"
#include "game/core/level_state.h"
#include "game/physics/world/stepper.h"
#include "game/scripting/lua/lua_script.h"
#include "tests/entities/level_game.h"

// Whether the texts come in this order, with others between them.
static void CheckOrder(const std::vector<std::string>& all, const std::vector<std::string>& wanted) {
	auto next = all.begin();
	for (const std::string& text : wanted) {
		CAPTURE(text);
		next = std::find(next, all.end(), text);
		REQUIRE(next != all.end());
	}
}

TEST_CASE("a level starts in its order, and gets spawn positions when it has none") {
	LevelGame game;
	game.Start("room yard\nvolume 50000 0 0  60000 5000 10000\nportal 1 hall yard  50000 1000 5000\n");
	CheckOrder(game.recorder.checkpoints, {
											  "after GM_PrecacheFXSounds",
											  "after CWeapon::PrecacheWeaponry",
											  "after GM_LoadAndRegisterItemsTable",
											  "BEGIN SpawnEntities",
											  "after CMonsterSounds::Initialize()",
											  "after CFlame::Initialize()",
											  "after CreatePhysic()",
											  "after CPhysic::InitializePhysicSounds()",
											  "after Create_AI()",
											  "after nodes->LoadStorage()",
											  "BEGIN ParseSpawnPoints",
											  "after CWeapon::ClearFireLead()",
											  "after NEW_L CEffectsManager",
											  "after NEW_L CLuaScript",
											  "after g_pLuaScript->Init()",
											  "after g_pLuaScript->RegFuncInLua",
											  "after NEW_L CSMVars",
											  "after DeleteEntityEditor",
											  "after FlushEntities",
											  "after NEW CMonsterSoundProfileManager",
											  "after im->AllocatedInTag( CMM_SV_LEVEL_TAG )",
											  "after init portals",
											  "after InitializeAllRooms",
											  "after g_pEffMgr->Init",
											  "after g_pEffMgr->PrecacheEffects",
											  "after GetPhysicPool()->AllocateEntities()",
											  "after GetStatis()->AllocateBullets()",
											  "after g_pLuaScript->RunFile('levels/hall/lua/init.lua')",
											  "after g_pLuaScript->RunFile('levels/hall/lua/hall_obj.lua')",
											  "after g_pLuaScript->RunFile('scripts/emotion_system.lua')",
											  "after g_pLuaScript->RunFile('scripts/rpg_system.lua')",
											  "after create entities",
											  "after g_pLuaScript->RunFile('levels/hall/lua/hall_snd.lua')",
											  "after LinkTriggers",
											  "after init spawn positions",
											  "after CLimits::Init",
											  "after g_pAIManager->InitializeLevel",
											  "after PostInitialize of all entities",
											  "after CCommonShadow::OptimizeLinked",
											  "after BroadcastEvent( pEv, ET_RESCANACTIVATORS )",
											  "after g_pLuaScript->CreateNameTable()",
											  "after if( g_pLuaScript->RunFile( 'levels/hall/lua/main.lua' ) )",
											  "after GetPhysicPool()->InitializePools()",
											  "END ParseSpawnPoints",
											  "END SpawnEntities",
										  });
	static const char WARNING[] = "WARNING: spawn positions not found, using defaults";
	CHECK(game.Count(LogKind::Print, WARNING) == 1);
	CHECK(game.Count(LogKind::Developer, WARNING) == 1);
	REQUIRE(game.em.m_nSpawnPositions == 2);
	CHECK(game.em.m_SpawnPositions[0].origin.y == 0);
	CHECK(game.em.m_SpawnPositions[1].origin.y == 10000);
	CHECK(game.em.m_SpawnPositions[1].room == 0);
	// There is no door in the portal.
	REQUIRE(game.em.m_nPortals == 1);
	CHECK(game.em.m_pPortalCounters[0] == 1);
}

TEST_CASE("nothing of a level outlasts it") {
	SampleFolder folder;
	TestGame game;
	game.host.StartLevel("sample");
	game.host.EndLevel();
	game.host.ConnectClient(0, "Ann");
	const size_t bytes = game.host.memory.AllocatedInTag(TAG_LEVEL);
	const auto isNothingLeft = [&] {
		CHECK(game.host.memory.AllocatedInTag(TAG_LEVEL) == bytes);
		CHECK(g_EventPool.GetUsedCount() == 0);
		CHECK(g_pEM->GetEntityCount() == 0);
		CHECK(game.host.exports.GetPhysicWorld() == nullptr);
	};
	for (i32 cycle = 0; cycle < 10; cycle++) {
		game.host.StartLevel("sample");
		CHECK(g_pEM->GetEntityCount() > 0);
		game.host.RunFrames(cycle);
		game.host.EndLevel();
		isNothingLeft();
	}
	SUBCASE("neither when the next one starts while it still runs") {
		game.host.StartLevel("sample");
		game.host.exports.SpawnEntities("sample", "levels/sample", "sample.map");
		game.host.EndLevel();
		isNothingLeft();
	}
}

TEST_CASE("entities that a script makes while its level ends are deleted, too") {
	LevelGame game;
	game.Write("levels/hall/lua/main.lua", "function OnLevelEnd() late = {entity_type = 'dummy', room = 'hall'} SpawnEntity('late') end");
	game.Start();
	game.recorder.Clear();
	game.host.EndLevel();
	CHECK(game.recorder.Has(LogKind::Checkpoint, "BEGIN SpawnEntity"));
	CHECK(game.em.GetEntityCount() == 0);
}

TEST_CASE("without a server here a level has neither scripts nor map objects") {
	LevelGame game;
	game.host.console.SetVariableInt("sv_localhost", 0);
	game.Start(LevelGame::Object("post", 1, "0 500 0", "entity_type dummy"));
	CHECK_FALSE(game.recorder.Has(LogKind::Checkpoint, ".lua"));
	CHECK(game.Present().empty());
	CHECK(game.em.m_nRooms == 1);
	CHECK(game.em.m_nSpawnPositions == 2);
}

TEST_CASE("difficulty and start scene are taken at the start") {
	LevelGame game;
	struct Case {
		i32 value;
		i32 level;
		bool warns;
	};
	for (const Case& c : {Case{4, 4, false}, Case{5, 4, true}, Case{-1, -1, false}, Case{-2, -1, true}}) {
		CAPTURE(c.value);
		game.recorder.Clear();
		game.host.console.SetVariableInt("game_difficulty_level", c.value);
		game.Start();
		CHECK(GetDifficultyLevel() == c.level);
		CHECK(game.recorder.Has(LogKind::Warning, "Bad difficulty level value") == c.warns);
		CHECK_FALSE(game.em.m_bStartScene);
	}
	game.recorder.Clear();
	game.host.console.SetVariableString("g_startscene", "HALL");
	game.Start();
	CHECK(game.em.m_bStartScene);
	CHECK_FALSE(game.recorder.Has(LogKind::Checkpoint, "AllocateBullets"));
}

TEST_CASE("triggers are found by the model that their users name") {
	LevelGame game;
	game.Start("object lever 77\nat 0 500 0\n");
	CEntity* user = game.em.Create(ET_DUMMY);
	CEntity* trigger = game.em.Create(ET_TRIGGER);
	trigger->m_pModel = gm->pWorld->GetModel(77 | LEVEL_MODEL_BIT);
	REQUIRE(trigger->m_pModel);
	game.em.AddTriggerPair(user->dwNumber, 77, 0);
	game.em.AddTriggerPair(user->dwNumber, 78, 3);
	LinkTriggers();
	CHECK(game.em.m_TriggerPairs[0].trigger == trigger->dwNumber);
	CHECK(game.em.m_TriggerPairs[1].trigger == 78);
	CHECK(game.Count(LogKind::Warning, "Trigger or joint with model 78 not found") == 1);

	while (game.em.m_nTriggerPairs < MAX_ENTITIES) {
		game.em.AddTriggerPair(0, 1, 0);
	}
	CHECK_FALSE(game.recorder.Has(LogKind::Error, "overrun"));
	game.em.AddTriggerPair(9, 1, 0);
	CHECK(game.em.m_nTriggerPairs == MAX_ENTITIES);
	CHECK(game.recorder.Has(LogKind::Error, "Error: trigger buffer overrun (entity 9)"));
}

TEST_CASE("a level that begins after days has a clock that tells frames apart") {
	static constexpr i32 WEEK = 7 * 24 * 60 * 60 * 1000;
	LevelGame game;
	game.host.SetSeed(WEEK);
	game.Start("");
	game.host.RunFrames(2);
	const f32 time = g_pSysTimer->f, aiTime = g_fAITime;
	const f64 moment = GetGameMoment();
	game.host.RunFrames(1);
	const f64 frame = game.host.frameMilliseconds * 0.001;
	CHECK(g_pSysTimer->f - time == doctest::Approx(frame).epsilon(0.01));
	CHECK(g_fAITime - aiTime == doctest::Approx(frame).epsilon(0.01));
	CHECK(GetGameMoment() - moment == doctest::Approx(frame).epsilon(0.01));
}
