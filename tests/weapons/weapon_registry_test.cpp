#include <doctest/doctest.h>

#include <algorithm>
#include <filesystem>

#include "engine/stream/media.h"
#include "game/core/tagged_memory.h"
#include "game/creatures/monster.h"
#include "game/weapons/ai_item_info.h"
#include "game/weapons/kinds/automatics.h"
#include "game/weapons/limits.h"
#include "game/weapons/weapon_manager.h"
#include "tests/entities/level_game.h"

namespace {

struct WeaponGame : LevelGame {
	CWeaponManager& weapons = *g_pWeaponMgr;

	CMonster* AddSoldier(i32 party) {
		CMonster* soldier = em.Create(ET_ACTOR)->GetMonster();
		soldier->m_nParty = u32(party);
		return soldier;
	}
	template <class Kind = CWeapon>
	Kind& Give(CMonster* owner, i32 weapon) {
		CWeapon*& carried = owner->m_pWeapons[weapon];
		DeleteObject(carried);
		carried = weapons.CreateWeapon(weapon, owner, false, nullptr);
		REQUIRE(carried);
		return dynamic_cast<Kind&>(*carried);
	}
};

} // namespace

TEST_CASE_FIXTURE(WeaponGame, "the host and its players ask what weapons there are") {
	IWeaponManager& asked = *gm->GetGameExports()->pWeaponManager;
	CHECK(asked.GetWeaponCount() == EWI_TOTAL);
	CHECK(asked.GetWeaponRecordByIndex(0)->id == EWI_NONE);
	CHECK(asked.GetWeaponRecordByIndex(EWI_TOTAL) == nullptr);

	struct Row {
		i32 weapon, type, slot, ammo, clip;
	};
	// One of each base, and those that differ from it.
	for (const Row& row : {Row{0, 0, 6, 1, 30},
	                       {1, 1, 0, 21, 0},
	                       {2, 3, 5, 19, 1},
	                       {5, 4, 1, 2, 8},
	                       {8, 5, 2, 14, 8},
	                       {9, 5, 2, 4, 5},
	                       {12, 5, 2, 5, 30},
	                       {13, 5, 4, 6, 4},
	                       {14, 5, 2, 7, 20},
	                       {15, 6, 3, 1, 32},
	                       {18, 6, 3, 10, 71},
	                       {22, 7, 4, 15, 1},
	                       {23, 7, 4, 15, 1},
	                       {24, 8, 4, 16, 10},
	                       {25, 9, 4, 20, 1},
	                       {28, 1, 0, 21, 0},
	                       {30, 3, 5, 17, 1}}) {
		CAPTURE(row.weapon);
		const TWeaponRecord* record = asked.GetWeaponRecord(row.weapon);
		REQUIRE(record);
		CHECK(record->type == row.type);
		CHECK(asked.GetWeaponSlot(row.weapon) == row.slot);
		CHECK(asked.GetWeaponAmmoType(row.weapon, 0) == row.ammo);
		CHECK(record->clips[0] == row.clip);
		CHECK(asked.GetWeaponAmmoCount(row.weapon) == (row.ammo != 21));
	}
	CHECK(asked.GetWeaponSlot(31) == EWS_NONE);
	CHECK(std::string(asked.GetWeaponTagName(15)) == "tag_weapon1$mp40");
	CHECK(std::string(asked.GetFireTagName(0)) == "tag_fire1");
	CHECK(asked.FindWeaponRecordByTypeName("flamethrower")->id == EWI_PHENIX);
	CHECK(asked.FindWeaponRecordByTypeName("flame") == nullptr);
	CHECK(asked.GetAmmoTypeByName("degterev_ammo") == 13);
	CHECK(std::string(asked.GetAmmoHelpKey(0)) == "no help");
	CHECK(std::string(asked.GetAmmoHelpKey(21)) == "nohelp");
	CHECK(std::string(asked.GetAmmoName(-1)) == "UnknownAmmo");
	for (i32 weapon = 0; weapon <= 31; weapon++) {
		CAPTURE(weapon);
		CHECK(asked.IsNonPlayerWeapon(weapon) == (weapon == 23 || weapon >= 25));
	}
	CHECK(weapons.PrecacheWeapon("item$mp40") == false);
	CHECK(weapons.PrecacheWeapon("weapon$mp41") == false);
}

