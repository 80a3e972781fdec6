// The player's shield, emotions and skills.
#include "engine/client_effects.h"
#include "engine/sys_timer.h"
#include "game/core/game_clock.h"
#include "game/core/game_cvars.h"
#include "game/creatures/player/emotion.h"
#include "game/creatures/player/statis_manager.h"
#include "game/weapons/limits.h"
#include "tests/creatures/creature_game.h"

namespace {

struct PowerGame : CreatureGame {
	CPlayer* player;
	CEmotionSystem& emotions;

	PowerGame() : player(Join()), emotions(player->m_EmotionSystem) { recorder.Clear(); }
	~PowerGame() { g_gamemode.Record()->SetInt(0); }

	CPlayer* Join() {
		host.frameMilliseconds = 10;
		const std::string error = host.ConnectClient(0, "Ann");
		REQUIRE(error == "");
		return static_cast<CPlayer*>(g_pEM->GetLocalPlayer());
	}
	// In the game's time, which may be slow.
	void Pass(i32 milliseconds) {
		const TMoment start = GetGameTime();
		while (GetGameTime() - start < u32(milliseconds)) {
			host.RunFrames(1);
		}
	}
	std::vector<i32> Commands() {
		std::vector<i32> codes;
		for (const SentEffect& effect : recorder.effects) {
			if (effect.record.type == EFX_EMOTION_COMMAND) {
				codes.push_back(effect.record.entity);
			}
		}
		return codes;
	}
	CStatisParameters Field() {
		CStatisParameters field;
		field.m_pOwner = player->GetShieldOwnerInterface();
		return field;
	}
};

f32 Scale() {
	return gm->pClock->timeScale;
}

} // namespace

TEST_CASE_FIXTURE(PowerGame, "a field catches what comes into its shell") {
	CStatisManager& statis = *g_pStatisManager;
	player->m_EmotionStatus.m_nPsychicEnergy = 0.5f;
	CHECK_FALSE(statis.Start(player, Field()));
	player->m_EmotionStatus.m_nPsychicEnergy = 20;
	CHECK(statis.Start(player, Field()));
	CHECK_FALSE(statis.Start(actor, Field()));
	QVec3 centre;
	statis.GetCenter(centre);

	CHECK(statis.IsInShell(centre + QVec3{5000, 0, 0}));
	CHECK_FALSE(statis.IsInShell(centre + QVec3{1000, 0, 0}));
	CHECK(statis.IsInsideField(centre + QVec3{1000, 0, 0}));
	CHECK_FALSE(statis.IsInShell(centre + QVec3{10001, 0, 0}));

	const struct {
		QVec3 from, direction;
		i32 answer, answerOfLevel0;
		QVec3 to;
	} shots[] = {
		{{5000, 0, 0}, {1, 0, 0}, 1, 1, {5000, 0, 0}},
		{{1000, 0, 0}, {1, 0, 0}, 1, 2, {2000, 0, 0}},
		{{1000, 0, 0}, {-1, 0, 0}, 1, 2, {-2000, 0, 0}},
		{{20000, 0, 0}, {-1, 0, 0}, 1, 3, {10000, 0, 0}},
		{{20000, 6000, 0}, {-1, 0, 0}, 1, 3, {8000, 6000, 0}},
		{{20000, 0, 0}, {1, 0, 0}, 0, 0, {20000, 0, 0}},
		{{20000, 10001, 0}, {-1, 0, 0}, 0, 0, {20000, 10001, 0}},
	};
	for (const auto& shot : shots) {
		for (i32 level : {1, 0}) {
			statis.m_Parameters.m_nLevel = level;
			QVec3 point = centre + shot.from;
			CHECK(statis.CatchBullet(point, shot.direction) == (level ? shot.answer : shot.answerOfLevel0));
			CHECK(Distance(point, centre + shot.to) < 1);
		}
	}

	// A player's field disappears with him, and others may then raise one.
	g_pEM->Destroy(player);
	statis.Update();
	CHECK_FALSE(statis.IsOn());
	CHECK_FALSE(statis.HasEnoughEnergy());
	CHECK(recorder.effects.back().record.auxpos.z == -1);
}

TEST_CASE_FIXTURE(PowerGame, "a second player's field waits until the first one has ended") {
	CStatisManager& statis = *g_pStatisManager;
	player->m_EmotionStatus.m_nPsychicEnergy = 20;
	CHECK(statis.Start(player, Field()));
	Send(actor, ET_StartShield, {Whole(1), Number(1), Number(5000)});
	statis.Update(); // the player's ends
	CHECK_FALSE(statis.IsOn());
	statis.Update();
	CHECK(statis.GetOwner() == actor);
	CHECK(statis.m_nState == STS_UP);
}

TEST_CASE_FIXTURE(PowerGame, "confidence lasts its time, and what it changes with it") {
	Run("function OnEmotionEnd(type, system) ended = type end "
	    "state = GetPlayer():GetEmotionSystem():ActivateEmotion(EET_CONFIDENCE, 1) "
	    "state:AddModifier(EMT_DAMAGE, 1.5) state:AddModifier(EMT_DAMAGE, 2) state:AddModifier(9, 2)");
	CHECK(player->m_fDamageMult == 2);
	CHECK(recorder.effects[0].record.type == EFX_HUD_MESSAGES_CONTROL);
	CHECK(recorder.effects[0].record.info == 4);
	CHECK(std::string(recorder.effects[0].record.text) == "you_got_emotion_confidence");
	emotions.AddEmotionTime(EET_CONFIDENCE, 1);
	Pass(1900);
	CHECK(emotions.IsEmotionActive(EET_CONFIDENCE));
	Pass(150);
	CHECK_FALSE(emotions.IsEmotionActive(EET_CONFIDENCE));
	CHECK(player->m_fDamageMult == 1);
	CHECK(Commands() == std::vector<i32>{2, 3});
	CHECK(Ask("ended") == "0");
	emotions.DeActivateEmotion(EET_QUIET);
	CHECK(Commands().back() == 1);
	CHECK(emotions.ActivateEmotion(EET_TOTAL, 1) == nullptr);
}

