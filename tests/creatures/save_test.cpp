// Creatures in saved games.
#include "game/creatures/monster_records.h"
#include "tests/physics/shadows/walkers.h"

namespace {

struct SavedCreature : WalkGame {
	SavedCreature() {
		REQUIRE(host.ConnectClient(0, "Visitor") == "");
		actor = static_cast<CActor*>(g_pEM->Create(ET_ACTOR));
		actor->SetName("guard", false);
		actor->room = 0;
		actor->localBox = {{-300, 0, -300}, {300, 1800, 300}};
		actor->dwFlags |= EF_NO_MODEL_BOX;
		g_pEM->LinkToRooms(actor);
		if (!actor->m_pShadow) {
			actor->m_pShadow = MakeObject<CMonsterShadow>(TAG_LEVEL);
		}
		actor->m_pShadow->CreatePhysic(actor);
		actor->m_pShadow->EnablePhysic();
		actor->SetOrigin({1000, 4000, 2000});
	}
	std::string SaveAndLoad() {
		const std::string error = host.Save("guard");
		REQUIRE(error == "");
		const std::string loadError = host.Load("guard");
		actor = static_cast<CActor*>(g_pEM->FindEntityByName("guard"));
		return loadError;
	}

	CActor* actor;
};

} // namespace

TEST_CASE("a creature in the air falls on in the loaded game") {
	SavedCreature game;
	game.Run(200);
	CActor& before = *game.actor;
	before.m_nAmmo[3] = 17;
	before.m_fArmor = 30;
	before.m_LocalTimers[10].nId = 10;
	before.m_LocalTimers[10].fDuration = 2.5f;
	before.m_TimedEffects[PUT_SHOCKER].fTimeLeft = 7;
	before.m_bKeepItemSlotMask = true;
	before.m_pShadow->m_nLandTime = NEVER;
	before.m_pShadow->m_Template.jointvelfmin = 11;
	const f32 height = physics::dBodyGetPosition(before.m_pShadow->m_pBody)[1];
	REQUIRE(height < 4.8f);

	const std::string error = game.SaveAndLoad();
	REQUIRE(error == "");
	REQUIRE(game.actor);
	const CActor& after = *game.actor;
	CHECK(after.m_nAmmo[3] == 17);
	CHECK(after.m_fArmor == 30);
	CHECK(after.m_LocalTimers[10].fDuration == 2.5f);
	CHECK(after.m_TimedEffects[PUT_SHOCKER].fTimeLeft == 7);
	CHECK(after.m_bKeepItemSlotMask);
	REQUIRE(after.m_pShadow);
	const CMonsterShadow& shadow = *after.m_pShadow;
	CHECK(shadow.m_pEntity == &after);
	CHECK(shadow.m_nLandTime == NEVER);
	CHECK(shadow.m_Template.jointvelfmin == 11);
	CHECK(physics::dBodyGetPosition(shadow.m_pBody)[1] == height);
	CHECK(after.m_Contact.m_pGeom == shadow.m_pGeom);
	game.Run(100);
	CHECK(physics::dBodyGetPosition(shadow.m_pBody)[1] < height);
}

TEST_CASE("a body glides into its new animation after a save, in the saved game as in the loaded one") {
	SavedCreature game;
	game.actor->m_PushedChannels[0].animation = 5;
	game.actor->m_ContactEntity = TEntityRef(g_pEM->FindEntityByName("Visitor"));
	REQUIRE(game.host.Save("guard") == "");
	CHECK(game.actor->m_PushedChannels[0].animation == 5);
	CHECK(game.actor->m_ContactEntity.Get());

	REQUIRE(game.host.Load("guard") == "");
	game.actor = static_cast<CActor*>(g_pEM->FindEntityByName("guard"));
	CHECK(game.actor->m_PushedChannels[0].animation == 5);
	CHECK(game.actor->m_ContactEntity.Get() == g_pEM->FindEntityByName("Visitor"));
}

TEST_CASE("a save with numbers that index nothing isn't loaded") {
	SavedCreature game;
	const char* reason = "";
	SUBCASE("weapon") {
		game.actor->m_nCurrentWeapon = 77;
		reason = "weapon slots of a creature";
	}
	SUBCASE("slot") {
		game.actor->m_nSlotWeapon[6] = -1;
		reason = "weapon slots of a creature";
	}
	SUBCASE("AI index") {
		game.actor->m_nAIIndex = 5000;
		reason = "AI index of a creature";
	}
	SUBCASE("move mode") {
		game.actor->m_pShadow->m_nMoveMode = 14;
		reason = "move mode of a creature";
	}
	CHECK(game.SaveAndLoad() != "");
	CHECK(game.game.Printed(reason));
}
