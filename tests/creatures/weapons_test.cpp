#include <doctest/doctest.h>

#include <algorithm>
#include <cmath>

#include "engine/client_effects.h"
#include "engine/math/vector.h"
#include "game/objects/items/item.h"
#include "game/physics/objects/base/physic_pool.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/weapon.h"
#include "tests/creatures/creature_game.h"

namespace {

// Weapons obey at once, unless the test delays them.
struct ArmedGame : CreatureGame {
	void SetState(i32 weapon, EWeaponState state) {
		REQUIRE(actor->m_pWeapons[weapon]);
		actor->m_pWeapons[weapon]->m_dwState = state;
	}
	bool Has(i32 weapon) const { return actor->m_dwWeaponMask & (1u << weapon); }
	// Takes the weapon in the hand.
	void Arm(i32 weapon) {
		actor->AddWeapon(weapon);
		actor->SelectWeapon(actor->m_pWeapons[weapon]->m_nWeaponSlot);
		actor->UpdateWeaponSwitch();
		REQUIRE(actor->m_nCurrentWeapon == weapon);
		SetState(weapon, EWST_READY);
	}
};

} // namespace

static std::vector<CEntity*> FindLooseItems() {
	std::vector<CEntity*> items;
	for (i32 i = g_pEM->GetFirstEntity(); i != -1; i = g_pEM->GetNextEntity(i)) {
		CEntity* entity = g_pEM->GetEntityAt(i);
		if (entity->m_dwType == ET_PHYSICITEM && !(entity->dwFlags & EF_HIDDEN)) {
			items.push_back(entity);
		}
	}
	return items;
}

TEST_CASE_FIXTURE(ArmedGame, "a new weapon waits until the old one of its slot has been put away") {
	Arm(EWI_LUGER);
	actor->CMonster::AddWeapon(EWI_LUGER); // which it has
	CHECK(actor->m_nWeaponToDrop == EWI_TOTAL);
	actor->AddWeapon(EWI_COLT);
	CHECK(Has(EWI_COLT));
	CHECK(Has(EWI_LUGER));
	CHECK(actor->m_nWeaponToDrop == EWI_LUGER);
	CHECK_FALSE(actor->CanAddWeapon(EWI_WALTER)); // one change at a time
	SetState(EWI_LUGER, EWST_DEACTIVATING);
	actor->UpdateWeaponSwitch();
	CHECK(actor->m_nCurrentWeapon == EWI_LUGER);
	SetState(EWI_LUGER, EWST_DEACTIVATED);
	actor->UpdateWeaponSwitch();
	CHECK(actor->m_nCurrentWeapon == EWI_COLT);
	CHECK_FALSE(Has(EWI_LUGER));
	CHECK(actor->m_nWeaponToDrop == EWI_TOTAL);
	CHECK(GetPhysicPool()->GetUsedCount(EWI_LUGER) == 1);
	actor->SyncWeaponState();
	CHECK((actor->dwFlags & EF_SHOWN_WEAPON_MASK) == EWI_COLT + 1);

	// One that isn't in the hand goes at once.
	actor->AddWeapon(EWI_MP40);
	actor->AddWeapon(EWI_STG44);
	CHECK_FALSE(Has(EWI_MP40));
	CHECK(GetPhysicPool()->GetUsedCount(EWI_MP40) == 1);
	CHECK(actor->GetWeaponInSlot(EWS_MGUN) == EWI_STG44);
	// A creature can carry several kinds of grenades.
	actor->AddWeapon(EWI_MOLOTOV);
	actor->AddWeapon(EWI_GRENADE_M39);
	CHECK(Has(EWI_MOLOTOV));
	CHECK(Has(EWI_GRENADE_M39));
}

