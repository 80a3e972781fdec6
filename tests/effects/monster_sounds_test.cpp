#include <doctest/doctest.h>

#include "engine/stream/media.h"
#include "game/core/game_clock.h"
#include "game/creatures/monster.h"
#include "game/effects/monster_sounds.h"
#include "game/effects/sound_channels.h"
#include "game/physics/surfaces/physic_surfaces.h"
#include "tests/entities/level_game.h"

namespace {

struct SoundGame : LevelGame {
	SoundGame() {
		Write("scripts/_templates/cry_soldier", R"(initserver
{
	addsound seeenemy waves/there
	addsound seeenemy waves/late
	addsound whistle waves/whistle
	addsound death waves/death
}
)");
		Write("scripts/monstersounds.timeouts", "SeeEnemy 5000\nFootSteps 300");
		Start();
		host.frameMilliseconds = 100;
		recorder.Clear();
	}
	~SoundGame() { host.frameMilliseconds = 16; }

	CMonster* AddSoldier(EAIParty party) {
		CMonster* soldier = static_cast<CMonster*>(em.Create(ET_ACTOR));
		soldier->m_nParty = party;
		soldier->SetFlags(false, EF_NOT_COUNTED); // awake
		return soldier;
	}
	// Whether a sound of that kind is heard now.
	bool IsHeard(CMonster* soldier, MonsterSoundType type) {
		const size_t before = recorder.sounds.size();
		g_pMonsterSoundProfiles->LoadProfile("soldier")->m_Sounds[type].Play(soldier, type, -1);
		return recorder.sounds.size() > before;
	}
};

} // namespace

TEST_CASE("a party doesn't call out twice at once, nor before its time") {
	SoundGame game;
	const i64 now = GetGameTime().milliseconds;
	REQUIRE(now < 4900);
	CMonster* first = game.AddSoldier(EAP_NAZI);
	CMonster* second = game.AddSoldier(EAP_NAZI);
	CMonster* stranger = game.AddSoldier(EAP_REBEL);
	CHECK_FALSE(game.IsHeard(first, MST_SEE_ENEMY));
	game.host.RunFrames(i32(5000 - now) / 100 + 1);
	CHECK(game.IsHeard(first, MST_SEE_ENEMY));
	CHECK(game.recorder.sounds.back().name == "waves/there");
	CHECK(game.recorder.sounds.back().channel == CHAN_TALK);
	game.host.RunFrames(48);
	CHECK_FALSE(game.IsHeard(second, MST_SEE_ENEMY));
	CHECK(game.IsHeard(stranger, MST_SEE_ENEMY));
	game.host.RunFrames(3);
	CHECK(game.IsHeard(second, MST_SEE_ENEMY));
}

TEST_CASE("the dead are silent but for their bodies") {
	SoundGame game;
	CMonster* soldier = game.AddSoldier(EAP_NAZI);
	soldier->m_fHealth = 0;
	CHECK_FALSE(game.IsHeard(soldier, MST_DAMAGE));
	CHECK(game.IsHeard(soldier, MST_DEATH));
}

TEST_CASE("profiles: the first wave of a kind counts, others have defaults, and a save keeps them") {
	SoundGame game;
	TMonsterSoundProfile* profile = g_pMonsterSoundProfiles->LoadProfile("soldier");
	CHECK(game.Count(LogKind::Warning, "Incorrect sound type name 'whistle'") == 1);
	CHECK(profile->m_Sounds[MST_SEE_ENEMY].m_nSound == game.host.sounds.FindSound("waves/there"));
	CHECK(profile->m_Sounds[MST_DROP].m_nSound == game.host.sounds.FindSound("waves/players/common/gun_out"));
	CHECK(profile->m_Sounds[MST_GO].m_nSound == game.host.sounds.FindSound("waves/default"));
	CHECK(g_pMonsterSoundProfiles->LoadProfile("ghost")->m_Sounds[MST_GO].m_nCount == 0);
	CHECK(game.Count(LogKind::Warning, "Can't open file 'scripts/_templates/cry_ghost'") == 1);

	CMedia writer(false);
	REQUIRE(writer.OpenForWrite("sounds", "sav"));
	g_pMonsterSoundProfiles->Archive(writer);
	writer.Close();
	CMonsterSoundProfileManager loaded;
	CMedia reader(false);
	REQUIRE(reader.OpenForRead("sounds", "sav"));
	loaded.Archive(reader);
	CHECK_FALSE(reader.failed);
	reader.Close();
	game.recorder.Clear();
	CHECK(loaded.LoadProfile("soldier")->m_Sounds[MST_SEE_ENEMY].m_nSound == profile->m_Sounds[MST_SEE_ENEMY].m_nSound);
	CHECK(loaded.LoadProfile("ghost")->m_Sounds[MST_GO].m_nCount == 0);
	CHECK(game.recorder.log.empty());
}

TEST_CASE("steps sound like the surface under them") {
	static constexpr struct {
		i32 surface, footstep, landing, ladder;
	} CASES[] = {
		{SURFACE_METAL, 22, 33, 30},
		{SURFACE_WOOD, 24, 35, 31},
		{SURFACE_SETKA, 28, 39, 30},
		{SURFACE_GLASS, 29, 40, 30},
		{SURFACE_STEEL, 28, 39, 30},
		{SURFACE_WATER, 21, 32, 30},
		{-1, 21, 32, 30},
		{100, 21, 32, 30},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.surface);
		CHECK(GetFootstepSoundType(row.surface) == row.footstep);
		CHECK(GetLandingSoundType(row.surface) == row.landing);
		CHECK(GetLadderSoundType(row.surface) == row.ladder);
	}
	CHECK(GetMonsterSoundType("landing_ladder") == MST_LANDING_LADDER);
	CHECK(GetMonsterSoundType("footstep_ladder") == MST_FOOTSTEP_LADDER);
}
