#include <doctest/doctest.h>

#include "engine/client_effects.h"
#include "game/creatures/player/player.h"
#include "tests/entities/level_game.h"

static std::vector<ClientFXRecord> Effects(const LevelGame& game, i32 type) {
	std::vector<ClientFXRecord> found;
	for (const SentEffect& effect : game.recorder.effects) {
		if (effect.record.type == type) {
			found.push_back(effect.record);
		}
	}
	return found;
}

TEST_CASE("a completed mission ends after its delay") {
	LevelGame game;
	game.host.frameMilliseconds = 100;
	game.Start();
	game.host.ConnectClient(0, "Ann");
	game.host.RunFrame();
	REQUIRE(game.em.IsSavingAllowed());
	game.em.CompleteMission(1, "", 3000, "town");
	CHECK_FALSE(game.em.IsSavingAllowed());
	CHECK(game.em.IsMissionEnding());
	const auto fades = Effects(game, EFX_FADE_CTRL);
	REQUIRE(fades.size() == 1);
	CHECK(fades[0].entity == 65539000);
	CHECK(fades[0].info == 6);
	CHECK(fades[0].flags == 0x46);

	game.host.RunFrames(29);
	CHECK(game.host.console.GetVariableInt("sv_levelresult") == 0);
	game.host.RunFrame();
	CHECK(game.host.console.GetVariableInt("sv_levelresult") == 4);
	CHECK(std::string(game.host.console.GetVariableString("g_loadmap")) == "town");
	CHECK_FALSE(game.em.IsSavingAllowed());
	game.host.frameMilliseconds = 16;
}

TEST_CASE("a failed mission stays failed") {
	LevelGame game;
	game.Start();
	game.em.CompleteMission(2, "died", 500, nullptr);
	game.em.CompleteMission(0, "late", 100, "town");
	CHECK(game.em.m_nMissionState == 5);
	CHECK(std::string(game.em.m_CompletionReason.text) == "died");
	CHECK(Effects(game, EFX_FADE_CTRL).size() == 1);
	game.em.ShowSkillsForm();
	CHECK(Effects(game, EFX_QUICKFAILED).size() == 1);
}

TEST_CASE("the skills form shows the player's skills and points") {
	LevelGame game;
	game.Start();
	game.host.ConnectClient(0, "Ann");
	CPlayer* player = static_cast<CPlayer*>(game.em.GetLocalPlayer());
	REQUIRE(player);
	player->m_RPGStats.m_Values[RPG_SHIELD] = 0.25f;
	player->m_EmotionStatus.m_nBonusPoints = 5;
	player->m_EmotionSystem.m_nPerLevelBonusPoints = 3;
	game.em.m_nMissionState = 4;
	game.recorder.Clear();
	game.em.ShowSkillsForm();

	REQUIRE(game.recorder.messages.size() == 14);
	const auto text = [&](size_t i) { return game.recorder.messages[i].texts[2]; };
	CHECK(game.recorder.messages[0].texts[1] == "activate");
	CHECK(game.recorder.messages[0].client == 0);
	CHECK(game.recorder.messages[0].reliable);
	CHECK(text(5) == "shield_progress stop_value_rel 0.250");
	CHECK(text(6) == "shield_progress cur_value_rel 0.250");
	CHECK(text(13) == "bonus_points text 8");
	CHECK(player->m_EmotionStatus.m_nBonusPoints == 8);
}

TEST_CASE("the mission timer runs down, and players hear of it") {
	LevelGame game;
	game.host.frameMilliseconds = 100;
	game.Start();
	const auto sent = [&] { return Effects(game, EFX_MISSION_TIMER_CONTROL); };
	SUBCASE("alone in every frame, running or not") {
		game.recorder.Clear();
		game.host.RunFrames(3);
		CHECK(sent().size() == 3);
		game.em.SetMissionTimer(1, 1);
		game.host.RunFrames(15);
		CHECK(sent().size() == 19);
		CHECK(sent()[3].entity == 1000);
		CHECK(sent()[3].flags == 0x446);
		CHECK(game.em.m_nMissionTimerFlags == 0);
		CHECK(game.em.m_fMissionTimeLeft == 0);
	}
	SUBCASE("with others every one to two seconds, and only while it runs") {
		game.host.console.SetVariableInt("g_gamemode", 1);
		game.recorder.Clear();
		game.host.RunFrames(30);
		CHECK(sent().empty());
		game.em.SetMissionTimer(100, 1);
		game.host.RunFrames(100);
		CHECK(sent().size() >= 6);
		CHECK(sent().size() <= 11);
	}
	game.host.frameMilliseconds = 16;
}

TEST_CASE("a cutscene hides the living players") {
	LevelGame game;
	game.Start();
	CEntity* living = game.em.Create(ET_PLAYER);
	CEntity* dying = game.em.Create(ET_PLAYER);
	dying->m_dwState |= ESB_DYING;
	game.host.console.SetVariableInt("sv_wish_to_break_cutscene", 1);

	game.em.SetCutsceneCamera(NO_ENTITY);
	CHECK(Effects(game, EFX_AUDIOCTRL).empty());
	CHECK(game.host.console.GetVariableInt("sv_wish_to_break_cutscene") == 0);
	game.em.SetCutsceneCamera(7);
	CHECK(game.em.IsCutsceneCameraActive());
	CHECK((living->dwFlags & EF_HIDDEN));
	CHECK_FALSE((dying->dwFlags & EF_HIDDEN));
	game.em.SetCutsceneCamera(8);
	game.em.SetCutsceneCamera(NO_ENTITY);
	CHECK_FALSE((living->dwFlags & EF_HIDDEN));
	const auto sounds = Effects(game, EFX_AUDIOCTRL);
	REQUIRE(sounds.size() == 2);
	CHECK(sounds[0].originator == 0);
	CHECK(sounds[1].originator == 1);
}