TEST_CASE_FIXTURE(WeaponGame, "a weapon writes the parameter file that its owner's party lacks, and reads it") {
	static constexpr const char* FILE = "scripts/nazi/weapons/mp40.prm";
	Start();
	auto* mp40 = &Give<CWeaponMP40>(AddSoldier(EAP_NAZI), EWI_MP40);
	CHECK(mp40->m_fActivatingTime == 0.001f);
	CHECK(mp40->m_nClip == 32);

	std::string text = Read(FILE);
	CHECK(text.starts_with("wpn_parms\n{\n//\t\tmp40\n\n//\t\tWeapon Type (mgun, 6), Weapon Id (mp40, 15)\n\n"
	                       "\tm_CameraKickInfo.m_fKickDistance                  \t 0.00\n"));
	CHECK(text.ends_with("\tm_nScareChance                                    \t100\n}\n"));
	CHECK(std::count(text.begin(), text.end(), '\t') == 4 + 2 * 142);
	CHECK(text.find("m_fActivatingTime                                 \t 1.00\n") != std::string::npos);

	const std::string kick = "m_CameraKickInfo.m_fKickFreq                      \t 0.00";
	REQUIRE(text.find(kick) != std::string::npos);
	const std::string damage = "m_fDamage                                         \t25.00\n";
	REQUIRE(text.find(damage) != std::string::npos);
	text.replace(text.find(damage), damage.size(), "m_fDamage 40.00 m_fDamage 50\nm_nFireModesCount 3\nm_fMaxDist far\n");
	text.replace(text.find(kick), kick.size(), "m_CameraKickInfo.m_fKickFreq 0.5 ");
	Write(FILE, text);
	Start();
	recorder.Clear();
	mp40 = &Give<CWeaponMP40>(AddSoldier(EAP_NAZI), EWI_MP40);
	CHECK(mp40->m_fDamage == 40);
	CHECK(mp40->m_nFireModesCount == 2);
	CHECK(mp40->m_fMaxDist == 1500000);
	CHECK(Printed("m_nFireModesCount"));
	CHECK(Printed("nazi/weapons/mp40.prm"));
	mp40->ResetRuntimeState(); // as when it is picked up
	CHECK(mp40->m_CameraKickInfo.m_fKickFreq == 0.5f);

	SUBCASE("and keeps all of it in a saved game") {
		mp40->m_ShotInfo[EWM_SECONDARY].m_nAmmoPerShot = 3;
		mp40->m_ShotInfo[EWM_SECONDARY].m_fSpeedUp = 7;
		mp40->m_nScareChance = 12;
		mp40->m_fNextJamCheck = 99;
		mp40->m_vLastAimDirection = {1, 2, 3};
		const auto archive = [](CWeapon& weapon, bool saving) {
			CMedia media(false);
			std::filesystem::create_directories("saves");
			REQUIRE((saving ? media.OpenForWrite("weapon", "sav") : media.OpenForRead("weapon", "sav")));
			weapon.Archive(media);
			media.Close();
			return !media.failed;
		};
		REQUIRE(archive(*mp40, true));
		auto& loaded = Give<CWeaponMP40>(AddSoldier(EAP_PLAYER), EWI_MP40);
		REQUIRE(archive(loaded, false));
		CHECK(loaded.m_pOwner->m_nParty == EAP_PLAYER);
		CHECK(loaded.m_fDamage == 40);
		CHECK(loaded.m_ShotInfo[EWM_SECONDARY].m_nAmmoPerShot == 3);
		CHECK(loaded.m_ShotInfo[EWM_SECONDARY].m_fSpeedUp == 7);
		CHECK(loaded.m_nScareChance == 12);
		CHECK(loaded.m_fNextJamCheck == 99);
		CHECK(loaded.m_vLastAimDirection.z == 3);
	}
}

TEST_CASE_FIXTURE(WeaponGame, "every weapon writes its own parameters and finds them again") {
	struct Row {
		i32 weapon, lines;
	};
	Start();
	CMonster* owner = AddSoldier(EAP_NEUTRAL);
	for (const Row& row : {Row{0, 2},
	                       {1, 31},
	                       {2, 18},
	                       {3, 24},
	                       {4, 18},
	                       {8, 139},
	                       {13, 140},
	                       {14, 139},
	                       {22, 59},
	                       {23, 61},
	                       {24, 27},
	                       {25, 58},
	                       {30, 24}}) {
		CAPTURE(row.weapon);
		CWeapon& weapon = Give(owner, row.weapon);
		const std::string text = Read(std::string("scripts/neutral/weapons/") + weapon.GetWeaponName() + ".prm");
		CHECK((std::count(text.begin(), text.end(), '\t') - 4) / 2 == row.lines);
	}
}

TEST_CASE_FIXTURE(WeaponGame, "ammunition and the player's health are limited by the settings") {
	Write("scripts/ammo_settings.cfg", "Ammo Settings\n{\nMaxAmmoQ_9mm_ammo 200\n}\n");
	Write("scripts/hard.dfs", "ms_fPlayerHealthCoeff 0.5\n");
	host.console.SetVariableString("game_difficulty_level", "2");
	Start();
	for (i32 type = -1; type <= AMMO_TOTAL; type++) {
		CAPTURE(type);
		CHECK(CLimits::GetMaxAmmo(type) == (type == AMMO_9MM ? 200 : 0));
		CHECK(CLimits::GetDefAmmo(type) == 0);
	}
	CHECK(GetPlayerMaxHealth() == 50);
	host.console.SetVariableString("g_gamemode", "1");
	CHECK(GetPlayerMaxHealth() == 100);

	std::filesystem::remove("scripts/ammo_settings.cfg");
	Start();
	const std::string text = Read("scripts/ammo_settings.cfg");
	CHECK(text.starts_with("Ammo Settings\n{\n\nMaxAmmoQ_ampules                                  0\nDefAmmoQ_ampules"));
	CHECK(text.find("MaxAmmoQ_9mm_ammo                                 200\n") != std::string::npos);
	CHECK(text.ends_with("DefAmmoQ_shell                                    0\n\n}\n"));
}

