#include <doctest/doctest.h>

#include "engine/math/vector.h"
#include "game/ai/actor/actor.h"
#include "game/core/game_clock.h"
#include "game/weapons/projectiles/projectile.h"
#include "tests/scripting/lua/script_game.h"

TEST_CASE("scripts let soldiers send off darts and missiles") {
	FunctionGame game;
	game.Write(
		"models/monster.mif",
		"bounds -200 0 -200  200 1800 200\nbone only -  0 0 0\ntag tag_fire1 only  500 1000 0\ntag tag_fire_missile only  0 1000 500\n");
	game.StartLevel();
	CEntity* shooter = game.Add(ET_ACTOR);
	TShortString model;
	model.Set("models/monster.mif");
	shooter->RunInitServer(model);
	CEntity* target = game.Add(ET_DUMMY);
	const std::string index = std::to_string(shooter->dwNumber);
	const auto projectiles = [] {
		std::vector<CProjectile*> found;
		for (i32 i = g_pEM->GetFirstEntity(); i != -1; i = g_pEM->GetNextEntity(i)) {
			if (g_pEM->GetEntityAt(i)->m_dwType == ET_PROJECTILE) {
				found.push_back(static_cast<CProjectile*>(g_pEM->GetEntityAt(i)));
			}
		}
		return found;
	};
	game.Run("SPT_FireDart(" + index + ", 10, 3000, 4, 20)");
	const auto darts = projectiles();
	REQUIRE(darts.size() == 4);
	for (size_t i = 0; i < 4; i++) {
		CAPTURE(i);
		CHECK(std::fabs(VectorLength(darts[i]->m_vFlight) - 3000) < 1);
		CHECK(std::atan2(-darts[i]->m_vFlight.z, darts[i]->m_vFlight.x) * 180 / 3.14159265 == doctest::Approx(9.0 * f64(i)).epsilon(0.001));
		CHECK(darts[i]->localBox.min.x == -20);
	}
	CHECK(game.Ask("SPT_HomingMissileCount()") == "0");

	const std::string missile = game.Ask("SPT_FireDornelMissile(" + index + ", " + std::to_string(target->dwNumber) + ", 10, 3000, 5)");
	auto* fired = static_cast<CProjectile*>(g_pEM->GetEntityAt(std::atoi(missile.c_str())));
	REQUIRE(fired);
	CHECK(fired->m_nTarget == target->GetRef());
	CHECK(fired->m_fShieldDamage == 5);
	CHECK(Distance(fired->origin, shooter->origin + QVec3{0, 1000, 500}) < 1);
	CHECK(game.Ask("SPT_FireBrannikGlow(" + index + ", 4095, 10, 3000, true, 5)") == "4095"); // no hand to throw it
	CHECK(game.Ask("SPT_HomingMissileCount()") == "1");
	game.Run("SPT_RemoveAllHomingMissile()");
	game.Advance(50);
	g_pSysTimer->Update(0);
	g_pEM->Think();
	CHECK(fired->IsDead());
	CHECK(game.Ask("SPT_HomingMissileCount()") == "0");
	CHECK(!darts[0]->IsDead());
}
