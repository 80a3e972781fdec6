// Grenades of soldiers in the open, from the order to the ground.
#include <cmath>

#include "game/ai/behaviours/behavior.h"
#include "game/core/events/event_names.h"
#include "game/weapons/weapon.h"
#include "tests/ai/squads/squad_game.h"

namespace {

// A soldier with nothing but grenades, who knows where his enemy stands. His enemy doesn't move.
struct ThrowGame : SquadGame {
	explicit ThrowGame(const QVec3& target, const std::string& solids = "")
		: SquadGame({{0}, {target.x, "rebel"}}, "", ("box -100000 -500 -100000  100000 0 100000\n" + solids).c_str()), soldier(*actors[0]),
		  enemy(*actors[1]) {
		for (i32 i : {0, 1}) {
			SquadOf(size_t(i)).Suspend();
			actors[size_t(i)]->AIC_WakeUp();
		}
		enemy.SetMaxHitPoints(1'000'000);
		enemy.m_fHealth = 1'000'000;
		enemy.SetOrigin(target);
		soldier.Send(NewEventFromLine("addweapon grenade"));
		soldier.m_nAmmo[AMMO_GRENADE_M39] = 3;
		RunFrames(50);
		CTAIMaster& squad = SquadOf(0);
		const i32 slot = squad.AddEnemy(soldier.m_nMasterSlot, &enemy, 90);
		soldier.SetEnemy(&squad.m_Enemies[slot], slot);
		RunFrames(10);
	}
	// The first grenade that flies, or null.
	static CEntity* FindGrenade() {
		for (CEntity* entity : g_pEM->m_Entities) {
			if (entity->m_dwType == ET_PHYSICGRENADE && !(entity->dwFlags & EF_HIDDEN)) {
				return entity;
			}
		}
		return nullptr;
	}

	CActor &soldier, &enemy;
};

} // namespace

TEST_CASE("A soldier's grenade comes down where he aims") {
	const struct {
		std::string where;
		QVec3 target;
		const char* solids;
	} CASES[] = {
		{"near", {8000, 20, 0}, ""},
		{"far", {18000, 20, 0}, ""},
		{"on a terrace", {12000, 2020, 0}, "box 10000 0 -3000  14000 2000 3000\n"},
	};
	for (const auto& row : CASES) {
		CAPTURE(row.where);
		ThrowGame game(row.target, row.solids);
		REQUIRE(game.soldier.GetCurrentWeapon());
		CHECK(game.soldier.GetCurrentWeapon()->GetWeaponType() == EWT_GRENADE);
		REQUIRE(game.soldier.AIT_SetBehavior(-1, "throwgrenade"));
		CEntity* grenade = nullptr;
		for (i32 i = 0; i < 500 && !grenade; i++) {
			game.RunFrames(1);
			grenade = ThrowGame::FindGrenade();
		}
		REQUIRE(grenade);
		// It flies until it strikes the enemy or the ground.
		QVec3 place = grenade->origin;
		bool falls = false;
		for (i32 i = 0; i < 200; i++) {
			game.RunFrames(1);
			if (falls && grenade->origin.y > place.y) {
				break;
			}
			falls = grenade->origin.y < place.y;
			place = grenade->origin;
		}
		CHECK(std::hypot(place.x - row.target.x, place.z - row.target.z) < 1000);
		CHECK(game.soldier.m_nAmmo[AMMO_GRENADE_M39] == 2);
	}
}
