#include <doctest/doctest.h>

#include "engine/math/vector.h"
#include "game/core/game_clock.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/scripted_actor.h"
#include "game/weapons/weapon_ids.h"
#include "tests/creatures/creature_game.h"

namespace {

struct PuppetGame : CreatureGame {
	PuppetGame() {
		Write("models/puppet.mif", "bounds -200 0 -200  200 1800 200\nbone root -  0 0 0\nbone Bip01_Spine2 root  0 1000 0\n"
		                           "tag tag_fire1 Bip01_Spine2  500 0 0\nanimation bow frames 10 rate 10\n");
		puppet = static_cast<CScriptedActor*>(Add(ET_SCRIPTEDACTOR));
		static const std::string SETTINGS = "model 'models/puppet.mif' alive";
		CScript settings;
		settings.LoadMemory(SETTINGS.data(), i32(SETTINGS.size()));
		puppet->ReadPropertiesFromScript(&settings, nullptr);
		puppet->SetLocalBox({{-200, 0, -200}, {200, 1800, 200}});
		puppet->SetOrigin({0, 0, 0});
		puppet->SetName("puppet", false);
		puppet->room = 0;
		g_pEM->LinkToRooms(puppet);
	}
	void Frame(i32 milliseconds) {
		Advance(milliseconds);
		g_pSysTimer->Update(0);
		g_pEM->WakeEntity(puppet, 0);
		g_pEM->Think();
	}
	// The number of shots in that many frames. The pointer receives the first frame with a shot.
	i32 CountShots(i32 frames, i32* first = nullptr) {
		i32 shots = 0;
		for (i32 i = 0; i < frames; i++) {
			recorder.Clear();
			Frame(125);
			if (recorder.Has(LogKind::Effect, "EFX_BULLET")) {
				if (shots++ == 0 && first) {
					*first = i;
				}
			}
		}
		return shots;
	}

	CScriptedActor* puppet;
};

} // namespace

TEST_CASE("a scripted actor fires as long and as often as a script wants") {
	PuppetGame game;
	game.Frame(125);
	const auto shoot = [&] {
		EventPtr order = NewEvent(ET_ActorShoot);
		order->args.AddFloat(2.0f);
		order->args.AddFloat(0.25f);
		order->args.AddInt(1);
		game.puppet->Post(std::move(order));
	};
	shoot();
	CHECK(game.CountShots(20) == 0); // with empty hands
	CHECK(game.Send(game.puppet, ET_TakeWeapon, {"mp40", PuppetGame::Number(0), PuppetGame::Number(0)}));
	CHECK((game.puppet->dwFlags & EF_SHOWN_WEAPON_MASK) == EWI_MP40 + 1);
	shoot();
	i32 first = -1;
	CHECK(game.CountShots(30, &first) == 8);
	CHECK(first == 0);

	// An unknown name hides the weapon, and the same weapon can be taken again.
	game.Send(game.puppet, ET_TakeWeapon, {"spoon", PuppetGame::Number(0), PuppetGame::Number(0)});
	CHECK((game.puppet->dwFlags & EF_SHOWN_WEAPON_MASK) == 0);
	game.Send(game.puppet, ET_TakeWeapon, {"mp40", PuppetGame::Number(0), PuppetGame::Number(0)});
	CHECK((game.puppet->dwFlags & EF_SHOWN_WEAPON_MASK) == EWI_MP40 + 1);
}

TEST_CASE("a scripted actor aims, bleeds and tells where it was hit") {
	PuppetGame game;
	CEntity* target = game.AddListener("target");
	target->SetOrigin({0, 0, -5000});
	game.Send(game.puppet, ET_AimAt, {"target"});
	game.Frame(50);
	CHECK(game.puppet->aBoneController[0].heading == doctest::Approx(90));
	QVec3 start, direction;
	game.puppet->GetAttackStartPosition(start);
	game.puppet->GetAimDirection(direction);
	CHECK(Distance(start, {0, 1000, -500}) < 1);
	CHECK(Distance(direction, {0, 0, -1}) < 0.001f);
	game.Send(game.puppet, ET_AimAt, {"nobody"});
	game.Frame(50);
	CHECK(game.puppet->aBoneController[0].heading == 0);

	CHECK(game.puppet->GetHitZoneModFlags({0, 1620, 0}, 0) == i32(MODF_HEADSHOT));
	CHECK(game.puppet->GetHitZoneModFlags({0, 180, 0}, 0) == i32(MODF_LEGSSHOT));
	CHECK(game.puppet->GetHitZoneModFlags({0, 900, 0}, 0) == 0);
	const f32 health = game.puppet->m_fHealth;
	game.recorder.Clear();
	PuppetGame::Hit(game.puppet, 50, MOD_MP40);
	CHECK(game.recorder.Has(LogKind::Effect, "EFX_BLOOD"));
	CHECK(game.puppet->m_fHealth == health);
}

TEST_CASE("a scripted actor aims up at a higher target, wherever he faces") {
	PuppetGame game;
	CEntity* target = game.AddListener("target");
	target->SetOrigin({5000, 2000, 0});
	game.Send(game.puppet, ET_AimAt, {"target"});
	for (f32 heading : {0.0f, 90.0f, 180.0f}) {
		CAPTURE(heading);
		game.puppet->angles = {0, heading, 0};
		game.Frame(50);
		game.Frame(50);
		QVec3 direction;
		game.puppet->GetAimDirection(direction);
		CHECK(Distance(direction, Normalized(target->origin)) < 0.001f);
	}
}
