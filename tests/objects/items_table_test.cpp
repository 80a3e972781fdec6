// The files that describe items, groups of items, and the things that players carry.
#include <doctest/doctest.h>

#include <memory>
#include <utility>

#include "engine/event_args.h"
#include "engine/resources.h"
#include "engine/world.h"
#include "game/creatures/hit_zones.h"
#include "game/creatures/monster.h"
#include "game/objects/items/game_items_manager.h"
#include "game/objects/items/item_groups.h"
#include "game/objects/items/item_helpers.h"
#include "game/objects/items/items_table.h"
#include "game/weapons/weapon_manager.h"
#include "tests/entities/level_game.h"

namespace {

struct TableGame : LevelGame {
	TableGame() { Write("models/hat.mif", "bounds -10 -10 -10  10 10 10\n"); }
	void Load(const char* text) {
		Write("areas/town/itemstable", text);
		g_pItemstableMgr->Load("areas/town");
	}
};

} // namespace

TEST_CASE("the items table: files, flags, weapons") {
	TableGame game;
	game.Write("models/common", "include { models/common } items { hat \"models/hat.mif\" simple { armor } cap \"none\" hide { } }");
	game.Load("item_groups { guard \"hat, cap:2\" }\n"
	          "items {\n\that \"models/hat.mif\" JointedItem { thinhat,overforce:12.5\r\n invisible nonsense }\n"
	          "\tweapon$mp40 \"models/hat.mif\" physic { } }\n"
	          "include { models/common }");
	const CItemstableEntry* hat = g_pItemstableMgr->Find("hat");
	REQUIRE(hat);
	CHECK(hat->model != -1);
	CHECK(hat->slotMode == easmJointedItem);
	CHECK(hat->flags == (ITF_THINHAT | ITF_INVISIBLE));
	CHECK(hat->overforce == 12.5f);
	const CItemstableEntry* cap = g_pItemstableMgr->Find("cap");
	REQUIRE(cap);
	CHECK(cap->model == -1);
	CHECK(cap->overforce == 30);
	CHECK(g_pItemstableMgr->GetCount() == 3);
	CHECK(game.Printed("Itemstable models/common includes itself"));
	CHECK(game.Printed("Bad slot mode physic"));

	g_pItemstableMgr->AddWeaponEntry(EWI_MP40); // stands there already
	CHECK(g_pItemstableMgr->GetCount() == 3);
	g_pItemstableMgr->AddWeaponEntry(EWI_COLT);
	CHECK(GetItemsTableEntryFlags("weapon$colt") == 0x45);
	CHECK(GetItemsTableEntrySlotMode("weapon$colt") == easmItem);

	g_pItemGroupeStorage->CreateGroupe("guard", {});
	CHECK(game.Printed("Groupe with name guard already exist!!!!"));
}

TEST_CASE("damaged items tables") {
	TableGame game;
	std::string many = "items {";
	for (i32 i = 0; i < 260; i++) {
		many += " thing" + std::to_string(i) + " \"models/hat.mif\" simple { }";
	}
	game.Load(many.c_str());
	CHECK(g_pItemstableMgr->GetCount() == 256);
	CHECK(game.Printed("Too many items in itemstable: 'thing259' is left out"));
	CHECK(game.Printed("Itemstable areas/town/itemstable: a block has no closing brace"));
	game.Load("items { hat \"models/hat.mif\" simple { armor");
	CHECK(GetItemsTableEntryFlags("hat") == ITF_ARMOR);
	game.Start(); // neither this level nor the game has one
	CHECK(g_pItemstableMgr->Find("hat") == nullptr);
}

TEST_CASE("descriptions of the things that players carry") {
	LevelGame game;
	CHECK(game.Printed("failure to load game items script, \"scripts/items.imgr\""));
	std::string items = "items { { name \"rope\" } { name \"lamp\" can_activate true } { name \"key\" hud_image \"hud/key\" }"
						" { name \"mask\" can_activate true }";
	game.Write("scripts/items.imgr", items + " }");
	game.Restart();
	REQUIRE(g_pItemsMgr->GetCount() == 4);
	CHECK(g_pItemsMgr->FindByName("lamp")->activeNumber == 4);
	CHECK(g_pItemsMgr->FindByName("mask")->activeNumber == 5);
	CHECK(g_pItemsMgr->FindById(2)->activeNumber == -1);
	CHECK(g_pItemsMgr->FindById(2)->hudImageHandle != -1); // the host has registered them
	CHECK(g_pItemsMgr->FindByName("Key") == nullptr);
	CHECK(g_pItemsMgr->FindById(-1) == nullptr);

	for (i32 i = 0; i < 100; i++) {
		items += " { name \"thing\" can_activate true }";
	}
	game.Write("scripts/items.imgr", items + " }");
	game.Restart();
	CHECK(g_pItemsMgr->GetCount() == 96);
	CHECK(g_pItemsMgr->GetByIndex(95)->number == 95);

	game.Write("scripts/items.imgr", "items { { name \"rope\" } { comment \"nameless\" } }");
	game.Restart();
	CHECK(g_pItemsMgr->GetCount() == 0);
	CHECK(game.Printed("failure to parse game items script"));
}

TEST_CASE("a group shows its items, and says which protects which") {
	TableGame game;
	game.Write("models/man.mif", "bounds -10 -10 -10  10 10 10\ntag itemslot2 - 0 0 0 item hat\ntag itemslot5 - 0 0 0 item hair\n"
	                             "tag itemslot7 - 0 0 0 item pipe\n");
	game.Start();
	CMonster* actor = static_cast<CMonster*>(g_pEM->Create(ET_ACTOR));
	ResName model;
	model.Set("models/man.mif");
	actor->m_pModel = gm->pWorld->GetModel(gm->pCM->RegisterModel(&model));
	REQUIRE(actor->m_pModel);
	THitZoneItem hair;
	THitZone zone;
	zone.nSlot = 5;
	zone.pItem = &hair;
	CHitZoneSet zones;
	zones.m_pZones = &zone;
	zones.m_nZones = 1;
	const std::unique_ptr<CHitZoneSet, void (*)(CHitZoneSet*)> borrowed(&zones, [](CHitZoneSet* set) {
		set->m_pZones = nullptr;
		set->m_nZones = 0;
	});
	CHitZoneSet* own = std::exchange(actor->m_pHitZones, &zones);

	CVarsContainer words;
	words.Tokenize("hair:2, hat:1 wig:1");
	g_pItemGroupeStorage->CreateGroupe("gentlemen", words);
	g_pItemGroupeStorage->ApplyGroupe("gentlemen", actor);
	CHECK(actor->dwAttachedItems == (1u << 2 | 1u << 5));
	CHECK(hair.nGuardSlot == 2);
	g_pItemGroupeStorage->ApplyGroupe("ladies", actor);
	CHECK(game.Printed("Groupe with name ladies not exist!!!!"));
	actor->m_pHitZones = own;
}
