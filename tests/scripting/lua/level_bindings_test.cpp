/*
 * Checks the script functions and g_pEM methods that act on the level as a whole, from fades,
 * messages and music to random numbers, console variables and the clock. Send gathers the effect
 * records of a script, and Word reads them as 32-bit words where their layout matters. Other cases
 * compare expressions with expected texts. Many calls change state that later ones depend on, so
 * their order is part of the test.
 */
#include <doctest/doctest.h>

#include <cstring>

#include "engine/client_effects.h"
#include "game/ai/actor/actor.h"
#include "game/ai/ai_manager.h"
#include "game/core/game_clock.h"
#include "game/core/random.h"
#include "game/entities/manager/entity_manager.h"
#include "tests/scripting/lua/script_game.h"

// The record as the clients read it: 32-bit words.
static i32 Word(const SentEffect& sent, size_t number) {
	i32 word;
	std::memcpy(&word, reinterpret_cast<const char*>(&sent.record) + number * 4, sizeof word);
	return word;
}

TEST_CASE("Fades and the end of a mission") {
	FunctionGame game;
	game.StartLevel();
	auto sent = game.Send("FadeOut(2000) FadeIn(65537)");
	REQUIRE(sent.size() == 2);
	// Word 10 holds the time in its low 16 bits and 1000 above them: 1000 * 65536 + 2000 is
	// 65538000. FadeIn(65537) keeps just 65537 - 65536 = 1, hence 65536001 below.
	static constexpr i32 WORDS[][2] = {{0, 4095}, {1, 192}, {2, 70}, {3, 6}, {10, 65538000}, {11, 0}};
	for (const auto& [number, value] : WORDS) {
		CAPTURE(number);
		CHECK(Word(sent[0], size_t(number)) == value);
	}
	CHECK(Word(sent[1], 3) == 3);
	CHECK(Word(sent[1], 10) == 65536001);

	// The first completion wins: the second call sends no fade and changes neither the reason nor
	// the next map.
	sent = game.Send("g_pEM:CompleteMission(2, 'a', 2000) g_pEM:CompleteMission(0, 'b', 1000, 'next')");
	REQUIRE(sent.size() == 1);
	CHECK(Word(sent[0], 10) == 65538000);
	CHECK(g_pEM->m_nMissionState == 5);
	CHECK(g_pEM->m_CompletionReason.text == std::string("a"));
	CHECK(g_pEM->m_NextMap.IsEmpty());
}

TEST_CASE("Scripts walk through the entities") {
	FunctionGame game;
	CHECK(game.Ask("g_pEM:First()") == "-1");
	game.Add(ET_DUMMY, 4);
	g_pEM->GetEntityAt(3)->SetName("last", false);
	// The test takes ownership before the slot is emptied, since afterwards the manager can't find
	// the entity by this number. That leaves a hole at 1 which the walk must skip.
	const std::unique_ptr<CEntity> second(g_pEM->GetEntityAt(1));
	g_pEM->ReleaseSlot(1);
	game.Run("function all() local s, i = '', g_pEM:First() while i ~= -1 do s = s .. i i = g_pEM:GetNext(i) end return s end");
	// GetNext doesn't need a living entity to start from: 1 leads to 2, -7 to the first, 0, and
	// 1e9 lies past the end and gives -1. A failed search by name gives 4095 instead.
	static constexpr struct {
		const char* expression;
		const char* result;
	} CASES[] = {
		{"all()", "023"},
		{"g_pEM:GetNext(1) .. g_pEM:GetNext(-7) .. g_pEM:GetNext(1e9)", "20-1"},
		{"g_pEM:NumEnts()", "3"},
		{"g_pEM:FindEntityByName('last') .. ' ' .. g_pEM:FindEntityByName('nobody') .. ' ' .. g_pEM:FindEntityByName()", "3 4095 4095"},
		{"g_pEM:GetEntity(4095)", "nil"},
		{"g_pEM:GetEntity(-1)", "nil"},
		{"g_pEM:GetEntity(3):GetName()", "last"},
		{"tostring(g_pEM:Exist(1)) .. tostring(g_pEM:Exist(2.9))", "falsetrue"},
		{"g_pEM:FindEntityByUID(-5)", "nil"},
		{"g_pEM:FindRoomByName('nowhere')", "-1"},
		{"g_pEM:GetServerConfigVar('none') .. g_pEM:GetClientConfigVar(3, 'none')", ""},
		{"GetPlayer()", "nil"},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.expression);
		CHECK(game.Ask(row.expression) == row.result);
	}
}

