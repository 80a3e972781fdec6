#include <doctest/doctest.h>

#include <string>

#include "game/core/means_of_death.h"
#include "game/objects/items/item_helpers.h"
#include "tests/support/test_host.h"

TEST_CASE("item slots by name, and the words of the items table") {
	TestHost host;
	CHECK(std::string(GetItemSlotName(5)) == "itemslot5");
	CHECK(GetItemSlotName(32) == nullptr);
	CHECK(GetItemSlotByName(GetItemSlotName(31)) == 31);
	CHECK(GetItemSlotByName("ItemSlot5") == eAttSlotTotal);
	CHECK(GetItemSlotByName("itemslot05") == eAttSlotTotal);

	CHECK(GetItemSlotMode("JointedComposite") == easmJointedComposite);
	CHECK(GetItemSlotMode("physic") == easmNonPhysic);
	CHECK(host.Printed("Bad slot mode physic"));

	CHECK(GetItemsTableEntryModel("helmet") == -1);
	CHECK_FALSE(host.Printed("itemstable"));
	GM_LoadAndRegisterItemsTable("areas/level1");
	CHECK(host.Printed("No itemstable manager !!"));
}

TEST_CASE("means of death by name, and the edges of their groups") {
	CHECK(GetModByName("MOD_CRUSH") == MOD_CRUSH);
	CHECK(GetModByName("mod_crush") == MOD_TOTAL);
	CHECK(std::string(GetModName(MOD_FORCED_DEATH)) == "MOD_FORCED_DEATH");
	CHECK(std::string(GetModName(MOD_TOTAL)) == "<bad_mod>");
	CHECK(std::string(GetModName(-1)) == "<bad_mod>");

	CHECK_FALSE(IsBulletMod(MOD_GRENADE_STUN));
	CHECK(IsBulletMod(MOD_WALTER));
	CHECK(IsBulletMod(MOD_FLAK));
	CHECK_FALSE(IsBulletMod(MOD_ROCKET));
	CHECK(IsFlameMod(MOD_PASSIVE_FLAME));
	CHECK_FALSE(IsBurningMod(MOD_PASSIVE_FLAME));
}
