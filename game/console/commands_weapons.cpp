// The player's weapons and ammunition. Commands that select a weapon send him an event, which he handles at once.
#include <cstring>

#include "engine/game_import.h"
#include "engine/weapon_records.h"
#include "game/console/command_tools.h"
#include "game/creatures/monster.h"
#include "game/weapons/weapon_manager.h"

// The player who gave the command, if he is alive. A dead one gets the message, if there is one.
static CMonster* GetLivingPlayer(const char* complaint = nullptr) {
	CEntity* entity = GetCommandEntity();
	if (!entity || !(entity->m_dwState & ESB_DYING)) {
		return entity ? entity->GetMonster() : nullptr;
	}
	if (complaint) {
		gm->Printf("%s", complaint);
	}
	return nullptr;
}

static constexpr char DEAD[] = "EFL_CORPSE flag set";

static void SendToPlayer(CMonster* player, i32 eventId, i32 number = 0) {
	if (player) {
		player->Send(MakeEvent(eventId, gm->GetCommandClient(), number));
	}
}

// --- Selecting

void Cmd_nextweapon(CVarsContainer& words) {
	SendToPlayer(GetLivingPlayer(), ET_NextWeapon);
}

void Cmd_prevweapon(CVarsContainer& words) {
	SendToPlayer(GetLivingPlayer(), ET_PrevWeapon);
}

// Some commands check the client first, then their word, and the client's body last.
static bool HasClientAndWord(const CVarsContainer& words) {
	if (gm->GetCommandClient() == -1) {
		gm->Printf("Invalid client");
		return false;
	}
	return HasWords(words, 1, "No arguments");
}

// Numbers mean slots, but names mean weapons.
void Cmd_weapon(CVarsContainer& words) {
	if (!HasClientAndWord(words)) {
		return;
	}
	const char* name = words.GetString(1);
	i32 number = FindWeaponId(name);
	if (number == EWI_TOTAL && std::strlen(name) < 3) {
		number = words.GetInt(1);
	}
	if (number > EWI_TOTAL) {
		gm->Printf("Invalid Weapon Type '%s'", name);
	} else {
		SendToPlayer(GetLivingPlayer(), ET_Weapon, number);
	}
}

void Cmd_change_wpn_type(CVarsContainer& words) {
	if (HasClientAndWord(words)) {
		SendToPlayer(GetLivingPlayer(), ET_ChangeWeaponType, words.GetInt(1));
	}
}

static bool IsQuestion(const CVarsContainer& words) {
	return words.GetString(1)[0] == '?';
}

static void ListWeapons(bool onlyRegistered) {
	gm->Printf("weapons available:");
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		if (!g_pWeaponMgr->IsNonPlayerWeapon(weapon) && (!onlyRegistered || g_pWeaponMgr->GetWeaponRecord(weapon))) {
			gm->Printf("%d = '%s'", weapon, GetWeaponNameById(weapon));
		}
	}
}

void Cmd_selwpn(CVarsContainer& words) {
	if (!HasWords(words, 1, "selwpn <weapon_id>")) {
		return;
	}
	if (IsQuestion(words)) {
		ListWeapons(false);
		return;
	}
	CMonster* player = GetLivingPlayer(DEAD);
	if (!player) {
		return;
	}
	const i32 weapon = words.GetInt(1);
	if (weapon < 0 || weapon >= EWI_TOTAL) {
		gm->Printf("Incorrect number. Use addwpn ? to list available numbers");
	} else if (!(player->m_dwWeaponMask >> weapon & 1)) {
		gm->Printf("Player has no weapon %d (%s)", weapon, GetWeaponNameById(weapon));
	} else {
		SendToPlayer(player, ET_Weapon, g_pWeaponMgr->GetWeaponType(weapon));
	}
}

// --- Giving and taking

PLAIN_COMMAND(drop, GetLivingPlayer(), DropWeapon())

static void AddAllWeapons(CMonster& player) {
	for (i32 weapon = 0; weapon < EWI_TOTAL; weapon++) {
		const TWeaponRecord* record = g_pWeaponMgr->GetWeaponRecord(weapon);
		if (record && record->type != EWT_CUSTOM && !g_pWeaponMgr->IsNonPlayerWeapon(weapon)) {
			player.AddWeapon(weapon);
		}
	}
}

// EWI_TOTAL when the word isn't a whole number.
static i32 ReadWeaponId(const CVarsContainer& words) {
	CEventVar word = words.Get(1);
	word.DetectType();
	return word.type == EVT_INTEGER ? word.GetInt() : i32(EWI_TOTAL);
}

void Cmd_addwpn(CVarsContainer& words) {
	if (!HasWords(words, 1, "addwpn { <weapon_id> | all }")) {
		return;
	}
	if (IsQuestion(words)) {
		ListWeapons(true);
		return;
	}
	CMonster* player = GetLivingPlayer(DEAD);
	if (!player) {
		return;
	}
	const i32 weapon = ReadWeaponId(words);
	if (IsWord(words, 1, "all")) {
		AddAllWeapons(*player);
	} else if (weapon < 0 || weapon >= EWI_TOTAL) {
		gm->Printf("Incorrect number. Use addwpn ? to list available numbers");
	} else if (!g_pWeaponMgr->GetWeaponRecord(weapon)) {
		gm->Printf("Weapon not Registred");
	} else {
		player->AddWeapon(weapon);
	}
}

static void ListAmmo() {
	gm->Printf("ammo types available:");
	for (i32 ammo = 0; ammo < AMMO_TOTAL; ammo++) {
		if (const TAmmoRecord* record = g_pWeaponMgr->GetAmmoRecord(ammo)) {
			gm->Printf("%d = '%s'", ammo, record->name);
		}
	}
}

void Cmd_addammo(CVarsContainer& words) {
	static constexpr i32 COUNT = 5000;
	if (!HasWords(words, 1, "addammo { <ammo_type> | all }")) {
		return;
	}
	if (IsQuestion(words)) {
		ListAmmo();
		return;
	}
	CMonster* player = GetLivingPlayer(DEAD);
	if (!player) {
		return;
	}
	const bool isAll = IsWord(words, 1, "all");
	const i32 chosen = words.GetInt(1);
	if (!isAll && (chosen < 0 || chosen >= AMMO_TOTAL)) {
		gm->Printf("Incorrect number. Use addammo ? to list available numbers");
		return;
	}
	for (i32 ammo = 0; ammo < AMMO_TOTAL; ammo++) {
		if (isAll || ammo == chosen) {
			player->AddAmmo(ammo, COUNT);
		}
	}
}