TEST_CASE("Messages, compass and music for the players") {
	FunctionGame game;
	game.StartLevel();
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	game.Run("me = GetPlayer()");
	// Case is ignored in 'ALLY'; an unknown kind sends 8, the same as deleting. The missing entity
	// 4000 sends nothing, hence three records from four calls.
	auto sent = game.Send(
		"SetCompasTarget(me:ID(), 'ALLY') SetCompasTarget(me:ID(), 'moon') DeleteCompasTarget(me:ID()) SetCompasTarget(4000, 'ally')");
	REQUIRE(sent.size() == 3);
	CHECK(sent[0].record.type == EFX_UPDATE_COMPAS_DATA);
	CHECK(sent[0].record.info == 1);
	CHECK(sent[1].record.info == 8);
	CHECK(sent[2].record.info == 8);

	// An entity object as the last argument picks its client; the number 5 does not, and that
	// record goes to everyone, client -1.
	sent = game.Send("g_pEM:UpdateHUDInfo('hello', 'q', nil, me) g_pEM:UpdateHUDInfo('hello', 'q', 5, 5) g_pEM:ClearHUDQueue('q')");
	REQUIRE(sent.size() == 3);
	CHECK(sent[0].client == 0);
	CHECK(sent[1].client == -1);
	CHECK(sent[2].record.originator == 4095);

	CHECK(game.Ask("tostring(g_pEM:HUDControl(nil, true, 'a', 'b', 'c')) .. tostring(g_pEM:FormControl(me, false, 'a', 'b', 'c'))") ==
	      "truefalse");
	REQUIRE(game.recorder.messages.size() == 2);
	CHECK(game.recorder.messages[0].client == -1);
	CHECK(game.recorder.messages[0].reliable);
	CHECK(game.recorder.messages[1].client == 0);
	game.Add(ET_DUMMY)->SetName("thing", false);
	CHECK(
		game.Warns("g_pEM:HUDControl(EntityPtr('thing', 'CEntity'), true, 'a', 'b', 'c')", "Tries to control hud for non-client entity!!"));

	sent = game.Send("g_pEM:SetTrackOnClient('calm', true) g_pEM:SetTrackOnClient('calm', false)");
	REQUIRE(sent.size() == 2);
	CHECK(sent[0].record.info == 1);
	CHECK(sent[1].record.info == 0);

	sent = game.Send("SPT_PlayDangerousMusic(true, 'fight', true) SPT_PlayDangerousMusic(false)");
	REQUIRE(sent.size() == 2);
	CHECK(Word(sent[0], 0) == 2);
	CHECK(Word(sent[0], 2) == 10);
	CHECK(Word(sent[0], 3) == 1);
	CHECK(sent[0].record.text == std::string("fight"));
	static constexpr i32 WORDS[] = {3, 187, 0, 0, 0, 0, 0, 0, 0, 0, 4095, 0};
	for (size_t i = 0; i < std::size(WORDS); i++) {
		CAPTURE(i);
		CHECK(Word(sent[1], i) == WORDS[i]);
	}

	sent =
		game.Send("SPT_SetRoomAmbient('hall', string.rep('x', 200)) SPT_PlayFXSound(me:ID(), 'waves/bang') SPT_PlayFXSound(me:ID(), '')");
	REQUIRE(sent.size() == 2);
	CHECK(Word(sent[0], 2) == 10);
	CHECK(Word(sent[0], 3) == 0);
	CHECK(sent[0].record.textLength == 127);
	CHECK(Word(sent[1], 0) == 255);
	CHECK(Word(sent[1], 2) == 71);
	CHECK(game.host.sounds.GetSound(Word(sent[1], 10)) != nullptr);
	CHECK(game.Warns("SPT_SetRoomAmbient('cellar', 'x')", "SPT_SetRoomAmbient:: room 'cellar' not exist!"));
}

