#include "engine/client_effects.h"
#include "game/core/means_of_death.h"
#include "game/core/text/tokenizer.h"
#include "game/creatures/player/statis_manager.h"
#include "game/physics/objects/physic_bullet.h"
#include "game/weapons/weapon.h"
#include "tests/physics/world/crate.h"

namespace {

// A field round the level's origin, with a bullet that has just been caught there.
struct FieldGame : CrateGame {
	FieldGame()
		: CrateGame(PhysicGame::SURFACES, "",
	                {{"models/bullet.mif", "bounds -20 -10 -10  20 10 10\ninitserver loadphysicfile bullet\n"},
	                 {"bullet.cph", ShapesText(1, BoxText({}, {40, 20, 20}))}}) {
		g_pStatisManager->m_nState = 4;
		owner = g_pEM->Create(ET_SOUND);
		owner->room = 0;
		bullet = static_cast<CPhysicBullet*>(g_pEM->Create(ET_BULLET));
		bullet->MarkFromMap();
		CScript settings;
		static constexpr char MODEL[] = "model 'models/bullet.mif'";
		settings.LoadMemory(MODEL, sizeof MODEL - 1);
		bullet->ReadPropertiesFromScript(&settings, nullptr);
	}
	TLeadShot& Catch(const QVec3& at) {
		TShotValues values;
		values.damage = 7;
		values.range = 5000;
		values.meansOfDeath = MOD_MP40;
		TLeadShot shot;
		shot.Init(owner, at, {1, 0, 0}, values);
		CWeapon::AddLeadShot(shot);
		TLeadShot* queued = CWeapon::FindLeadShot(0);
		REQUIRE(queued);
		bullet->Launch(queued, owner);
		bullet->room = 0;
		g_pEM->LinkToRooms(bullet);
		queued->m_CaughtBullet = bullet->GetRef();
		return *queued;
	}
	void Update(i32 milliseconds) {
		game.Advance(milliseconds);
		g_pSysTimer->Update(0);
		bullet->Update();
	}

	CEntity* owner;
	CPhysicBullet* bullet;
};

} // namespace

TEST_CASE("a caught bullet floats to its place, which turns with the view of its catcher") {
	FieldGame game;
	CPhysicBullet& bullet = *game.bullet;
	CHECK(bullet.m_Box.max == QVec3{20, 10, 10});
	game.Catch({0, 5000, 3000});
	CHECK(bullet.IsFlying());
	game.Update(20);
	CHECK(bullet.origin == QVec3{0, 5000, 3000});
	bullet.origin.x = -10;
	game.Update(20);
	CHECK(bullet.origin.x == doctest::Approx(-10 + 1.6));

	game.owner->angles = {0, 90, 0};
	for (i32 i = 0; i < 200; i++) {
		game.Update(20);
	}
	CHECK(Distance(bullet.origin, {3000, 5000, 0}) < 1);
}

TEST_CASE("a bullet follows its shot, and a hit ends both") {
	FieldGame game;
	CPhysicBullet& bullet = *game.bullet;
	CPhysic* wall = game.Add({1000, 250, 0});
	game.Run(1000);
	g_pStatisManager->m_nState = STS_UP; // nobody holds it, so it has ended
	TLeadShot& shot = game.Catch({0, 100, 0});
	bullet.m_vFieldOffset.x = 3000;
	for (i32 i = 0; i < 100 && bullet.IsFlying(); i++) {
		game.Update(20);
	}
	CHECK(bullet.IsParked());
	CHECK(bullet.origin.x < wall->origin.x);
	CHECK(shot.m_Values.meansOfDeath == MOD_NONE);
	CHECK(bullet.room == -1);
	bullet.Destroy();
}

TEST_CASE("without a field and without energy it hangs for a moment, then falls") {
	FieldGame game;
	CPhysicBullet& bullet = *game.bullet;
	game.Catch({0, 3000, 0});
	g_pStatisManager->m_nState = 0;
	game.Frame(20);
	CHECK(bullet.m_nState == CPhysicBullet::DROPPED);
	CHECK(game.Effects(EFX_BULLET_FLARE).size() == 1);
	game.Run(900, 20);
	CHECK(bullet.origin.y == doctest::Approx(3000));
	game.Run(1000, 20);
	CHECK(bullet.origin.y < 2000);
	bullet.Destroy();
	CHECK(bullet.IsParked());
	CHECK((bullet.dwFlags & EF_HIDDEN));
	CHECK(physics::dGeomGetSpace(bullet.m_pGeom) == nullptr);
}
