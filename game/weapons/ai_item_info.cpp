#include "game/weapons/ai_item_info.h"

#include <cstring>

#include "engine/game_import.h"
#include "engine/stream/media.h"
#include "game/core/events/event.h"
#include "game/creatures/monster_records.h"
#include "game/weapons/weapon_ids.h"
#include "game/weapons/weapon_manager.h"

struct ItemWord {
	const char* name;
	i32 value;
};

static constexpr ItemWord ITEM_TYPES[] = {{"health", AIT_HEALTH},
                                          {"armor", AIT_ARMOR},
                                          {"weapon", AIT_WEAPON},
                                          {"ammo", AIT_AMMO},
                                          {"powerup", AIT_POWERUP},
                                          {"special", AIT_SPECIAL},
                                          {"marker", AIT_MARKER},
                                          {"flag", AIT_FLAG},
                                          {"base", AIT_BASE},
                                          {"infinityammo", AIT_INFINITY_AMMO},
                                          {"infinitywpn", AIT_INFINITY_WEAPON}};

static constexpr ItemWord POWERUPS[] = {{"fly", PUT_FLY},
                                        {"invisibility", PUT_INVISIBILITY},
                                        {"damageboost", PUT_DAMAGE_BOOST},
                                        {"speedboost", PUT_SPEED_BOOST},
                                        {"invulnerability", PUT_INVULNERABILITY},
                                        {"shocker", PUT_SHOCKER}};

// False, with the value unchanged, for a word that isn't in the list.
template <size_t count>
static bool Find(const ItemWord (&words)[count], const char* name, i32& value) {
	for (const ItemWord& word : words) {
		if (!std::strcmp(word.name, name)) {
			value = word.value;
			return true;
		}
	}
	return false;
}

void CAIItemInfo::ReadSubType(const char* name) {
	switch (m_nItemType) {
	case AIT_AMMO:
		m_nSubType = g_pWeaponMgr ? g_pWeaponMgr->GetAmmoTypeByName(name) : AMMO_TOTAL;
		if (m_nSubType == AMMO_TOTAL) {
			m_nSubType = 1;
			gm->Warning(0, "Unknown ammo type %s", name);
		}
		break;
	case AIT_WEAPON:
		m_nSubType = FindWeaponId(name);
		if (m_nSubType == EWI_TOTAL) {
			gm->Warning(0, "Unknown weapon type %s", name);
		}
		break;
	case AIT_POWERUP:
		if (!Find(POWERUPS, name, m_nSubType)) {
			gm->Warning(0, "Unknown powerup type %s", name);
		}
		break;
	}
}

void CAIItemInfo::ReadType(CEvent* event) {
	const char* type = event->args.GetString(1);
	if (!Find(ITEM_TYPES, type, m_nItemType)) {
		gm->Warning(0, "Unknown item type %s", type);
	}
	m_nValue = m_nInitialValue = event->args.GetInt(2);
	m_bFlag = event->args.GetInt(3) == 1;
	ReadSubType(event->args.GetString(4));
}

void CAIItemInfo::Archive(CMedia& media) {
	media.ArchiveUnsigned(m_nItemType);
	media.ArchiveUnsigned(m_nValue);
	media.ArchiveUnsigned(m_nInitialValue);
	media.Archive(m_bFlag);
	media.Archive(m_bSecondFlag);
	media.ArchiveUnsigned(m_nAIIndex);
	media.ArchiveUnsigned(m_nSubType);
}