TEST_CASE("Relaxed music ends when it was wished for") {
	FunctionGame game;
	game.StartLevel();
	REQUIRE(g_pAIManager);
	// The first call comes before a track is named and sends nothing; naming one sets
	// m_bRelaxMusic but sends nothing yet. The next call without a name sends one record, and
	// repeating it sends none.
	CHECK(game.Send("SPT_PlayRelaxMusic() SPT_PlayRelaxMusic('calm', 5)").empty());
	CHECK(g_pAIManager->m_bRelaxMusic);
	CHECK(game.Send("SPT_PlayRelaxMusic()").size() == 1);
	CHECK(game.Send("SPT_PlayRelaxMusic()").empty());
}

TEST_CASE("Random numbers keep to their ranges") {
	FunctionGame game;
	// The upper bound of RandInt is exclusive, so (5, 6) yields just 5 and (0, 3) at most 2;
	// bounds in the wrong order yield the first. NoiseFloat(10, 4) spreads half of 4 to each side,
	// 8 to 12.
	static constexpr struct {
		const char* expression;
		f64 low, high;
	} CASES[] = {
		{"RandInt(5, 5)", 5, 5},
		{"RandInt(7, 3)", 7, 7},
		{"RandInt(5, 6)", 5, 5},
		{"RandInt(0, 3)", 0, 2},
		{"RandFloat(2, 2)", 2, 2},
		{"RandDouble(-1, 1)", -1, 1},
		{"frand()", 0, 4095.0 / 4096},
		{"sfrand()", -1, 2047.0 / 2048},
		{"NoiseFloat(10, 4)", 8, 12},
		{"RandPercent()", 0, 100},
		{"RandInt(-2147483648, 2147483647)", -2147483648.0, -2147483648.0 + RANDOM_MAX},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.expression);
		game.Run(std::string("low, high = 1e99, -1e99 for i = 1, 500 do local n = ") + row.expression +
		         " low, high = math.min(low, n), math.max(high, n) end");
		const f64 low = game.script->GetGlobal("low").ToNumber(), high = game.script->GetGlobal("high").ToNumber();
		CHECK(low >= row.low);
		CHECK(high <= row.high);
		// The 500 draws must cover nine tenths of the range, so a constant can't pass: for 0 to 2
		// the spread has to reach 1.8, which needs both ends.
		CHECK(high - low >= (row.high - row.low) * 0.9);
	}
	// BitNumber gives the place of the lowest set bit: 12 is binary 1100, so 2; 0 has none and
	// gives -1; the sign bit gives 31.
	CHECK(game.Ask("BitNumber(12) .. BitNumber(0) .. BitNumber(-2147483648)") == "2-131");
	// Lua pads Break() to one value as it isn't last in the list, so a count of 1 shows that
	// QTable() adds none.
	CHECK(game.Ask("select('#', Break(), QTable())") == "1"); // they give nothing
}