TEST_CASE_FIXTURE(WeaponGame, "settings that can't be loaded for lack of memory stay as they are") {
	static constexpr const char *AMMO = "scripts/ammo_settings.cfg", *WEAPON = "scripts/neutral/weapons/mp40.prm";
	Write(AMMO, "MaxAmmoQ_9mm_ammo 200\n");
	Write(WEAPON, "m_fDamage 99\n");
	CMonster* owner = AddSoldier(EAP_NEUTRAL);
	host.memory.SetTagFull(TAG_LEVEL, true);
	CLimits::Init();
	host.memory.SetTagFull(TAG_LEVEL, false);
	host.memory.SetTagFull(TAG_PERMANENT, true);
	Give(owner, EWI_MP40);
	host.memory.SetTagFull(TAG_PERMANENT, false);
	CHECK(Read(AMMO) == "MaxAmmoQ_9mm_ammo 200\n");
	CHECK(Read(WEAPON) == "m_fDamage 99\n");
	CHECK(Printed("There is no memory for the file"));
	CHECK(Give(owner, EWI_MP40).GetDamage() == 99);
}

TEST_CASE_FIXTURE(WeaponGame, "picked-up weapons bring their ammunition") {
	struct Item : CAIItemInfo {
		explicit Item(i32 value) { m_nValue = value; }
	};
	struct Picker : CEntity {
		Picker() { m_dwType = ET_PLAYER; }
		i32 GetAmmo(i32) override { return stock; }
		void AddAmmo(i32, i32 count) override { stock += count; }
		i32 stock = 0;
	};
	Write("scripts/ammo_settings.cfg", "MaxAmmoQ_k98_ammo 20\n");
	Start();
	CWeapon& k98 = Give(AddSoldier(EAP_PLAYER), EWI_K98);
	Picker picker, *owner = &picker;
	i32& stock = picker.stock;
	k98.m_nClipCapacity = 10;

	Item fifty(50), unknown(-1), three(3);
	CHECK(k98.GiveItemAmmo(fifty, owner, 0));
	CHECK(stock == 10);
	for (i32 i = 0; i < 20; i++) {
		stock = 0;
		CHECK(k98.GiveItemAmmo(unknown, owner, 0));
		CHECK(stock >= 6);
		CHECK(stock <= 10);
	}
	stock = 17;
	CHECK(k98.GiveItemAmmo(fifty, owner, 0));
	CHECK(stock == 20);
	CHECK_FALSE(k98.GiveItemAmmo(three, owner, 0));
	stock = 30; // by a script; nothing is taken away
	CHECK_FALSE(k98.GiveItemAmmo(three, owner, 0));
	CHECK(stock == 30);

	stock = 20;
	k98.m_nClipCapacity = 8;
	k98.FillClipFromItem(three, owner, 0);
	CHECK(k98.m_nClip == 8);
	CHECK(stock == 15);
	owner->m_dwType = ET_ACTOR;
	CHECK_FALSE(k98.GiveItemAmmo(three, owner, 0));
}

TEST_CASE("a saved game knows which weapons are ready and how well their shots hit") {
	const std::filesystem::path sample = std::filesystem::absolute("data");
	WeaponGame game;
	std::filesystem::copy(sample, ".", std::filesystem::copy_options::recursive);
	REQUIRE(game.host.StartLevel("sample") == "");
	REQUIRE(game.host.ConnectClient(0, "Visitor") == "");
	game.host.RunFrames(40);
	REQUIRE(game.weapons.PrecacheWeapon("weapon$thompson"));
	game.weapons.m_HitChances[EAP_NAZI][EWI_THOMPSON] = 30;
	REQUIRE(game.host.Save("ready") == "");

	const auto countOthers = [&game] {
		i32 others = 0;
		for (const auto& row : game.weapons.m_HitChances) {
			others += i32(std::ranges::count(row, 100.0f));
		}
		return others;
	};
	REQUIRE(game.host.StartLevel("sample") == "");
	CHECK(game.weapons.GetModelIndex(EWI_THOMPSON) == -1);
	CHECK(countOthers() == 217);
	REQUIRE(game.host.Load("ready") == "");
	CHECK(game.weapons.GetModelIndex(EWI_THOMPSON) != -1);
	CHECK(game.weapons.GetFullModelIndex(EWI_THOMPSON) != -1);
	CHECK(game.weapons.m_HitChances[EAP_NAZI][EWI_THOMPSON] == 30);
	CHECK(countOthers() == 216);
}
