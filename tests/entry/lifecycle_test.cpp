#include <doctest/doctest.h>

#include <algorithm>

#include "game/core/events/event_names.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/core/tagged_memory.h"
#include "game/effects/effects_manager.h"
#include "game/entities/entity.h"
#include "game/entities/manager/entity_manager.h"
#include "game/scripting/sm_vars.h"
#include "game/weapons/weapon_manager.h"
#include "tests/support/test_host.h"

static std::vector<size_t> BytesInTags(const MemoryManager& memory) {
	std::vector<size_t> bytes;
	for (const TagReport& tag : memory.Report()) {
		if (tag.bytes > 0) { // the game removes some tags of its own
			bytes.push_back(tag.bytes);
		}
	}
	return bytes;
}

TEST_CASE("the game starts in order and gives everything back") {
	{ TestGame first; } // fills the pool of texts, whose slots keep theirs
	TestHost test;
	const std::vector<size_t> before = BytesInTags(test.host.memory);
	{
		TestGame game;
		CHECK(game.recorder.checkpoints ==
		      std::vector<std::string>{"BEGIN InitGame",
		                               "after im->AllocateTag",
		                               "after NEW CSysTimer",
		                               "after register events",
		                               "after NEW CSMScheduler",
		                               "after NEW CEntityManager",
		                               "after NEW CWeaponManager()",
		                               "after g_pWeaponMgr->Initialize()",
		                               "after NEW CGameItemsMgr()",
		                               "after g_pItemsMgr->Init()",
		                               "after NEW CItemGroupeStorage()",
		                               "after NEW CItemstableMgr( )",
		                               "after NEW CActorMove",
		                               "BEGIN InitializeAI",
		                               "   after im->AllocateTag( CMM_SV_BEHAVIORTEMP_TAG, memsize, etagWrapped",
		                               "   after im->AllocateTag( CMM_SV_AI_TAG, memsize, etagNormal",
		                               "   after Create_Nodes",
		                               "   after RegisterEntityEditorVars",
		                               "   after RegisterParameters",
		                               "   after CTAIExpression::Initialize",
		                               "END InitializeAI",
		                               "after InitializeAI()",
		                               "after Cmd_RegisterGameCommands()",
		                               "END InitGame"});
		CHECK(game.Printed("Game initialized"));

		const GameExport& exports = game.host.exports;
		CHECK(exports.pEntityManager == g_pEM);
		CHECK(exports.pEventNames == g_pEventNames);
		CHECK(exports.pWeaponManager == g_pWeaponMgr);
		CHECK(exports.pGameItems);
		CHECK(exports.pItemsTable);
		CHECK(exports.pEntityEditor);
		REQUIRE(bool(exports.GetPhysicWorld));
		CHECK(exports.GetPhysicWorld() == nullptr);

		CHECK(g_pSysTimer->parent == &game.host.clock);
		const u32 start = g_pSysTimer->t;
		game.Advance(20);
		exports.GameFrame();
		CHECK(g_pSysTimer->t == start + 20);

		// Remains of the last level are deleted too.
		REQUIRE(g_pEM->Create(ET_DOOR));
		g_pEM->m_Rooms[0].AddViewLink(g_pEM->Create(ET_ITEM), RVL_VIEWED_FROM);
		g_pSMVars = MakeObject<CSMVars>(TAG_LEVEL);
		g_pEffMgr = MakeObject<CEffectsManager>(TAG_LEVEL);

		exports.ShutdownGame();
		CHECK(game.recorder.log.back().text == "Game deinitialized");
		CHECK(exports.pWeaponManager == nullptr);
		CHECK(exports.pGameItems == nullptr);
		CHECK(g_pEM == nullptr);
		CHECK(BytesInTags(test.host.memory) == before);
		exports.InitGame();
	}
	CHECK(BytesInTags(test.host.memory) == before);
}

TEST_CASE("managers without memory stay away, and the game goes on") {
	for (i32 tag : {TAG_PERMANENT, TAG_LEVEL}) {
		CAPTURE(tag);
		TestHost test;
		test.host.memory.SetTagFull(tag, true);
		TestGame game;
		CHECK((g_pEM != nullptr) == (tag != TAG_PERMANENT));
		CHECK(game.host.exports.pEntityManager == g_pEM);
		CHECK(game.recorder.checkpoints.back() == "END InitGame");
		game.host.RunFrame();
		game.host.StopModule();
		CHECK(game.recorder.log.back().text == "Game deinitialized");
	}
}

TEST_CASE("a host without its variables is told so, and they read as absent") {
	class EmptyConsole final : public IConsole {
		CVarRecord* RegisterInt(const char*, i32, i32) override { return nullptr; }
		CVarRecord* RegisterFloat(const char*, f32, i32) override { return nullptr; }
		CVarRecord* RegisterString(const char*, const char*, i32) override { return nullptr; }
		CVarRecord* FindVariable(const char*) override { return nullptr; }
		i32 GetVariableInt(const char*) override { return 0; }
		f32 GetVariableFloat(const char*) override { return 0; }
		const char* GetVariableString(const char*) override { return nullptr; }
		void SetVariableInt(const char*, i32) override {}
		void SetVariableString(const char*, const char*) override {}
		void ResetVariable(const char*) override {}
	} empty;
	TestHost test;
	test.host.import.pConsole = &empty;
	{
		TestGame game;
		CHECK(std::count_if(game.recorder.log.begin(), game.recorder.log.end(),
		                    [](const LogEntry& entry) { return entry.kind == LogKind::Error; }) == 33);
		CHECK(game.Printed("Can`t init ai memory - bad cvar ai_memai value"));
		CHECK(game.Printed("Can't import 'g_autosave' variable in server module"));
		CHECK(!g_developer);
		CHECK(game_endmessage.Text() == std::string());
		CHECK(g_pEM->Create(ET_DUMMY));
		CHECK(game.host.exports.pEntityEditor);
	}
	test.host.import.pConsole = &test.host.console;
}