TEST_CASE_FIXTURE(ArmedGame, "weapons are changed in the order of their slots, and only loaded ones") {
	Arm(EWI_LUGER);
	actor->AddWeapon(EWI_K98);
	actor->AddWeapon(EWI_PANZERSHREK);
	actor->AddWeapon(EWI_MELEE); // its slot is not among them
	for (i32 weapon : {EWI_LUGER, EWI_K98, EWI_PANZERSHREK}) {
		actor->m_pWeapons[weapon]->SetClipAmmo(1);
	}
	CHECK(actor->ChooseNextSlot(EWS_PISTOL, 1) == EWS_RIFLE);
	CHECK(actor->ChooseNextSlot(EWS_PISTOL, -1) == EWS_HEAVY);
	actor->m_pWeapons[EWI_K98]->SetClipAmmo(0);
	CHECK(actor->ChooseNextSlot(EWS_PISTOL, 1) == EWS_HEAVY);

	CHECK(actor->SelectBestWeapon(false) == EWI_K98);
	CHECK(actor->SelectBestWeapon(true) == EWI_LUGER);
	CHECK(actor->FindWeaponByType(EWT_ROCKETLAUNCHER) == actor->m_pWeapons[EWI_PANZERSHREK]);
	CHECK(actor->FindWeaponByType(EWT_CANNON) == nullptr);

	SetState(EWI_LUGER, EWST_ACTIVATING);
	actor->SelectWeapon(EWS_HEAVY);
	CHECK(actor->m_nWantedWeaponSlot == EWS_PISTOL);
	SetState(EWI_LUGER, EWST_READY);
	Send(actor, ET_Weapon, {"", Whole(EWS_HEAVY)});
	CHECK(actor->m_nWantedWeaponSlot == EWS_HEAVY);

	Send(actor, ET_RemoveWeapon, {"k98"});
	CHECK_FALSE(Has(EWI_K98));
	Send(actor, ET_RemoveWeapon);
	CHECK(actor->m_dwWeaponMask == 0);
	CHECK(actor->GetSlotWeaponId() == EWI_TOTAL);
}

TEST_CASE_FIXTURE(ArmedGame, "a weapon that is dropped before it was in the hand keeps its own ammunition") {
	Arm(EWI_LUGER);
	actor->m_pWeapons[EWI_LUGER]->SetClipAmmo(8);
	actor->AddWeapon(EWI_K98);
	actor->m_pWeapons[EWI_K98]->SetClipAmmo(3);
	actor->SelectWeapon(EWS_RIFLE);
	actor->CMonster::DropWeapon();
	CHECK(actor->m_nWeaponToDrop == EWI_K98);
	SetState(EWI_LUGER, EWST_DEACTIVATED);
	actor->UpdateWeaponSwitch();
	const std::vector<CEntity*> thrown = FindLooseItems();
	REQUIRE(thrown.size() == 1);
	CHECK(GetPhysicPool()->GetUsedCount(EWI_K98) == 1);
	CHECK(thrown[0]->GetItemInfo()->GetValue(0) == 3);

	// One that is taken back before it was thrown stays, and others can be taken.
	actor->AddWeapon(EWI_K98);
	actor->UpdateWeaponSwitch();
	actor->CMonster::DropWeapon();
	CHECK_FALSE(actor->CanAddWeapon(EWI_COLT));
	actor->CMonster::AddWeapon(EWI_K98);
	CHECK(actor->CanAddWeapon(EWI_COLT));
}

namespace {

struct ItemGame : CreatureGame {
	CItem* AddItem(AIItemType kind, i32 value, i32 subType = 0) {
		CItem* item = static_cast<CItem*>(Add(ET_ITEM));
		item->m_dwState |= ESB_ACTIVE;
		item->m_nItemType = kind;
		item->m_nValue = value;
		item->m_nSubType = subType;
		item->m_bFlag = false;
		return item;
	}
};

} // namespace

