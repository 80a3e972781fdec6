#include <limits>

#include <doctest/doctest.h>

#include "engine/client_effects.h"
#include "game/core/game_clock.h"
#include "game/core/means_of_death.h"
#include "game/effects/flame.h"
#include "game/effects/sound_cache.h"
#include "tests/entities/level_game.h"

namespace {

struct FlameGame : LevelGame {
	FlameGame() {
		Start("box -5000 -100 -5000  5000 0 5000\n");
		host.frameMilliseconds = 50;
		host.ConnectClient(0, "Ann");
		host.RunFrames(2);
		recorder.Clear();
	}
	~FlameGame() { host.frameMilliseconds = 16; }

	CFlame* IgniteAt(const QVec3& point, i32 duration = 10000) {
		return CFlame::IgniteAt(point, 0, duration, 10, 3, TEntityRef(g_pEM->GetLocalPlayer()));
	}
	i32 GetFireSound() { return g_WeaponSoundCache.Precache("waves/weapons/explosions/fire_auto"); }
	std::vector<ClientFXRecord> Sent(i32 type) {
		std::vector<ClientFXRecord> records;
		for (const SentEffect& effect : recorder.effects) {
			if (effect.record.type == type) {
				records.push_back(effect.record);
			}
		}
		return records;
	}
};

// Notes the damage that it is told of.
struct Victim final : CEntity {
	explicit Victim(u32 type) { m_dwType = type; }
	bool ProcessEvent(CEvent* event, bool) override {
		CHECK(event->id == ET_InflictDamage);
		attacker = event->args.GetInt(1);
		damages.push_back(event->args.GetFloat(2));
		means = event->args.GetInt(3);
		event->Delete();
		return true;
	}
	std::vector<f32> damages;
	i32 attacker = -1, means = -1;
};

} // namespace

TEST_CASE("a fire on the ground is shown once, hurts, and goes when its time is over") {
	FlameGame game;
	CFlame* flame = game.IgniteAt({0, 100, 0});
	REQUIRE(flame);
	const i32 index = flame->dwNumber;
	CHECK(flame->origin.y == doctest::Approx(0).epsilon(0.1));
	game.host.RunFrames(10);
	const std::vector<ClientFXRecord> shown = game.Sent(EFX_FIRE);
	REQUIRE(shown.size() == 1);
	CHECK(shown[0].flags == 0x46);
	CHECK(shown[0].info == 3);
	CHECK(shown[0].entity == index);
	CHECK(flame->nLoopSound == game.GetFireSound());

	Victim victim(ET_BREAKABLE), wall(ET_DOOR);
	for (i32 i = 0; i < 100; i++) {
		flame->OnTouch(&victim);
		flame->OnTouch(&wall);
	}
	victim.ProcessQueue(true);
	CHECK(wall.GetQueuedCount() == 0);
	REQUIRE(victim.damages.size() == 100);
	const auto [least, most] = std::minmax_element(victim.damages.begin(), victim.damages.end());
	CHECK((*least >= 0.25f && *least < 0.3f));
	CHECK((*most <= 0.75f && *most > 0.7f));
	CHECK(victim.attacker == g_pEM->GetLocalPlayer()->dwNumber);
	CHECK(victim.means == MOD_ACTIVE_FLAME);

	game.host.RunFrames(188);
	CHECK(game.Sent(EFX_STOP_ENTITY_EFFECT).empty());
	game.host.RunFrames(4);
	const std::vector<ClientFXRecord> stopped = game.Sent(EFX_STOP_ENTITY_EFFECT);
	REQUIRE(stopped.size() == 1);
	CHECK(stopped[0].flags == 0x44);
	CHECK(stopped[0].originator == index);
	CHECK(stopped[0].entity == EFX_FIRE);
	CHECK(game.em.GetEntityAt(index) == flame);
	game.host.RunFrames(24);
	CHECK(game.em.GetEntityAt(index) == nullptr);
}

TEST_CASE("where nothing lies below nothing burns, and the 257th flame is refused") {
	FlameGame game;
	CHECK(game.IgniteAt({0, 2500, 0}) == nullptr);
	for (i32 i = 0; i < 256; i++) {
		REQUIRE(game.IgniteAt({f32(i * 10), 100, 0}));
	}
	CHECK(game.IgniteAt({0, 100, 0}) == nullptr);
}

TEST_CASE("some fires are silent until others have gone") {
	FlameGame game;
	// Each asks for a sound in its own update, and the count is taken before.
	for (i32 i = 0; i < 6; i++) {
		game.IgniteAt({f32(i * 100), 100, 0}, i == 0 ? 300 : 10000);
	}
	game.host.RunFrames(3);
	CFlame* late = game.IgniteAt({0, 100, 1000});
	game.host.RunFrames(2);
	CHECK(late->nLoopSound == -1);
	game.host.RunFrames(5);
	CHECK(late->nLoopSound == game.GetFireSound());
}

TEST_CASE("a fire on an entity follows it, gives it the sound and ends with it") {
	FlameGame game;
	CEntity* crate = game.em.Create(ET_CUSTOM);
	crate->SetLocalBox({{-500, 0, -500}, {500, 1000, 500}});
	crate->SetOrigin({1000, 0, 0});
	crate->room = 0;
	crate->dwFlags &= ~EF_NOT_COUNTED;
	game.em.LinkToRooms(crate);
	CFlame* flame = CFlame::Ignite(crate, 1000, 10);
	REQUIRE(flame);
	CHECK(FindFlameOnEntity(crate) == flame);
	game.host.RunFrames(2);
	CHECK(crate->nLoopSound == game.GetFireSound());
	Victim other(ET_ACTOR);
	flame->OnTouch(crate);
	flame->OnTouch(&other);
	CHECK(crate->GetQueuedCount() == 0);
	CHECK(other.GetQueuedCount() == 1);

	crate->SetOrigin({2000, 0, 0});
	game.host.RunFrames(1);
	CHECK(flame->origin.x == 2000);
	CHECK(flame->localBox.max.x == 700);
	CHECK(flame->m_Locker.IsLocked());

	SUBCASE("it can be prolonged") {
		flame->Prolong(2000);
		game.host.RunFrames(30);
		CHECK(FindFlameOnEntity(crate) == flame);
		game.host.RunFrames(12);
		CHECK(FindFlameOnEntity(crate) == nullptr);
		CHECK(crate->nLoopSound == -1);
	}
	SUBCASE("and for as long as a script may say") {
		flame->Prolong(std::numeric_limits<i32>::max());
		game.host.RunFrames(100);
		CHECK(FindFlameOnEntity(crate) == flame);
	}
	SUBCASE("hidden things don't burn") {
		crate->dwFlags |= EF_HIDDEN;
		game.host.RunFrames(1);
		CHECK(FindFlameOnEntity(crate) == nullptr);
	}
	CHECK(game.Sent(EFX_FIRE).empty());
}
