// Items that are taken, and what happens to them then.
#include <doctest/doctest.h>

#include "game/core/game_cvars.h"
#include "game/objects/items/item.h"
#include "game/weapons/weapon_ids.h"
#include "tests/entities/level_game.h"

namespace {

// Ann stands beside an item that she can step on.
struct ItemGame : LevelGame {
	CEntity* ann = nullptr;

	~ItemGame() { g_gamemode.Record()->SetInt(0); }

	CItem* Play(const std::string& settings, const std::string& lines) {
		Write("models/thing.mif", "bounds -10 0 -10  10 100 10\nanimation default\ninitserver bbox (-300 -300 -300) (300 300 300)\n");
		Start("setting weapon_stay 0\nbox -50000 -100 -50000  50000 0 50000\n" +
		      Object("thing", 9, "5000 100 0",
		             "entity_type item\nname 'thing'\nmodel 'models/thing.mif'\n" + settings + "\ninitserver\n{\n" + lines + "\n}"));
		REQUIRE(host.ConnectClient(0, "Ann") == "");
		ann = em.GetLocalPlayer();
		ann->m_fHealth = 50;
		host.RunFrames(1);
		CItem* item = static_cast<CItem*>(em.FindEntityByName("thing"));
		REQUIRE(item);
		return item;
	}
	void Run(i32 milliseconds) { host.RunFrames(milliseconds / host.frameMilliseconds); }
	static bool IsThere(const CItem* item) { return (item->m_dwState & ESB_ACTIVE) && !(item->dwFlags & EF_HIDDEN); }
};

} // namespace

TEST_CASE_FIXTURE(ItemGame, "an item comes back after its interval, never, or goes for good") {
	SUBCASE("after an interval") {
		CItem* item = Play("respawn_interval 2.5", "itemparms health 25 0");
		ann->TryPickUp(item, true);
		CHECK_FALSE(IsThere(item));
		Run(2400);
		CHECK_FALSE(IsThere(item));
		Run(200);
		CHECK(IsThere(item));
	}
	SUBCASE("never") {
		CItem* item = Play("respawn_interval 0", "itemparms health 25 0");
		ann->TryPickUp(item, true);
		CHECK_FALSE(IsThere(item));
		Run(40000);
		CHECK_FALSE(IsThere(item));
		CHECK_FALSE(item->IsDead());
	}
	SUBCASE("gone") {
		CItem* item = Play("", "itemparms health 25 0");
		ann->TryPickUp(item, true);
		Run(1900);
		CHECK_FALSE(item->IsDead());
		Run(200);
		CHECK(item->IsDead());
	}
	SUBCASE("it begins switched off") {
		CItem* item = Play("switched off\nrespawn_interval 2", "itemparms health 25 0");
		CHECK_FALSE(IsThere(item));
		Run(2100);
		CHECK(IsThere(item));
	}
	SUBCASE("a flag without an interval stays") {
		CItem* item = Play("", "itemparms flag 1 0");
		item->OnPickedUp(ann);
		CHECK(IsThere(item));
	}
	SUBCASE("on some servers weapons stay for the next one") {
		CItem* item = Play("", "itemparms weapon 5 0 k98");
		g_gamemode.Record()->SetInt(1);
		em.SetServerConfigVar("weapon_stay", "1");
		item->OnPickedUp(ann);
		g_gamemode.Record()->SetInt(0);
		CHECK(IsThere(item));
		Run(2500);
		CHECK_FALSE(item->IsDead());
	}
}

TEST_CASE_FIXTURE(ItemGame, "the entries of a crate of weapons") {
	CItem* crate = Play("", "itemparms infinitywpn 5 0 k98\nitemparms infinitywpn 9 1 k98");
	CHECK(crate->HasSingleWeapon());
	CHECK(crate->GetPartCount() == 2);
	CHECK(crate->GetValue(1) == 9);
	CHECK(crate->IsPartFlagged(1));
	CHECK(crate->GetSubType(1) == EWI_K98);
	EventPtr entry = NewEvent(ET_ItemParms);
	for (const char* word : {"itemparms", "infinitywpn", "1", "0", "blowpipe"}) {
		entry->args.AddString(word);
	}
	for (i32 i = 0; i < 14; i++) {
		crate->Send(entry->Clone());
	}
	CHECK(Printed("Unknown weapon id blowpipe"));
	CHECK(crate->GetPartCount() == 15);
	CHECK(Printed("EH_ItemParms Count of item is overflow 15"));
	CHECK_FALSE(crate->HasSingleWeapon());
}