TEST_CASE_FIXTURE(PowerGame, "berserk slows the game for a moment after a kill with the knife") {
	emotions.ActivateEmotion(EET_BERSERK, 30);
	emotions.ActivateEmotion(EET_SNIPER, 30);
	emotions.DeActivateEmotion(EET_SNIPER);
	CHECK((player->m_dwMonsterFlags & MNF_EMOTION_GOD_MODE));
	SUBCASE("alone") {
		emotions.ProcessEmotionEvent(ESE_MONSTER_KILLED_KNIFE);
		Pass(100);
		CHECK(Scale() == doctest::Approx(0.6).epsilon(0.1));
		Pass(110);
		CHECK(Scale() == doctest::Approx(0.2).epsilon(0.1));
		Pass(500);
		CHECK(Scale() == doctest::Approx(0.6).epsilon(0.1));
		Pass(520);
		CHECK(Scale() == 1);
		emotions.ProcessEmotionEvent(ESE_MONSTER_KILLED_KNIFE);
		Pass(100);
		player->BlockSpecialAbilities(true);
		CHECK(Scale() == 1);
		CHECK_FALSE((player->m_dwMonsterFlags & MNF_EMOTION_GOD_MODE));
	}
	SUBCASE("a multiplayer game that follows isn't slow") {
		emotions.ProcessEmotionEvent(ESE_MONSTER_KILLED_KNIFE);
		Pass(210);
		g_gamemode.Record()->SetInt(1);
		emotions.EndAllEmotions();
		CHECK(Scale() == 1);
	}
	SUBCASE("beside a power-up that makes invulnerable, neither ends the other's protection") {
		GetPowerupInfo(player->m_TimedEffects[PUT_INVULNERABILITY], PUT_INVULNERABILITY);
		player->SetTimedEffect(PUT_INVULNERABILITY, true);
		emotions.EndAllEmotions();
		CHECK((player->m_dwMonsterFlags & MNF_EMOTION_GOD_MODE));
		emotions.ActivateEmotion(EET_BERSERK, 30);
		player->SetTimedEffect(PUT_INVULNERABILITY, false);
		emotions.Update();
		CHECK((player->m_dwMonsterFlags & MNF_EMOTION_GOD_MODE));
	}
	SUBCASE("with others it only shines") {
		emotions.EndAllEmotions();
		g_gamemode.Record()->SetInt(1);
		recorder.Clear();
		emotions.ActivateEmotion(EET_BERSERK, 30);
		emotions.ProcessEmotionEvent(ESE_MONSTER_KILLED_KNIFE);
		emotions.Update();
		emotions.EndAllEmotions();
		std::vector<f32> stages;
		for (const SentEffect& effect : recorder.effects) {
			if (effect.record.type == EFX_VYRNHIGHLIGHT) {
				stages.push_back(effect.record.origin.z);
			}
		}
		CHECK(stages == std::vector<f32>{0, 1});
		CHECK(Scale() == 1);
	}
}

TEST_CASE_FIXTURE(PowerGame, "fire takes energy, and ends the field at 20 points") {
	Pass(600);
	player->m_EmotionStatus.m_nPsychicEnergy = 20;
	REQUIRE(g_pStatisManager->Start(player, Field()));
	for (i32 i = 0; i < 2; i++) {
		emotions.OnFireDamage(10);
		CHECK(g_pStatisManager->m_nState != STS_STOPPING);
	}
	emotions.OnFireDamage(10);
	CHECK(g_pStatisManager->m_nState == STS_STOPPING);
	CHECK(player->m_EmotionStatus.m_nPsychicEnergy == 0);
}

TEST_CASE_FIXTURE(PowerGame, "a script says what skills are worth") {
	Run("function ApplySkill_energy(value) return 30 end function ApplySkill_shield(value) return value end");
	TEmotionStatus& status = player->m_EmotionStatus;
	status.m_nMaxPsychicEnergy = 20;
	status.m_nEnergyForReturn = 5;
	player->m_RPGStats.Set(RPG_ENERGY, 0.5f);
	CHECK(status.m_nMaxPsychicEnergy == 30);
	CHECK(status.m_nEnergyForReturn == 7);
	player->m_RPGStats.Set(RPG_SHIELD, 1.7f);
	CHECK(player->m_RPGStats.Get(RPG_SHIELD) == 1);
	CHECK(status.m_nEnergyForReturn == 30);
	player->m_RPGStats.Set(RPG_TOTAL, 1);
	CHECK(player->m_RPGStats.Get(RPG_TOTAL) == -1);

	// The skills form gives out the points.
	const std::string index = std::to_string(player->dwNumber), other = std::to_string(actor->dwNumber);
	for (const std::string& words : {index + " shield 0.5", index + " ##points 3", index + " Shield 0.1", other + " shield 0.1"}) {
		host.commands.Run(0, "set_rpg_value " + words);
	}
	CHECK(player->m_RPGStats.Get(RPG_SHIELD) == 0.5f);
	CHECK(status.m_nBonusPoints == 3);
}