TEST_CASE_FIXTURE(ItemGame, "a creature takes what it can use, and only a player is told") {
	actor->m_fHealth = 80;
	CHECK(actor->TryPickUp(AddItem(AIT_HEALTH, 50), true));
	CHECK(actor->m_fHealth == 100);
	CHECK(recorder.effects.empty());
	CHECK_FALSE(actor->TryPickUp(AddItem(AIT_HEALTH, 50), true));

	REQUIRE(host.ConnectClient(0, "Visitor") == "");
	CPlayer* player = static_cast<CPlayer*>(g_pEM->GetLocalPlayer());
	REQUIRE(player);
	player->m_fMaxHealth = 100;
	player->m_fHealth = 80;
	recorder.effects.clear();
	CHECK(player->TryPickUp(AddItem(AIT_HEALTH, 50), true));
	REQUIRE(recorder.effects.size() == 1);
	CHECK(recorder.effects[0].record.type == EFX_OBTAIN_HEALTH);
	CHECK(recorder.effects[0].record.originator == 50);

	actor->m_nAmmo[AMMO_9MM] = 0;
	CHECK(actor->TryPickUp(AddItem(AIT_AMMO, 150, AMMO_9MM), true));
	CHECK(actor->m_nAmmo[AMMO_9MM] == 100);
	CHECK(actor->TryPickUp(AddItem(AIT_AMMO, 2, AMMO_MOLOTOV), true));
	CHECK((actor->m_dwWeaponMask & (1u << EWI_MOLOTOV)));

	// An unknown kind of ammunition gives nothing.
	CHECK_FALSE(actor->TryPickUp(AddItem(AIT_AMMO, 5, AMMO_TOTAL), true));
	CHECK_FALSE(actor->TryPickUp(AddItem(AIT_POWERUP, 1, PUT_TOTAL), true));
	CHECK_FALSE(actor->TryPickUp(AddItem(AIT_WEAPON, 1, EWI_TOTAL), true));
	CHECK_FALSE(actor->TryPickUp(AddItem(AIT_MARKER, 1), true));

	CHECK(actor->TryPickUp(AddItem(AIT_POWERUP, 1, PUT_SPEED_BOOST), true));
	CHECK((actor->dwFlags & EF_SPEED_BOOST));
	CHECK(actor->m_TimedEffects[PUT_SPEED_BOOST].fTimeLeft == 30);

	actor->m_dwState |= ESB_DYING;
	actor->m_fHealth = 1;
	CHECK_FALSE(actor->TryPickUp(AddItem(AIT_HEALTH, 50), true));
}

TEST_CASE_FIXTURE(ItemGame, "a weapon is taken when there is room for it") {
	CHECK(actor->TryPickUp(AddItem(AIT_WEAPON, 3, EWI_K98), true));
	REQUIRE(actor->GetWeapon(EWI_K98));
	CHECK(actor->GetWeaponInSlot(EWS_RIFLE) == EWI_K98);
	// Another one of that slot only on purpose, not by a touch.
	CItem* other = AddItem(AIT_WEAPON, 3, EWI_SVT40);
	CHECK(actor->TryPickUp(other, true));
	CHECK(actor->GetWeaponInSlot(EWS_RIFLE) == EWI_K98);
	CHECK(actor->TryPickUp(other, false));
	CHECK(actor->GetWeaponInSlot(EWS_RIFLE) == EWI_SVT40);
}

TEST_CASE("a thrown weapon lies in front of the creature, and is still loaded") {
	SampleFolder folder;
	TestGame game;
	REQUIRE(game.host.StartLevel("sample") == "");
	CActor* actor = static_cast<CActor*>(g_pEM->Create(ET_ACTOR));
	actor->SetLocalBox({{-200, 0, -200}, {200, 1800, 200}});
	actor->SetOrigin({24000, 200, 4000});
	actor->room = g_pEM->FindRoomByName("yard");
	actor->m_vForward = {0, 0.5f, 0.8f};
	const std::vector<CEntity*> before = FindLooseItems();
	actor->ThrowWeaponItem(EWI_K98, 3);
	std::vector<CEntity*> thrown = FindLooseItems();
	std::erase_if(thrown, [&](CEntity* item) { return std::count(before.begin(), before.end(), item); });
	REQUIRE(thrown.size() == 1);
	CHECK(Distance(thrown[0]->origin, QVec3{24000, 1100, 4000 + std::hypot(400.0f, 400.0f)}) < 1);
	CHECK(thrown[0]->GetItemInfo()->GetValue(0) == 3);
	CHECK(thrown[0]->GetItemInfo()->GetSubType(0) == EWI_K98);

	// The fuel of a flamethrower isn't in it, but goes along.
	actor->m_nAmmo[AMMO_PHENIX_FUEL] = 4;
	actor->ThrowWeaponItem(EWI_PHENIX, 10);
	CHECK(actor->m_nAmmo[AMMO_PHENIX_FUEL] == 0);
	thrown = FindLooseItems();
	std::erase_if(thrown, [](CEntity* item) { return item->GetItemInfo()->GetSubType(0) != EWI_PHENIX; });
	REQUIRE(thrown.size() == 1);
	CHECK(thrown[0]->GetItemInfo()->GetValue(0) == 4);
}