TEST_CASE("Console variables, commands and texts") {
	FunctionGame game;
	game.host.texts.Load("talk [2.5] Hello\n");
	// Without a third argument a number loses its fraction, 0.5 stored as 0 and -2.7 as -2; with 1
	// the fraction stays.
	game.Run("SetCVar('a', 0.5) SetCVar('b', -2.7) SetCVar('c', '12') SetCVar('d', 'word') SetCVar('e', 3.5, 1) SetCVar('f')");
	static constexpr struct {
		const char* expression;
		const char* result;
	} CASES[] = {
		{"GetStringCVar('a') .. ' ' .. GetIntCVar('b') .. ' ' .. GetIntCVar('c') .. ' ' .. GetStringCVar('d')", "0 -2 12 word"},
		{"GetStringCVar('e') .. GetFloatCVar('e') .. GetStringCVar('f')", "3.53.5"},
		{"GetStringCVar('nothing')", "nil"},
		{"GetDialogTime('talk')", "2.5"},
		{"tostring(IsEntryExists('talk')) .. tostring(IsEntryExists('other'))", "truefalse"},
		{"GetVectorAsString(QVec3:new(1, -2.25, 1e6))", "(1.0 -2.2 1000000.0)"},
		{"GetVectorAsString()", "nil"},
		{"ExecCmd('a 7') or GetIntCVar('a')", "7"},
		{"ExecCmd_Append('a 8') or GetIntCVar('a')", "7"},
	};
	// The rows depend on their order: ExecCmd acts at once and sets a to 7, while ExecCmd_Append
	// waits, so the last row still reads 7.
	for (const auto& row : CASES) {
		CAPTURE(row.expression);
		CHECK(game.Ask(row.expression) == row.result);
	}
	gm->pConsole->SetVariableInt("g_developer", 0);
	CHECK(!game.Warns("GetDialogTime('other')", "Entry"));
	gm->pConsole->SetVariableInt("g_developer", 1);
	CHECK(game.Warns("GetDialogTime('other')", "Entry other not exists or not loaded"));
}

TEST_CASE("The game's clock in scripts") {
	FunctionGame game;
	// Above 2147483647, so a clock passed through a signed 32-bit integer would come out negative.
	g_pSysTimer->t = 3000000000u;
	CHECK(game.Ask("sv_timer:t()") == "3000000000");
	game.Run("sv_timer = nil");
	CHECK(game.Ask("sv_timer:t()") == "3000000000");
	CHECK(game.Ask("IsGermanVersionDefined()") == "false");
}

TEST_CASE("Actors look, turn and have friends around them") {
	FunctionGame game;
	game.StartLevel("box 2000 0 -5000  2100 9000 -1000 surface 1\n");
	const auto place = [&](u32 type, QVec3 origin, EAIParty party) {
		CMonster* monster = game.Add(type)->GetMonster();
		monster->m_nParty = party;
		monster->origin = origin;
		monster->localBox = {{-400, -400, -400}, {400, 400, 400}};
		return monster;
	};
	CActor* actor = static_cast<CActor*>(place(ET_ACTOR, {0, 1000, 0}, EAP_NAZI));
	CMonster* friendly = place(ET_PLAYER, {3000, 1000, 0}, EAP_NAZI);
	const std::string a = std::to_string(actor->dwNumber), b = std::to_string(friendly->dwNumber);
	const std::string sees = "SPT_IsEntityBoxOnView(" + a + "," + b + ")";
	CHECK(game.Ask(sees) == "true");
	friendly->origin.x = 300;
	CHECK(game.Ask(sees) == "false"); // stands in it
	friendly->origin = {3000, 1000, -3000};
	CHECK(game.Ask(sees) == "false");
	// Turned by 45 the actor faces the friend at x 3000, z -3000, but the line between them passes
	// x 2000 at z -2000, inside the wall.
	actor->angles.heading = 45;
	CHECK(game.Ask(sees) == "false"); // behind the wall

	REQUIRE(g_pAIManager);
	g_pAIManager->RegisterMonster(actor);
	g_pAIManager->RegisterMonster(friendly);
	friendly->origin = {3000, 1000, 0};
	const auto around = [&](const char* radius) { return game.Ask("SPT_CheckFriendsAround(" + a + "," + radius + ")"); };
	// The radius is exclusive: the friend stands exactly 3000 away.
	CHECK(around("3000") == "false");
	CHECK(around("3001") == "true");
	CHECK(around("0") == "false");
	friendly->m_nParty = EAP_PLAYER;
	CHECK(around("5000") == "false");
	g_pAIManager->UnregisterMonster(friendly);
	g_pAIManager->UnregisterMonster(actor);

	CHECK(game.Ask("SPT_IsProcessAttacking(" + b + ")") == "false");
	game.Run("SPT_TurnToTagPos(" + a + "," + b + ", 'eye')"); // without a model
	CHECK(actor->m_LegsYaw.target == 0);
}
